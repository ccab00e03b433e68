/*
 * Checks that replyWatch picks its outcome from the command's state, the conversation and the
 * clock.
 */
import { expect, test } from 'vitest';
import { storedMessage } from '../../test/stored-message';
import { REPLY_GRACE_MS, replyWatch } from './reply-watch';

const command = storedMessage({ direction: 'out', state: 'acked', createdAt: 100, resolvedAt: 500 });
const answerAt = (createdAt: number) => [command, storedMessage({ createdAt })];

// The grace period runs from resolvedAt 500, not createdAt 100: at 120,499 the command still
// waits, at 120,500 it is unanswered.
test.each([
  ['a command that isn’t acknowledged', { ...command, state: 'transmitted' as const }, [], 0, 'none'],
  ['an answer', command, answerAt(101), 1e9, 'answered'],
  ['what came in the same moment', command, answerAt(100), 500, 'waiting'],
  ['silence at first', command, [], 499 + REPLY_GRACE_MS, 'waiting'],
  ['silence', command, [], 500 + REPLY_GRACE_MS, 'unanswered'],
])('%s', (_case, message, conversation, now, kind) => {
  expect(replyWatch(message, conversation, now).kind).toBe(kind);
});

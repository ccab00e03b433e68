/*
 * Checks against a test store that flushing keeps refused feedback for the next run and skips
 * malformed entries.
 */
import { expect, test } from 'vitest';
import { openTestStore } from '../test/test-store';
import { flushOutbox } from './feedback-outbox';

test('feedback that waits is sent oldest first, until some is refused', async () => {
  const { settings } = await openTestStore();
  const entry = (clientId: string, queuedAt: number) => ({ clientId, queuedAt, draft: { comment: clientId } });
  await settings.setJson('feedback.outbox', [entry('c', 3), entry('a', 1), { clientId: 'x' }, entry('b', 2)], 1);
  const tried: string[] = [];
  // push returns the new length, so just the second try is refused: b fails once, then goes out
  // before c.
  const send = async ({ clientId }: { readonly clientId: string }) => ({ ok: tried.push(clientId) !== 2 });
  expect(await flushOutbox(settings, send)).toEqual({ sent: 1, waiting: 2 });
  expect(await flushOutbox(settings, send)).toEqual({ sent: 2, waiting: 0 });
  expect(tried).toEqual(['a', 'b', 'b', 'c']);
});

/*
 * Checks the functions behind the mail exchange on plain values, without a store or a network.
 * Outgoing mail is cut, split and packed into a request within limits of count and size; what
 * comes back is reduced to its usable parts. The rest covers the decisions between exchanges: what
 * a change of scope means, how far to shrink after a refusal, and what to keep of a damaged state.
 */
import { expect, test } from 'vitest';
import { storedMessage } from '../test/stored-message';
import {
  type AppMailSyncResponse,
  budgetAfterTooLarge,
  buildSyncRequest,
  clampBody,
  DEFAULT_APP_MAIL_STATE,
  inlineAttachmentBody,
  jsonBytes,
  mailParts,
  newClientId,
  parseAppMailState,
  parseSyncResponse,
  parseTooLarge,
  scopeChange,
} from './app-mail';

/**
 * At 200 characters each, the mails use up a budget of 5000 bytes before the limit of 20 mails is
 * reached.
 */
const mail = (wireId: string, changes = {}) =>
  storedMessage({ direction: 'out', threadId: 'app:support', kind: 'app', wireId, text: 'x'.repeat(200), ...changes });

const parts = {
  state: { ...DEFAULT_APP_MAIL_STATE, cursor: 7, editSeenAt: 8 },
  readSince: [storedMessage({ id: 'ain:test:12' }), storedMessage({ id: 'in:test:13' })],
  unread: [14],
  device: { appVersion: '1', osVersion: undefined },
  diagnostics: 'facts',
  budget: 262_144,
};

test('a request carries what fits, in order, and the rest waits', () => {
  const outbox = Array.from({ length: 25 }, (_, i) => mail(`c${i}`));
  const whole = buildSyncRequest({ ...parts, outbox });
  expect(whole.messages.map(({ clientId }) => clientId)).toEqual(outbox.slice(0, 20).map(({ wireId }) => wireId));
  const budget = 5000;
  const small = buildSyncRequest({ ...parts, outbox, budget });
  const next = whole.messages[small.messages.length]!;
  expect(jsonBytes(small)).toBeLessThanOrEqual(budget);
  // With the first mail that was left out the request would exceed the budget, so it holds as many
  // as it can.
  expect(jsonBytes({ ...small, messages: [...small.messages, next] })).toBeGreaterThan(budget);
});

test('the request as the back-end reads it', () => {
  const attachment = { name: 'log.txt', kind: 'support', bytes: 3, text: 'log', blob: 'b1' };
  // The first waits for its upload and the second has nothing to say, so neither is sent.
  const outbox = [
    mail('waits', { attachment: { ...attachment, blob: null } }),
    mail('blank', { text: ' ' }),
    mail('news', { threadId: 'app:news', text: ' hi ', createdAt: 5 }),
    mail('log', { text: 'see', createdAt: 6, attachment }),
  ];
  // Compared as text, which also fixes the order of the keys and shows that an undefined fact is
  // dropped.
  expect(JSON.stringify(buildSyncRequest({ ...parts, outbox }))).toBe(
    '{"cursor":7,"messages":[' +
      '{"clientId":"news","thread":"news","body":"hi","composedAt":5,"diagnostics":null},' +
      '{"clientId":"log","thread":"support","body":"see","composedAt":6,"diagnostics":"facts",' +
      '"attachment":{"id":"b1","name":"log.txt","bytes":3,"kind":"support"}}],' +
      '"reads":[12],"device":{"appVersion":"1"},"editedSince":8,"accepts":["image","account"],"unread":[14]}',
  );
});

test('a long text is cut between two characters', () => {
  expect(clampBody('x'.repeat(4500))).toHaveLength(4000);
  // The camera takes two UTF-16 units, 4000 and 4001. A cut at 4000 would leave half a character,
  // so it goes entirely.
  expect(clampBody(`${'x'.repeat(3999)}\u{1F4F7}`)).toBe('x'.repeat(3999));
});

test('a text that is too long for one mail becomes several, and nothing of it is lost', () => {
  // About 9,300 characters, which need at least three mails of 4000.
  const lines = Array.from({ length: 200 }, (_, i) => `line ${i} of the log that I have copied for you`);
  const parts = mailParts(lines.join('\n'));
  // Clamping changes none of the parts, so sending them cuts nothing more off.
  expect(parts.map((part) => clampBody(part))).toEqual(parts);
  expect(parts.join('\n').split('\n')).toEqual(lines);
  expect(mailParts(`${'x'.repeat(3999)}\u{1F4F7}`)).toEqual(['x'.repeat(3999), '\u{1F4F7}']);
  expect(mailParts(' \n ')).toEqual([]);
});

test('of an answer only what makes sense is taken', () => {
  const blob = `${'0a'.repeat(16)}.png`;
  // The first mail loses its attachment, whose id is in upper case, but stays. The third is
  // dropped along with its unusable id, and the fourth because its id is a string.
  const answer = parseSyncResponse(
    {
      messages: [
        { id: 1, thread: 'news', body: 'hello', sentAt: 5, attachment: { id: blob.toUpperCase() } },
        { id: 2, body: '', attachment: { id: blob, name: ' ', bytes: -1 } },
        { id: 3, body: '', attachment: { id: '../../window-key' } },
        { id: '12', body: 'x' },
      ],
      edits: [
        { id: 1, body: '', editedAt: 1 },
        { id: 1, body: 'new', editedAt: 2 },
      ],
      nextPollSeconds: -5,
      experiments: { a: { status: 'concluded' }, b: { status: 'concluded', arm: 'x' } },
      scope: '',
    },
    9,
  );
  const received = { kind: 'manual', editedAt: null };
  // Missing or senseless values get defaults: the time passed in, 9, for `sentAt`, 0 for a
  // negative size, and an hour for a negative poll interval.
  expect(answer).toEqual({
    messages: [
      { ...received, id: 1, thread: 'news', body: 'hello', sentAt: 5, attachment: null },
      {
        ...received,
        id: 2,
        thread: 'support',
        body: '',
        sentAt: 9,
        attachment: { id: blob, name: 'picture', bytes: 0, kind: 'image' },
      },
    ],
    edits: [{ id: 1, body: 'new', editedAt: 2 }],
    deletes: [],
    editCursor: 0,
    cursor: 0,
    nextPollSeconds: 3600,
    stored: [],
    experiments: { b: { status: 'concluded', arm: 'x' } },
  });
  expect(parseSyncResponse([], 9)).toBeNull();
});

// Without a known scope the mail counts as the install's own. Joining an account from there
// fetches anew and keeps what is here; leaving an account clears it.
test.each([
  [undefined, 'install', 'none'],
  [undefined, 'acct-7', 'restart'],
  ['install', 'acct-7', 'restart'],
  ['acct-7', 'install', 'clear'],
  ['acct-7', 'acct-8', 'clear'],
  ['acct-7', undefined, 'none'],
])('when the mail of %s becomes that of %s: %s', (before, scope, change) => {
  const answer = { scope } as AppMailSyncResponse;
  expect(scopeChange({ ...DEFAULT_APP_MAIL_STATE, ...(before && { scope: before }) }, answer)).toBe(change);
});

// A limit below the refused size is taken, rounded down. One of 200,000 can't explain the refusal
// of 150,000, so half of that size is tried, as when no limit is named.
test.each([
  [{ maxBytes: 100_000.5 }, 100_000],
  [{ maxBytes: 200_000 }, 75_000],
  [undefined, 75_000],
])('after a refusal of 150,000 bytes with %j, %s are tried', (body, budget) => {
  expect(budgetAfterTooLarge(150_000, parseTooLarge(body))).toBe(budget);
});

test('a log that has to go into the mail keeps its head and its newest lines', () => {
  const head = ['App 1.0', 'Linux', 'Q0OWN', ''];
  const log = Array.from({ length: 5000 }, (_, i) => `line ${i}`);
  const body = inlineAttachmentBody(' please help ', [...head, ...log].join('\n'), 4000);
  const lines = body.split('\n');
  // Seven lines are not log lines: the user's words, a blank one, four of the head and the note
  // about the cut.
  const cut = 5000 - (lines.length - 7);
  expect(lines.slice(0, 8)).toEqual([
    'please help',
    '',
    ...head,
    `(${cut} earlier lines cut to fit a message)`,
    `line ${cut}`,
  ]);
  expect(lines.at(-1)).toBe('line 4999');
  // Less than one more log line of ten characters would have fitted.
  expect(body.length).toBeGreaterThan(4000 - 'line 0000\n'.length);
  expect(body.length).toBeLessThanOrEqual(4000);
  expect(inlineAttachmentBody('a', 'b\nc', 4000)).toBe('a\n\nb\nc');
});

test('a damaged state begins anew where it makes no sense', () => {
  // Each field is judged by itself, so the good `editSeenAt` survives its bad neighbours.
  expect(parseAppMailState({ cursor: -3, nextPollAt: 'soon', editSeenAt: 4, scope: '' })).toEqual({
    ...DEFAULT_APP_MAIL_STATE,
    editSeenAt: 4,
  });
});

test('a client id holds the time and chance', () => {
  // 36 squared is "100" in base 36, and 0.999 picks the last of 36 digits, z, sixteen times.
  expect(newClientId(36 ** 2, () => 0.999)).toBe(`100-${'z'.repeat(16)}`);
});

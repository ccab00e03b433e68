/*
 * Checks how QRX sentences become state, how long a relay stays news, and when the station fetches
 * by itself. Most tests build a conversation with botTalk, derive the state and compare only the
 * fields in question. The expected times rest on the place of a line in the talk: the first is at
 * zero and each later one a minute on. The fetching rule takes plain values and needs no
 * conversation.
 */
import { expect, test } from 'vitest';
import { botTalk } from '../../../test/bot-talk';
import { AUTO_PULL_COOLDOWN_MS, deriveQrxState, recentRelay, shouldAutoPull } from './qrx-mailbox';

const MINUTE = 60_000;

test('a mailbox is read from first to last', () => {
  const talk = botTalk(
    '>REG',
    'Registered N0CALL. Msgs will be held.',
    'QRX: 1 msg from 1 stn. Send I',
    'New msg from n2call-7. 2 waiting. Send R or RLY',
    'QRX: inbox full. Oldest msgs will be dropped.',
    '>R',
    'Msg 1/2 from N2CALL-7 to N0CALL 2026-05-04 18:30 msg to follow',
    'Msg 1 body not ACKed. Send N to skip or wait.',
    ' See you at 8 ',
    'Msg 1/2 from N2CALL-7 to N0CALL 2026-05-04 18:30 msg to follow',
    'N3CALL-9 is off the air. Msg stored.',
    'QRX: msg to n4call stored. Will deliver on beacon.',
  );
  // Handed over newest first, to prove that the order of the array doesn't matter, only createdAt.
  const state = deriveQrxState(talk.toReversed());
  // The later count of 2 replaces the 1, and its sentence names no stations, hence null. The
  // repeated header lifts the block that "not ACKed" had set. Callsigns come out in capitals, and
  // the caught notes newest first.
  expect(state).toMatchObject({
    registration: 'registered',
    registrationLine: 'Registered N0CALL. Msgs will be held.',
    waiting: { count: 2, stations: null, latestFrom: 'N2CALL-7', at: 3 * MINUTE },
    inboxFullAt: 4 * MINUTE,
    readBlocked: false,
    caught: [{ callsign: 'N4CALL' }, { callsign: 'N3CALL-9' }],
  });
  const read = { position: 1, total: 2, sentAt: Date.UTC(2026, 4, 4, 18, 30), body: ' See you at 8 ' };
  // One read and not two, since the second header has the same sender, time and position as the
  // last. The body keeps its outer spaces, and the "not ACKed" line before it isn't mistaken for
  // it.
  expect(state.reads).toEqual([expect.objectContaining(read)]);
  // Identity, not equality: when the body arrives, the read is replaced in the list and as the
  // current one by the same new object.
  expect(state.currentRead).toBe(state.reads[0]);
});

// The line under test is the sixth of the talk, hence 5 * MINUTE. Before it, four messages wait,
// the inbox is full and reading is blocked, so each row also shows what its sentence leaves alone:
// "Deleted." keeps the block, and "No more msgs." keeps the count of 4.
test.each([
  ['No msgs waiting.', { waiting: expect.objectContaining({ count: 0 }), inboxFullAt: null, readBlocked: false }],
  ['Deleted. 1 msg left.', { waiting: expect.objectContaining({ count: 1 }), readBlocked: true }],
  ['Relayed 3 msgs.', { waiting: null, lastRelay: { count: 3, at: 5 * MINUTE }, readBlocked: false }],
  ['No more msgs. Send I to replay.', { waiting: expect.objectContaining({ count: 4 }), readBlocked: false }],
  ['Unregistered N0CALL. Data deleted.', { registration: 'unregistered', waiting: null, readBlocked: false }],
  ['QRX holds missed msgs. Send REG to start.', { registration: 'unregistered', waiting: null, readBlocked: true }],
])('"%s" closes the message that was read', (line, expected) => {
  const header = 'Msg 1/4 from N2CALL to N0CALL 2026-05-04 18:30 msg to follow';
  const before = ['4 msgs from 2 stns. Newest first. Send R', 'QRX: inbox full. Oldest msgs will be dropped.', header];
  const state = deriveQrxState(botTalk(...before, 'On my way', 'Msg 1 body not ACKed. Send N to skip or wait.', line));
  expect(state).toMatchObject({ currentRead: null, reads: [{ body: 'On my way' }], ...expected });
});

// The old line said that the mailbox was gone, so it is dropped and not shown as proof of
// registration.
test('an answer from the mailbox proves that there is one, but does not say so in words', () => {
  const gone = 'Unregistered N0CALL. Data deleted.';
  expect(deriveQrxState(botTalk(gone, 'No msgs waiting.'))).toMatchObject({
    registration: 'registered',
    registrationLine: null,
  });
});

// In the third row the empty mailbox is reported 240,000 ms after the relay, within the limit of
// 300,000; in the fourth it is exactly 300,000, which is already too late.
test.each([
  [['Relayed 3 msgs.'], 3],
  [['Relayed 0 msgs.'], undefined],
  [['Relayed 3 msgs.', '', '', '', 'No msgs waiting.'], 3],
  [['Relayed 3 msgs.', '', '', '', '', 'No msgs waiting.'], undefined],
  [['Relayed 3 msgs.', 'New msg from N2CALL. 1 waiting. Send R or RLY'], undefined],
])('after %j the screen tells of %s relayed messages', (lines, count) => {
  expect(recentRelay(deriveQrxState(botTalk(...lines)))?.count).toBe(count);
});

test('held messages are fetched when QRX says that there are some, and not again with every reminder', () => {
  const reminder = { enabled: true, text: 'QRX: 3 msgs from 2 stns. Send I', lastPullAt: null, now: 0 };
  expect(shouldAutoPull(reminder)).toBe(true);
  expect(shouldAutoPull({ ...reminder, text: 'New msg from N2CALL. 1 waiting. Send R or RLY' })).toBe(true);
  expect(shouldAutoPull({ ...reminder, enabled: false })).toBe(false);
  expect(shouldAutoPull({ ...reminder, text: 'QRX: 0 msgs from 0 stns. Send I' })).toBe(false);
  // An answer to a listing is no notice, although it too has a count.
  expect(shouldAutoPull({ ...reminder, text: '3 msgs from 2 stns. Newest first. Send R' })).toBe(false);
  // A last pull at time 0 is a real time, unlike null: 899,999 ms later is too early, 900,000 is
  // enough.
  expect(shouldAutoPull({ ...reminder, lastPullAt: 0, now: AUTO_PULL_COOLDOWN_MS - 1 })).toBe(false);
  expect(shouldAutoPull({ ...reminder, lastPullAt: 0, now: AUTO_PULL_COOLDOWN_MS })).toBe(true);
});

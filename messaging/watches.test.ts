/*
 * Takes lists of watches through their life with the time handed in as a plain number, so that
 * hours and years pass at once. Arming, beginning or ending a cycle and pruning each return a
 * list, which the tests hand on to the next call. The other cases check which messages may be
 * watched, what the user is told and what survives storage.
 */
import { expect, test } from 'vitest';
import type { Message } from '../storage';
import { storedMessage } from '../test/stored-message';
import {
  armWatch,
  beginCycle,
  canWatch,
  caughtByQrx,
  describeWatch,
  endCycle,
  pruneWatches,
  readyWatches,
  sanitizeWatches,
} from './watches';

const HOUR = 3_600_000;
const message = { messageId: 'out:1', threadId: 'direct:N1PEER-9', peer: 'n1peer-9', rfOnly: false };
const radio = { callsign: 'N1PEER-9', isLocalRF: true };

test('a message is tried three times, each after a longer pause', () => {
  let watches = armWatch([], message, 0);
  let now = 0;
  // The rounds run at 0, 1 and 9 hours, because each pause counts from the end of the cycle before
  // it.
  for (const [pause, verdict] of [
    [0, 'waiting'],
    [HOUR, 'waiting'],
    [8 * HOUR, 'exhausted'],
  ] as const) {
    if (pause > 0) expect(readyWatches(watches, radio, now + pause - 1)).toHaveLength(0);
    now += pause;
    expect(readyWatches(watches, radio, now)).toHaveLength(1);
    watches = beginCycle(watches, 'out:1', now);
    // The pause is over, yet a running cycle keeps the watch from being ready, so hearing the peer
    // again starts no second one.
    expect(readyWatches(watches, radio, now)).toHaveLength(0);
    const end = endCycle(watches, 'out:1', 'failed', now);
    expect(end.verdict).toBe(verdict);
    watches = end.list;
  }
  expect(watches).toEqual([]);
  expect(endCycle(watches, 'out:1', 'failed', now).verdict).toBe('unknown');
});

test('only the addressee itself counts, and for a radio message only by radio', () => {
  const watches = armWatch(armWatch([], message, 0), { ...message, messageId: 'out:2', rfOnly: true }, 0);
  const ready = (callsign: string, isLocalRF: boolean) =>
    readyWatches(watches, { callsign, isLocalRF }, 0).map(({ messageId }) => messageId);
  expect(ready('N1PEER-9', true)).toEqual(['out:1', 'out:2']);
  expect(ready('N1PEER-9', false)).toEqual(['out:1']);
  expect(ready('N1PEER', true)).toEqual([]);
  // A watch lasts 14 days, and the very millisecond at which it expires is already too late.
  expect(readyWatches(watches, radio, 14 * 24 * HOUR)).toEqual([]);
});

test('a clock that was a year ahead leaves no pause of a year', () => {
  const year = 365 * 24 * HOUR;
  const waiting = endCycle(armWatch([], message, year), 'out:1', 'failed', year).list;
  const { list } = pruneWatches(waiting, 0);
  // The stored hold-off ends a year and an hour from 0. Pruning knows only the longest pause as
  // its limit, so 8 hours is when the watch must be ready.
  expect(readyWatches(list, radio, 8 * HOUR)).toHaveLength(1);
  expect(pruneWatches(list, 15 * 24 * HOUR).list).toEqual([]);
});

test('the user is told how many tries are left and when the next one may begin', () => {
  const [waiting] = endCycle(armWatch([], message, 0), 'out:1', 'failed', 0).list;
  expect(describeWatch(waiting!, 1)).toMatchObject({ trying: false, triesLeft: 2, holdingUntil: HOUR });
  expect(describeWatch(waiting!, HOUR)).toMatchObject({ holdingUntil: null });
});

test('a failed message that this device numbered and sent can wait for its addressee', () => {
  const failed = storedMessage({ direction: 'out', state: 'failed', wireId: '00' });
  expect(canWatch(failed)).toBe(true);
  const others: Partial<Message>[] = [
    { kind: 'bulletin' },
    { threadId: 'app:support' },
    { wireId: null },
    { failureReason: 'restored' },
    { origin: 'sync' },
    { state: 'transmitted' },
  ];
  // Whatever is wrongly accepted stays in the list, so a failure shows which change slipped
  // through.
  expect(others.filter((changes) => canWatch({ ...failed, ...changes }))).toEqual([]);
});

test('the QRX service holds messages for all SSIDs of a station', () => {
  const catches = [{ callsign: 'N1PEER', at: 5 }];
  expect(caughtByQrx(catches, 'n1peer-9', 5)).toBe(true);
  expect(caughtByQrx(catches, 'N1PEER-9', 6)).toBe(false);
  expect(caughtByQrx(catches, 'N1PEE', 5)).toBe(false);
});

test('what is stored and no watch is left out', () => {
  const [watch] = armWatch([], message, 1);
  // The first two entries are refused before they can claim the message's place; of the two valid
  // ones, the earlier wins.
  const stored = [{ ...watch, via: 'rf' }, { ...watch, cyclesDone: -1 }, watch, { ...watch, armedAt: 2 }, null];
  expect(sanitizeWatches(JSON.parse(JSON.stringify(stored)))).toEqual([watch]);
});

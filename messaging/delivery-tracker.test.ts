/*
 * Runs message tracking against a clock that the tests move with sleep. Most tests track or adopt
 * a message, mark its copies as transmitted, let time pass, and then ask what is due or feed in a
 * parsed packet. The retry tests have to call dueForRetry, because a message whose last wait is
 * over fails in that call and not by the clock alone. Records from track and adopt are live, so a
 * test may read later states from the object it got at the start.
 */
import { expect, test } from 'vitest';
import { parseCallsign, parseLine } from '../core';
import { DrivenTime } from '../test/driven-time';
import { DeliveryTracker, type MessageToTrack, newRecord, PART_SPACING_MS, type RetryPolicy } from './delivery-tracker';

const START = Date.UTC(2026, 0, 1);
const MESSAGE: MessageToTrack = {
  id: 'm',
  to: parseCallsign('N1PEER')!,
  from: parseCallsign('N0CALL-7')!,
  text: 'Hello',
  messageId: 'AB',
};
/**
 * The third wait would be 10 + 2 × 10 = 30 s and is cut to 25, so one stage waits 10, 20 and 25 s.
 */
const QUICK: RetryPolicy = { initialDelayMs: 10_000, stepMs: 10_000, maxDelayMs: 25_000, maxAttempts: 3 };

function trackerWith(policy?: RetryPolicy) {
  // A random value of 1 adds the policy's whole jitter to each wait, which makes the expected
  // times exact.
  const time = new DrivenTime(START);
  return {
    time,
    tracker: new DeliveryTracker({ timing: time, random: () => 1, policy: policy && (() => policy) }),
  };
}

// Seconds from the first copy. Two stages of QUICK wait 10, 20, 25, 10, 20 and 25 s: the sixth
// copy goes out at 85, and the message fails at 110.
test.each([
  ['the usual policy', undefined, [0, 35, 100, 195, 320, 475], 660],
  [
    'two stages, each of which begins with the shortest wait',
    { ...QUICK, stagesFor: () => 2 },
    [0, 10, 30, 55, 65, 85],
    110,
  ],
])('sends an unanswered message again with %s and gives it up after the last wait', (_, policy, copies, failure) => {
  const { time, tracker } = trackerWith(policy);
  const message = tracker.track(MESSAGE);
  tracker.markTransmitted('m', 'rf');
  const sentAt = [0];
  while (message.state !== 'failed') {
    // Skips records that are already due, so there is a next time only because the copy was marked
    // in the round before.
    time.sleep(tracker.nextScheduledAt()! - time.uptime());
    if (tracker.dueForRetry().length > 0) {
      tracker.markTransmitted('m', 'rf');
      sentAt.push((time.now() - START) / 1000);
    }
  }
  expect(sentAt).toEqual(copies);
  expect((time.now() - START) / 1000).toBe(failure);
  expect(message.nextRetryAt).toBeNull();
});

test('a station that keeps starting again sends one copy ahead of time, and no more', () => {
  const time = new DrivenTime(START);
  const copies: number[] = [];
  let attempts = 0;
  for (let at = 0; at <= 110; at += 11) {
    const tracker = new DeliveryTracker({ timing: time, random: () => 0 });
    // The time stays that of the first copy, because adopt adds up the past waits from there.
    const before = { state: 'transmitted', attempts, lastSentAt: START } as const;
    if (attempts === 0) tracker.track(MESSAGE);
    else tracker.adopt({ ...newRecord(MESSAGE, START), ...before });
    if (attempts === 0 || tracker.dueForRetry().length > 0) {
      attempts = tracker.markTransmitted('m')!.attempts;
      copies.push(at);
    }
    time.sleep(11_000);
  }
  // Without jitter the waits begin with 30 and 60 s. After one attempt adopt adds no wait, so a
  // copy is due at 11; after two it is due from 30 s and goes out at 33; after three from 90 s, at
  // 99.
  expect(copies).toEqual([0, 11, 33, 99]);
});

test('a restart after the last copy leaves the other station its time to answer', () => {
  const { time, tracker } = trackerWith();
  // All six attempts are used, so adopt adds all six waits: 30 + 60 + 90 + 120 + 150 + 180 = 630
  // s.
  tracker.adopt({ ...newRecord(MESSAGE, START), state: 'transmitted', attempts: 6, lastSentAt: START });
  time.sleep(629_000);
  tracker.dueForRetry();
  expect(tracker.get('m')!.state).toBe('transmitted');
  time.sleep(1000);
  tracker.dueForRetry();
  expect(tracker.get('m')!.state).toBe('failed');
});

const COPY = ':N1PEER   :Hello{AB';
test.each([
  ['a repeated copy', `N0CALL-7>APRS,N2DIGI*,WIDE2-1:${COPY}`, 'digipeated'],
  ['a copy that nobody repeated', `N0CALL-7>APRS,WIDE2-1:${COPY}`, 'transmitted'],
  ['a copy from the internet', `N0CALL-7>APRS,N2DIGI*,TCPIP*:${COPY}`, 'transmitted'],
  ['a copy inside the packet of a gateway', `N3GATE>APRS,N2DIGI*:}N0CALL-7>APRS,N2DIGI*:${COPY}`, 'transmitted'],
  ['the same words of another station', `N0CALL>APRS,N2DIGI*:${COPY}`, 'transmitted'],
  ['an acknowledgement', 'N1PEER>APRS::N0CALL-7 :ackAB', 'acked'],
  ['an acknowledgement in small letters', 'N1PEER>APRS::N0CALL-7 :ackab', 'acked'],
  ['an acknowledgement inside a message', 'N1PEER>APRS::N0CALL-7 :Hi{CD}AB', 'acked'],
  ['an acknowledgement to nobody that can be read', 'N1PEER>APRS::N0CALL/7 :ackAB', 'acked'],
  ['a refusal', 'N1PEER>APRS::N0CALL-7 :rejAB', 'rejected'],
  ['an acknowledgement of another number', 'N1PEER>APRS::N0CALL-7 :ackAC', 'transmitted'],
  ['an acknowledgement by another station', 'N1PEER-1>APRS::N0CALL-7 :ackAB', 'transmitted'],
  ['an acknowledgement to another of our callsigns', 'N1PEER>APRS::N0CALL   :ackAB', 'transmitted'],
])('%s leaves a stopped message "%s"', (_, line, state) => {
  const { tracker } = trackerWith();
  tracker.track(MESSAGE);
  tracker.markTransmitted('m', 'rf');
  // Stopping ends the copies but leaves the state at transmitted, so repeats and answers still
  // count.
  tracker.cancel('m');
  expect(tracker.observe(parseLine(line)!, 'rf')).toBe(state !== 'transmitted');
  expect(tracker.get('m')?.state).toBe(state);
});

test('an unnumbered message goes out once, is known by its words and takes no answer', () => {
  const { time, tracker } = trackerWith();
  const message = tracker.track({ ...MESSAGE, unnumbered: true });
  tracker.markTransmitted('m', 'rf');
  time.sleep(3_600_000);
  expect(tracker.dueForRetry()).toEqual([]);
  tracker.observe(parseLine('N1PEER>APRS::N0CALL-7 :ackAB')!);
  tracker.observe(parseLine('N0CALL-7>APRS,N2DIGI*::N1PEER   :Hello you')!);
  expect(message.state).toBe('transmitted');
  tracker.observe(parseLine('N0CALL-7>APRS,N2DIGI*::N1PEER   :Hello')!);
  expect(message.state).toBe('digipeated');
});

test('parts go out in order and at a distance, and none again before every one went out', () => {
  const { time, tracker } = trackerWith();
  const parts = [1, 2, 3].map((index) =>
    tracker.track({ ...MESSAGE, id: `${index}`, groupId: 'g', part: { index, total: 3 } }),
  );
  // A part is measured against the others and not against itself, so part 3 is free right after
  // its own copy.
  const free = () => parts.filter((part) => !tracker.heldForSpacing(part, PART_SPACING_MS)).map(({ id }) => id);
  const freeAfterSending = (id: string) => {
    tracker.markTransmitted(id);
    const atOnce = free();
    time.sleep(PART_SPACING_MS);
    return [atOnce, free()];
  };
  expect(free()).toEqual(['1']);
  expect(freeAfterSending('1')).toEqual([[], ['2']]);
  expect(freeAfterSending('2')).toEqual([[], ['3']]);
  // Two parts are transmitted by now, but a queued one ranks as worse.
  expect(tracker.groupState('g')).toBe('queued');
  expect(freeAfterSending('3')).toEqual([['3'], ['1', '2', '3']]);
});

test('what another device heard counts for a failed message too, at a time that can be true', () => {
  const { time, tracker } = trackerWith(QUICK);
  // Adopting under the same id replaces the tracked record.
  const failed = tracker.adopt({ ...tracker.track(MESSAGE), state: 'failed' });
  time.sleep(60_000);
  expect(tracker.observe(parseLine('N1PEER>APRS::N0CALL-7 :ackAB')!)).toBe(false);
  tracker.applyEvidence('m', {
    digipeated: { at: START - 5_000, via: 'rf' },
    resolved: { state: 'acked', at: START + 90_000, via: null },
  });
  // Both times are clamped between creation and now: 5 s before START becomes START, and 90 s
  // becomes 60.
  expect(failed).toMatchObject({
    state: 'acked',
    digipeatedAt: START,
    digipeatedVia: 'rf',
    resolvedAt: START + 60_000,
  });
});

/*
 * Checks the parts of the digipeater without starting a station: how a rule is chosen and a path
 * rewritten, which packets are refused before a rule is looked at, how held repeats are given up,
 * and how a list of sources is read. Frames are built from their text form and repeats are
 * compared as text, so a table row shows what is heard beside what would be sent.
 */
import { expect, test } from 'vitest';
import type { DigiRule } from '../../config/digipeater-settings';
import { dedupKey } from '../../links/transport';
import { frameOf } from '../../test/frame-of';
import { digipeatFrame, matchDigiRule, ownCallsignRule, policyAllowsDigipeat } from './digi-rules';
import { formatSourcePattern, parseSourceList } from './source-patterns';
import { type HeldRepeat, ViscousQueue } from './viscous-queue';

const us = { call: 'N0DIGI', ssid: 0 };
const wide: DigiRule = {
  ...ownCallsignRule(us),
  id: 'wide',
  alias: 'WIDE',
  aliasType: 'widen',
  maxHops: 2,
  priority: 1,
};
/**
 * Its priority of 0 puts it before `wide`, although it stands second in the list that the test
 * passes.
 */
const noRelay: DigiRule = { ...wide, id: 'no-relay', alias: 'RELAY', aliasType: 'exact', action: 'drop', priority: 0 };

// WIDE2-2 becomes our call and WIDE2-1, while WIDE2-1 is used up and leaves our call alone. Seven
// used hops, ours and the remaining WIDE2-1 would make nine, too many for a path. WIDE3-3 exceeds
// the rule's two hops, and WIDE2 has no hops left to ask for.
test.each([
  ['WIDE1-1,WIDE2-1', 'N0DIGI*,WIDE2-1'],
  ['N0ABC*,WIDE2-2', 'N0ABC*,N0DIGI*,WIDE2-1'],
  ['N0ABC*,WIDE2-1', 'N0ABC*,N0DIGI*'],
  ['N0ABC*,N0DIGI,WIDE2-1', 'N0ABC*,N0DIGI*,WIDE2-1'],
  ['A*,B*,C*,D*,E*,F*,G*,WIDE2-2', null],
  ['RELAY,WIDE2-2', 'drop'],
  ['WIDE3-3', null],
  ['WIDE2', null],
])('via %s: %s', (path, repeated) => {
  const frame = frameOf(`N0CALL>APRS,${path}:>x`);
  const match = matchDigiRule(frame, 'a', [wide, noRelay], us);
  // "N0CALL>APRS," is 12 characters long and ":>x" is 3, so the slice leaves just the path.
  const result = match?.rule.action === 'drop' ? 'drop' : match && digipeatFrame(frame, match, us)?.raw.slice(12, -3);
  expect(result ?? null).toBe(repeated);
});

// WIDE2-3 passes because neither number is above 3; a rule may still decline it. Capture is tested
// first, so it outranks the other reasons.
test.each([
  ['N0DIGI>APRS,WIDE1-1:>x', 'our-own-transmission'],
  ['N0CALL>APRS,N0DIGI*,WIDE2-1:>x', 'already-ours'],
  ['N0CALL>APRS,TCPIP*,WIDE2-1:>x', 'from-internet'],
  ['N0CALL>APRS,DIGI*:>x', 'path-exhausted'],
  ['N0CALL>APRS,WIDE4-4:>x', 'too-many-hops'],
  ['N0CALL>APRS,WIDE2-5:>x', 'too-many-hops'],
  ['N0CALL>APRS,WIDE2-3:>x', null],
])('%s is refused as %s', (line, refusal) => {
  const copy = { ourCallsign: us, isLocalRF: true, sentByUs: false, fromCapture: false };
  expect(policyAllowsDigipeat(frameOf(line), copy)).toBe(refusal);
  expect(policyAllowsDigipeat(frameOf(line), { ...copy, fromCapture: true })).toBe('not-from-rf');
});

test('a held repeat is given up on the channel where another digipeater was heard', () => {
  const original = frameOf('N0CALL>APRS,N0ABC*,WIDE2-1:>x');
  const key = dedupKey(original);
  const held = (toChannelIds: string[]): HeldRepeat => ({
    key,
    original,
    receivedAt: 0,
    frame: original,
    toChannelIds,
    dueAt: 5_000,
  });
  const queue = new ViscousQueue();
  const heard = (path: string) => queue.witnessRepeat(key, frameOf(`N0CALL>APRS,${path}:>x`), us, 'b');
  expect([queue.hold(held(['b'])), queue.hold(held(['a', 'b'])), queue.hold(held(['a', 'b']))]).toEqual([
    true,
    true,
    false,
  ]);
  // Our own call in the path proves no other digipeater. N0XYZ does, but just once, since channel
  // b is then already given up.
  expect([heard('N0ABC*,N0DIGI*'), heard('N0ABC*,N0XYZ*'), heard('N0ABC*,N0XYZ*')]).toEqual([false, true, false]);
  // The elements are evaluated in order, so the size is read after `due` has emptied the queue. A
  // repeat due at 5_000 still goes out at 35_000, but one millisecond later it is discarded.
  expect([queue.nextDueAt(), queue.due(4_999).length, queue.due(35_000)[0]?.toChannelIds, queue.size]).toEqual([
    5_000,
    0,
    ['a'],
    0,
  ]);
  queue.hold(held(['a']));
  expect([queue.due(35_001), queue.size]).toEqual([[], 0]);
});

test('a list of sources tells what it can not read, and drops what a pattern covers', () => {
  const { patterns, rejected } = parseSourceList([
    'N0*',
    'N0CALL',
    'n0call-5',
    'N0CALL-*',
    '*',
    'N0*-5',
    'N0CALL-16',
    'K1A-*',
    'K1A-7',
  ]);
  // N0* covers the three N0CALL entries that can be read, and K1A-* covers K1A-7.
  expect(patterns.map(formatSourcePattern)).toEqual(['N0*', 'K1A-*']);
  expect(rejected.map(({ reason }) => reason)).toEqual(['bad-wildcard', 'bad-wildcard', 'bad-ssid']);
});

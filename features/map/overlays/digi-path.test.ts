/*
 * Checks how the path text of packets becomes ways on the map: which digipeaters and receivers a
 * way includes, which ways are merged or dropped, and how a part of one is cut. Stations get their
 * places from a small table or a callback, so the results depend only on the input.
 */
import { expect, test } from 'vitest';
import type { LngLat } from '../../map-drawing/map-geometry';
import { arrivalsWithCopies, buildDigiPaths, type PathArrival, partialPath, whyNoRoute } from './digi-path';

/**
 * DIGI-9 is left out on purpose: it serves as the digipeater without a place.
 */
const PLACES = new Map<string, LngLat>([
  ['DIGI-1', [8.1, 50]],
  ['DIGI-2', [8.2, 50]],
  ['GATE', [8.3, 50]],
  ['SELF', [8.4, 50]],
]);
const placeOf = (callsign: string) => PLACES.get(callsign) ?? null;
const keysOf = (...arrivals: PathArrival[]) => buildDigiPaths([8, 50], arrivals, placeOf).map(({ key }) => key);
const via = (path: string, receiver: string | null = null) => ({ path, receiver });

// An asterisk marks a hop that was used; others don't count. A key lists the used hops, and the
// receiver after ">" only if the way reaches it. A receiver counts as a step of its own, so
// "DIGI-1>GATE" is not the beginning of "DIGI-1,DIGI-2".
test.each<[what: string, arrivals: PathArrival[], keys: string[]]>([
  ['heard directly', [via('WIDE1-1', 'SELF')], ['>SELF']],
  ['heard by nobody who is known', [via('WIDE1-1')], []],
  ['repeated, then received', [via('DIGI-1*,WIDE2-1', 'GATE')], ['DIGI-1>GATE']],
  ['the first digipeater has no place', [via('DIGI-9*,DIGI-1*', 'GATE')], []],
  ['the second has none, so nothing leads on from there', [via('DIGI-1*,DIGI-9*', 'GATE')], ['DIGI-1,DIGI-9']],
  ['the same way twice', [via('DIGI-1*', 'GATE'), via('DIGI-1*', 'GATE')], ['DIGI-1>GATE']],
  ['one is the beginning of the other', [via('DIGI-1*'), via('DIGI-1*,DIGI-2*')], ['DIGI-1,DIGI-2']],
  ['they part', [via('DIGI-1*', 'GATE'), via('DIGI-1*,DIGI-2*')], ['DIGI-1>GATE', 'DIGI-1,DIGI-2']],
])('ways of packets: %s', (_, arrivals, keys) => expect(keysOf(...arrivals)).toEqual(keys));

test('a way over the date line goes on there, instead of around the world', () => {
  const [path] = buildDigiPaths([179.9, -17], [via('DIGI-1*', 'GATE')], (callsign) =>
    callsign === 'GATE' ? [179.8, -17] : [-179.9, -17],
  );
  // The digipeater at -179.9 becomes 180.1, just 0.2 degrees on from the sender.
  expect(path?.points.map(([longitude]) => longitude.toFixed(1))).toEqual(['179.9', '180.1', '179.8']);
});

test('who received a copy is the gateway that heard it by radio, else the own station, and never the sender', () => {
  const heard = { path: 'A', igate: null, qConstruct: null, isLocalRF: true };
  const gated = { path: 'B', igate: 'GATE', qConstruct: 'qAR', isLocalRF: false };
  const packet = { ...heard, id: 1, source: 'Q1', sentByUs: false };
  const copies = new Map([[1, [gated, { ...gated, qConstruct: 'qAC' }, { ...gated, igate: 'Q1' }]]]);
  const receivers = arrivalsWithCopies([packet, { ...packet, id: 2, sentByUs: true }], copies, 'SELF').map(
    ({ receiver }) => receiver,
  );
  // In order: the packet itself, its three copies, and the one sent by us. The second copy's qAC
  // doesn't tell of radio reception, and the third names the sender as its gateway.
  expect(receivers).toEqual(['SELF', 'GATE', null, null, null]);
});

// Only the first used hop decides, so WIDE1 after DIGI-9 makes no difference.
test.each([
  ['WIDE1-1', null],
  ['DIGI-1*', null],
  ['WIDE1*', { kind: 'unnamed' }],
  ['DIGI-9*,WIDE1*', { kind: 'unplaced', digi: 'DIGI-9' }],
])('why nothing is drawn for "%s"', (path, why) => expect(whyNoRoute(path, placeOf)).toEqual(why));

test('a part of a way ends where its share of the length does', () => {
  const way: LngLat[] = [
    [0, 0],
    [1, 0],
    [2, 0],
  ];
  expect(partialPath(way, 0)).toEqual([way[0], way[0]]);
  // The cut falls exactly on the middle point, which must not appear twice.
  expect(partialPath(way, 0.5)).toEqual(way.slice(0, 2));
  expect(partialPath(way, 0.75).at(-1)![0]).toBeCloseTo(1.5);
  expect(partialPath(way, 2)).toEqual(way);
  // A way of no length still gives two points, even at the full share.
  expect(partialPath([way[0]!, way[0]!], 1)).toEqual([way[0], way[0]]);
});

/*
 * Checks which targets a tap picks, with distances given in points of the screen so that each case
 * can be held against the limits in map-hits. Things are laid out east or west of a tap at
 * longitude and latitude zero, and targets are compared by their keys, in order. The cases sit
 * just inside and just outside the limits, so changing a limit there is likely to break one.
 */
import { expect, test } from 'vitest';
import type { AprsObject, Station, TrackPoint } from '../../../storage';
import { type LngLat, METRES_PER_DEGREE_EAST, metresPerPoint } from '../../map-drawing/map-geometry';
import { targetKey } from '../../map-drawing/map-target';
import { clusterAt, type TapContents, targetsAt, trackPointAt, trailsAt } from './map-hits';

const ZOOM = 11;
const TAP = { at: [0, 0] as const, zoom: ZOOM };

/** So many points of the screen to the east of the tap. */
function east(points: number): LngLat {
  // Points become metres at this zoom and then degrees of longitude; both the tap and the result
  // lie on the equator. A negative count lies to the west.
  return [(points * metresPerPoint(ZOOM, 0)) / METRES_PER_DEGREE_EAST, 0];
}

function station(callsign: string, points: number): Station {
  return { callsign, longitude: east(points)[0], latitude: 0 } as Station;
}

/**
 * Whatever a case leaves out is empty and both layers are shown, as the spread comes last.
 */
function tapped(contents: Partial<TapContents>): readonly string[] {
  const layers = { stations: true, objects: true };
  const all = { stations: [], objects: [], originLinks: [], stationIndex: new Map(), layers, world: null, ...contents };
  return targetsAt(TAP, all).targets.map(targetKey);
}

// In the second case 5 is a sure hit and 30 lies 25 further, past the gap of 22, so one is left.
// In the third the gap is 25 as well, but 20 is no sure hit. In the fourth the two stand 55 apart,
// more than the 44 of a stack.
test.each([
  ['two symbols that overlap', [0, 10], ['sta:Q0', 'sta:Q1']],
  ['a sure hit with the next far enough away', [5, 30], ['sta:Q0']],
  ['no sure hit', [20, 45], ['sta:Q0', 'sta:Q1']],
  ['one that is near the tap, but not near the first', [-5, 50], ['sta:Q0']],
  ['out of reach', [61], []],
])('%s', (_, places, expected) => {
  expect(tapped({ stations: places.map((points, index) => station(`Q${index}`, points)) })).toEqual(expected);
});

test('a station comes before an object at the same place, and once though its link was hit too', () => {
  const here = station('Q1', 0);
  const objects = [{ ...here, name: 'NET' } as unknown as AprsObject];
  const originLinks = [{ callsign: 'Q1', from: east(-40), to: east(0) }];
  const stationIndex = new Map([['Q1', here]]);
  expect(tapped({ stations: [here], objects, originLinks, stationIndex })).toEqual(['sta:Q1', 'obj:NET']);
  const hidden = { stations: false, objects: false };
  expect(tapped({ stations: [here], objects, originLinks, stationIndex, layers: hidden })).toEqual(['sta:Q1']);
});

test('trails of shown stations and points of a track are found close to the tap only', () => {
  const paths = [
    { callsign: 'Q1', segments: [[east(15), east(90)]] },
    { callsign: 'Q2', segments: [[east(-90), east(-10)]] },
    { callsign: 'Q3', segments: [[east(19), east(90)]] },
    { callsign: 'QGONE', segments: [[east(0), east(9)]] },
  ];
  const trails = trailsAt(TAP, paths, [station('Q1', 90), station('Q2', -90), station('Q3', 90)]);
  expect(trails.map(targetKey)).toEqual(['trl:Q2', 'trl:Q1']);

  // The point at 23 is beyond the reach of 22. The other two are equally far, and the earlier one
  // is kept.
  const track = [23, 21, -21].map((points, at) => ({ at, longitude: east(points)[0], latitude: 0 }) as TrackPoint);
  expect(trackPointAt(TAP, track)?.point.at).toBe(1);
  expect(trackPointAt(TAP, track.slice(0, 1))).toBeNull();
});

test('beside all symbols, the nearest dot or group of stations is meant', () => {
  const place = (points: number) => ({ longitude: east(points)[0], latitude: 0 });
  const look = { kind: 0, age: 0 } as const;
  const world = {
    ...{ points: [], dimmed: false },
    ...{ dots: [{ ...place(30), ...look }], moreDots: [{ ...place(-20), ...look }] },
    clusters: [{ ...place(61), count: 5 }],
  };
  expect(clusterAt(TAP, world)).toEqual(east(-20));
  expect([clusterAt(TAP, { ...world, dots: [], moreDots: [] }), clusterAt(TAP, null)]).toEqual([null, null]);
});

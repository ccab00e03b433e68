/*
 * Checks which pass the sky panel picks, how it tells the state of that pass and when a visit
 * overrides the setting. The times are small made-up numbers, so each edge can be hit to the
 * millisecond.
 */
import { expect, test } from 'vitest';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { IssPass } from '../iss/passes/iss-pass';
import { passToShow, skyStatus } from './sky-status';
import { skyShownMode } from './sky-visit';

/**
 * Ten minutes long, with the highest point halfway.
 */
function pass(riseAt: number): IssPass {
  const times = { riseAt, maxAt: riseAt + 5 * MINUTE_MS, setAt: riseAt + 10 * MINUTE_MS };
  return { ...times, maxElevation: 50, riseAzimuth: 200, maxAzimuth: 150, setAzimuth: 60 };
}

test('the panel shows the pass that was asked for, or else the one that is not over', () => {
  const [over, next, later] = [pass(0), pass(20 * MINUTE_MS), pass(60 * MINUTE_MS)];
  // This pass sets at exactly 30 minutes and still counts; one millisecond later the next takes
  // over. The list is out of order on purpose, since the function has to sort it.
  expect(passToShow([later, next, over], 30 * MINUTE_MS, null)).toBe(next);
  expect(passToShow([later, next, over], 30 * MINUTE_MS + 1, null)).toBe(later);
  // A pass that was asked for wins even when it is over and not in the list.
  expect(passToShow([later, next], 30 * MINUTE_MS, over)).toBe(over);
  expect(passToShow([over], 20 * MINUTE_MS, null)).toBeNull();
});

test.each([
  ['an unknown orbit', 0, null, false, { kind: 'waiting' }],
  ['a pass that is to come', 999, -3, true, { kind: 'next' }],
  ['its first moment', 1000, 0.1, true, { kind: 'up', rising: true, leftMs: 600_000 }],
  ['its first moment, with the station on the horizon', 1000, 0, true, { kind: 'none' }],
  ['the way down', 1000 + 5 * MINUTE_MS, 50, true, { kind: 'up', rising: false }],
  ['a pass that is over', 1001 + 10 * MINUTE_MS, 1, true, { kind: 'none' }],
])('%s is told as such', (_, now, elevation, ready, status) => {
  // Every row is run against a pass that rises at 1000, so it is highest at 301,000 and sets at
  // 601,000. At 1000 that leaves 600,000 ms.
  const look = elevation === null ? null : { elevation, azimuth: 200 };
  // Members that a row doesn't name, such as the azimuth, aren't compared.
  expect(skyStatus(pass(1000), look, now, ready)).toMatchObject(status);
});

test('a visit from the ISS shows the sky whatever the setting says', () => {
  expect([skyShownMode(null, false), skyShownMode(null, true), skyShownMode('strip', false)]).toEqual([
    'closed',
    'full',
    'strip',
  ]);
});

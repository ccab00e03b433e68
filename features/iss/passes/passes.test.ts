/*
 * Checks the pass search, the orbit, the ground track and the sun and moon formulas against values
 * worked out elsewhere. The station's tests share one set of elements, one place and one day in
 * September 2008, and the expected numbers hold just for that combination. The sun and moon test
 * stands apart, with its own dates and places.
 */
import { expect, test } from 'vitest';
import { unwrapLongitudes } from '../../map-drawing/map-geometry';
import { issFootprintRing, issGroundTrack } from '../ground-track';
import { type IssTle, issLookAngles, issPosition, parseTle, tleEpoch } from '../orbit';
import { moonLook, sunLook } from '../sky/sun-and-moon';
import type { IssPass, SkyDirection } from './iss-pass';
import { currentIssPasses, findIssPass, issPassCrossings, issPassTrack, nextIssPasses } from './pass-search';

const LINES = [
  '1 25544U 98067A   08264.51782528 -.00002182  00000-0 -11606-4 0  2927',
  '2 25544  51.6416 247.4627 0006703 130.5360 325.0288 15.72125391563537',
];
const TLE = parseTle(LINES.join('\n')) as IssTle;
const MUNICH = { latitude: 48.137, longitude: 11.575 };
const MIDNIGHT = Date.UTC(2008, 8, 21);
const on21st = (clock: string) => Date.parse(`2008-09-21T${clock}Z`);

/** Over Munich on that day, as Skyfield, an astronomers' program, finds them for the same elements. */
const KNOWN_PASSES = [
  ['00:39:29', 287.5, '00:44:07', 22.85, 217.6, '00:48:43', 147.4],
  ['02:16:46', 254.8, '02:18:31', 1.23, 233.8, '02:20:15', 212.7],
  ['17:10:24', 186.4, '17:14:17', 9.24, 134.0, '17:18:10', 81.9],
  ['18:44:09', 234.1, '18:49:04', 54.69, 151.1, '18:53:59', 68.5],
  ['20:19:34', 268.3, '20:24:28', 44.38, 350.4, '20:29:22', 72.3],
  ['21:55:13', 287.9, '22:00:08', 44.96, 10.1, '22:05:01', 92.3],
  ['23:30:38', 291.4, '23:35:32', 52.19, 209.3, '23:40:24', 126.9],
] as const;

/**
 * Folds seven differences into one number that must stay below 2. For times that means two
 * seconds, for azimuths two degrees; elevations are multiplied by 20 first, so they may be off by
 * less than 0.1 degree. Azimuths are subtracted without wrapping at north. A missing pass throws
 * at its first field and so fails the test.
 */
function expectPass(pass: IssPass | undefined, known: (typeof KNOWN_PASSES)[number]) {
  const [rise, riseAzimuth, peak, elevation, maxAzimuth, set, setAzimuth] = known;
  const distance = [
    (pass!.riseAt - on21st(rise)) / 1000,
    (pass!.maxAt - on21st(peak)) / 1000,
    (pass!.setAt - on21st(set)) / 1000,
    (pass!.maxElevation - elevation) * 20,
    pass!.riseAzimuth - riseAzimuth,
    pass!.maxAzimuth - maxAzimuth,
    pass!.setAzimuth - setAzimuth,
  ];
  expect(Math.max(...distance.map(Math.abs))).toBeLessThan(2);
}

test('passes are found where others find them', () => {
  const passes = nextIssPasses(TLE, MUNICH, MIDNIGHT, 24, 0);
  expect(passes).toHaveLength(KNOWN_PASSES.length);
  for (const [i, known] of KNOWN_PASSES.entries()) expectPass(passes[i], known);
  // Without a span and a floor the search must drop the passes that peak at 1.23 and 9.24 degrees
  // and keep the other five.
  expect(nextIssPasses(TLE, MUNICH, MIDNIGHT)).toEqual(passes.filter(({ maxElevation }) => maxElevation > 10));
});

test('a pass that is under way is told whole, and found again by its rise', () => {
  const [known] = KNOWN_PASSES;
  // Between the peak at 00:44:07 and the set at 00:48:43. From here the plain search starts the
  // pass at `now`, while currentIssPasses has to reach back to its real rise.
  const now = on21st('00:47:30');
  expect(nextIssPasses(TLE, MUNICH, now, 24, 0)[0]).toMatchObject({ riseAt: now });
  const [underWay, next] = currentIssPasses(TLE, MUNICH, now, 24, 10);
  expectPass(underWay, known);
  // With a floor of 10 degrees the passes at index 1 and 2 are too low, so the next one is index
  // 3.
  expectPass(next, KNOWN_PASSES[3]);
  // A rise may be given somewhat wrong, as after newer elements: 170 seconds off still finds the
  // pass, 190 seconds off doesn't.
  expectPass(findIssPass(TLE, MUNICH, underWay!.riseAt + 170_000) ?? undefined, known);
  expect(findIssPass(TLE, MUNICH, underWay!.riseAt + 190_000)).toBeNull();
  // Seven seconds after the set the first pass is gone from the list.
  expectPass(currentIssPasses(TLE, MUNICH, on21st('00:48:50'), 24, 10)[0], KNOWN_PASSES[3]);
});

test('a pass crosses the elevation line on its way up and down', () => {
  // The second pass above the default floor is the one of 18:44, which peaks at 54.69 degrees: it
  // crosses 10 but doesn't reach 60, hence the null below.
  const pass = nextIssPasses(TLE, MUNICH, MIDNIGHT)[1]!;
  const { upAt, downAt, upAzimuth } = issPassCrossings(TLE, MUNICH, pass, 10)!;
  const elevations = [upAt, downAt].map((at) => issLookAngles(TLE, at, MUNICH)!.elevation);
  // Within 0.05 of 0.05, so both moments lie at 10 to 10.1 degrees, just on the upper side of the
  // line.
  for (const elevation of elevations) expect(elevation - 10).toBeCloseTo(0.05, 1);
  expect(upAzimuth).toBeCloseTo(issLookAngles(TLE, upAt, MUNICH)!.azimuth);
  expect(issPassCrossings(TLE, MUNICH, pass, 60)).toBeNull();

  // A pass cut to 61 seconds has points at 0, 5, up to 60, and then the set itself, though it
  // follows after one second.
  const minute = issPassTrack(TLE, MUNICH, { ...pass, setAt: pass.riseAt + 61_000 });
  expect(minute.map(({ at }) => (at - pass.riseAt) / 1000)).toEqual([
    ...Array.from({ length: 13 }, (_, i) => i * 5),
    61,
  ]);
});

test('the station is followed over the ground, also past the 180th meridian', () => {
  const noon = on21st('12:00:00');
  const below = issPosition(TLE, noon)!;
  expect([below.latitude, below.longitude, below.altitudeKm].map(Math.round)).toEqual([-50, -47, 373]);
  const track = issGroundTrack(TLE, noon);
  expect(track).toHaveLength(94);
  // A track that jumped from 180 to -180 would show a step of nearly 360 degrees here.
  const steps = track.slice(1).map(([longitude], i) => longitude - track[i]![0]);
  expect(Math.max(...steps.map(Math.abs))).toBeLessThan(10);
  expect(unwrapLongitudes([[179, 0], [-179, 1], [179, 2]])).toEqual([[179, 0], [181, 1], [179, 2]]); // biome-ignore format: points

  const ring = issFootprintRing(below.latitude, below.longitude, below.altitudeKm);
  // 72 different points, and the first once more to close the ring.
  expect(ring).toHaveLength(73);
  expect(ring.at(-1)).toEqual(ring[0]);
  // Seen from the edge of its footprint the station stands on the horizon.
  const edges = ring.map(([longitude, latitude]) => issLookAngles(TLE, noon, { latitude, longitude })!.elevation);
  expect(Math.max(...edges.map(Math.abs))).toBeLessThan(0.3);
});

test('orbit elements are read as services and files have them', () => {
  const [line1, line2] = LINES as [string, string];
  // A name line, Windows line ends and trailing blanks are accepted, and the blanks don't end up
  // in the result.
  expect(parseTle(`ISS (ZARYA)             \r\n${line1}\r\n${line2}  \r\n`)).toEqual({
    name: 'ISS (ZARYA)',
    line1,
    line2,
  });
  expect(TLE.name).toBe('ISS');
  // The epoch 08264.51782528 is day 264 of 2008, the 20th of September, and 0.51782528 of a day is
  // 12:25:40.
  expect(new Date(tleEpoch(TLE)).toISOString()).toBe('2008-09-20T12:25:40.104Z');
  // Nothing, a single line, a second line that lacks its last character, and a second line whose
  // satellite number differs from the first.
  const refused = ['', line1, `${line1}\n${line2.slice(0, 68)}`, `${line1}\n${line2.replace('25544', '25545')}`];
  expect(refused.map(parseTle)).toEqual([null, null, null, null]);
});

// From Meeus, "Astronomical Algorithms": right ascension and declination at midnight, and the sidereal time of Greenwich.
test.each([
  ['sun', sunLook, Date.UTC(1992, 9, 13), 198.38083, -7.78507, 21.80243],
  ['moon', moonLook, Date.UTC(1992, 3, 12), 134.68847, 13.768368, 200.44062],
] as const)(
  'the %s stands straight above the place that almanacs give',
  (_, look, time, ascension, latitude, sidereal) => {
    // A light is overhead where the latitude equals its declination and the local sidereal time
    // its right ascension. For the sun that is longitude 198.38 - 21.80 = 176.58.
    const place = { latitude, longitude: ascension - sidereal };
    expect(look(time, place).elevation).toBeGreaterThan(89.7);
    const southOfIt: SkyDirection = look(time, { ...place, latitude: latitude - 40 });
    // Forty degrees further south it stands 50 degrees high. The precision of -0.5 allows about
    // 1.6 degrees, which leaves room for the moon's parallax of some 0.6 at this height.
    expect(southOfIt.elevation).toBeCloseTo(50, -0.5);
    // Due north may come out as 0.1 or 359.9; the cosine is near 1 for both.
    expect(Math.cos((southOfIt.azimuth * Math.PI) / 180)).toBeCloseTo(1, 2);
  },
);

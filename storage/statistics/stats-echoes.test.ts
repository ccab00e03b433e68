/*
 * Checks measureEcho with invented stations on one meridian, so that distances come out as whole
 * degrees of latitude from an origin at 49 degrees.
 */
import { expect, test } from 'vitest';
import { type EchoCopy, measureEcho } from './stats-echoes';

/** One degree of latitude apart from each other, Q0FAR beyond what radio carries. */
const POSITIONS = new Map([
  ['Q0ONE', { latitude: 50, longitude: 8 }],
  ['Q0TWO', { latitude: 51, longitude: 8 }],
  ['Q0GATE', { latitude: 52, longitude: 8 }],
  ['Q0FAR', { latitude: 60, longitude: 8 }],
]);

const copy = (path: string, gated: Partial<EchoCopy> = {}): EchoCopy => ({
  path,
  igate: null,
  qConstruct: null,
  ...gated,
});

// The alias WIDE1 hides the hops beside it but not the reach, and the station's own call in a path
// is no carrier. Q0FAR, 11 degrees away, lies past the longest leg allowed, so it is named but
// adds no distance.
test.each([
  { heard: copy('Q0ONE*'), legs: 1, reach: 1, carriers: ['Q0ONE'] },
  { heard: copy('Q0ONE,Q0TWO*'), legs: 2, reach: 2, carriers: ['Q0ONE', 'Q0TWO'] },
  { heard: copy('Q0ONE,Q0TWO*'), earlier: [copy('Q0ONE*')], legs: 1, reach: 2, carriers: ['Q0TWO'] },
  { heard: copy('Q0ONE*'), earlier: [copy('Q0ONE*')], legs: 0, reach: 1, carriers: [] },
  { heard: copy('WIDE1,Q0TWO*'), legs: 0, reach: 2, carriers: ['Q0TWO'] },
  { heard: copy('Q0OWN,Q0ONE*'), legs: 1, reach: 1, carriers: ['Q0ONE'] },
  { heard: copy('Q0ONE*', { igate: 'q0gate', qConstruct: 'qAR' }), legs: 2, reach: 3, carriers: ['Q0ONE', 'Q0GATE'] },
  { heard: copy('Q0ONE*', { igate: 'Q0GATE', qConstruct: 'qAC' }), legs: 1, reach: 1, carriers: ['Q0ONE'] },
  { heard: copy('Q0FAR*'), legs: 0, reach: 0, carriers: ['Q0FAR'] },
])('a copy by way of $heard.path $heard.qConstruct', ({ heard, earlier = [], legs, reach, carriers }) => {
  const origin = { latitude: 49, longitude: 8 };
  const measure = measureEcho({ origin, originCall: 'Q0OWN', copy: heard, earlier, positions: POSITIONS });
  expect(measure.newLegsM).toHaveLength(legs);
  // The divisor is one degree of latitude in metres; a reach of null reads as 0.
  expect(Math.round((measure.reachM ?? 0) / 111_195)).toBe(reach);
  expect(measure.newCarriers.map(({ call }) => call)).toEqual(carriers);
});

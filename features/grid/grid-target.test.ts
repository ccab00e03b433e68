/*
 * Checks how typed text becomes a target, which station stands in for the device's own place, and
 * how range and heading are worded.
 */
import { expect, test } from 'vitest';
import { unitsFor } from '../../foundation/locale/format-measure';
import { describeGridRange, hereByBeacon, resolveGridTarget } from './grid-target';

/**
 * A null latitude makes the longitude null too, which is a station heard without a position.
 */
const heard = (callsign: string, latitude: number | null, lastPositionAt: number | null = null) => ({
  callsign,
  latitude,
  longitude: latitude && 11,
  lastPositionAt,
});
/**
 * N2CALL-9 was heard after N2CALL-7, so the bare callsign finds it. N1CALLS merely begins like
 * N1CALL and must not match it.
 */
const STATIONS = [
  heard('N2CALL-7', 47, 1000),
  heard('N2CALL-9', 48, 2000),
  heard('AB12', 50),
  heard('N3CALL', null),
  heard('N1CALLS', 1),
  heard('N1CALL-3', null),
  heard('N1CALL-9', 49),
];

test.each([
  [' JN58TD ', 'JN58td'],
  ['jn58td25', 'JN58td25'],
  ['AB12', 'AB12'],
  ['JN', 'tooCoarse'],
  ['  ', 'empty'],
  ['n2call', 'N2CALL-9'],
  ['N2CALL-7', 'N2CALL-7'],
  ['N2CALL-5', 'notHeard N2CALL-5'],
  ['n3call', 'notHeard N3CALL'],
  ['N2CALL/P', 'unreadable'],
  ['N2 CALL', 'unreadable'],
  ['N2CALL-123', 'unreadable'],
])('"%s" is %s', (text, expected) => {
  const lookup = resolveGridTarget(text, STATIONS);
  if (lookup.kind === 'target') {
    const { target } = lookup;
    expect(target.kind === 'grid' ? target.grid : target.callsign).toBe(expected);
  } else {
    expect(lookup.kind === 'notHeard' ? `notHeard ${lookup.callsign}` : lookup.kind).toBe(expected);
  }
});

// N1CALL-3 has no position, which leaves N1CALL-9 to give the place.
test('a device that doesn’t know its place stands where its own station was heard', () => {
  expect(hereByBeacon('N1CALL', STATIONS)).toMatchObject({ callsign: 'N1CALL-9', latitude: 49, grid: 'JN59ma' });
  expect(hereByBeacon('', STATIONS)).toBeNull();
});

// The second heading is about 359.6°, which rounds to 360 and not to 0, and still reads as north.
test.each([
  [{ latitude: 48, longitude: 16 }, { latitude: 48, longitude: 16 }, '0.0 km N', '0° true'],
  [{ latitude: 0, longitude: 0 }, { latitude: 10, longitude: -0.07 }, '1,112.0 km N', '360° true'],
])('from %o to %o it is %s', (here, target, range, heading) => {
  expect(describeGridRange(here, target, unitsFor('metric'))).toEqual({ range, heading });
});

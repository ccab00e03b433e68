/*
 * Checks how stations and objects become marks: which pictures a symbol gets, which mark bears the
 * name of a spot, how large things are drawn and how stations fade with age. Times are counted
 * from the fixed NOW, so no result hangs on when the tests run. Where a shared constant is
 * expected, toBe asks for the same object and not just for equal content.
 */
import { expect, test } from 'vitest';
import type { AprsObject, Station } from '../../storage';
import { buildMarkerFeatures, markerSizing } from './markers';
import { fadeOpacity, NO_FADES, sameFades, stationFades } from './station-fades';
import { symbolImageRef } from './symbol-images';

const MINUTE = 60_000;
const NOW = 1_800_000_000_000;

function station(callsign: string, more: Partial<Station> = {}): Station {
  return {
    callsign,
    latitude: 50,
    longitude: 8,
    symbol: { table: '/', code: '>' },
    lastHeardAt: NOW,
    micEStatus: null,
    pinned: false,
    ...more,
  } as Station;
}

// The numbers in the names are character codes less 33: > is 62 and gives p29, and 3 as the table
// is 51 and gives o18.
test.each([
  ['>', '/', 'p29', null],
  ['S', '\\', 'a50', null],
  ['#', '3', 'a2', 'o18'],
  ['#', 'A', 'a2', 'o32'],
  ['#', '', 'a2', null],
  ['>', undefined, 'p29', null],
])('the pictures of symbol %s in table %s', (code, table, icon, overlay) => {
  expect(symbolImageRef(code, table)).toEqual({ icon, overlay });
});

test('a symbol that is no character of the tables has no picture', () => {
  for (const code of [' ', '', 'ü', undefined]) expect(symbolImageRef(code, '/')).toBeNull();
});

// In steps of 1/6000 degree, 8.00001 rounds to the same 48000 as 8, but 8.0003 to 48002. So Q1A,
// Q1B, Q1C and NET share a spot with the name Q1C +3, and Q1D has its own.
test('objects lie below stations, what has no picture is a dot, and a spot has one name: of who calls for help', () => {
  const stations = [
    station('Q1D', { longitude: 8.0003 }),
    station('Q1B', { symbol: null }),
    station('Q1C', { micEStatus: 'Emergency' }),
    station('Q1A', { longitude: 8.00001 }),
  ];
  const objects = [{ name: 'NET', latitude: 50, longitude: 8, symbol: { table: '7', code: 'n' } } as AprsObject];
  const fades = new Map([['Q1B', 0.7]]);
  const { geojson, needed } = buildMarkerFeatures(stations, objects, { stations: true, objects: true }, fades);
  expect(geojson.features.map(({ properties }) => properties)).toEqual([
    { kind: 'object', icon: 'a77', overlay: 'o22' },
    { kind: 'station', icon: 'p29' },
    { kind: 'station', o: 0.7, plain: 'yes' },
    { kind: 'station', label: 'Q1C +3', alert: 'emergency', icon: 'p29' },
    { kind: 'station', label: 'Q1D', icon: 'p29' },
  ]);
  expect(needed).toEqual(['a77', 'o22', 'p29']);

  const nothing = buildMarkerFeatures(stations, objects, { stations: false, objects: false });
  expect(nothing).toBe(buildMarkerFeatures([], [], { stations: true, objects: true }));
});

// Half the symbol and 2 points more, in units of the text size: with large symbols (33.8 / 2 + 2)
// / 10 = 1.89.
test('labels keep below the symbol at every size', () => {
  expect(markerSizing('normal', 'normal')).toMatchObject({ iconPt: 26, labelPt: 10, labelOffsetEm: 1.5 });
  expect(markerSizing('largest', 'normal')).toMatchObject({ labelFont: 'Noto Sans Medium', labelOffsetEm: 15 / 18 });
  expect(markerSizing('normal', 'large').labelOffsetEm).toBeCloseTo(1.89);
});

test.each([
  [0, 1],
  [30, 1],
  [31, 1],
  [45, 0.9],
  [90, 0.7],
  [150, 0.5],
  [170, 0.4],
  [180, 0.35],
  [600, 0.35],
])('after %i of 180 minutes a station has the opacity %f', (minutes, opacity) => {
  expect(fadeOpacity(minutes * MINUTE, 180 * MINUTE)).toBe(opacity);
});

// Q1LATER, heard a minute after NOW, gets no entry either.
test('who is pinned or in an emergency never fades', () => {
  const lastHeardAt = NOW - 90 * MINUTE;
  const quiet = [
    station('Q1QUIET', { lastHeardAt }),
    station('Q1PIN', { lastHeardAt, pinned: true }),
    station('Q1SOS', { lastHeardAt, micEStatus: 'Emergency' }),
    station('Q1LATER', { lastHeardAt: NOW + MINUTE }),
  ];
  const fades = stationFades(quiet, NOW, null);
  expect([...fades]).toEqual([['Q1QUIET', 0.7]]);
  expect(stationFades(quiet.slice(1), NOW, null)).toBe(NO_FADES);
  expect(sameFades(fades, new Map([['Q1QUIET', 0.7]]))).toBe(true);
  expect(sameFades(fades, new Map([['Q1QUIET', 0.6]]))).toBe(false);
});

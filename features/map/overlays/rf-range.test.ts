/*
 * Checks which stations get a line from one's own position, in what order, and how a line crosses
 * the date line.
 */
import { expect, test } from 'vitest';
import { rangeData, rangeLines } from './rf-range';

test('lines lead to what is on the map and was heard directly, but not to oneself or around the world', () => {
  // A null longitude makes the latitude null too, for a station without a position.
  const at = (callsign: string, longitude: number | null) => ({ callsign, latitude: longitude && 50, longitude });
  const stations = [
    at('q1near', 8.2),
    at('Q1FAR', 20),
    at('Q1TOOFAR', 23),
    at('Q1SAME', 8),
    at('Q1OWN-9', 8.1),
    at('Q1NET', 8.3),
    at('Q1LOST', null),
  ];
  // The spelling differs from the stations' on purpose. At this latitude 12 degrees are about 857
  // km and 15 degrees about 1070 km, so only Q1TOOFAR passes the limit of 1000.
  const heard = ['Q1NEAR', 'q1far', 'Q1TOOFAR', 'Q1SAME', 'Q1OWN-9', 'Q1LOST', 'Q1HIDDEN'].map((callsign) => ({
    callsign,
  }));
  const own = { latitude: 50, longitude: 8 };
  const to = (from: typeof own | null) =>
    rangeLines(from, stations, heard, new Set(['Q1OWN-9'])).map(({ callsign }) => callsign);
  expect([to(own), to(null)]).toEqual([['Q1FAR', 'q1near'], []]);
});

test('a line over the date line is drawn the short way', () => {
  const station = { callsign: 'Q1EAST', latitude: -17, longitude: -179.5 };
  const lines = rangeLines({ latitude: -17, longitude: 179.5 }, [station], [station], new Set());
  expect(rangeData(lines, String).features[0]?.geometry.coordinates).toEqual([[179.5, -17], [180.5, -17]]); // biome-ignore format: points
});

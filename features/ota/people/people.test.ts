/*
 * Checks the way of people from a list of callsigns to places on a map, and the store that keeps
 * those places for each op. Positions are chosen a whole degree apart, so that distances can be
 * worked out by hand, and the store runs on a variable in place of the database.
 */
import { expect, test } from 'vitest';
import { exactPlaces, opPlacesService, readPlacesStore, rememberPlaces } from './op-places';
import { distanceFigure, mergeOtaPeople, type OtaPerson, opDistance, placeOtaPeople } from './placed-people';

const person = (callsign: string, role: OtaPerson['role'], more: Partial<OtaPerson> = {}): OtaPerson => ({
  callsign,
  role,
  grid: null,
  ...more,
});

test('a station is one person, however often and under whichever SSID it called', () => {
  const merged = (...people: readonly OtaPerson[]) =>
    mergeOtaPeople(people).map(({ callsign, role }) => [callsign, role]);
  // The written form with an SSID wins over the bare one, and the stronger role over the weaker.
  expect(merged(person('n1call', 'chasing'), person('N1CALL-7', 'worked'))).toEqual([['N1CALL-7', 'worked']]);
  // Between two SSIDs the first stays; a blank callsign is dropped.
  expect(merged(person('N1CALL-7', 'host'), person('N1CALL-9', 'called'), person(' ', 'host'))).toEqual([
    ['N1CALL-7', 'host'],
  ]);
});

test('people stand where they were heard, or else where the site or their grid square has them', () => {
  const heard = { latitude: 42, longitude: -71 };
  const fix = { latitude: 41, longitude: -71 };
  const people = [
    person('N1CALL', 'host'),
    person('N2CALL', 'worked', { grid: 'FN42', fix }),
    person('N3CALL', 'called', { grid: 'FN42' }),
  ];
  const places = (preferGrid: boolean) =>
    placeOtaPeople(people, (call) => (call === 'N3CALL' ? null : heard), { preferGrid }).map(({ callsign, source }) => [
      callsign,
      source,
    ]);
  // Sorted by rank from "called" up to "host", which is drawn last and so on top.
  expect(places(false)).toEqual([
    ['N3CALL', 'grid'],
    ['N2CALL', 'heard'],
    ['N1CALL', 'heard'],
  ]);
  // With `preferGrid` the site's fix goes before what was heard.
  expect(places(true)[1]).toEqual(['N2CALL', 'server']);

  const placed = placeOtaPeople(people, (call) => (call === 'N1CALL' ? heard : null));
  // Only N2CALL counts: its SSID is ignored, the host isn't measured to itself, and N9CALL has no
  // place. One degree of latitude is about 111.19 km.
  expect(opDistance(placed, ['N2CALL-5', 'N1CALL', 'N9CALL'])).toEqual({ km: expect.closeTo(111.19, 1), counted: 1 });
  expect(opDistance(placed, ['N9CALL'])).toBeNull();
  expect([distanceFigure(10.5, 'metric'), distanceFigure(10_000, 'imperial')]).toEqual([
    { value: '11', unit: 'km' },
    { value: '6,214', unit: 'mi' },
  ]);
  // N3CALL stands in the middle of its square, which isn't worth keeping.
  expect(exactPlaces(placed).map(({ callsign }) => callsign)).toEqual(['N1CALL', 'N2CALL']);
});

test('an op keeps the places of its chasers, and a hundred ops are kept', async () => {
  const at = (callsign: string, latitude = 42) => ({ callsign, latitude, longitude: -71 });
  // Of this store only N3CALL under 7 is usable: N4CALL has no coordinates, "x" is no number, and
  // 8 holds no list.
  let stored: unknown = { 7: [at('N3CALL'), { callsign: 'N4CALL' }], x: [], 8: 'damaged' };
  const service = opPlacesService(() => ({
    readStoredJson: async () => stored,
    writeStoredJson: async (_, value) => {
      stored = value;
    },
  }));
  // As two windows do.
  await Promise.all([service.remember(7, [at('N1CALL')]), service.remember(7, [at('N2CALL'), at('N1CALL', 43)])]);
  // The second call moves N1CALL to 43, and N3CALL, named by neither, stays.
  expect(await service.placesOf(7)).toEqual([at('N1CALL', 43), at('N2CALL'), at('N3CALL')]);

  const hundred = readPlacesStore(Object.fromEntries(Array.from({ length: 100 }, (_, op) => [op + 5, [at('N1CALL')]])));
  expect(rememberPlaces(hundred, 50, [at('N1CALL')])).toBe(hundred);
  // The hundred ops began at 5 to 104; adding 1000 pushes out the oldest, 5.
  const more = Object.keys(rememberPlaces(hundred, 1000, [at('N1CALL')])).map(Number);
  expect([more.length, Math.min(...more), Math.max(...more)]).toEqual([100, 6, 1000]);
});

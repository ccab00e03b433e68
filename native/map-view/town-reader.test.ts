/*
 * Checks which towns are named on single tiles, by running `townsOf` on the packed list of places
 * without a map or a worker. The list is read by a path relative to the working directory.
 */
import { readFileSync } from 'node:fs';
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { townsOf } from './town-reader';

const regions = JSON.parse(String(gunzipSync(readFileSync('public/places.bin'))));
const namesIn = (z: number, x: number, y: number, area: [number, number, number, number][] = []) =>
  townsOf({ z, x, y, named: area }, regions).map(({ tags }) => tags.name);

test('a tile names the largest towns that have room in it, and a deeper one more of them', () => {
  const [europe, bavaria, suburbs] = [namesIn(4, 8, 5), namesIn(8, 136, 88), namesIn(11, 1090, 710)];
  // A tile has 7 × 7 = 49 pieces with at most one name each.
  for (const names of [europe, bavaria, suburbs]) expect(names.length).toBeLessThan(50);
  expect(europe).toEqual(expect.arrayContaining(['Munich', 'Vienna', 'Milan']));
  expect(europe).not.toContain('Freising');
  expect(bavaria).toEqual(expect.arrayContaining(['Munich', 'Freising']));
  expect(suburbs).toContain('Unterföhring');
});

test('where a region has a map of its own no town is named twice', () => {
  // The tile spans 11.25° to about 12.66° east, so this box overlaps it; the next one ends at 7°.
  expect(namesIn(8, 136, 88, [[11, 48, 12, 49]])).toEqual([]);
  expect(namesIn(8, 136, 88, [[5, 45, 7, 47]])).toContain('Munich');
});

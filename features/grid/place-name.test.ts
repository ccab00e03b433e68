/*
 * Checks how an address is worded and which answers are remembered, with a fake lookup in place of
 * the network.
 */
import { expect, test } from 'vitest';
import { createPlaceName, formatPlace, type PlaceOptions } from './place-name';

const MUNICH = { city: 'Munich', subregion: null, region: 'Bavaria', country: 'Germany' };
const NOWHERE = { city: null, subregion: '', region: null, country: null };

// Without a town the subregion takes its place, and without a region the country is added unasked.
test.each<[typeof NOWHERE | typeof MUNICH, PlaceOptions, string | null]>([
  [MUNICH, {}, 'Munich, Bavaria'],
  [MUNICH, { includeCountry: true }, 'Munich, Bavaria, Germany'],
  [MUNICH, { includeCountry: true, regionOnly: true }, 'Bavaria, Germany'],
  [{ ...NOWHERE, subregion: 'X', country: 'Y' } as never, {}, 'X, Y'],
  [NOWHERE, { includeCountry: true }, null],
])('%j with %j is called %s', (address, options, name) => {
  expect(formatPlace(address, options)).toBe(name);
});

test('a place is asked for once, and again after a failure', async () => {
  const asked: number[] = [];
  const name = createPlaceName(async (latitude) => {
    asked.push(latitude);
    if (asked.length === 1) throw new Error('No network');
    return latitude > 0 ? MUNICH : null;
  });
  // The failed first call leaves nothing behind, so the second asks again. 1.0001 rounds to the
  // same key as 1, and the null for -1 is an answer too, so it is kept.
  expect([await name(1, 1), await name(1, 1), await name(1.0001, 1), await name(-1, 1), await name(-1, 1)]).toEqual([
    null,
    'Munich, Bavaria',
    'Munich, Bavaria',
    null,
    null,
  ]);
  expect(asked).toEqual([1, 1, -1]);
});

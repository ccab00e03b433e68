import { readFileSync } from 'node:fs';
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { addressIn } from './gazetteer';

const regions = JSON.parse(String(gunzipSync(readFileSync('public/places.bin'))));

test.each([
  ['a suburb of Munich', 48.1458, 11.625, 'Munich, Bavaria, Germany'],
  ['a village beyond it', 48.19, 11.65, 'Unterföhring, Bavaria, Germany'],
  ['a city that is its own region', 48.2, 16.37, 'Vienna, Austria'],
  ['a forest of Sweden', 66.5, 18.0, 'Norrbotten, Sweden'],
  ['Fiji, from across the date line', -16.8, -179.99, 'Northern, Fiji'],
  ['the Atlantic', 45, -35, ''],
])('%s', (_, latitude, longitude, expected) => {
  const { city, region, country } = addressIn(regions, latitude, longitude) ?? {};
  expect([city, region, country].filter(Boolean).join(', ')).toBe(expected);
});

/*
 * Checks both directions of the gazetteer against the packed list of towns itself: `addressIn`
 * turns positions into names, `townsNamed` turns typed names into positions. Both tables of cases
 * read the same regions, unpacked once when the module loads, so a new list of towns can change
 * what they find.
 */
import { readFileSync } from 'node:fs';
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { addressIn } from './gazetteer';
import { townsNamed } from './town-search';

const regions = JSON.parse(String(gunzipSync(readFileSync('public/places.bin'))));

// Fiji needs the shorter way round: a town at 179.9 is 359,890 thousandths from -179.99, which
// counts as 110.
test.each([
  ['a suburb of Munich', 48.1458, 11.625, 'Munich, Bavaria, Germany'],
  ['a village beyond it', 48.19, 11.65, 'Unterföhring, Bavaria, Germany'],
  ['a city that is its own region', 48.2, 16.37, 'Vienna, Austria'],
  ['a forest of Sweden', 66.5, 18.0, 'Norrbotten, Sweden'],
  ['Fiji, from across the date line', -16.8, -179.99, 'Northern, Fiji'],
  ['the Atlantic', 45, -35, ''],
])('%s', (_, latitude, longitude, expected) => {
  // Null, as in the Atlantic, becomes three missing parts and so an empty string. In the forest
  // only the city is missing, as the nearest town is over 25 km away.
  const { city, region, country } = addressIn(regions, latitude, longitude) ?? {};
  expect([city, region, country].filter(Boolean).join(', ')).toBe(expected);
});

test.each([
  ['Frankfurt', 'Frankfurt am Main', 50.1, 8.7],
  ['münchen', 'Munich', 48.1, 11.6],
  ['Ciudad de México', 'Mexico City', 19.4, -99.1],
  ['Wien', 'Vienna', 48.2, 16.4],
  ['giessen', 'Gießen', 50.6, 8.7],
  ['札幌', 'Sapporo', 43.1, 141.3],
  ['Paris, Texas', 'Paris', 33.7, -95.6],
  ['Athens, GA', 'Athens', 34, -83.4],
  ['Jackson, MI', 'Jackson', 42.2, -84.4],
  ['Boston MA', 'Boston', 42.4, -71.1],
  ['San Francisco CA', 'San Francisco', 37.8, -122.4],
  ['Punta Ca', 'Punta Cana', 18.6, -68.4],
  ['Washington, D.C.', 'Washington, D.C.', 38.9, -77],
  ['Bentong', 'Bentong Town', 3.5, 101.9],
  ['Portland Maine', 'Portland', 43.7, -70.3],
  ['Athens, USA', 'Athens', 34, -83.4],
  ['Bern, CH', 'Bern', 46.9, 7.4],
  ['Bern BE', 'Bern', 46.9, 7.4],
  ['Lich', 'Lich', 50.5, 8.8],
  ['St. Gallen', 'Sankt Gallen', 47.4, 9.4],
  ['L’Aquila', "L'Aquila", 42.4, 13.4],
  ['garmisch partenkirchen', 'Garmisch-Partenkirchen', 47.5, 11.1],
  ['Köln, Deutschland', 'Köln', 50.9, 7],
])('"%s" is found', (typed, town, latitude, longitude) => {
  // Only the first town counts, so these cases hold the ranking as well.
  const [first] = townsNamed(regions, typed);
  // Vienna has no city in its address, being its own region. Zero digits allow less than half a
  // degree, enough to tell one Paris from another.
  expect([first?.address.city ?? first?.address.region, first?.latitude, first?.longitude]).toEqual([
    town,
    expect.closeTo(latitude, 0),
    expect.closeTo(longitude, 0),
  ]);
});

import type { RegionBounds } from '../map-regions/api';
import type { PlaceAddress } from './api';

/**
 * Country code, region, and the names of its towns with "|" between them, from south to north. Then for each town three
 * numbers, in thousandths of a degree: how far north and east of the last one it is, and how far it reaches. At last,
 * for towns that other languages call by other names, which town it is and those names, again with "|" between them.
 */
export type Region = readonly [
  country: string,
  region: string | null,
  towns: string,
  places: readonly number[],
  others: readonly (readonly [town: number, names: string])[],
];

const KM_PER_THOUSANDTH = 0.11132;
/** A town gives its name to what lies around it. */
const TOWN_KM = 25;
/** And tells in which region somebody is who is further out. */
const REGION_KM = 100;
const TURN = 360_000;

/** Names a place after the nearest town. */
export function addressIn(regions: readonly Region[], latitude: number, longitude: number): PlaceAddress | null {
  const [north, east] = [latitude * 1000, longitude * 1000];
  const narrowing = Math.cos((latitude * Math.PI) / 180);
  let nearest = REGION_KM / KM_PER_THOUSANDTH;
  let found: { readonly region: Region; readonly town: number } | null = null;
  for (const region of regions) {
    const places = region[3];
    let [townNorth, townEast] = [0, 0];
    for (let at = 0; at < places.length; at += 3) {
      townNorth += places[at]!;
      townEast += places[at + 1]!;
      const apart = Math.abs(townEast - east);
      const across = Math.min(apart, TURN - apart) * narrowing;
      // From its edge, or the villages around a city would have half of it.
      const distance = Math.hypot(townNorth - north, across) - places[at + 2]!;
      if (distance < nearest) {
        nearest = distance;
        found = { region, town: at / 3 };
      }
    }
  }
  if (!found) return null;
  const isClose = nearest * KM_PER_THOUSANDTH <= TOWN_KM;
  const address = addressOf(found.region, found.town);
  return isClose ? address : { ...address, city: null };
}

/** Where one of a region's towns is. */
export function addressOf([country, region, towns]: Region, index: number): PlaceAddress {
  const town = towns.split('|')[index] ?? null;
  return {
    // Some cities are a region of their own.
    city: town === region ? null : town,
    subregion: null,
    region,
    // The other names are in English, or as the people there write them.
    country: countryNamed(country),
  };
}

const COUNTRIES = new Intl.DisplayNames('en', { type: 'region' });

export function countryNamed(code: string): string | null {
  return COUNTRIES.of(code) ?? null;
}

/** Where nearly all towns of a country are: islands beyond an ocean are left out. */
export function countryIn(regions: readonly Region[], code: string): RegionBounds | null {
  const latitudes: number[] = [];
  const longitudes: number[] = [];
  for (const [country, , , places] of regions) {
    if (country !== code) continue;
    let [north, east] = [0, 0];
    for (let at = 0; at < places.length; at += 3) {
      north += places[at]!;
      east += places[at + 1]!;
      latitudes.push(north / 1000);
      longitudes.push(east / 1000);
    }
  }
  if (latitudes.length === 0) return null;
  const [south, north] = mostOf(latitudes);
  const [west, east] = mostOf(longitudes);
  return [west, south, east, north];
}

function mostOf(degrees: number[]): readonly [from: number, to: number] {
  degrees.sort((one, other) => one - other);
  const few = Math.floor(degrees.length * 0.02);
  return [degrees[few]!, degrees[degrees.length - 1 - few]!];
}

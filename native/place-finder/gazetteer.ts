import type { PlaceAddress } from './api';

/**
 * Country code, region, and the names of its towns with "|" between them. Then for each town three numbers: latitude,
 * longitude and how far it reaches, in hundredths of a degree.
 */
export type Region = readonly [country: string, region: string | null, towns: string, places: readonly number[]];

const KM_PER_HUNDREDTH = 1.1132;
/** A town gives its name to what lies around it. */
const TOWN_KM = 25;
/** And tells in which region somebody is who is further out. */
const REGION_KM = 100;
const TURN = 36_000;

/** Names a place after the nearest town. */
export function addressIn(regions: readonly Region[], latitude: number, longitude: number): PlaceAddress | null {
  const [north, east] = [latitude * 100, longitude * 100];
  const narrowing = Math.cos((latitude * Math.PI) / 180);
  let nearest = REGION_KM / KM_PER_HUNDREDTH;
  let found: { readonly region: Region; readonly town: number } | null = null;
  for (const region of regions) {
    const places = region[3];
    for (let at = 0; at < places.length; at += 3) {
      const apart = Math.abs(places[at + 1]! - east);
      const across = Math.min(apart, TURN - apart) * narrowing;
      // From its edge, or the villages around a city would have half of it.
      const distance = Math.hypot(places[at]! - north, across) - places[at + 2]!;
      if (distance < nearest) {
        nearest = distance;
        found = { region, town: at / 3 };
      }
    }
  }
  if (!found) return null;
  const [country, region, towns] = found.region;
  const town = towns.split('|')[found.town] ?? null;
  const isClose = nearest * KM_PER_HUNDREDTH <= TOWN_KM;
  return {
    // Some cities are a region of their own.
    city: isClose && town !== region ? town : null,
    subregion: null,
    region,
    // The other names are in English, or as the people there write them.
    country: new Intl.DisplayNames('en', { type: 'region' }).of(country) ?? null,
  };
}

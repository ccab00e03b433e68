/*
 * Asks the platform's geocoder through expo-location; a name gives only positions there, so
 * `findTowns` has `findPlace` name each one.
 */
import { geocodeAsync, reverseGeocodeAsync } from 'expo-location';
import type { FindCountry, FindPlace, FindTowns, TownTiles } from './api';

export const findPlace: FindPlace = async (latitude, longitude) =>
  (await reverseGeocodeAsync({ latitude, longitude }))[0] ?? null;

export const findTowns: FindTowns = async (name) => {
  const places = await geocodeAsync(name);
  // Keeps a position without an address, under the name as typed.
  const unknown = { city: name, subregion: null, region: null, country: null };
  // Lookups run together; one that fails rejects the whole search.
  return Promise.all(
    places.map(async ({ latitude, longitude }) => ({
      latitude,
      longitude,
      address: (await findPlace(latitude, longitude)) ?? unknown,
    })),
  );
};

/** The list of towns comes with pages only. A phone knows where it is. */
export const findCountry: FindCountry = async () => null;

export const townTiles: TownTiles = () => null;

import { reverseGeocodeAsync } from 'expo-location';
import type { FindPlace, TownTiles } from './api';

export const findPlace: FindPlace = async (latitude, longitude) =>
  (await reverseGeocodeAsync({ latitude, longitude }))[0] ?? null;

/** The list of towns comes with pages only. */
export const townTiles: TownTiles = () => null;

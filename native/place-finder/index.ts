import { reverseGeocodeAsync } from 'expo-location';
import type { FindPlace } from './api';

export const findPlace: FindPlace = async (latitude, longitude) =>
  (await reverseGeocodeAsync({ latitude, longitude }))[0] ?? null;

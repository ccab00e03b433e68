import type { OtaPlacedPerson } from './placed-people';
import { unbuilt } from './unbuilt';

/** Where a chaser was during an op. */
export interface OtaOpPlace {
  readonly callsign: string;
  readonly latitude: number;
  readonly longitude: number;
}

/** What is worth remembering of the people on an op; grid squares are known anyway. */
export const exactPlaces: (placed: readonly OtaPlacedPerson[]) => readonly OtaOpPlace[] = unbuilt;

import type { Station } from '../../storage';
import type { OtaFillValues } from './fill-ins';
import type { DayPart, OtaPlace, OtaReach } from './places';
import { unbuilt } from './unbuilt';

/** The station at the other end of a contact. */
export interface OtaOtherStation {
  readonly callsign: string;
  readonly station: Station | null;
  readonly grid: string | null;
  readonly country: string | null;
}

export const useOwnPlace: () => OtaPlace | null = unbuilt;
/** "120 km NE". */
export const useReachWords: () => (reach: OtaReach | null) => string | null = unbuilt;
export const useDayPartWords: () => (part: DayPart) => string = unbuilt;
/** The first name of a station, from what WHO-IS has answered before. */
export const useKnownNames: () => (callsign: string) => string | null = unbuilt;
export const useOtaFillValues: (other: OtaOtherStation | null) => OtaFillValues = unbuilt;

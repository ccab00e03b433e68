import type { OtaPerson } from './placed-people';
import { unbuilt } from './unbuilt';

/** The people whom a screen hands to the map. */
export interface OtaMapFocus {
  readonly token: string;
  readonly title: string;
  readonly people: readonly OtaPerson[];
  readonly preferGrid: boolean;
}

/** Answers the token that the map's route takes as its parameter "ota". */
export const openOtaMapFocus: (
  title: string,
  people: readonly OtaPerson[],
  options?: { readonly preferGrid?: boolean },
) => string = unbuilt;
export const refreshOtaMapFocus: (token: string, people: readonly OtaPerson[]) => void = unbuilt;
export const clearOtaMapFocus: () => void = unbuilt;
export const getOtaMapFocus: () => OtaMapFocus | null = unbuilt;
export const useOtaMapFocus: (token: string | null | undefined) => OtaMapFocus | null = unbuilt;

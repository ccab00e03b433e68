import type { OtaOpPlace } from './op-places';
import { unbuilt } from './unbuilt';

/** The remembered places of the op that began then; none until they are read. */
export const useOpPlaces: (startedAt: number | null) => readonly OtaOpPlace[] = unbuilt;
/** Keeps these places with the op that began then. */
export const useSaveOpPlaces: () => (startedAt: number, places: readonly OtaOpPlace[]) => void = unbuilt;

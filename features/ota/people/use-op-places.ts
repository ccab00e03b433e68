import { useStation } from '../../../engine/use-station';
import { useAnswer } from '../../stations/use-answer';
import type { OtaOpPlace } from './op-places';

const NONE: { readonly startedAt: number | null; readonly places: readonly OtaOpPlace[] } = {
  startedAt: null,
  places: [],
};

/** The remembered places of the op that began then; none until they are read. */
export function useOpPlaces(startedAt: number | null): readonly OtaOpPlace[] {
  const { opPlaces } = useStation();
  const ask = async (at: number) => ({ startedAt: at, places: await opPlaces.placesOf(at) });
  const answer = useAnswer('ota.places', startedAt === null ? null : () => ask(startedAt), [startedAt, opPlaces], NONE);
  return answer.startedAt === startedAt ? answer.places : NONE.places;
}

/** Keeps these places with the op that began then. */
export function useSaveOpPlaces(): (startedAt: number, places: readonly OtaOpPlace[]) => void {
  const { opPlaces } = useStation();
  return (startedAt, places) => {
    if (places.length > 0) void opPlaces.remember(startedAt, places);
  };
}

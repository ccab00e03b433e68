/*
 * Gives a component the station's receiving state as a snapshot.
 */
import { useStation } from '../../engine/use-station';
import { useSnapshot } from '../../seam/use-snapshot';
import type { SstvState } from './sstv-state';

export function useSstv(): SstvState {
  return useSnapshot(useStation().sstv.receiving);
}

/*
 * Gives components the station's CW state as a snapshot that updates.
 */
import { useStation } from '../../engine/use-station';
import { useSnapshot } from '../../seam/use-snapshot';
import type { CwState } from './cw-service';

export function useCw(): CwState {
  return useSnapshot(useStation().cw.state);
}

import { useStation } from '../../../engine/use-station';
import { useSnapshot } from '../../../seam/use-snapshot';
import type { GpsReceiverSnapshot } from './gps-setting';

/** The GPS receiver of the station's computer; null where there can't be one, as on a phone. */
export function useGpsReceiver(): GpsReceiverSnapshot | null {
  return useSnapshot(useStation().gps.receiver);
}

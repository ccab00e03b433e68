import { NO_FEATURES } from '../../engine/features';
import { STATION_FEATURES } from '../../engine/station-features';

/** Whether this station sends beacons: what controls them shows only then. */
export const CAN_BEACON = STATION_FEATURES.beacons !== NO_FEATURES.beacons;

import { beaconsAt } from '../features/beacon/beacon-controller';
import { trafficMeter } from '../features/dashboard/traffic-meter';
import { stationLocation } from '../features/location/station-location';
import { DEVICE_IDS } from '../features/stations/device-ids';
import { type EngineFeatures, NO_FEATURES } from './features';
import { REPORTS } from './reports';

/** What this station runs besides its engine. A feature joins by its line here. */
export const STATION_FEATURES: EngineFeatures = {
  ...NO_FEATURES,
  reports: REPORTS,
  location: stationLocation.feature,
  beacons: beaconsAt(stationLocation.forBeacons),
  deviceIds: DEVICE_IDS,
  meter: trafficMeter,
};

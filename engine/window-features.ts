import { SERVICES } from '../features/services/services-feature';
import { DEVICE_IDS } from '../features/stations/device-ids';
import type { WindowFeatures } from './window-engine';

/** What a window works out by itself. It never loads the engine, so these stand apart from the station's features. */
export const WINDOW_FEATURES: WindowFeatures = {
  services: SERVICES,
  deviceIds: DEVICE_IDS,
};

import { NO_SERVICES_FEATURE } from './features/services';
import { NO_DEVICE_ID_FEATURE } from './features/stations';
import type { WindowFeatures } from './window-engine';

/** What a window works out by itself. It never loads the engine, so these stand apart from the station's features. */
export const WINDOW_FEATURES: WindowFeatures = {
  services: NO_SERVICES_FEATURE,
  deviceIds: NO_DEVICE_ID_FEATURE,
};

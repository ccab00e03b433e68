import { type EngineFeatures, NO_FEATURES } from './features';

/** What this station runs besides its engine. A feature joins by its line here. */
export const STATION_FEATURES: EngineFeatures = {
  ...NO_FEATURES,
};

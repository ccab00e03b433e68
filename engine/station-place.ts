import { heardPlace } from '../features/iss/heard-place';
import type { LatLon } from '../foundation/great-circle';
import type { Holdings } from './holdings';
import { stationIdentity } from './station-identity';

/** From where the station looks at the sky. Without a place of its own, it is where others have heard it. */
export function stationPlace({ features, stations, config }: Holdings): LatLon | null {
  return features.location.cachedFix() ?? heardPlace(stations.get().stations, stationIdentity(config).call);
}

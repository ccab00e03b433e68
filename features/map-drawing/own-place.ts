import type { FeatureCollection } from '../../native/map-view/api';
import { collection, feature } from './geojson';
import { circleRing } from './map-geometry';

export interface UserPosition {
  readonly latitude: number;
  readonly longitude: number;
  /** In metres. */
  readonly accuracy?: number | null;
}

/** The dot that marks where the user is. */
export function ownPoint(own: UserPosition | null): FeatureCollection | null {
  return own && collection(feature('Point', [own.longitude, own.latitude]));
}

/** The circle in which the user is. */
export function accuracyArea(own: UserPosition | null): FeatureCollection | null {
  if (!own?.accuracy || own.accuracy < 0) return null;
  return collection(feature('Polygon', [circleRing(own.latitude, own.longitude, own.accuracy)]));
}

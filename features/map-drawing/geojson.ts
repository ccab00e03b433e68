/*
 * Builds the GeoJSON objects that map layers draw, with geometry type and coordinates matched at
 * the call.
 */
import type { Feature, FeatureCollection, Geometry } from '../../native/map-view/api';

export const NO_FEATURES: FeatureCollection = { type: 'FeatureCollection', features: [] };

export function feature<Type extends Geometry['type']>(
  type: Type,
  coordinates: Extract<Geometry, { readonly type: Type }>['coordinates'],
  properties: Feature['properties'] = {},
): Feature {
  // TypeScript can't tie a generic type to its coordinates here; the signature already has.
  return { type: 'Feature', properties, geometry: { type, coordinates } as Geometry };
}

export function collection(...features: readonly Feature[]): FeatureCollection {
  return { type: 'FeatureCollection', features };
}

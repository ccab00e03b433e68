import type { AprsObject, Station, TrackPoint, WorldPoint } from '../../storage';
import type { LngLat } from './map-geometry';

/** One thing on the map that a tap can pick. */
export type MapTarget =
  | { readonly kind: 'station'; readonly station: Station }
  | { readonly kind: 'object'; readonly object: AprsObject }
  /** What only the back-end knows. */
  | { readonly kind: 'world'; readonly point: WorldPoint }
  /** A station by a place where it has been. */
  | { readonly kind: 'trail'; readonly station: Station; readonly at: LngLat };

/** What a tap on the map was meant for. */
export type Tapped =
  | MapTarget
  /** A report of the selected station. */
  | { readonly kind: 'report'; readonly point: TrackPoint }
  /** A place that was pressed long. */
  | { readonly kind: 'place'; readonly at: LngLat }
  | { readonly kind: 'nothing' };

/** Two targets with the same key are the same. */
export function targetKey(target: MapTarget): string {
  switch (target.kind) {
    case 'station':
      return `sta:${target.station.callsign}`;
    case 'object':
      return `obj:${target.object.name}`;
    case 'world':
      return `wld:${target.point.id}`;
    case 'trail':
      return `trl:${target.station.callsign}`;
  }
}

/** Null for a station or object that has told no position. */
export function targetPosition(target: MapTarget): LngLat | null {
  if (target.kind === 'trail') return target.at;
  if (target.kind === 'world') return [target.point.longitude, target.point.latitude];
  const { latitude, longitude } = target.kind === 'object' ? target.object : target.station;
  return latitude === null || longitude === null ? null : [longitude, latitude];
}

import type { AppEngine, StationsView } from '../../engine/app-engine';
import type { AprsObject, Station, TrackPoint } from '../../storage';
import { type LngLat, quickDistanceMetres } from '../map-drawing/map-geometry';
import { objectMatches, stationMatches } from '../packets/view-filter-matching';
import type { OriginLink } from './canvas/map-content';

/** Where each station was last heard by way of the origin that the filter asks for; null while every way counts. */
export type OriginPositions = ReadonlyMap<string, TrackPoint> | null;

interface ShownOnMap {
  readonly stations: readonly Station[];
  readonly objects: readonly AprsObject[];
  /** For stations that are now somewhere else than where that origin placed them. */
  readonly originLinks: readonly OriginLink[];
}

/** A shorter line would lie under the symbol. */
const LINK_METRES = 60;

/** What of all that was heard passes the filter and has told where it is. */
export function shownOnMap(
  { stations, objects }: StationsView,
  { viewFilter, viaIssStations }: Pick<AppEngine, 'viewFilter' | 'viaIssStations'>,
  origins: OriginPositions,
  now: number,
): ShownOnMap {
  const viaIss = (callsign: string) => viaIssStations.has(callsign.toUpperCase());
  const shown: Station[] = [];
  const originLinks: OriginLink[] = [];
  for (const station of stations) {
    const to = lngLatOf(station);
    if (!to || !stationMatches(viewFilter, station, now, viaIss)) continue;
    if (origins) {
      const origin = origins.get(station.callsign);
      if (!origin) continue;
      const from: LngLat = [origin.longitude, origin.latitude];
      if (quickDistanceMetres(from[1], from[0], to[1], to[0]) >= LINK_METRES) {
        originLinks.push({ callsign: station.callsign, from, to });
      }
    }
    shown.push(station);
  }
  return {
    stations: shown,
    objects: objects.filter((object) => lngLatOf(object) && objectMatches(viewFilter, object, now)),
    originLinks,
  };
}

export function lngLatOf({ latitude, longitude }: Pick<Station, 'latitude' | 'longitude'>): LngLat | null {
  return latitude === null || longitude === null ? null : [longitude, latitude];
}

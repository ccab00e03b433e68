/*
 * Draws lines from one's own position to the stations heard directly, each labelled with its
 * distance. `rangeLines` picks and sorts the stations, `rangeData` turns the result into features,
 * and `rfRangeLayers` styles the source they go into. The label text is settled in the data, so a
 * different distance format needs new data but no new layers.
 */
import { distanceKm, type LatLon } from '../../../foundation/great-circle';
import type { FeatureCollection, StyleLayer } from '../../../native/map-view/api';
import type { HeardDirect, Station } from '../../../storage';
import { collection, feature } from '../../map-drawing/geojson';
import { type LngLat, unwrapLongitudes } from '../../map-drawing/map-geometry';
import { LABEL_MIN_ZOOM } from '../../map-drawing/markers';
import { lngLatOf } from '../shown-stations';

export const RF_RANGE_SOURCE = 'rf-range';

/** A straight line to a station that the own radio has heard without a digipeater. */
interface RangeLine {
  readonly callsign: string;
  readonly from: LngLat;
  readonly to: LngLat;
  readonly km: number;
}

/** Whoever is further away wasn't heard directly, or isn't where it says. */
const LONGEST_KM = 1000;

/** The longest first. The own callsigns are in capitals. */
export function rangeLines(
  own: LatLon | null,
  stations: readonly Pick<Station, 'callsign' | 'latitude' | 'longitude'>[],
  heardDirect: readonly Pick<HeardDirect, 'callsign'>[],
  ownCallsigns: ReadonlySet<string>,
): readonly RangeLine[] {
  if (!own || heardDirect.length === 0) return [];
  // Both lists are compared in capitals, as they may spell a callsign differently. `ownCallsigns`
  // is taken as it is, so lower case in there would never match.
  const direct = new Set(heardDirect.map(({ callsign }) => callsign.toUpperCase()));
  const lines: RangeLine[] = [];
  for (const station of stations) {
    const callsign = station.callsign.toUpperCase();
    const to = lngLatOf(station);
    if (!to || !direct.has(callsign) || ownCallsigns.has(callsign)) continue;
    const km = distanceKm(own, { latitude: to[1], longitude: to[0] });
    // A distance of zero would give a line without length. Exactly 1000 km still counts.
    if (km > 0 && km <= LONGEST_KM) {
      // The callsign keeps the station's own spelling; capitals serve only for comparing.
      lines.push({ callsign: station.callsign, from: [own.longitude, own.latitude], to, km });
    }
  }
  return lines.sort((a, b) => b.km - a.km);
}

/**
 * Unwrapping keeps a line from going around the world: from 179.5 to -179.5 it ends at 180.5, one
 * degree on instead of 359 back.
 */
export function rangeData(lines: readonly RangeLine[], distance: (km: number) => string): FeatureCollection {
  return collection(
    ...lines.map(({ callsign, from, to, km }) =>
      feature('LineString', unwrapLongitudes([from, to]), { callsign, label: distance(km) }),
    ),
  );
}

/**
 * Labels sit at the middle of their line from `LABEL_MIN_ZOOM` on, and give way where they would
 * overlap.
 */
export function rfRangeLayers(color: string, halo: string): readonly StyleLayer[] {
  const source = RF_RANGE_SOURCE;
  return [
    {
      id: 'rf-range-line',
      type: 'line',
      source,
      layout: { 'line-cap': 'round' },
      paint: { 'line-color': color, 'line-width': 1.4, 'line-opacity': 0.7 },
    },
    {
      id: 'rf-range-label',
      type: 'symbol',
      source,
      minzoom: LABEL_MIN_ZOOM,
      layout: {
        'text-field': ['get', 'label'],
        'text-font': ['Noto Sans Regular'],
        'text-size': 10,
        'symbol-placement': 'line-center',
        'text-allow-overlap': false,
      },
      paint: { 'text-color': color, 'text-halo-color': halo, 'text-halo-width': 1.6 },
    },
  ];
}

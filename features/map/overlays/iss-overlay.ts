/*
 * Turns an orbit into a map overlay and the point on the ground that goes with it. Position and
 * track are worked out on separate timers and then merged into one collection, where the `kind`
 * property tells each style layer which feature is its own. Data and layers are memoized apart, so
 * a new position leaves the style alone and a new theme leaves the features alone. Without an
 * orbit, both the overlay and the position are null.
 */
import { useEffect, useMemo, useState } from 'react';
import { timeOfDay } from '../../../foundation/time/timing';
import type { Feature, MapOverlay, StyleLayer } from '../../../native/map-view/api';
import type { ColorRoles } from '../../../ui/theme';
import { issFootprintRing, issGroundTrack } from '../../iss/ground-track';
import { type IssSubPoint, type IssTle, issPosition } from '../../iss/orbit';
import { collection, feature } from '../../map-drawing/geojson';
import type { LngLat } from '../../map-drawing/map-geometry';
import type { MarkerSizing } from '../../map-drawing/markers';
import { symbolImageRef } from '../../map-drawing/symbol-images';

/**
 * In two seconds the station moves on by roughly 15 km over the ground, while its track changes
 * little within a minute.
 */
const POSITION_MS = 2000;
const TRACK_MS = 60_000;

/** The symbol that the space station's own packets carry. */
export const ISS_PICTURE = symbolImageRef('S', '\\')!.icon;

export interface IssOverlay {
  readonly overlay: MapOverlay | null;
  readonly position: IssSubPoint | null;
}

/** The space station, the part of the earth that hears it, and where it goes next. */
export function useIssOverlay(orbit: IssTle | null, colors: ColorRoles, sizing: MarkerSizing): IssOverlay {
  // The functions passed here must keep their identity between renders. An inline arrow would
  // restart the effect, and its immediate `setResult`, after each render.
  const position = useNow(orbit, POSITION_MS, issPosition);
  const track = useNow(orbit, TRACK_MS, issGroundTrack);
  const layers = useMemo(() => issLayers(colors, sizing), [colors, sizing]);
  // A missing track counts as empty, so the station can show without it. A missing position leaves
  // nothing to draw.
  const data = useMemo(() => position && collection(...issFeatures(position, track ?? [])), [position, track]);
  return { overlay: useMemo(() => data && { id: 'iss', data, layers }, [data, layers]), position };
}

/** What an orbit gives now, worked out again after each period. */
function useNow<Result>(
  tle: IssTle | null,
  periodMs: number,
  work: (tle: IssTle, now: number) => Result,
): Result | null {
  const [result, setResult] = useState<Result | null>(null);
  // Works out a result at once, so nobody waits a whole period for the first one. A new orbit
  // clears the old timer first.
  useEffect(() => {
    if (!tle) return;
    const show = () => setResult(work(tle, timeOfDay()));
    show();
    const timer = setInterval(show, periodMs);
    return () => clearInterval(timer);
  }, [tle, periodMs, work]);
  // The state keeps its last result after the orbit has gone, so the orbit is checked here too.
  return tle && result;
}

/**
 * GeoJSON wants longitude first, a polygon as a list of rings, and at least two points in a line,
 * hence the check on the track's length.
 */
function issFeatures({ latitude, longitude, altitudeKm }: IssSubPoint, track: readonly LngLat[]): readonly Feature[] {
  return [
    feature('Polygon', [issFootprintRing(latitude, longitude, altitudeKm)], { kind: 'footprint' }),
    feature('Point', [longitude, latitude], { kind: 'iss' }),
    ...(track.length > 1 ? [feature('LineString', track, { kind: 'track' })] : []),
  ];
}

/**
 * Later layers are painted over earlier ones: footprint, track, dot, symbol, then label.
 */
function issLayers({ text, mapHalo }: ColorRoles, sizing: MarkerSizing): readonly StyleLayer[] {
  const source = 'iss';
  const only = (kind: string) => ['==', ['get', 'kind'], kind];
  // `text-offset` counts in ems, so points are divided by this same size. With an icon of 24 and a
  // label of 11 + 1, (12 - 2) / 12 gives 0.83 em, or 10 points below the centre.
  const labelPt = sizing.labelPt + 1;
  return [
    {
      id: 'iss-footprint-fill',
      type: 'fill',
      source,
      filter: only('footprint'),
      paint: { 'fill-color': text, 'fill-opacity': 0.05 },
    },
    {
      id: 'iss-footprint-line',
      type: 'line',
      source,
      filter: only('footprint'),
      paint: { 'line-color': text, 'line-width': 1.2, 'line-opacity': 0.4, 'line-dasharray': [3, 3] },
    },
    {
      id: 'iss-track',
      type: 'line',
      source,
      filter: only('track'),
      layout: { 'line-cap': 'round', 'line-join': 'round' },
      paint: { 'line-color': text, 'line-width': 1.5, 'line-opacity': 0.45, 'line-dasharray': [1, 2.5] },
    },
    {
      id: 'iss-dot',
      type: 'circle',
      source,
      filter: only('iss'),
      paint: { 'circle-radius': sizing.iconPt / 2 + 2, 'circle-color': mapHalo, 'circle-opacity': 0.85 },
    },
    {
      id: 'iss-symbol',
      type: 'symbol',
      source,
      filter: only('iss'),
      layout: {
        'icon-image': ISS_PICTURE,
        'icon-size': sizing.iconSize,
        'icon-anchor': 'center',
        'icon-allow-overlap': true,
        'icon-ignore-placement': true,
      },
    },
    {
      id: 'iss-label',
      type: 'symbol',
      source,
      filter: only('iss'),
      layout: {
        'text-field': 'ISS',
        'text-font': [sizing.labelFont],
        'text-size': labelPt,
        'text-anchor': 'top',
        'text-offset': [0, (sizing.iconPt / 2 - 2) / labelPt],
        'text-allow-overlap': true,
        'text-ignore-placement': true,
      },
      paint: { 'text-color': text, 'text-halo-color': mapHalo, 'text-halo-width': sizing.haloWidth },
    },
  ];
}

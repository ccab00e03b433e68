import type { AprsObject, Station } from '../../storage';
import {
  cosOfDegrees,
  type LngLat,
  METRES_PER_DEGREE_EAST,
  METRES_PER_DEGREE_NORTH,
  metresPerPoint,
  zoomForResolution,
} from './map-geometry';
import type { MapTarget } from './map-target';

/** Brings a station or object into the part of the map that the sheet leaves free. Carried out once for each token. */
export type FocusRequest =
  | { readonly token: number; readonly station: Station; readonly at?: LngLat }
  | { readonly token: number; readonly object: AprsObject };

export interface CameraRequest {
  readonly token: number;
  readonly center: LngLat;
  readonly zoom: number;
}

/** The last view that the map came to rest at. */
export interface CanvasView {
  readonly center: LngLat;
  readonly zoom: number;
  /** In degrees. */
  readonly bearing: number;
}

export interface CanvasSize {
  readonly width: number;
  readonly height: number;
}

/** A map that has been laid out, and where it came to rest. */
export type SettledView = Omit<CanvasView, 'bearing'> & CanvasSize;

/** How much of the map's height the sheet covers. */
export const SHEET_SHARE = { collapsed: 0.2, expanded: 0.62 } as const;

/** How far a panel and the controls reach over the map from its sides. */
export interface CoveredSides {
  readonly left: number;
  readonly right: number;
}

const NO_PANEL: CoveredSides = { left: 0, right: 0 };

const FIT_MARGIN_PT = 48;
/** Routes that reach further than this much of a zoom out are left to the user. */
const FIT_MAX_ZOOM_OUT = 1.25;

/** What a request wants to see; null for a station or object without a position. */
export function focusTarget(request: FocusRequest): MapTarget {
  if ('object' in request) return { kind: 'object', object: request.object };
  const { station, at } = request;
  return at ? { kind: 'trail', station, at } : { kind: 'station', station };
}

/** Where the camera has to look for a place to stand in the middle of what is left free. */
export function liftedCenter(
  place: LngLat,
  view: Omit<CanvasView, 'center'>,
  height: number,
  share: number,
  { left, right } = NO_PANEL,
): LngLat {
  const [longitude, latitude] = place;
  const halfAPoint = metresPerPoint(view.zoom, latitude) / 2;
  const [across, down] = [(right - left) * halfAPoint, height * share * halfAPoint];
  const bearing = (view.bearing * Math.PI) / 180;
  const east = across * Math.cos(bearing) - down * Math.sin(bearing);
  const north = -across * Math.sin(bearing) - down * Math.cos(bearing);
  return [
    longitude + east / (METRES_PER_DEGREE_EAST * cosOfDegrees(latitude)),
    latitude + north / METRES_PER_DEGREE_NORTH,
  ];
}

/** The view that shows all of these lines, or null when the camera had better stay where it is. */
export function fittedView(
  lines: readonly (readonly LngLat[])[],
  view: CanvasView,
  { width, height }: CanvasSize,
  share: number,
  sides = NO_PANEL,
): Pick<CanvasView, 'center' | 'zoom'> | null {
  const points = lines.flat();
  const [west, east] = rangeOf(points.map(([longitude]) => longitude));
  const [south, north] = rangeOf(points.map(([, latitude]) => latitude));
  const latitude = (south + north) / 2;
  const roomAcross = width - sides.left - sides.right - 2 * FIT_MARGIN_PT;
  const roomAlong = height * (1 - share) - 2 * FIT_MARGIN_PT;
  if (points.length === 0 || roomAcross <= 0 || roomAlong <= 0) return null;

  const across = (east - west) * METRES_PER_DEGREE_EAST * cosOfDegrees(latitude);
  const along = (north - south) * METRES_PER_DEGREE_NORTH;
  const resolution = Math.max(across / roomAcross, along / roomAlong);
  const wanted = resolution === 0 ? view.zoom : zoomForResolution(resolution, latitude);
  if (wanted < view.zoom - FIT_MAX_ZOOM_OUT) return null;
  const zoom = Math.min(wanted, view.zoom);
  const middle: LngLat = [(west + east) / 2, latitude];
  return { center: liftedCenter(middle, { zoom, bearing: view.bearing }, height, share, sides), zoom };
}

function rangeOf(values: readonly number[]): readonly [lowest: number, highest: number] {
  return [Math.min(...values), Math.max(...values)];
}

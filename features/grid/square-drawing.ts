/*
 * Turns the own position and a target into map features, and supplies the layers that style them.
 * drawnFor collects small drawings, each with its features and the points that must be in view,
 * and joins them into one. The extent then goes to viewOf for the camera, while the features
 * belong in the source that the layers read. The `part` and `whose` properties link the two sides:
 * a layer picks its features by `part` and mostly its colour by `whose`, so a renamed value has to
 * change in both.
 */
import { degrees, halfTurn, type LatLon, radians } from '../../foundation/great-circle';
import type { Feature, StyleLayer } from '../../native/map-view/api';
import { type MapFitView, TILE_SIZE, viewForPoints } from '../map-drawing/fit-view';
import { feature } from '../map-drawing/geojson';
import type { LngLat } from '../map-drawing/map-geometry';
import type { GridPrecision } from './graticule';
import type { GridHere, GridTarget } from './grid-target';
import { cellOf, toGrid } from './maidenhead';

// The own square and another one on a map, with the way between them.

export interface GridSquareDrawing {
  readonly features: readonly Feature[];
  /** The map shows all of them. */
  readonly extent: readonly LatLon[];
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * The layers look their data up under this id, so the source has to be added to the map by the
 * same one.
 */
export const GRID_SQUARE_SOURCE = 'grid-square';

const FIT = { margin: 64, maxZoom: 15 } as const;

export function drawnFor(own: GridHere | null, target: GridTarget | null): GridSquareDrawing {
  // Only locators of equal length can match, so a target JO40 around an own JO40hc still gets its
  // own cell.
  const isSameSquare = own !== null && target !== null && own.grid.toUpperCase() === target.grid.toUpperCase();
  const path = own && target ? pathBetween(own, target) : [];
  // A station in the own square loses only its cell and keeps its dot and callsign. The points of
  // the path count towards the extent as well, since the arc can bend further north or south than
  // both of its ends. Their longitudes are first brought back into the usual range, such as 190 to
  // -170, to agree with those of the other parts.
  const parts: readonly GridSquareDrawing[] = [
    ...(own ? [square(own.grid, 'own'), spot('dot', own, { whose: 'own' })] : []),
    ...(target && !isSameSquare ? [square(target.grid, 'target')] : []),
    ...(target?.kind === 'station' ? [spot('dot', target, { whose: 'target', label: target.callsign })] : []),
    ...(target?.kind === 'grid' ? [spot('ring', target, { whose: 'target' })] : []),
    {
      features: path.length > 0 ? [feature('LineString', path, { part: 'path' })] : [],
      extent: path.map(([longitude, latitude]) => ({ latitude, longitude: halfTurn(longitude) })),
    },
  ];
  return { features: parts.flatMap(({ features }) => features), extent: parts.flatMap(({ extent }) => extent) };
}

function square(grid: string, whose: 'own' | 'target'): GridSquareDrawing {
  // A station's grid may be empty, which is no locator; then there is no cell to draw, though its
  // dot still is.
  const cell = cellOf(grid);
  if (!cell) return { features: [], extent: [] };
  const { west, east, south, north } = cell;
  // A GeoJSON ring has to end on the point where it began, and an outer one runs counterclockwise.
  const outline: readonly LngLat[] = [
    [west, south],
    [east, south],
    [east, north],
    [west, north],
    [west, south],
  ];
  // The name hangs on the middle of the northern edge. Two opposite corners are enough to span the
  // cell for the extent.
  return {
    features: [
      feature('Polygon', [outline], { part: 'cell', whose }),
      feature('Point', [(west + east) / 2, north], { part: 'cellName', whose, label: grid }),
    ],
    extent: [
      { latitude: south, longitude: west },
      { latitude: north, longitude: east },
    ],
  };
}

/**
 * Map coordinates put longitude first, unlike LatLon.
 */
function spot(part: 'dot' | 'ring', { latitude, longitude }: LatLon, properties: Feature['properties']) {
  const extent = [{ latitude, longitude }];
  return { features: [feature('Point', [longitude, latitude], { part, ...properties })], extent };
}

/** The shortest way over the earth, a point for each degree of it. It runs on past the date line. */
export function pathBetween(from: LatLon, to: LatLon): readonly LngLat[] {
  const [a, b] = [vectorOf(from), vectorOf(to)];
  // Half the straight line between two points on a unit sphere is the sine of half the angle
  // between them. For a quarter of the way round, the line is 1.414 long, half of it 0.707, and
  // the angle 90°.
  const half = Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]) / 2;
  // Rounding may take the half just over 1 for opposite points, where the arcsine would be NaN.
  const angle = 2 * Math.asin(Math.min(1, half));
  // The same place, or the other side of the earth, to which every way is the shortest.
  const steps = Math.sin(angle) < 1e-6 ? 1 : Math.max(1, Math.ceil(degrees(angle)));
  const path: LngLat[] = [[from.longitude, from.latitude]];
  for (let i = 1; i <= steps; i++) {
    // The last point is the target itself, free of rounding. With a single step `between` is not
    // called at all, which matters because its weights nearly vanish or cancel out when the places
    // coincide or are opposite.
    const [longitude, latitude] = i === steps ? [to.longitude, to.latitude] : between(a, b, angle, i / steps);
    const before = path.at(-1)![0];
    // Shifts by whole turns until the point is within 180° of the one before. After 179, a
    // longitude of -179 differs by -358, which rounds to -1 turn and gives 181; otherwise the line
    // would run back across the whole map.
    path.push([longitude - 360 * Math.round((longitude - before) / 360), latitude]);
  }
  return path;
}

type Vector = readonly [x: number, y: number, z: number];

/**
 * A point on the unit sphere: x points to 0° N 0° E, z to the north pole.
 */
function vectorOf({ latitude, longitude }: LatLon): Vector {
  const [lat, lon] = [radians(latitude), radians(longitude)];
  return [Math.cos(lat) * Math.cos(lon), Math.cos(lat) * Math.sin(lon), Math.sin(lat)];
}

/**
 * Spherical interpolation, with `share` running from 0 at a to 1 at b. The usual division by the
 * sine of the angle is left out, because the arctangents depend only on the ratios of x, y and z.
 */
function between(a: Vector, b: Vector, angle: number, share: number): LngLat {
  const [ofA, ofB] = [Math.sin((1 - share) * angle), Math.sin(share * angle)];
  const at = (axis: 0 | 1 | 2) => ofA * a[axis] + ofB * b[axis];
  const [x, y, z] = [at(0), at(1), at(2)];
  return [degrees(Math.atan2(y, x)), degrees(Math.atan2(z, Math.hypot(x, y)))];
}

export function viewOf(extent: readonly LatLon[], size: Size): MapFitView {
  // The world is TILE_SIZE wide at zoom 0 and doubles with each level, so the logarithm gives the
  // zoom at which it fills the width. Narrower maps stay at 0, and a width of 0 counts as 1.
  const world: MapFitView = { center: [0, 20], zoom: Math.max(0, Math.log2(Math.max(1, size.width) / TILE_SIZE)) };
  return viewForPoints(extent, { ...size, ...FIT }) ?? world;
}

/** The square that was tapped: as small a one as the map has lines for. */
export function pickAt([longitude, latitude]: LngLat, precision: GridPrecision): string | null {
  // toGrid takes any length but 4 and 6 as 8, so a precision of 2 passed on as it is would give
  // the smallest square instead of a large one.
  return toGrid(latitude, longitude, Math.max(precision, 4));
}

interface GridSquareColors {
  readonly own: string;
  readonly target: string;
  readonly text: string;
  readonly halo: string;
  readonly grid: string;
  readonly gridText: string;
}

export function gridSquareLayers({ own, target, text, halo, grid, gridText }: GridSquareColors): readonly StyleLayer[] {
  // Each layer sees just the features of one part. Properties written after the spread replace
  // these, as the filter of the spot names does to pass over dots without a label, such as the own
  // one.
  const layer = <Type extends StyleLayer['type']>(id: string, part: string, type: Type) =>
    ({ id: `grid-square-${id}`, type, source: GRID_SQUARE_SOURCE, filter: ['==', ['get', 'part'], part] }) as const;
  // Whatever is not marked as own gets the target's colour.
  const byWhose = ['match', ['get', 'whose'], 'own', own, target];
  const name = { 'text-field': ['get', 'label'], 'text-font': ['Noto Sans Regular'] };
  // These names show even where they overlap, and don't push others away. The graticule's names go
  // without this, so the map may drop some where they are crowded.
  const spotName = { ...name, 'text-size': 13, 'text-allow-overlap': true, 'text-ignore-placement': true };
  const spotPaint = { 'text-color': text, 'text-halo-color': halo, 'text-halo-width': 1.6 };
  // Later layers are painted over earlier ones: the graticule lies at the bottom, then cells, path
  // and spots, with the names on top.
  return [
    {
      ...layer('graticule', 'gridLine', 'line'),
      paint: { 'line-color': grid, 'line-width': 1, 'line-opacity': 0.4 },
    },
    {
      ...layer('graticule-names', 'gridName', 'symbol'),
      layout: { ...name, 'text-size': 11, 'text-padding': 0 },
      paint: { 'text-color': gridText, 'text-halo-color': halo, 'text-halo-width': 1.4 },
    },
    { ...layer('fill', 'cell', 'fill'), paint: { 'fill-color': byWhose, 'fill-opacity': 0.1 } },
    {
      ...layer('edge', 'cell', 'line'),
      layout: { 'line-join': 'round' },
      paint: { 'line-color': byWhose, 'line-width': 2 },
    },
    {
      ...layer('path', 'path', 'line'),
      layout: { 'line-cap': 'round', 'line-join': 'round' },
      paint: { 'line-color': target, 'line-width': 2.5, 'line-opacity': 0.85 },
    },
    {
      ...layer('ring', 'ring', 'circle'),
      paint: {
        'circle-radius': 7,
        'circle-color': byWhose,
        'circle-opacity': 0.18,
        'circle-stroke-color': byWhose,
        'circle-stroke-width': 2,
      },
    },
    {
      ...layer('dot', 'dot', 'circle'),
      paint: {
        'circle-radius': 6,
        'circle-color': byWhose,
        'circle-stroke-color': halo,
        'circle-stroke-width': 2.5,
      },
    },
    {
      ...layer('cell-names', 'cellName', 'symbol'),
      layout: { ...spotName, 'text-anchor': 'bottom', 'text-offset': [0, -0.8] },
      paint: spotPaint,
    },
    {
      ...layer('spot-names', 'dot', 'symbol'),
      filter: ['all', ['==', ['get', 'part'], 'dot'], ['has', 'label']],
      layout: { ...spotName, 'text-anchor': 'top', 'text-offset': [0, 0.9] },
      paint: spotPaint,
    },
  ];
}

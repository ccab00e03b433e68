/*
 * Works out the grid lines and square names for the part of the world that a map shows. A camera
 * becomes bounds in viewBoundsOf, and graticuleFor picks a precision from the zoom, coarsens it
 * while too many cells are in view, and returns the features. Both lines and names rest on the
 * cell indices from indicesOf, which also settles views that cross the date line or pass the
 * poles. Columns may run on past 180° E there, and longitudes are folded back when features are
 * made.
 */
import { halfTurn, radians } from '../../foundation/great-circle';
import type { Feature, MapCamera } from '../../native/map-view/api';
import { latitudeAt, MAX_LATITUDE, mercatorY, TILE_SIZE } from '../map-drawing/fit-view';
import { feature } from '../map-drawing/geojson';
import type { LngLat } from '../map-drawing/map-geometry';
import { type GeoBounds, toGrid } from './maidenhead';

// The lines of the Maidenhead grid with the names of its squares, as fine as the zoom of a map allows.

/** How many characters the names have. */
export type GridPrecision = 2 | 4 | 6;

export interface Graticule {
  readonly precision: GridPrecision;
  /** All lines in one feature, then the names. */
  readonly features: readonly Feature[];
}

interface GraticuleOptions {
  /** Squares whose names the map draws by itself. */
  readonly named?: readonly string[];
  /** How wide the view is on the screen. */
  readonly width?: number;
}

const CELLS: Readonly<Record<GridPrecision, { readonly width: number; readonly height: number }>> = {
  2: { width: 20, height: 10 },
  4: { width: 2, height: 1 },
  6: { width: 1 / 12, height: 1 / 24 },
};
/**
 * Two characters are the coarsest, so that entry leads to itself.
 */
const COARSER = { 6: 4, 4: 2, 2: 2 } as const;

const SQUARES_FROM_ZOOM = 4.5;
const SUBSQUARES_FROM_ZOOM = 9.5;
const GRATICULE_MAX_CELLS = 400;
const SMALLEST_FIELD_PT = 16;
/** What a name needs. */
const NAME_HEIGHT_PT = 14;
const NAME_WIDTH_PT: Readonly<Record<GridPrecision, number>> = { 2: 20, 4: 36, 6: 54 };
/** An edge of the view that is this near to that of a cell lies on it. */
const EDGE = 1e-9;

function graticulePrecision(zoom: number): GridPrecision {
  if (zoom >= SUBSQUARES_FROM_ZOOM) return 6;
  return zoom >= SQUARES_FROM_ZOOM ? 4 : 2;
}

export function graticuleFor(
  bounds: GeoBounds,
  zoom: number,
  { named = [], width = 0 }: GraticuleOptions = {},
): Graticule {
  let precision = graticulePrecision(zoom);
  // How many points wide the whole world is at this zoom.
  const world = TILE_SIZE * 2 ** zoom;
  // Bounds or a zoom that are NaN or infinite would spoil the cell counts below, so they give no
  // features.
  const isDrawable = [...Object.values(bounds), zoom].every(Number.isFinite);
  // A field is 20 / 360 of the world wide, so below a world of 288 points nothing is drawn.
  if (!isDrawable || (CELLS[2].width / 360) * world < SMALLEST_FIELD_PT) return { precision, features: [] };

  // Such a view shows the world more than once, side by side.
  const shown = width >= world ? { ...bounds, west: -180, east: 180 } : bounds;
  let range = indicesOf(shown, precision);
  // A view of 8° by 5° at six characters has 96 × 120 = 11520 cells; at four it has 4 × 5 = 20 and
  // the loop ends.
  while (precision > 2 && range.columns * range.rows > GRATICULE_MAX_CELLS) {
    precision = COARSER[precision];
    range = indicesOf(shown, precision);
  }
  // The map is dragged before it is drawn anew.
  const { west, span, south, north } = range;
  // Lines reach one view further on each side, while names are made for the view itself. Values
  // beyond 180° or 90° are put right by indicesOf.
  const around = {
    west: west - span,
    east: west + 2 * span,
    south: south - (north - south),
    north: north + (north - south),
  };
  const lines = graticuleLines(around, precision);
  return {
    precision,
    features: [
      ...(lines.length > 0 ? [feature('MultiLineString', lines, { part: 'gridLine' })] : []),
      ...cellNames(range, precision, world, new Set(named.map((name) => name.toUpperCase()))),
    ],
  };
}

interface CellRange {
  readonly west: number;
  /** How far the view reaches from there to the east. */
  readonly span: number;
  readonly south: number;
  readonly north: number;
  /** Counted from 180° W, and on past 180° E. */
  readonly firstColumn: number;
  readonly columns: number;
  readonly firstRow: number;
  readonly rows: number;
}

function indicesOf(
  { west: from, east, south: oneSide, north: otherSide }: GeoBounds,
  precision: GridPrecision,
): CellRange {
  const { width, height } = CELLS[precision];
  // An east below the west means a view across the date line: from 170 to -170 the reach is 20.
  const reach = east < from ? (((east - from) % 360) + 360) % 360 : east - from;
  // A view of the whole world or more starts at 180° W, so that no column is counted twice.
  const [west, span] = reach >= 360 ? [-180, 360] : [halfTurn(from), reach];
  const [south, north] = [oneSide, otherSide]
    .map((edge) => Math.min(90, Math.max(-90, edge)))
    .sort((a, b) => a - b) as [number, number];
  const lastRowOfWorld = Math.round(180 / height) - 1;
  // Rounding may put an edge at 93.9999999999 cells instead of 94; without EDGE the cell before it
  // would be counted too.
  const firstColumn = Math.floor((west + 180) / width + EDGE);
  const firstRow = Math.min(lastRowOfWorld, Math.max(0, Math.floor((south + 90) / height + EDGE)));
  // With squares of 2°, a view that ends at 10° E gives 190 / 2 = 95 and so the last column 94.
  // The square that starts at 10° stays out.
  const lastColumn = Math.ceil((west + span + 180) / width - EDGE) - 1;
  const lastRow = Math.min(lastRowOfWorld, Math.ceil((north + 90) / height - EDGE) - 1);
  return {
    west,
    span,
    south,
    north,
    firstColumn,
    columns: Math.max(1, lastColumn - firstColumn + 1),
    firstRow,
    rows: Math.max(1, lastRow - firstRow + 1),
  };
}

function graticuleLines(bounds: GeoBounds, precision: GridPrecision): readonly (readonly LngLat[])[] {
  const { width, height } = CELLS[precision];
  const range = indicesOf(bounds, precision);
  const { west, span, firstColumn, firstRow } = range;
  const south = Math.max(-MAX_LATITUDE, range.south);
  const north = Math.min(MAX_LATITUDE, range.north);
  if (south >= north) return [];

  const lines: (readonly LngLat[])[] = [];
  // Each column needs both its sides, but around the whole world the last side is the first one
  // again: 18 fields have 18 meridians.
  const meridians = Math.min(range.columns + 1, Math.round(360 / width));
  for (let i = 0; i < meridians; i++) {
    const longitude = halfTurn(-180 + (firstColumn + i) * width);
    lines.push([
      [longitude, south],
      [longitude, north],
    ]);
  }
  // East may pass 180 here: from 170 with a span of 20, each parallel is cut into 170 to 180 and
  // -180 to -170.
  const east = west + span;
  for (let j = 0; j <= range.rows; j++) {
    const latitude = -90 + (firstRow + j) * height;
    if (Math.abs(latitude) > MAX_LATITUDE) continue;
    const along = (start: number, end: number) =>
      lines.push([
        [start, latitude],
        [end, latitude],
      ]);
    along(west, Math.min(east, 180));
    if (east > 180) along(-180, east - 360);
  }
  return lines;
}

function cellNames(
  { west, span, south, north, firstColumn, columns, firstRow, rows }: CellRange,
  precision: GridPrecision,
  world: number,
  named: ReadonlySet<string>,
): readonly Feature[] {
  const { width, height } = CELLS[precision];
  const names: Feature[] = [];
  for (let row = firstRow; row < firstRow + rows; row++) {
    const bottom = -90 + row * height;
    const top = bottom + height;
    // Mercator y grows to the south, so the bottom has the larger value. Just the visible part of
    // the cell counts, and the name stands in the middle of that part as it looks on the map.
    const yBottom = mercatorY(Math.max(bottom, south));
    const yTop = mercatorY(Math.min(top, north));
    if ((yBottom - yTop) * world < NAME_HEIGHT_PT) continue;
    const latitude = latitudeAt((yBottom + yTop) / 2);
    for (let column = firstColumn; column < firstColumn + columns; column++) {
      const left = -180 + column * width;
      const middle = left + width / 2;
      const from = Math.max(left, west);
      const to = Math.min(left + width, west + span);
      if (((to - from) / 360) * world < NAME_WIDTH_PT[precision]) continue;
      // The locator is made with at least four characters and then cut, so a field gets "JO" from
      // "JO40".
      const label = toGrid(bottom + height / 2, middle, Math.max(precision, 4))!.slice(0, precision);
      // Its own name stands on the middle of its upper edge.
      const isNamed = top >= south && top <= north && middle >= west && middle <= west + span;
      if (isNamed && named.has(label.toUpperCase())) continue;
      names.push(feature('Point', [halfTurn((from + to) / 2), latitude], { part: 'gridName', label }));
    }
  }
  return names;
}

/** What a map shows that may be turned. */
export function viewBoundsOf(
  { center: [longitude, latitude], zoom, bearing }: MapCamera,
  { width, height }: { readonly width: number; readonly height: number },
): GeoBounds {
  const turn = radians(bearing);
  // The box around a turned view needs the lengths of its sides whatever the direction, hence no
  // signs.
  const [cos, sin] = [Math.abs(Math.cos(turn)), Math.abs(Math.sin(turn))];
  const world = TILE_SIZE * 2 ** zoom;
  const across = ((width * cos + height * sin) / world) * 180;
  // Half the height as a share of the world, where y runs from 0 in the north to 1 in the south.
  const along = (width * sin + height * cos) / world / 2;
  const y = mercatorY(latitude);
  return {
    west: longitude - across,
    east: longitude + across,
    north: latitudeAt(Math.max(0, y - along)),
    south: latitudeAt(Math.min(1, y + along)),
  };
}

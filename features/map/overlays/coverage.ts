import { halfTurn, type LatLon } from '../../../foundation/great-circle';
import { isRecord } from '../../../foundation/json';
import type { FeatureCollection, StyleLayer } from '../../../native/map-view/api';
import { COVERAGE_CELLS_PER_DEGREE, type CoverageCell, type CoverageQuery } from '../../../storage';
import type { Scheme } from '../../../ui/theme';
import { type MapFitView, TILE_SIZE, viewForPoints } from '../../map-drawing/fit-view';
import { collection, feature } from '../../map-drawing/geojson';
import { cosOfDegrees, type LngLat } from '../../map-drawing/map-geometry';

/**
 * Where digipeaters have repeated stations, as a heat map. The store counts in cells of some 56 metres; a map asks for
 * squares of them, `factor` cells wide, that are about as large on the screen at every zoom.
 */

export const COVERAGE_MAX_CELLS = 4000;
/** So many hits in each of its cells colour a place fully. */
const COVERAGE_FULL_HITS = 20;
const CELL_PT = 14;
/** A factor is kept while its squares are this large. */
const HELD_CELL_PT = { least: 5.5, most: 26 } as const;
const LARGEST_FACTOR_EXPONENT = 14;
const COVERAGE_MIN_RADIUS_PT = 8;
const COVERAGE_MAX_RADIUS_PT = 110;
const LOAD_MARGIN = 0.5;

const COVERAGE_FIT_SHARE = 0.95;
const FIT_MARGIN_PT = 56;
const FIT_MAX_ZOOM = 12;
const HOME_ZOOM = 9;
const WORLD: MapFitView = { center: [0, 20], zoom: 1 };

type Cell = Pick<CoverageCell, 'latitude' | 'longitude' | 'hits' | 'cells'>;
/** West is greater than east where the box crosses the date line. */
export type CoverageBounds = NonNullable<CoverageQuery['bbox']>;

export interface CoverageView {
  readonly center: LngLat;
  readonly zoom: number;
  readonly width: number;
  readonly height: number;
}

function pointsPerDegree(zoom: number): number {
  return (TILE_SIZE * 2 ** zoom) / 360;
}

function coverageCellPoints(zoom: number, factor: number): number {
  return (factor / COVERAGE_CELLS_PER_DEGREE) * pointsPerDegree(zoom);
}

/** The factor of the last load, while its squares still look right. */
export function coverageFactorHeld(zoom: number, held: number | null = null): number {
  const width = held === null ? 0 : coverageCellPoints(zoom, held);
  return held !== null && width >= HELD_CELL_PT.least && width <= HELD_CELL_PT.most ? held : coverageFactor(zoom);
}

/** How many cells along each axis make one square. */
function coverageFactor(zoom: number): number {
  const exponent = Math.round(Math.log2(Math.max(1, CELL_PT / coverageCellPoints(zoom, 1))));
  return 2 ** Math.min(exponent, LARGEST_FACTOR_EXPONENT);
}

/** What a view shows, and half as much again unless told otherwise. */
export function coverageBounds({ center, zoom, width, height }: CoverageView, margin = LOAD_MARGIN): CoverageBounds {
  const [longitude, latitude] = center;
  const share = (1 + margin) / 2 / pointsPerDegree(zoom);
  const across = width * share;
  const along = height * share * cosOfDegrees(latitude);
  const isWholeWorld = across >= 180;
  return {
    south: Math.max(-90, latitude - along),
    north: Math.min(90, latitude + along),
    west: isWholeWorld ? -180 : halfTurn(longitude - across),
    east: isWholeWorld ? 180 : halfTurn(longitude + across),
  };
}

/** Whether what was loaded no longer serves the view. Boxes that cross the date line can't be compared. */
export function coverageNeedsReload(
  loaded: { readonly bounds: CoverageBounds; readonly factor: number } | null,
  view: CoverageBounds,
  factor: number,
): boolean {
  if (loaded?.factor !== factor) return true;
  const { south, north, west, east } = loaded.bounds;
  if (west > east || view.west > view.east) return true;
  return view.south < south || view.north > north || view.west < west || view.east > east;
}

/** From 0 to 1; the first hits in a place count the most. */
export function coverageWeight({ hits, cells }: Pick<Cell, 'hits' | 'cells'>): number {
  if (hits <= 0) return 0;
  return Math.min(1, Math.log(1 + hits / Math.max(1, cells)) / Math.log(1 + COVERAGE_FULL_HITS));
}

export function coverageGeoJson(cells: readonly Cell[]): FeatureCollection {
  return collection(
    ...cells.map((cell) => feature('Point', [cell.longitude, cell.latitude], { weight: coverageWeight(cell) })),
  );
}

export function coverageRadiusPoints(zoom: number, factor: number): number {
  const radius = coverageCellPoints(zoom, factor) * Math.min(2.2, Math.max(1.1, 2.2 / Math.sqrt(factor)));
  return Math.min(COVERAGE_MAX_RADIUS_PT, Math.max(COVERAGE_MIN_RADIUS_PT, radius));
}

/** By the density of the heat. */
const HEAT_COLORS: Readonly<Record<Scheme, readonly (readonly [density: number, color: string])[]>> = {
  light: [
    [0, 'rgba(13,138,138,0)'],
    [0.15, 'rgba(13,138,138,0.45)'],
    [0.4, 'rgba(11,116,116,0.62)'],
    [0.7, 'rgba(10,94,94,0.72)'],
    [1, 'rgba(8,74,74,0.8)'],
  ],
  dark: [
    [0, 'rgba(43,181,181,0)'],
    [0.15, 'rgba(43,181,181,0.45)'],
    [0.4, 'rgba(70,200,200,0.62)'],
    [0.7, 'rgba(95,212,212,0.72)'],
    [1, 'rgba(158,235,235,0.82)'],
  ],
};

export function coverageLayers(scheme: Scheme, zoom: number, factor: number): readonly StyleLayer[] {
  return [
    {
      id: 'coverage-heat',
      type: 'heatmap',
      source: 'coverage',
      paint: {
        'heatmap-weight': ['get', 'weight'],
        'heatmap-intensity': 1,
        'heatmap-opacity': 1,
        'heatmap-radius': coverageRadiusExpression(zoom, factor),
        'heatmap-color': ['interpolate', ['linear'], ['heatmap-density'], ...HEAT_COLORS[scheme].flat()],
      },
    },
  ];
}

/** Between two loads, the spots grow and shrink with the map. */
function coverageRadiusExpression(zoom: number, factor: number): readonly unknown[] {
  const [out, near] = [Math.max(0, zoom - 1), zoom + 1];
  const radii = [out, coverageRadiusPoints(out, factor), near, coverageRadiusPoints(near, factor)];
  return ['interpolate', ['exponential', 2], ['zoom'], ...radii];
}

/** The view that a map of some coverage opens with; without any, the one around the digipeater, or where others are. */
export function coverageOpeningView(
  cells: readonly Cell[],
  size: { readonly width: number; readonly height: number },
  home: LatLon | null,
  others: readonly Cell[] = [],
): MapFitView {
  const body = viewForPoints(coverageMainBody(cells), { ...size, margin: FIT_MARGIN_PT, maxZoom: FIT_MAX_ZOOM });
  if (body) return body;
  const around = home ?? coverageMiddle(others);
  return around ? { center: [around.longitude, around.latitude], zoom: HOME_ZOOM } : WORLD;
}

/** The cells around the middle that hold nearly all of what was heard. A single flight over the country has no say. */
export function coverageMainBody(cells: readonly Cell[], share = COVERAGE_FIT_SHARE): readonly Cell[] {
  const middle = coverageMiddle(cells);
  if (!middle) return [];
  const shrink = cosOfDegrees(middle.latitude);
  const distance = ({ latitude, longitude }: Cell) =>
    Math.hypot(latitude - middle.latitude, halfTurn(longitude - middle.longitude) * shrink);
  const nearestFirst = cells
    .map((cell) => ({ cell, away: distance(cell) }))
    .sort((a, b) => a.away - b.away)
    .map(({ cell }) => cell);
  const total = sumOf(cells.map(massOf));
  // Sums of the same numbers in another order differ in their last digits.
  const enough = total * share - total * 1e-9;
  let sum = 0;
  const end = nearestFirst.findIndex((cell) => {
    sum += massOf(cell);
    return sum >= enough;
  });
  return nearestFirst.slice(0, end + 1);
}

function coverageMiddle(cells: readonly Cell[]): LatLon | null {
  const masses = cells.map(massOf);
  const anchor = cells[masses.indexOf(Math.max(...masses))];
  if (!anchor) return null;
  // Measured from the anchor, what lies on both sides of the date line stays together.
  const eastward = cells.map(({ longitude }) => halfTurn(longitude - anchor.longitude));
  return {
    latitude: weightedMedian(
      cells.map(({ latitude }) => latitude),
      masses,
    ),
    longitude: halfTurn(anchor.longitude + weightedMedian(eastward, masses)),
  };
}

function massOf(cell: Cell): number {
  return coverageWeight(cell) * Math.max(1, cell.cells);
}

function weightedMedian(values: readonly number[], weights: readonly number[]): number {
  const sorted = values.map((value, index) => ({ value, weight: weights[index]! })).sort((a, b) => a.value - b.value);
  const half = sumOf(weights) / 2;
  let sum = 0;
  for (const { value, weight } of sorted) {
    sum += weight;
    if (sum >= half) return value;
  }
  return sorted.at(-1)?.value ?? 0;
}

function sumOf(numbers: readonly number[]): number {
  return numbers.reduce((sum, number) => sum + number, 0);
}

/** Whose coverage the map beside the digipeater's page shows. */
export const COVERAGE_PANEL_CHOICES = ['digi', 'mine', 'everyone'] as const;
export type CoveragePanelChoice = (typeof COVERAGE_PANEL_CHOICES)[number];

export const COVERAGE_PANEL_DEFAULT: CoveragePanelChoice = 'digi';

export function parseCoveragePanelChoice(stored: unknown): CoveragePanelChoice {
  const choice = isRecord(stored) ? stored.choice : null;
  return COVERAGE_PANEL_CHOICES.find((one) => one === choice) ?? COVERAGE_PANEL_DEFAULT;
}

/** Without a callsign nothing has been repeated under it. */
export function coveragePanelShown(choice: CoveragePanelChoice, digi: string | null): CoveragePanelChoice {
  return choice === 'digi' && digi === null ? 'everyone' : choice;
}

export function coveragePanelQuery(
  choice: CoveragePanelChoice,
  digi: string | null,
): { readonly scope: NonNullable<CoverageQuery['scope']>; readonly digi: string | null } {
  return { scope: choice === 'mine' ? 'mine' : 'everyone', digi: choice === 'digi' ? digi : null };
}

import { halfTurn, type LatLon } from '../../foundation/great-circle';
import { isRecord } from '../../foundation/json';
import type { FeatureCollection, StyleLayer } from '../../native/map-view/api';
import { COVERAGE_CELLS_PER_DEGREE, type CoverageCell, type CoverageQuery } from '../../storage';
import type { Scheme } from '../../ui/theme';
import { type MapFitView, TILE_SIZE, viewForPoints } from './fit-view';
import { collection, feature } from './geojson';
import { cosOfDegrees, type LngLat } from './map-geometry';

/**
 * Where digipeaters have repeated stations, as a heat map. The store counts in cells of some 56 metres; a map asks for
 * squares of them, `factor` cells wide, that are about as large on the screen at every zoom.
 */

export const COVERAGE_MAX_CELLS = 4000;
/** So many hits in each of its cells colour a place fully. */
const FULL_HITS = 20;
const CELL_PT = 14;
/** A factor is kept while its squares are this large. */
const HELD_CELL_PT = { least: 5.5, most: 26 } as const;
const LARGEST_FACTOR_EXPONENT = 14;
const RADIUS_PT = { least: 8, most: 110 } as const;
const LOAD_MARGIN = 0.5;

const FIT_SHARE = 0.95;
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

function cellPoints(zoom: number, factor: number): number {
  return (factor / COVERAGE_CELLS_PER_DEGREE) * pointsPerDegree(zoom);
}

/** How many cells along each axis make one square: the factor of the last load, while it still looks right. */
export function coverageFactor(zoom: number, held: number | null = null): number {
  if (held !== null) {
    const width = cellPoints(zoom, held);
    if (width >= HELD_CELL_PT.least && width <= HELD_CELL_PT.most) return held;
  }
  const exponent = Math.round(Math.log2(Math.max(1, CELL_PT / cellPoints(zoom, 1))));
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

/** Whether one box lies within the other. Those that cross the date line never count as such. */
export function coversView(loaded: CoverageBounds, view: CoverageBounds): boolean {
  if (loaded.west > loaded.east || view.west > view.east) return false;
  return (
    view.south >= loaded.south && view.north <= loaded.north && view.west >= loaded.west && view.east <= loaded.east
  );
}

/** From 0 to 1; the first hits in a place count the most. */
export function coverageWeight({ hits, cells }: Pick<Cell, 'hits' | 'cells'>): number {
  if (hits <= 0) return 0;
  return Math.min(1, Math.log(1 + hits / Math.max(1, cells)) / Math.log(1 + FULL_HITS));
}

export function coverageFeatures(cells: readonly Cell[]): FeatureCollection {
  return collection(
    ...cells.map((cell) => feature('Point', [cell.longitude, cell.latitude], { weight: coverageWeight(cell) })),
  );
}

export function coverageRadius(zoom: number, factor: number): number {
  const radius = cellPoints(zoom, factor) * Math.min(2.2, Math.max(1.1, 2.2 / Math.sqrt(factor)));
  return Math.min(RADIUS_PT.most, Math.max(RADIUS_PT.least, radius));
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

/** Between two loads, the spots grow and shrink with the map. */
export function coverageLayers(scheme: Scheme, zoom: number, factor: number): readonly StyleLayer[] {
  const [out, near] = [Math.max(0, zoom - 1), zoom + 1];
  return [
    {
      id: 'coverage-heat',
      type: 'heatmap',
      source: 'coverage',
      paint: {
        'heatmap-weight': ['get', 'weight'],
        'heatmap-intensity': 1,
        'heatmap-opacity': 1,
        'heatmap-radius': [
          'interpolate',
          ['exponential', 2],
          ['zoom'],
          out,
          coverageRadius(out, factor),
          near,
          coverageRadius(near, factor),
        ],
        'heatmap-color': ['interpolate', ['linear'], ['heatmap-density'], ...HEAT_COLORS[scheme].flat()],
      },
    },
  ];
}

/** The view that a map of some coverage opens with; without any, the one around the digipeater. */
export function coverageOpeningView(
  cells: readonly Cell[],
  size: { readonly width: number; readonly height: number },
  home: LatLon | null,
): MapFitView {
  const body = viewForPoints(mainBody(cells), { ...size, margin: FIT_MARGIN_PT, maxZoom: FIT_MAX_ZOOM });
  if (body) return body;
  return home ? { center: [home.longitude, home.latitude], zoom: HOME_ZOOM } : WORLD;
}

/** The cells around the middle that hold nearly all of what was heard. A single flight over the country has no say. */
export function mainBody(cells: readonly Cell[], share = FIT_SHARE): readonly Cell[] {
  const middle = middleOf(cells);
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

function middleOf(cells: readonly Cell[]): LatLon | null {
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

export function readPanelChoice(stored: unknown): CoveragePanelChoice {
  const choice = isRecord(stored) ? stored.choice : null;
  return COVERAGE_PANEL_CHOICES.find((one) => one === choice) ?? 'digi';
}

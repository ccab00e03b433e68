import type { Feature, FeatureCollection } from '../../native/map-view/api';
import type { WorldCluster, WorldPoint } from '../../storage';
import { collection, feature, NO_FEATURES } from '../map-drawing/geojson';
import type { LngLat } from '../map-drawing/map-geometry';
import { type DrawnSymbol, drawnSymbol, type MarkerFeatureSet, NO_MARKERS, picturesOf } from '../map-drawing/markers';
import { spotNames } from '../map-drawing/spot-names';
import type { WorldDot } from './world-layout';
import { worldName, worldSymbol } from './world-names';

/** What the map draws of the world. A new record stands for something new to draw. */
export interface WorldMapData {
  /** Drawn as symbols. */
  readonly points: readonly WorldPoint[];
  /** Stand for points without one. */
  readonly dots: readonly WorldDot[];
  /** The same, but few of them, and other ones every moment. */
  readonly moreDots: readonly WorldDot[];
  /** Points that the server counted together. */
  readonly clusters: readonly WorldCluster[];
  /** It is a saved copy, since the server doesn't answer. */
  readonly dimmed: boolean;
}

export function buildWorldFeatures(data: WorldMapData | null | undefined): MarkerFeatureSet {
  if (!data) return NO_MARKERS;
  const { points, moreDots, clusters } = data;
  if (points.length === 0 && moreDots.length === 0 && clusters.length === 0) return NO_MARKERS;
  const labels = spotNames(points, ({ id }) => worldName(id));
  const marks = points.map((point) => markOf(point, labels.get(point)));
  // What comes and goes stands last, so that the others keep their places and the map is told of few changes.
  const features = [...marks, ...clusters.map(clusterFeature), ...moreDots.map(dotFeature)];
  return { geojson: { type: 'FeatureCollection', features }, needed: picturesOf(marks) };
}

interface Mark extends Feature {
  readonly properties: Feature['properties'] & DrawnSymbol & { readonly kind: 'world'; readonly label?: string };
}

/** The mark of each point. From one drawing to the next, nearly all points are the same. */
const marked = new WeakMap<WorldPoint, Mark>();

function markOf(point: WorldPoint, label: string | undefined): Mark {
  const known = marked.get(point);
  if (known && known.properties.label === label) return known;
  const { id, latitude, longitude } = point;
  const mark: Mark = {
    type: 'Feature',
    id,
    properties: { kind: 'world', id, ...(label !== undefined && { label }), ...drawnSymbol(worldSymbol(point.symbol)) },
    geometry: { type: 'Point', coordinates: [longitude, latitude] },
  };
  marked.set(point, mark);
  return mark;
}

function dotFeature({ latitude, longitude, kind, age }: WorldDot, index: number): Feature {
  return { ...feature('Point', [longitude, latitude], { kind: 'dot', k: kind, a: age }), id: `dot:${index}` };
}

function clusterFeature({ latitude, longitude, count }: WorldCluster, index: number): Feature {
  const properties = { kind: 'cluster', count, label: countLabel(count) };
  return { ...feature('Point', [longitude, latitude], properties), id: `cluster:${index}` };
}

function countLabel(count: number): string {
  return count <= 999 ? String(count) : `${Math.round(count / 100) / 10}k`;
}

const DOT_DECIMALS = 10_000;

/** Thousands of dots in a dozen features, one for each way in which a dot can look. */
export function buildWorldDotFeatures(dots: readonly WorldDot[] | undefined): FeatureCollection {
  if (!dots?.length) return NO_FEATURES;
  const groups = new Map<number, { readonly dot: WorldDot; readonly places: LngLat[] }>();
  for (const dot of dots) {
    const place: LngLat = [rounded(dot.longitude), rounded(dot.latitude)];
    const look = dot.kind * 4 + dot.age;
    const group = groups.get(look);
    if (group) group.places.push(place);
    else groups.set(look, { dot, places: [place] });
  }
  const features = [...groups.values()].map(({ dot: { kind, age }, places }) =>
    feature('MultiPoint', places, { kind: 'dot', k: kind, a: age }),
  );
  return collection(...features);
}

function rounded(degrees: number): number {
  return Math.round(degrees * DOT_DECIMALS) / DOT_DECIMALS;
}

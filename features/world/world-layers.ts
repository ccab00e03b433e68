/*
 * Builds the style layers that draw the world feed on the map: clusters, symbols, labels and dots
 * from one source, more dots from a second. Features of the first source carry a `kind`, and each
 * layer filters on it, so that one source can feed them all. Both builders take their dot paint
 * from the same helper, so a dot looks the same whichever source it comes from.
 */
import type { StyleLayer } from '../../native/map-view/api';
import type { ColorRoles, Scheme } from '../../ui/theme';
import { LABEL_MIN_ZOOM, labelLayout, type MarkerSizing, NORMAL_SIZING, pictureLayout } from '../map-drawing/markers';
import { DOT_KINDS, type DotKind } from './world-answers';

export const WORLD_SOURCE = 'world';
export const WORLD_DOTS_SOURCE = 'world-dots';

/** Also of the rings. */
export const WORLD_DOT_COLORS: Readonly<Record<Scheme, Readonly<Record<DotKind, string>>>> = {
  light: { 0: '#ad6407', 1: '#4d4846', 2: '#2f6aa8', 3: '#2c7a45' },
  dark: { 0: '#e08c1a', 1: '#f8e3c2', 2: '#6fb3c8', 3: '#7fcf7f' },
};

/**
 * Multiplied into a layer's own opacity instead of replacing it: the 0.8 of a cluster becomes
 * 0.36.
 */
const DIM = 0.45;

type WorldColors = Pick<ColorRoles, 'text' | 'mapHalo' | 'neutral400'>;

/** While the server doesn't answer, all of it is faded. */
export function worldLayers(
  scheme: Scheme,
  colors: WorldColors,
  dimmed: boolean,
  sizing: MarkerSizing = NORMAL_SIZING,
): readonly StyleLayer[] {
  const opacity = dimmed ? DIM : 1;
  const source = WORLD_SOURCE;
  const isKind = (kind: string) => ['==', ['get', 'kind'], kind];
  // A feature without the named property is left out of that layer, so a symbol without an overlay
  // needs no placeholder. The ids come out as `world-icons` and `world-overlays`.
  const picture = (name: 'icon' | 'overlay'): StyleLayer => ({
    id: `world-${name}s`,
    type: 'symbol',
    source,
    filter: ['all', isKind('world'), ['has', name]],
    layout: pictureLayout(name, sizing),
    paint: { 'icon-opacity': opacity },
  });
  // A cluster grows slowly with its count: 110 lies halfway between 20 and 200 and gives a radius
  // of 9.25, and beyond 2000 it stays at 11.5. The counts ignore placement, so that they neither
  // vanish beside other symbols nor push those away.
  return [
    {
      id: 'world-more-dots',
      type: 'circle',
      source,
      filter: isKind('dot'),
      paint: dotPaint(scheme, colors, opacity),
    },
    {
      id: 'world-clusters',
      type: 'circle',
      source,
      filter: isKind('cluster'),
      paint: {
        'circle-radius': ['interpolate', ['linear'], ['get', 'count'], 2, 7, 20, 8.5, 200, 10, 2000, 11.5],
        'circle-color': colors.neutral400,
        'circle-opacity': 0.8 * opacity,
        'circle-stroke-width': 1,
        'circle-stroke-color': colors.mapHalo,
      },
    },
    {
      id: 'world-cluster-counts',
      type: 'symbol',
      source,
      filter: isKind('cluster'),
      layout: {
        'text-field': ['get', 'label'],
        'text-font': ['Noto Sans Regular'],
        'text-size': 8.5,
        'text-allow-overlap': true,
        'text-ignore-placement': true,
      },
      paint: { 'text-color': colors.text, 'text-opacity': opacity },
    },
    {
      id: 'world-plain',
      type: 'circle',
      source,
      filter: ['all', isKind('world'), ['has', 'plain']],
      paint: { 'circle-radius': sizing.iconPt / 2, 'circle-color': colors.neutral400, 'circle-opacity': opacity },
    },
    picture('icon'),
    picture('overlay'),
    {
      id: 'world-labels',
      type: 'symbol',
      source,
      filter: isKind('world'),
      minzoom: LABEL_MIN_ZOOM,
      layout: labelLayout(sizing),
      paint: {
        'text-color': colors.text,
        'text-halo-color': colors.mapHalo,
        'text-halo-width': sizing.haloWidth,
        'text-opacity': opacity,
      },
    },
  ];
}

/**
 * No filter is needed here, as this source feeds just the one layer.
 */
export function worldDotLayers(scheme: Scheme, colors: WorldColors, dimmed: boolean): readonly StyleLayer[] {
  const paint = dotPaint(scheme, colors, dimmed ? DIM : 1);
  return [{ id: 'world-dots', type: 'circle', source: WORLD_DOTS_SOURCE, paint }];
}

function dotPaint(scheme: Scheme, { mapHalo }: WorldColors, opacity: number): StyleLayer['paint'] {
  // A `match` expression must end with a fallback, so the first kind serves as that and the rest
  // become pairs of kind and colour. A feature whose `k` is absent or unknown gets the first
  // kind's colour.
  const [other, ...kinds] = DOT_KINDS;
  const colors = WORLD_DOT_COLORS[scheme];
  // The fallback is the oldest age. Dimmed, the three steps are about 0.43, 0.32 and 0.23, so
  // young and old can still be told apart. The stroke shares them, or outlines would stay behind
  // when their dots fade.
  const byAge = ['match', ['get', 'a'], 0, 0.95 * opacity, 1, 0.72 * opacity, 0.5 * opacity];
  return {
    'circle-radius': ['interpolate', ['linear'], ['zoom'], 1, 1.3, 3, 1.8, 5, 2.4, 8, 3.1],
    'circle-color': ['match', ['get', 'k'], ...kinds.flatMap((kind) => [kind, colors[kind]]), colors[other]],
    'circle-opacity': byAge,
    'circle-stroke-width': 0.5,
    'circle-stroke-color': mapHalo,
    'circle-stroke-opacity': byAge,
  };
}

import { layers as basemapLayers, namedFlavor } from '@protomaps/basemaps';
import type { OfflineRegion } from '../../native/map-regions/api';
import type { MapStyle, StyleLayer } from '../../native/map-view/api';
import { GROUND_SOURCE } from '../../native/map-view/ground';
import type { TownTiles } from '../../native/place-finder/api';
import { TOWN_SOURCE } from '../../native/place-finder/town-address';
import type { Scheme } from '../../ui/theme';

const ONLINE_SOURCE = 'protomaps';
/** The published layers mark towns with a dot below this zoom. */
const DOTS_UP_TO_ZOOM = 8;
const FLAVORS = { light: namedFlavor('light'), dark: namedFlavor('dark') };

const TOWNS = 'places_locality';
const IS_TOWN = ['==', ['get', 'kind'], 'locality'];
/** By the rank of its people: a million of them from afar, a hundred thousand from close by. Within a town, none is. */
const IS_LARGE = ['>=', ['get', 'population_rank'], ['step', ['zoom'], 12, 7, 11, 8, 10, 9, 9, 11, 99]];

const BESIDE_DOT = ['literal', ['bottom', 'left', 'right', 'top']];
const IN_THE_MIDDLE = ['literal', ['center', 'bottom', 'top', 'left', 'right']];
/** Most stations are in towns, so a name may also stand beside the middle of its own. */
const BESIDE_STATIONS = {
  'text-variable-anchor': ['step', ['zoom'], BESIDE_DOT, DOTS_UP_TO_ZOOM, IN_THE_MIDDLE],
  'text-radial-offset': ['step', ['zoom'], 0.3, DOTS_UP_TO_ZOOM, 1.2],
};

/** The published layers for these tiles. */
const LAYERS: Readonly<Record<Scheme, PublishedLayers>> = {
  light: publishedLayers('light'),
  dark: publishedLayers('dark'),
};

interface PublishedLayers {
  readonly ground: readonly StyleLayer[];
  /** By them one sees where one is, however many stations stand there. */
  readonly largeTowns: readonly StyleLayer[];
}

function publishedLayers(scheme: Scheme): PublishedLayers {
  const layers = basemapLayers(ONLINE_SOURCE, FLAVORS[scheme], { lang: 'en' }) as readonly StyleLayer[];
  const towns = layers.filter(({ id }) => id === TOWNS);
  return {
    ground: layers.map((layer) =>
      towns.includes(layer)
        ? { ...layer, filter: ['all', IS_TOWN, ['!', IS_LARGE]], layout: { ...layer.layout, ...BESIDE_STATIONS } }
        : layer,
    ),
    largeTowns: towns.map((layer) => ({
      ...layer,
      id: `${TOWNS}_large`,
      filter: ['all', IS_TOWN, IS_LARGE],
      layout: { ...layer.layout, ...BESIDE_STATIONS },
      // Symbols may lie behind them.
      paint: { ...layer.paint, 'text-halo-width': 2 },
    })),
  };
}

const SEA: Readonly<Record<Scheme, string>> = { light: '#c3d7df', dark: '#2b313b' };

/** Coasts, lakes and borders. They come with the app, so that a map without its tiles is still one. */
function plainGround(scheme: Scheme): readonly StyleLayer[] {
  const { earth, boundaries } = FLAVORS[scheme];
  return [
    { id: 'ground-sea', type: 'background', paint: { 'background-color': SEA[scheme] } },
    {
      id: 'ground-land',
      type: 'fill',
      source: GROUND_SOURCE,
      filter: ['==', ['get', 'kind'], 'land'],
      paint: { 'fill-color': earth },
    },
    {
      id: 'ground-lakes',
      type: 'fill',
      source: GROUND_SOURCE,
      filter: ['==', ['get', 'kind'], 'lake'],
      paint: { 'fill-color': SEA[scheme] },
    },
    {
      id: 'ground-borders',
      type: 'line',
      source: GROUND_SOURCE,
      filter: ['==', ['get', 'kind'], 'border'],
      paint: { 'line-color': boundaries, 'line-width': 1 },
    },
  ];
}

interface BasemapParts {
  readonly scheme: Scheme;
  /** Empty where there is nothing to draw online. */
  readonly onlineUrl: string;
  /** Their maps lie on this device. */
  readonly regions: readonly Pick<OfflineRegion, 'id' | 'url' | 'bounds'>[];
  readonly townTiles: TownTiles;
  /** Another one makes every map load its style again. */
  readonly epoch: number;
}

/** The regions lie over the map of the whole world, a later one over an earlier one. */
export function buildStyle({ scheme, onlineUrl, regions, townTiles, epoch }: BasemapParts): MapStyle {
  const { ground, largeTowns } = LAYERS[scheme];
  const background = ground.filter(({ type }) => type === 'background');
  const drawn = ground.filter(({ type }) => type !== 'background');
  const townNames = ground.filter(({ id }) => id === TOWNS);
  const online = { type: 'vector', url: onlineUrl, attribution: '© OpenStreetMap' };
  const towns = townTiles(regions.map(({ bounds }) => bounds));
  const regional = regions.map(({ id, url }) => ({ name: `region-${id}`, url }));
  return {
    version: 8,
    glyphs: 'asset://basemap/fonts/{fontstack}/{range}.pbf',
    sprite: `asset://basemap/sprites/${scheme}`,
    sources: {
      ...(onlineUrl && { [ONLINE_SOURCE]: online }),
      ...Object.fromEntries(regional.map(({ name, url }) => [name, { type: 'vector', url }])),
      // Where there is a map of the whole world, its missing tiles are what names towns.
      [GROUND_SOURCE]: {
        type: 'geojson',
        data: 'asset://basemap/ground.json',
        ...(towns && { attribution: 'GeoNames' }),
      },
      ...(towns && !onlineUrl && { [TOWN_SOURCE]: { type: 'vector', tiles: [towns], maxzoom: 12 } }),
    },
    layers: [
      ...background,
      ...plainGround(scheme),
      ...(towns && !onlineUrl ? layersFor(TOWN_SOURCE, townNames) : []),
      ...(onlineUrl ? drawn : []),
      ...regional.flatMap(({ name }) => layersFor(name, drawn)),
    ],
    above: [
      ...(towns && !onlineUrl ? layersFor(TOWN_SOURCE, largeTowns) : []),
      ...(onlineUrl ? largeTowns : []),
      ...regional.flatMap(({ name }) => layersFor(name, largeTowns)),
    ],
    ...(epoch !== 0 && { metadata: { 'aprs:epoch': epoch } }),
  };
}

/** The same layers once more, from another source. */
function layersFor(source: string, layers: readonly StyleLayer[]): readonly StyleLayer[] {
  return layers.map((layer) => ({ ...layer, id: `${source}/${layer.id}`, source }));
}

/*
 * Turns stations and objects into point features and builds the style layers that draw them. What
 * a mark looks like travels in the properties of its feature: markerFeature writes plain, icon,
 * overlay, label, alert and o, and the expressions in markerLayers read them by these names, so
 * both sides have to change together. Sizes come from markerSizing, which keeps symbols, text and
 * the gap between them in step. Features are kept from one drawing to the next as long as station,
 * label and opacity stay the same.
 */
import type { MapMarkSize } from '../../config/app-config';
import type { MapSymbol } from '../../core';
import type { Feature, FeatureCollection, MapOverlay, StyleLayer } from '../../native/map-view/api';
import type { AprsObject, Station } from '../../storage';
import type { ColorRoles, Scheme, StateColors } from '../../ui/theme';
import { NO_FEATURES } from './geojson';
import type { MapLayers } from './map-options';
import { spotNames } from './spot-names';
import { NO_FADES, type StationFades } from './station-fades';
import { symbolImageRef } from './symbol-images';

/** Stations and objects as the map's marks, and how marks, trails and the own position are drawn. */

export interface MarkerFeatureSet {
  readonly geojson: FeatureCollection;
  /** The names of the pictures that the marks use. */
  readonly needed: readonly string[];
}

/**
 * One shared value for an empty map, so that two empty results are the same object and a
 * comparison by identity sees no change.
 */
export const NO_MARKERS: MarkerFeatureSet = { geojson: NO_FEATURES, needed: [] };

/** Takes only stations and objects that have a position. */
export function buildMarkerFeatures(
  stations: readonly Station[],
  objects: readonly AprsObject[],
  layers: Pick<MapLayers, 'stations' | 'objects'>,
  fades: StationFades = NO_FADES,
): MarkerFeatureSet {
  // The order by name makes the result independent of the order in which the lists arrive, and
  // with it the choice of whose name a spot bears.
  const drawnObjects = layers.objects ? sortedBy(objects, nameOf) : [];
  const drawnStations = layers.stations ? sortedBy(stations, nameOf) : [];
  // Where several stand, the spot has the name of one that calls for help.
  const byUrgency = drawnStations.toSorted((a, b) => Number(isInEmergency(b)) - Number(isInEmergency(a)));
  // The first mark at a spot gives it its name, so stations go before objects. The sort by urgency
  // is stable: among equals the order by name remains. Marks that are not the first have no entry
  // and get no label.
  const labels = spotNames<Station | AprsObject>([...byUrgency, ...drawnObjects], nameOf);
  // Objects are given no opacity, so they never fade.
  const features = [
    ...drawnObjects.map((object) => markerFeature(object, labels.get(object))),
    ...drawnStations.map((station) => markerFeature(station, labels.get(station), fades.get(station.callsign))),
  ];
  if (features.length === 0) return NO_MARKERS;
  return { geojson: { type: 'FeatureCollection', features }, needed: picturesOf(features) };
}

/** How a symbol is drawn: by its pictures, or as a plain mark when it has none. */
export interface DrawnSymbol {
  readonly plain?: 'yes';
  readonly icon?: string;
  readonly overlay?: string;
}

/**
 * A missing symbol takes the same way as an unknown one and ends as a plain mark. The overlay is
 * left out instead of being null, because the layer for overlays filters by whether the property
 * is there.
 */
export function drawnSymbol(symbol: MapSymbol | null): DrawnSymbol {
  const images = symbolImageRef(symbol?.code, symbol?.table);
  if (!images) return { plain: 'yes' };
  const { icon, overlay } = images;
  return overlay === null ? { icon } : { icon, overlay };
}

/**
 * Each name once and in sorted order, so that the same pictures give the same list, whichever
 * marks use them.
 */
export function picturesOf(marks: readonly { readonly properties: DrawnSymbol }[]): readonly string[] {
  const names = new Set<string>();
  for (const { properties } of marks) {
    if (properties.icon) names.add(properties.icon);
    if (properties.overlay) names.add(properties.overlay);
  }
  return [...names].sort();
}

interface MarkerProperties extends DrawnSymbol, Readonly<Record<string, unknown>> {
  readonly kind: 'station' | 'object';
  /** None where the spot has the name of another. */
  readonly label?: string;
  /**
   * Left out for all others. It brings the ring around the symbol and puts the label ahead of the
   * rest.
   */
  readonly alert?: 'emergency';
  /** The opacity of a station that fades. */
  readonly o?: number;
}

interface MarkerFeature extends Feature {
  readonly properties: MarkerProperties;
}

/** The last mark of each station and object. Most are the same from one drawing to the next. */
const marked = new WeakMap<Station | AprsObject, MarkerFeature>();

/**
 * Only label and opacity are compared, as the rest is read from the station or object itself. A
 * change of position, symbol or status therefore has to arrive as a new object: one that was
 * altered in place would keep its old mark.
 */
function markerFeature(of: Station | AprsObject, label: string | undefined, opacity?: number): MarkerFeature {
  const known = marked.get(of);
  if (known && known.properties.label === label && known.properties.o === opacity) return known;
  const kind = 'callsign' in of ? 'station' : 'object';
  // Properties without a value are left out, which the filters with "has" and the fallback for the
  // opacity count on. The kind in the id keeps a station and an object of the same name apart.
  const feature: MarkerFeature = {
    type: 'Feature',
    id: `${kind}:${nameOf(of)}`,
    properties: {
      kind,
      ...(label !== undefined && { label }),
      ...(isInEmergency(of) && { alert: 'emergency' }),
      ...(opacity !== undefined && { o: opacity }),
      ...drawnSymbol(of.symbol),
    },
    geometry: { type: 'Point', coordinates: [of.longitude!, of.latitude!] },
  };
  // Replaces the mark with the former label or opacity. The map holds its keys weakly, so a mark
  // goes when its station is dropped.
  marked.set(of, feature);
  return feature;
}

function nameOf(mark: Station | AprsObject): string {
  return 'callsign' in mark ? mark.callsign : mark.name;
}

/**
 * Objects have no such status and so count as calm.
 */
function isInEmergency(mark: Station | AprsObject): boolean {
  return 'micEStatus' in mark && mark.micEStatus === 'Emergency';
}

/**
 * Compares by character codes and not by the rules of a language, so the order is the same on
 * every device. The list that was passed in stays as it is.
 */
function sortedBy<T>(items: readonly T[], nameOf: (item: T) => string): readonly T[] {
  return items.toSorted((a, b) => {
    const nameA = nameOf(a);
    const nameB = nameOf(b);
    if (nameA === nameB) return 0;
    return nameA < nameB ? -1 : 1;
  });
}

export interface MarkerSizing {
  /** Of the symbols, in points. */
  readonly iconPt: number;
  /** What the pictures are scaled by. */
  readonly iconSize: number;
  readonly labelPt: number;
  readonly labelFont: string;
  readonly haloWidth: number;
  /** From the middle of the symbol down to its label. */
  readonly labelOffsetEm: number;
}

export const MARKER_ICON_PT = 26;
const PICTURE_PX = 48;
/**
 * 26 / 48, about 0.54: the scale that brings a picture to its normal size.
 */
export const MARKER_ICON_SIZE = MARKER_ICON_PT / PICTURE_PX;

/**
 * Factors for the 26 points: 26, 33.8 and 41.6.
 */
const SYMBOL_SCALES: Readonly<Record<MapMarkSize, number>> = { normal: 1, large: 1.3, largest: 1.6 };
const LABELS: Readonly<Record<MapMarkSize, Pick<MarkerSizing, 'labelPt' | 'labelFont' | 'haloWidth'>>> = {
  normal: { labelPt: 10, labelFont: 'Noto Sans Regular', haloWidth: 1.6 },
  large: { labelPt: 14, labelFont: 'Noto Sans Medium', haloWidth: 2.2 },
  largest: { labelPt: 18, labelFont: 'Noto Sans Medium', haloWidth: 2.6 },
};

/**
 * The offset is in units of the text size, so it has to be worked out anew for each pair of sizes:
 * half the symbol and a gap of 2 points, divided by the size of the text. With both at largest
 * that is (41.6 / 2 + 2) / 18, about 1.27.
 */
export function markerSizing(textSize: MapMarkSize, symbolSize: MapMarkSize): MarkerSizing {
  const iconPt = MARKER_ICON_PT * SYMBOL_SCALES[symbolSize];
  const label = LABELS[textSize];
  return { iconPt, iconSize: iconPt / PICTURE_PX, ...label, labelOffsetEm: (iconPt / 2 + 2) / label.labelPt };
}

/**
 * Worked out while the module loads, so it has to stand below the tables that markerSizing reads.
 */
export const NORMAL_SIZING = markerSizing('normal', 'normal');

export const LABEL_MIN_ZOOM = 9;
const TRAIL_DOT_MIN_ZOOM = 9;
const TRAIL_LABEL_MIN_ZOOM = 11;
const TRAIL_COLOR = '#ec3013';
const TRAIL_DOT_COLOR: Readonly<Record<Scheme, string>> = { light: '#9c1f0a', dark: '#ff8f70' };

/**
 * A layer finds its data by these names, and layersOf sorts layers by them.
 */
export const OVERLAY_SOURCES = {
  markers: 'markers',
  trails: 'trails',
  ownAccuracy: 'own-accuracy',
  ownPosition: 'own-position',
  room: 'room',
} as const;

/**
 * Marks without an opacity of their own are drawn in full.
 */
const FADE_EXPRESSION = ['coalesce', ['get', 'o'], 1];

type MarkerColors = Pick<ColorRoles, 'text' | 'mapHalo' | 'neutral400'> & Pick<StateColors, 'failed' | 'sent'>;

/**
 * Later layers lie over earlier ones: the ring is at the bottom, stations cover objects, and the
 * overlay characters come above the pictures that they belong to. Names are last.
 */
export function markerLayers(colors: MarkerColors, sizing: MarkerSizing = NORMAL_SIZING): readonly StyleLayer[] {
  const source = OVERLAY_SOURCES.markers;
  const isStation = ['==', ['get', 'kind'], 'station'];
  const isObject = ['==', ['get', 'kind'], 'object'];
  // The ring has no filling and a radius 6 points beyond the symbol's edge, 19 at normal size.
  // Among the labels the lower sort key is placed first, so the name of a station in an emergency
  // wins over its neighbours.
  return [
    {
      id: 'markers-emergency',
      type: 'circle',
      source,
      filter: ['==', ['get', 'alert'], 'emergency'],
      paint: {
        'circle-radius': sizing.iconPt / 2 + 6,
        'circle-color': 'rgba(0,0,0,0)',
        'circle-stroke-width': 3,
        'circle-stroke-color': colors.failed,
      },
    },
    {
      id: 'markers-plain',
      type: 'circle',
      source,
      filter: ['has', 'plain'],
      paint: {
        'circle-radius': sizing.iconPt / 2,
        'circle-color': colors.neutral400,
        'circle-opacity': FADE_EXPRESSION,
      },
    },
    {
      id: 'markers-object-icons',
      type: 'symbol',
      source,
      filter: ['all', isObject, ['has', 'icon']],
      layout: pictureLayout('icon', sizing),
    },
    {
      id: 'markers-station-icons',
      type: 'symbol',
      source,
      filter: ['all', isStation, ['has', 'icon']],
      layout: pictureLayout('icon', sizing),
      paint: { 'icon-opacity': FADE_EXPRESSION },
    },
    {
      id: 'markers-overlays',
      type: 'symbol',
      source,
      filter: ['has', 'overlay'],
      layout: pictureLayout('overlay', sizing),
      paint: { 'icon-opacity': FADE_EXPRESSION },
    },
    {
      id: 'markers-labels',
      type: 'symbol',
      source,
      minzoom: LABEL_MIN_ZOOM,
      layout: { ...labelLayout(sizing), 'symbol-sort-key': ['match', ['get', 'alert'], 'emergency', 0, 1] },
      paint: {
        'text-color': colors.text,
        'text-halo-color': colors.mapHalo,
        'text-halo-width': sizing.haloWidth,
        'text-opacity': FADE_EXPRESSION,
      },
    },
  ];
}

/** Every symbol is drawn, however many stand together, and what is written on the ground keeps clear of them. */
export function pictureLayout(name: 'icon' | 'overlay', { iconSize }: MarkerSizing): StyleLayer['layout'] {
  // Overlap is allowed, but placement is not ignored: the pictures still take up room, and that is
  // what keeps other text away from them.
  return {
    'icon-image': ['get', name],
    'icon-size': iconSize,
    'icon-anchor': 'center',
    'icon-allow-overlap': true,
  };
}

/** Names that would cover each other wait until the map is closer. */
export function labelLayout({ labelFont, labelPt, labelOffsetEm }: MarkerSizing): StyleLayer['layout'] {
  // With the anchor at the top, the offset runs from the middle of the symbol to the upper edge of
  // the text. Overlap is not allowed here, unlike for pictures.
  return {
    'text-field': ['get', 'label'],
    'text-font': [labelFont],
    'text-size': labelPt,
    'text-anchor': 'top',
    'text-offset': [0, labelOffsetEm],
  };
}

/**
 * The area comes first so that the dot lies over it. They have separate sources, since a position
 * may come without an accuracy.
 */
export function ownPositionLayers({ sent, mapHalo }: MarkerColors): readonly StyleLayer[] {
  return [
    {
      id: 'own-accuracy-fill',
      type: 'fill',
      source: OVERLAY_SOURCES.ownAccuracy,
      paint: { 'fill-color': sent, 'fill-opacity': 0.1 },
    },
    {
      id: 'own-accuracy-outline',
      type: 'line',
      source: OVERLAY_SOURCES.ownAccuracy,
      paint: { 'line-color': sent, 'line-width': 1, 'line-opacity': 0.45 },
    },
    {
      id: 'own-position-dot',
      type: 'circle',
      source: OVERLAY_SOURCES.ownPosition,
      paint: { 'circle-radius': 7, 'circle-color': sent, 'circle-stroke-width': 3, 'circle-stroke-color': mapHalo },
    },
  ];
}

/**
 * Opacity changes nothing about placement: the letter takes up its room although nobody sees it.
 * Overlap is allowed so that it is placed even where something else already stands.
 */
const ROOM_LAYERS: readonly StyleLayer[] = [
  {
    id: 'room-letter',
    type: 'symbol',
    source: OVERLAY_SOURCES.room,
    layout: {
      'text-field': 'O',
      'text-font': [NORMAL_SIZING.labelFont],
      'text-size': 16,
      'text-allow-overlap': true,
    },
    paint: { 'text-opacity': 0 },
  },
];

/** The names of large towns, which lie over everything, keep clear of these places by an unseen letter on each. */
export function roomAt(places: FeatureCollection): MapOverlay {
  return { id: OVERLAY_SOURCES.room, data: places, layers: ROOM_LAYERS, onTop: true };
}

/**
 * Lines and dots share one source and are told apart by their geometry. The fade multiplies the
 * layer's own opacity: a line at 0.5 is drawn with 0.85 × 0.5 = 0.425. Names along the line don't
 * fade.
 */
export function trailLayers(
  scheme: Scheme,
  colors: MarkerColors,
  sizing: MarkerSizing = NORMAL_SIZING,
): readonly StyleLayer[] {
  const source = OVERLAY_SOURCES.trails;
  return [
    {
      id: 'trails-line',
      type: 'line',
      source,
      filter: ['==', '$type', 'LineString'],
      layout: { 'line-cap': 'round', 'line-join': 'round' },
      paint: { 'line-color': TRAIL_COLOR, 'line-width': 3, 'line-opacity': ['*', 0.85, FADE_EXPRESSION] },
    },
    {
      id: 'trails-points',
      type: 'circle',
      source,
      filter: ['==', '$type', 'Point'],
      minzoom: TRAIL_DOT_MIN_ZOOM,
      paint: {
        'circle-radius': 3.5,
        'circle-color': TRAIL_DOT_COLOR[scheme],
        'circle-opacity': ['*', 0.9, FADE_EXPRESSION],
      },
    },
    {
      id: 'trails-labels',
      type: 'symbol',
      source,
      filter: ['==', '$type', 'LineString'],
      minzoom: TRAIL_LABEL_MIN_ZOOM,
      layout: {
        'symbol-placement': 'line',
        'text-field': ['get', 'callsign'],
        'text-font': [sizing.labelFont],
        'text-size': sizing.labelPt,
        'text-offset': [0, -0.9],
        'symbol-spacing': 220,
        'text-rotation-alignment': 'map',
        'text-pitch-alignment': 'viewport',
      },
      paint: {
        'text-color': TRAIL_DOT_COLOR[scheme],
        'text-halo-color': colors.mapHalo,
        'text-halo-width': sizing.haloWidth,
      },
    },
  ];
}

/**
 * Keeps the order, which decides what lies over what.
 */
export function layersOf(layers: readonly StyleLayer[], source: string): readonly StyleLayer[] {
  return layers.filter((layer) => layer.source === source);
}

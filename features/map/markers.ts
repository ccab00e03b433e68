/*
 * Turns stations and objects into GeoJSON points and builds the style layers that paint them,
 * along with those for trails and the own position. The properties written on a mark (kind, label,
 * alert, plain, icon, overlay, o) are the ones that the layers' filters and expressions read, so a
 * renamed property has to change on both sides. Finished marks are kept in a cache keyed by the
 * station or object itself, which makes repeated drawings cheap but relies on changed data
 * arriving as a new object. Sizes for symbols and labels are worked out once in markerSizing and
 * handed to the layer builders.
 */
import type { MapMarkSize } from '../../config/app-config';
import type { MapSymbol } from '../../core';
import type { Feature, FeatureCollection, StyleLayer } from '../../native/map-view/api';
import type { AprsObject, Station } from '../../storage';
import type { ColorRoles, Scheme, StateColors } from '../../ui/theme';
import { NO_FEATURES } from './geojson';
import type { MapLayers } from './map-options';
import { NO_FADES, type StationFades } from './station-fades';
import { symbolImageRef } from './symbol-images';

/** Stations and objects as the map's marks, and how marks, trails and the own position are drawn. */

export interface MarkerFeatureSet {
  readonly geojson: FeatureCollection;
  /** The names of the pictures that the marks use. */
  readonly needed: readonly string[];
}

/**
 * One shared value for "no marks", so that code can recognise emptiness by comparing identity
 * instead of counting features.
 */
export const NO_MARKERS: MarkerFeatureSet = { geojson: NO_FEATURES, needed: [] };

/** Takes only stations and objects that have a position. */
export function buildMarkerFeatures(
  stations: readonly Station[],
  objects: readonly AprsObject[],
  layers: Pick<MapLayers, 'stations' | 'objects'>,
  fades: StationFades = NO_FADES,
): MarkerFeatureSet {
  // Objects come before stations, each group sorted by name, so the same items give the same
  // sequence whatever order they were passed in. Fades apply to stations alone.
  const features = [
    ...(layers.objects ? sortedBy(objects, ({ name }) => name).map(objectFeature) : []),
    ...(layers.stations
      ? sortedBy(stations, ({ callsign }) => callsign).map((station) => stationFeature(station, fades))
      : []),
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
 * The result's keys matter as much as their values: the layers test with 'has', which asks whether
 * a property exists. A symbol with pictures therefore carries no plain key, and one without
 * pictures carries nothing else.
 */
export function drawnSymbol(symbol: MapSymbol | null): DrawnSymbol {
  const images = symbolImageRef(symbol?.code, symbol?.table);
  if (!images) return { plain: 'yes' };
  const { icon, overlay } = images;
  // A null overlay is left out instead of passed on, or the mark would still satisfy the overlay
  // layer's ['has', 'overlay'] filter.
  return overlay === null ? { icon } : { icon, overlay };
}

/**
 * Each name appears once and the list is sorted, so two sets of marks that use the same pictures
 * yield equal lists even if the marks come in another order.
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
  readonly label: string;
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
 * Reuses the last mark when the same station object comes with the same opacity. Anything else
 * that changes, such as position or symbol, is noticed only because it comes with another station
 * object; one altered in place would keep its old mark.
 */
function stationFeature(station: Station, fades: StationFades): MarkerFeature {
  const opacity = fades.get(station.callsign);
  const known = marked.get(station);
  // For a station that does not fade both sides are undefined, which also counts as equal. Going
  // from no opacity to 0.5 builds a new mark, and so does going back.
  if (known && known.properties.o === opacity) return known;
  return markerFeature(station, {
    kind: 'station',
    label: station.callsign,
    ...(station.micEStatus === 'Emergency' && { alert: 'emergency' }),
    ...(opacity !== undefined && { o: opacity }),
  });
}

/**
 * Objects have no opacity, so finding the same object in the cache is enough to reuse its mark.
 */
function objectFeature(object: AprsObject): MarkerFeature {
  return marked.get(object) ?? markerFeature(object, { kind: 'object', label: object.name });
}

/**
 * Expects a position: the assertions on longitude and latitude only silence the type checker, and
 * a null would end up in the coordinates. The id joins kind and label, as in "station:Q1", so a
 * station and an object of the same name stay apart.
 */
function markerFeature(of: Station | AprsObject, properties: MarkerProperties): MarkerFeature {
  const feature: MarkerFeature = {
    type: 'Feature',
    id: `${properties.kind}:${properties.label}`,
    properties: { ...properties, ...drawnSymbol(of.symbol) },
    geometry: { type: 'Point', coordinates: [of.longitude!, of.latitude!] },
  };
  // Replaces the earlier mark of this station, so one opacity is remembered at a time. The map
  // holds its keys weakly, and a mark can go when its station or object is no longer used.
  marked.set(of, feature);
  return feature;
}

/**
 * Works on a copy, since the caller's list is read-only. Names are compared by their code units,
 * not by the rules of a language, so the order is the same on every device.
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
 * The scale that brings a 48 pixel picture to 26 points: 26 / 48, about 0.54.
 */
export const MARKER_ICON_SIZE = MARKER_ICON_PT / PICTURE_PX;

const SYMBOL_SCALES: Readonly<Record<MapMarkSize, number>> = { normal: 1, large: 1.3, largest: 1.6 };
const LABELS: Readonly<Record<MapMarkSize, Pick<MarkerSizing, 'labelPt' | 'labelFont' | 'haloWidth'>>> = {
  normal: { labelPt: 10, labelFont: 'Noto Sans Regular', haloWidth: 1.6 },
  large: { labelPt: 14, labelFont: 'Noto Sans Medium', haloWidth: 2.2 },
  largest: { labelPt: 18, labelFont: 'Noto Sans Medium', haloWidth: 2.6 },
};

/**
 * Symbols and text scale apart from each other, so the label's offset has to be derived from both.
 * It is half the symbol plus 2 points, divided by the text size because the style counts offsets
 * in ems: normal sizes give (13 + 2) / 10 = 1.5, while a large symbol with normal text gives (16.9
 * + 2) / 10 = 1.89.
 */
export function markerSizing(textSize: MapMarkSize, symbolSize: MapMarkSize): MarkerSizing {
  const iconPt = MARKER_ICON_PT * SYMBOL_SCALES[symbolSize];
  const label = LABELS[textSize];
  return { iconPt, iconSize: iconPt / PICTURE_PX, ...label, labelOffsetEm: (iconPt / 2 + 2) / label.labelPt };
}

export const NORMAL_SIZING = markerSizing('normal', 'normal');

export const LABEL_MIN_ZOOM = 9;
const TRAIL_DOT_MIN_ZOOM = 9;
const TRAIL_LABEL_MIN_ZOOM = 11;
const TRAIL_COLOR = '#ec3013';
const TRAIL_DOT_COLOR: Readonly<Record<Scheme, string>> = { light: '#9c1f0a', dark: '#ff8f70' };

export const OVERLAY_SOURCES = {
  markers: 'markers',
  trails: 'trails',
  ownAccuracy: 'own-accuracy',
  ownPosition: 'own-position',
} as const;

/**
 * A mark without o is drawn in full: 'get' yields null for it and 'coalesce' then takes the 1.
 */
const FADE_EXPRESSION = ['coalesce', ['get', 'o'], 1];

type MarkerColors = Pick<ColorRoles, 'text' | 'mapHalo' | 'neutral400'> & Pick<StateColors, 'failed' | 'sent'>;

/**
 * Later layers are painted over earlier ones, so the order here is the stacking: emergency ring,
 * plain marks, objects, stations, overlays, labels. Overlays must follow both icon layers, or the
 * icons would cover them. The ring's radius is half the symbol plus 6, which is 19 at normal size.
 */
export function markerLayers(colors: MarkerColors, sizing: MarkerSizing = NORMAL_SIZING): readonly StyleLayer[] {
  const source = OVERLAY_SOURCES.markers;
  const isStation = ['==', ['get', 'kind'], 'station'];
  const isObject = ['==', ['get', 'kind'], 'object'];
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
      layout: labelLayout(sizing),
      paint: {
        'text-color': colors.text,
        'text-halo-color': colors.mapHalo,
        'text-halo-width': sizing.haloWidth,
        'text-opacity': FADE_EXPRESSION,
      },
    },
  ];
}

/**
 * Half a symbol of normal size, 13 points, kept free on all four sides. From LABEL_MIN_ZOOM on,
 * the padding becomes 13 above, 28 at the sides and 27 below, to take in the label. These numbers
 * do not follow MarkerSizing.
 */
const SYMBOL_EDGE = MARKER_ICON_PT / 2;
/** Room for a symbol, and for the callsign below it where that is shown. */
export const MARKER_CLEARANCE: StyleLayer = {
  id: 'markers-clearance',
  type: 'symbol',
  source: OVERLAY_SOURCES.markers,
  layout: {
    'icon-image': 'townspot',
    'icon-size': 0.1,
    'icon-padding': [
      'step',
      ['zoom'],
      ['literal', [SYMBOL_EDGE, SYMBOL_EDGE, SYMBOL_EDGE, SYMBOL_EDGE]],
      LABEL_MIN_ZOOM,
      ['literal', [SYMBOL_EDGE, 28, SYMBOL_EDGE + 14, 28]],
    ],
    'icon-allow-overlap': true,
  },
  paint: { 'icon-opacity': 0 },
};

/** Every symbol and every name is drawn, however many stand together. */
export function pictureLayout(name: 'icon' | 'overlay', { iconSize }: MarkerSizing): StyleLayer['layout'] {
  // Overlap has to be allowed in both directions: the first flag keeps this picture from being
  // hidden by others, the second keeps it from hiding them.
  return {
    'icon-image': ['get', name],
    'icon-size': iconSize,
    'icon-anchor': 'center',
    'icon-allow-overlap': true,
    'icon-ignore-placement': true,
  };
}

export function labelLayout({ labelFont, labelPt, labelOffsetEm }: MarkerSizing): StyleLayer['layout'] {
  return {
    'text-field': ['get', 'label'],
    'text-font': [labelFont],
    'text-size': labelPt,
    'text-anchor': 'top',
    'text-offset': [0, labelOffsetEm],
    'text-allow-overlap': true,
    'text-ignore-placement': true,
  };
}

/**
 * The layers belong to two sources, the area and the dot, so a caller that makes an overlay of
 * each has to divide them with layersOf.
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
 * One source holds lines and points, which the filters on '$type' tell apart. Line and dots
 * multiply their own opacity by the fade, so a trail with o at 0.5 has a line of 0.425. The labels
 * do not fade.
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
 * Keeps the order of the layers, and with it their stacking.
 */
export function layersOf(layers: readonly StyleLayer[], source: string): readonly StyleLayer[] {
  return layers.filter((layer) => layer.source === source);
}

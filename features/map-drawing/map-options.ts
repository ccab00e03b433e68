import { isRecord } from '../../foundation/json';
import type { MessageKey } from '../../i18n/catalog';

/** The switches of the map's layers. The record is always stored whole. */
export interface MapLayers {
  readonly stations: boolean;
  readonly objects: boolean;
  readonly trails: boolean;
  readonly radar: boolean;
  readonly pulses: boolean;
  readonly digiPaths: boolean;
  readonly livePaths: boolean;
  readonly coverage: boolean;
  readonly iss: boolean;
  readonly world: boolean;
  readonly grid: boolean;
  readonly rfRange: boolean;
  readonly fade: boolean;
}

export const DEFAULT_MAP_LAYERS: MapLayers = {
  stations: true,
  objects: true,
  trails: true,
  radar: false,
  pulses: true,
  digiPaths: true,
  livePaths: false,
  coverage: false,
  iss: false,
  world: true,
  grid: false,
  rfRange: false,
  fade: true,
};

/** Switches that were never stored take their defaults; members that this version doesn't know pass through. */
export function normalizeMapLayers(stored: unknown): MapLayers {
  if (!isRecord(stored)) return DEFAULT_MAP_LAYERS;
  const readable = Object.entries(stored).filter(
    ([key, value]) => !Object.hasOwn(DEFAULT_MAP_LAYERS, key) || typeof value === 'boolean',
  );
  return { ...DEFAULT_MAP_LAYERS, ...Object.fromEntries(readable) };
}

export interface MapOption<Value> {
  readonly value: Value;
  readonly label: MessageKey;
  readonly note?: MessageKey;
}

/** In the order of the layer panel. */
export const MAP_LAYER_OPTIONS: readonly MapOption<keyof MapLayers>[] = (
  [
    'stations',
    'fade',
    'objects',
    'world',
    'trails',
    'radar',
    'grid',
    'pulses',
    'digiPaths',
    'livePaths',
    'rfRange',
    'coverage',
    'iss',
  ] as const
).map((value) => ({ value, label: `map.layer.${value}`, note: `map.layer.${value}.note` }));

/** What the map follows: where the station is now, or where it last transmitted. */
export const MAP_FOLLOW_OPTIONS = [
  { value: 'gps', label: 'map.followOption.gps', note: 'map.followOption.gps.note' },
  { value: 'beacon', label: 'map.followOption.beacon', note: 'map.followOption.beacon.note' },
] as const satisfies readonly MapOption<string>[];

export const MAP_THEME_OPTIONS = [
  { value: 'auto', label: 'map.themeOption.auto' },
  { value: 'light', label: 'map.themeOption.light' },
  { value: 'dark', label: 'map.themeOption.dark' },
] as const satisfies readonly MapOption<string>[];

/** For the labels of markers and for the symbols of stations. */
export const MAP_MARK_SIZE_OPTIONS = [
  { value: 'normal', label: 'map.sizeOption.normal' },
  { value: 'large', label: 'map.sizeOption.large' },
  { value: 'largest', label: 'map.sizeOption.largest' },
] as const satisfies readonly MapOption<string>[];

export const MAP_COVERAGE_OPTIONS = [
  { value: 'mine', label: 'map.coverageOption.mine', note: 'map.coverageOption.mine.note' },
  { value: 'everyone', label: 'map.coverageOption.everyone', note: 'map.coverageOption.everyone.note' },
] as const satisfies readonly MapOption<string>[];

/** The map has a look of its own, or the app's. */
export function resolveMapScheme(appearance: string, appScheme: 'light' | 'dark'): 'light' | 'dark' {
  return appearance === 'light' || appearance === 'dark' ? appearance : appScheme;
}

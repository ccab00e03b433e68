import type { DeviceInfo } from '../../core';
import type { AppEngine } from '../../engine/app-engine';
import type { OwnPosition } from '../../engine/features/location';
import type { ParsedFrequency } from '../../engine/features/stations';
import type { ViewFilter } from '../../engine/view-filter';
import type { AprsObject, Station, TrackPoint } from '../../storage';
import type { ColorRoles, Scheme, StateColors } from '../../ui/theme';
import type { MapLayers } from '../map/map-options';

/** What the display of a car takes from the map, the stations and the position. */
export interface CarNeighbours extends StationRules, MapParts {
  /** Tells the newest position at once and every new one. Answers how to end that. */
  subscribePosition(listener: (position: OwnPosition) => void): () => void;
}

interface StationRules {
  stationMatches(filter: ViewFilter, station: Station, now: number, viaIss: (callsign: string) => boolean): boolean;
  objectMatches(filter: ViewFilter, object: AprsObject, now: number): boolean;
  /** The name of a device with its class. */
  deviceLabel(device: DeviceInfo | null): string | null;
  /** The first frequency in the texts. */
  parseFrequency(...texts: readonly (string | null)[]): ParsedFrequency | null;
}

export interface MapParts {
  useBasemapStyle(scheme: Scheme, withRegions: boolean): MapStyle;
  useStationTrails(options: {
    readonly enabled: boolean;
    readonly active: boolean;
    readonly stations: readonly Station[];
    readonly stationTracks: AppEngine['stationTracks'];
    readonly windowMs: number;
    readonly origin: ViewFilter['origin'];
  }): StationTrails;
  buildMarkerFeatures(
    stations: readonly Station[],
    objects: readonly AprsObject[],
    layers: Pick<MapLayers, 'stations' | 'objects'>,
  ): { readonly geojson: FeatureCollection; readonly needed: readonly string[] };
  buildTrailFeatures(trails: StationTrails): FeatureCollection | null;
  trailLayers(scheme: Scheme, colors: MarkerColors): readonly MapLayer[];
  ownPositionLayers(colors: MarkerColors): readonly MapLayer[];
  markerLayers(colors: MarkerColors): readonly MapLayer[];
  /** The names of a symbol's pictures; null for a symbol without one. */
  symbolImageRef(code: string, table: string): SymbolIcon | null;
  /** Addresses of local files, for those of the pictures that there are. */
  resolveSymbolImages(names: readonly string[]): Promise<Readonly<Record<string, string>>>;
  /** Longitudes and latitudes around a place, the radius in metres. */
  circleRing(latitude: number, longitude: number, radius: number): readonly (readonly [number, number])[];
}

export type StationTrails = ReadonlyMap<string, readonly TrackPoint[]>;
type MarkerColors = Pick<ColorRoles, 'text' | 'mapHalo' | 'neutral400'> & Pick<StateColors, 'failed' | 'sent'>;

export interface SymbolIcon {
  readonly icon: string;
  readonly overlay?: string | null;
}

export interface FeatureCollection {
  readonly type: 'FeatureCollection';
  readonly features: readonly unknown[];
}

/** In the map's own words, which this feature only passes on. */
export interface MapStyle {
  readonly glyphs?: unknown;
  readonly sprite?: unknown;
  readonly sources: Readonly<Record<string, unknown>>;
  readonly layers: readonly MapLayer[];
}

export interface MapLayer {
  readonly id: string;
  readonly source?: unknown;
}

/** Null until the app has a map: without one there is nothing to show in a car. */
export const CAR_NEIGHBOURS: CarNeighbours | null = null;

import type { ComponentType, ReactNode, Ref } from 'react';

export type LngLat = readonly [longitude: number, latitude: number];

export type Geometry =
  | Shape<'Point', LngLat>
  | Shape<'MultiPoint', readonly LngLat[]>
  | Shape<'LineString', readonly LngLat[]>
  | Shape<'MultiLineString', readonly (readonly LngLat[])[]>
  | Shape<'Polygon', readonly (readonly LngLat[])[]>;

interface Shape<Type, Coordinates> {
  readonly type: Type;
  readonly coordinates: Coordinates;
}

export interface Feature {
  readonly type: 'Feature';
  /** Where every feature of a collection has its own, a change of some leaves the others alone. */
  readonly id?: string;
  readonly properties: Readonly<Record<string, unknown>>;
  readonly geometry: Geometry;
}

export interface FeatureCollection {
  readonly type: 'FeatureCollection';
  readonly features: readonly Feature[];
}

/** A layer in the words of the MapLibre style specification. */
export interface StyleLayer {
  readonly id: string;
  readonly type: 'background' | 'circle' | 'fill' | 'heatmap' | 'line' | 'raster' | 'symbol';
  readonly source?: string;
  readonly filter?: unknown;
  readonly minzoom?: number;
  readonly maxzoom?: number;
  readonly layout?: Readonly<Record<string, unknown>>;
  readonly paint?: Readonly<Record<string, unknown>>;
}

/** The ground that everything else is drawn on. */
export interface MapStyle {
  readonly version: 8;
  readonly glyphs?: string;
  readonly sprite?: string;
  readonly sources: Readonly<Record<string, unknown>>;
  readonly layers: readonly StyleLayer[];
  /** The names that lie over everything else, and that other names make room for. */
  readonly above: readonly StyleLayer[];
  readonly metadata?: Readonly<Record<string, unknown>>;
}

interface RasterTiles {
  readonly tiles: readonly string[];
  readonly tileSize: number;
  readonly maxzoom: number;
  readonly attribution: string;
}

/** Features that change many times a second. The map follows them by itself, so that nothing else is drawn anew. */
export interface MovingFeatures {
  readonly get: () => FeatureCollection;
  /** Calls after every change, until the function that it answers is called. */
  readonly subscribe: (changed: () => void) => () => void;
}

/** A source with the layers that draw it, lowest first. One whose data is the same object is left as it is. */
export interface MapOverlay {
  readonly id: string;
  readonly data: FeatureCollection | MovingFeatures | RasterTiles;
  readonly layers: readonly StyleLayer[];
  /** It lies also over what the style has above, whose names make room for its symbols. */
  readonly onTop?: boolean;
}

/** A view that stands on the map at a place. */
export interface MapMarker {
  readonly id: string;
  readonly at: LngLat;
  readonly anchor: 'center' | 'bottom';
  readonly view: ReactNode;
}

export interface MapCamera {
  readonly center: LngLat;
  readonly zoom: number;
  /** In degrees clockwise from north. */
  readonly bearing: number;
}

export interface MapCameraMove extends Partial<MapCamera> {
  readonly durationMs: number;
}

export interface MapViewHandle {
  /** Fails when the map is gone. */
  easeTo(move: MapCameraMove): Promise<void>;
}

export interface MapViewProps {
  readonly ref?: Ref<MapViewHandle>;
  readonly style: MapStyle;
  /** In drawing order, lowest first; all of them lie over the style's own layers, and most below those it has above. */
  readonly overlays: readonly MapOverlay[];
  readonly markers?: readonly MapMarker[];
  /** Addresses of the pictures that layers name. Each counts as 48 points wide before a layer scales it. */
  readonly images: Readonly<Record<string, string>>;
  /** Where the camera starts. It moves there again when this changes. */
  readonly home: Pick<MapCamera, 'center' | 'zoom'>;
  readonly label: string;
  /** North stays at the top, for maps that have no way back to it. */
  readonly northUp?: boolean;
  /** The colour of the small print: whose map this is. */
  readonly ink: string;
  /** What it stands on, so that no name of the map runs into it. */
  readonly halo: string;
  readonly onPress?: (at: LngLat) => void;
  readonly onLongPress?: (at: LngLat) => void;
  /** The user has taken the map in hand. */
  readonly onGrab?: () => void;
  /** The camera has come to rest. */
  readonly onSettle?: (camera: MapCamera) => void;
  readonly onLoad?: () => void;
  /** The basemap can't be had; the overlays are drawn all the same. */
  readonly onLoadFailure?: () => void;
}

interface MapLogEntry {
  readonly level: string;
  readonly message: string;
}

/** What the map view has fetched and keeps for the next time. */
export interface MapTileCache {
  /** Tiles are asked for anew before they are used again. */
  invalidate(): Promise<void>;
  clear(): Promise<void>;
  /** In bytes. It erases down to a smaller one. */
  setLimit(bytes: number): Promise<void>;
  /** Follows what the map view says about its work; answers how to stop that. */
  followLog(listener: (entry: MapLogEntry) => void): () => void;
}

export interface MapModule {
  readonly MapView: ComponentType<MapViewProps>;
}

/** Null where the build or the device has no map. The first answer holds for as long as the app runs. */
export type MapProbe = () => MapModule | null;

/** Null without a map, and on pages: there the browser keeps what was fetched. */
export type TileCacheProbe = () => MapTileCache | null;

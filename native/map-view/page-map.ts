import { dequal } from 'dequal';
import {
  type AddLayerObject,
  addProtocol,
  type FilterSpecification,
  type GeoJSONSource,
  type LngLat as GlLngLat,
  Map as GlMap,
  type MapOptions,
  type MapTouchEvent,
  Marker,
  type Style,
  setWorkerUrl,
} from 'maplibre-gl';
import type {
  FeatureCollection,
  LngLat,
  MapCamera,
  MapCameraMove,
  MapMarker,
  MapOverlay,
  MapStyle,
  MapViewProps,
  MovingFeatures,
  StyleLayer,
} from './api';
import { type FeatureChanges, featureChanges } from './feature-changes';
import { GROUND_SOURCE, GROUND_TILES } from './ground';
import { areTilesBack, mapFileReader } from './map-file-reader';
import { PAGE_FONTS } from './page-fonts';
import { townReader } from './town-reader';

/** The build puts it beside the page. */
setWorkerUrl('/maplibre-gl-worker.js');

/** What the map needs of its library's style sheet, most of which is for controls of its own. */
const STYLE_SHEET = `
.maplibregl-map { overflow: hidden; -webkit-tap-highlight-color: transparent; -webkit-touch-callout: none }
.maplibregl-canvas, .maplibregl-marker { position: absolute; left: 0; top: 0 }
.maplibregl-canvas:focus-visible { outline: 2px solid Highlight; outline-offset: -2px }
.maplibregl-canvas-container { cursor: grab; user-select: none; -webkit-user-select: none }
.maplibregl-canvas-container:active { cursor: grabbing }
.maplibregl-canvas-container, .maplibregl-canvas { touch-action: none }
.maplibregl-marker { will-change: transform }
.maplibregl-boxzoom { position: absolute; left: 0; top: 0; border: 2px dotted #202020; background: #fff; opacity: 0.5 }`;
const sheet = document.createElement('style');
sheet.textContent = STYLE_SHEET;
document.head.append(sheet);

type GlStyle = Exclude<MapOptions['style'], string | null | undefined>;
type GlSource = Parameters<Style['addSource']>[1];

/** Files that come with the app: on a phone in its package, here beside the page. */
const PACKAGED = 'asset://';

/** What a picture's side stands for on the map before its layer scales it. */
const IMAGE_POINTS = 48;

/** A finger that rests this long presses long, unless it strays. */
const HOLD_MS = 500;
const HOLD_PX = 8;

interface PageMapStart {
  readonly style: MapStyle;
  readonly home: MapViewProps['home'];
  readonly label: string;
  readonly northUp?: boolean;
  /** The newest ones, for each event anew. */
  readonly events: () => PageMapEvents;
  /** The browser took the map's graphics and doesn't give them back. Called again and again, with where the map was. */
  readonly onDark: (last: MapCamera) => void;
}

type PageMapEvents = Pick<MapViewProps, 'onPress' | 'onLongPress' | 'onGrab' | 'onSettle' | 'onLoad' | 'onLoadFailure'>;

/** How long a map stays hidden for the sake of its coasts, and of all the rest. */
const COASTS_WITHIN_MS = 15_000;
const REST_WITHIN_MS = 1500;

/** How long a map that lacks tiles waits before it asks whether they can be had again. */
const ASK_AGAIN_MS = 30_000;

/** A computer that wakes up gives a map its graphics back within seconds. */
const DARK_MS = 30_000;

/** Those on the page: what one of them learns about missing tiles is news for all. */
const openMaps = new Set<PageMap>();

/** One map on the page. It is told what to show and changes only what differs. */
export class PageMap {
  private readonly map: GlMap;
  private readonly events: PageMapStart['events'];
  private style: MapStyle;
  private home: MapViewProps['home'];
  private overlays: readonly MapOverlay[] = [];
  private images: MapViewProps['images'] = {};
  /** What of the overlays the map has. */
  private readonly drawn = new Map<string, MapOverlay>();
  /** What ends the following of each source that moves by itself. */
  private readonly followed = new Map<string, () => void>();
  /** Pictures on their way, by name. */
  private readonly fetched = new Map<string, Promise<void>>();
  private isReady = false;
  private isGone = false;
  private asking: ReturnType<typeof setTimeout> | undefined;
  private dark: ReturnType<typeof setInterval> | undefined;

  constructor(container: HTMLElement, { style, home, label, northUp = false, events, onDark }: PageMapStart) {
    this.events = events;
    this.style = style;
    this.home = home;
    // It remembers also which files could not be read, and a map that is opened again asks for them again.
    addProtocol('pmtiles', mapFileReader());
    addProtocol('towns', townReader);
    this.map = new GlMap({
      container,
      style: forPage(style),
      center: [...home.center],
      zoom: home.zoom,
      // Distances on the screen are worked out as seen from straight above.
      maxPitch: 0,
      attributionControl: false,
      // It takes longer than all the rest of reading a style.
      validateStyle: __DEV__,
      locale: { 'Map.Title': label },
    });
    if (northUp) {
      this.map.dragRotate.disable();
      this.map.touchZoomRotate.disableRotation();
      this.map.keyboard.disableRotation();
    }
    showWhenDrawn(container, this.map);
    this.map.setMissingStyleImageResolver((name) => this.supply(name));
    // A style that is too different from the last is loaded from the ground up.
    this.map.on('styledataloading', () => {
      this.isReady = false;
    });
    // A computer that wakes up may take its graphics away for a while, and the map's style goes with them.
    this.map.on('webglcontextlost', () => {
      this.isReady = false;
      clearInterval(this.dark);
      this.dark = setInterval(() => onDark(this.camera()), DARK_MS);
    });
    this.map.on('webglcontextrestored', () => clearInterval(this.dark));
    this.map.on('style.load', () => this.begin());
    this.map.on('error', (event) => this.fail(event));
    this.map.on('sourcedata', ({ sourceId, sourceDataType }) => {
      if (sourceDataType === 'metadata' && this.isFetched(sourceId)) this.events().onLoad?.();
    });
    this.map.on('moveend', () => this.events().onSettle?.(this.camera()));
    this.map.on('movestart', ({ originalEvent }) => {
      if (originalEvent) this.events().onGrab?.();
    });
    this.listenForPresses();
    openMaps.add(this);
    this.askLater();
  }

  setStyle(style: MapStyle): void {
    if (style === this.style) return;
    this.style = style;
    this.map.setStyle(forPage(style), {
      // One that is still loading is replaced as a whole once it is there.
      diff: this.isReady,
      transformStyle: (previous, next) => {
        if (!previous) return next;
        const sources = Object.entries(previous.sources).filter(([id]) => this.drawn.has(id));
        const ours = (onTop: boolean) =>
          previous.layers.filter((layer) => {
            const overlay = 'source' in layer && this.drawn.get(String(layer.source));
            return overlay && (overlay.onTop ?? false) === onTop;
          });
        return {
          ...next,
          sources: { ...next.sources, ...Object.fromEntries(sources) },
          layers: [...next.layers.toSpliced(style.layers.length, 0, ...ours(false)), ...ours(true)],
        };
      },
    });
  }

  setOverlays(overlays: readonly MapOverlay[]): void {
    this.overlays = overlays;
    if (this.isReady) this.draw();
  }

  setImages(images: MapViewProps['images']): void {
    this.images = images;
  }

  setHome(home: MapViewProps['home']): void {
    if (dequal(home, this.home)) return;
    this.home = home;
    const { center, zoom } = home;
    this.map.jumpTo({ center: [...center], zoom, bearing: 0 });
  }

  easeTo({ center, durationMs, ...move }: MapCameraMove): void {
    // Without its graphics a map has no frames in which it could move, and would stay where it is.
    const duration = this.map.style ? durationMs : 0;
    this.map.easeTo({ ...move, ...(center && { center: [...center] }), duration });
  }

  /** Stands an element on the map; answers how to take it away. */
  place(element: HTMLElement, { at, anchor }: Pick<MapMarker, 'at' | 'anchor'>): () => void {
    const marker = new Marker({ element, anchor }).setLngLat([...at]).addTo(this.map);
    return () => marker.remove();
  }

  remove(): void {
    this.isGone = true;
    openMaps.delete(this);
    clearTimeout(this.asking);
    clearInterval(this.dark);
    for (const id of [...this.followed.keys()]) this.unfollow(id);
    // It leaves its fonts to the page otherwise, which then holds those of every map that was ever open.
    if (this.isReady) this.map.setFontFaces(null);
    this.map.remove();
  }

  private camera(): MapCamera {
    return { center: placeOf(this.map.getCenter()), zoom: this.map.getZoom(), bearing: this.map.getBearing() };
  }

  private askLater(): void {
    this.asking = setTimeout(async () => {
      if (await areTilesBack()) for (const map of openMaps) map.askForTiles();
      if (!this.isGone) this.askLater();
    }, ASK_AGAIN_MS);
  }

  private askForTiles(): void {
    for (const id of Object.keys(this.style.sources)) {
      if (this.isFetched(id) && this.map.getSource(id)) this.map.refreshTiles(id);
    }
  }

  /** A new style brings none of what was drawn over the old one, unless the map could turn one into the other. */
  private begin(): void {
    this.isReady = true;
    for (const id of this.drawn.keys()) if (!this.map.getSource(id)) this.drawn.delete(id);
    this.draw();
    if (!Object.keys(this.style.sources).some((id) => this.isFetched(id))) this.events().onLoad?.();
  }

  private draw(): void {
    const wanted = new Set(this.overlays.map(({ id }) => id));
    for (const overlay of this.drawn.values()) if (!wanted.has(overlay.id)) this.erase(overlay);
    const onTop = this.overlays.filter((overlay) => overlay.onTop);
    const others = this.overlays.filter((overlay) => !overlay.onTop);
    this.drawBelow(undefined, onTop);
    this.drawBelow(this.style.above[0]?.id, others);
  }

  /** From the top down, since a layer is put below one that is there already. */
  private drawBelow(layer: string | undefined, overlays: readonly MapOverlay[]): void {
    let above = layer;
    for (const overlay of overlays.toReversed()) {
      this.drawOne(overlay, above);
      above = overlay.layers[0]?.id ?? above;
    }
  }

  private drawOne(overlay: MapOverlay, above: string | undefined): void {
    const { id, data, layers } = overlay;
    const before = this.drawn.get(id);
    this.drawn.set(id, overlay);
    if (!before) this.map.addSource(id, sourceOf(data));
    else if (before.data !== data) this.changeData(id, before.data, data);
    if (before?.data !== data) this.follow(id, data);
    if (before?.layers === layers) return;

    const known = new Map(before?.layers.map((layer) => [layer.id, layer]));
    let next = above;
    for (const layer of layers.toReversed()) {
      const drawn = known.get(layer.id);
      if (!drawn) this.map.addLayer(layer as AddLayerObject, next);
      else if (!dequal(drawn, layer)) this.changeLayer(drawn, layer);
      known.delete(layer.id);
      next = layer.id;
    }
    for (const name of known.keys()) this.map.removeLayer(name);
  }

  /** Where a layer is replaced by another of its name, a tile that was made for the old one can stop the map. */
  private changeLayer(before: StyleLayer, { id, filter, minzoom = 0, maxzoom = 24, layout, paint }: StyleLayer): void {
    this.map.setLayerZoomRange(id, minzoom, maxzoom);
    this.map.setFilter(id, filter as FilterSpecification);
    for (const name in { ...before.layout, ...layout })
      this.map.setLayoutProperty(id, name as never, layout?.[name] as never);
    for (const name in { ...before.paint, ...paint })
      this.map.setPaintProperty(id, name as never, paint?.[name] as never);
  }

  private changeData(id: string, before: MapOverlay['data'], after: MapOverlay['data']): void {
    const source = this.map.getSource<GeoJSONSource>(id);
    if (!source || 'tiles' in after) return;
    if (!('type' in before && 'type' in after)) {
      void source.setData(lent(featuresOf(after)));
      return;
    }
    // Thousands of stations are on the map, and a few of them move.
    const changes = featureChanges(before, after);
    if (!changes) void source.setData(lent(after));
    else if (changes.add.length + changes.remove.length > 0) void source.updateData(lent(changes));
  }

  private follow(id: string, data: MapOverlay['data']): void {
    this.unfollow(id);
    if (!('get' in data)) return;
    const move = () => void this.map.getSource<GeoJSONSource>(id)?.setData(lent(data.get()));
    this.followed.set(id, data.subscribe(move));
  }

  private unfollow(id: string): void {
    this.followed.get(id)?.();
    this.followed.delete(id);
  }

  private erase({ id, layers }: MapOverlay): void {
    this.unfollow(id);
    for (const layer of layers) this.map.removeLayer(layer.id);
    this.map.removeSource(id);
    this.drawn.delete(id);
  }

  /** Every tile asks for the pictures that it needs, mostly before the first one has them. */
  private supply(name: string): Promise<void> {
    const onItsWay = this.fetched.get(name);
    if (onItsWay) return onItsWay;
    const fetched = this.fetch(name).finally(() => this.fetched.delete(name));
    this.fetched.set(name, fetched);
    return fetched;
  }

  /** A picture that can't be had leaves the marker with its label. */
  private async fetch(name: string): Promise<void> {
    const address = this.images[name];
    if (address === undefined) return;
    const { data } = await this.map.loadImage(address);
    // Without a style the map would begin an empty one, and never bring back its own.
    if (this.map.style) this.map.addImage(name, data, { pixelRatio: data.width / IMAGE_POINTS });
  }

  /** Whether a source has to be asked for its tiles first. What comes with the app is always there. */
  private isFetched(id: string | undefined): boolean {
    const source = id !== undefined && this.style.sources[id];
    return !!source && Object.hasOwn(source, 'url');
  }

  private fail(event: object): void {
    const { sourceId, tile } = event as { readonly sourceId?: string; readonly tile?: unknown };
    // A tile that is missing is asked for again when it comes into view; without its source the basemap has none at all.
    if (!tile && this.isFetched(sourceId)) this.events().onLoadFailure?.();
  }

  private listenForPresses(): void {
    let held: { readonly at: MapTouchEvent['point']; readonly timer: ReturnType<typeof setTimeout> } | null = null;
    let wasHeld = false;
    const letGo = () => {
      clearTimeout(held?.timer);
      held = null;
    };
    this.map.on('touchstart', ({ lngLat, point, originalEvent }) => {
      letGo();
      wasHeld = false;
      if (originalEvent.touches.length > 1) return;
      const hold = () => {
        wasHeld = true;
        this.events().onLongPress?.(placeOf(lngLat));
      };
      held = { at: point, timer: setTimeout(hold, HOLD_MS) };
    });
    this.map.on('touchmove', ({ point }) => {
      if (held && point.dist(held.at) > HOLD_PX) letGo();
    });
    this.map.on('touchend', letGo);
    this.map.on('touchcancel', letGo);

    // Browsers turn a long touch into a right click, and some into a click once the finger leaves.
    this.map.on('contextmenu', ({ lngLat, originalEvent }) => {
      if ((originalEvent as PointerEvent).pointerType === 'touch') return;
      this.events().onLongPress?.(placeOf(lngLat));
    });
    this.map.on('click', ({ lngLat }) => {
      if (wasHeld) wasHeld = false;
      else this.events().onPress?.(placeOf(lngLat));
    });
    // Told to resist fingerprinting, Firefox gives the map noise in place of its symbols and letters. Whether to allow them
    // it asks only when a page reads a canvas during a click.
    this.map.once('click', () => document.createElement('canvas').getContext('2d')?.getImageData(0, 0, 1, 1));
  }
}

/** The map goes on beyond the date line, where it counts past 180°. */
function placeOf(point: GlLngLat): LngLat {
  const { lng, lat } = point.wrap();
  return [lng, lat];
}

/** A page draws letters by itself, from fonts that it loads as it needs them, and the ground from tiles. */
function forPage({ glyphs: _, sprite, above, ...style }: MapStyle): GlStyle {
  // The map appends to this address, which Chrome before 130 ignores in one that isn't http.
  const signs = sprite?.replace(PACKAGED, `${location.origin}/`);
  const ground = { type: 'vector', url: `pmtiles://${GROUND_TILES}` };
  const layers = [...style.layers, ...above].map((layer) =>
    layer.source === GROUND_SOURCE ? { ...layer, 'source-layer': GROUND_SOURCE } : layer,
  );
  const sources = { ...style.sources, [GROUND_SOURCE]: ground };
  return { ...style, sprite: signs, sources, layers, 'font-faces': PAGE_FONTS } as unknown as GlStyle;
}

function sourceOf(data: MapOverlay['data']): GlSource {
  if ('tiles' in data) return { ...data, type: 'raster', tiles: [...data.tiles] };
  return { type: 'geojson', data: lent(featuresOf(data)) };
}

function featuresOf(data: FeatureCollection | MovingFeatures): FeatureCollection {
  return 'get' in data ? data.get() : data;
}

/** As the map takes it: its own types allow changing what it is given, which it doesn't do. */
function lent<T>(data: FeatureCollection | FeatureChanges): T {
  return data as unknown as T;
}

/**
 * The sea is drawn first, and would flash up where there is land. The coasts come with the app, however long a slow
 * computer takes to draw them; what comes over a slow net isn't waited for.
 */
function showWhenDrawn(container: HTMLElement, map: GlMap): void {
  const show = () => {
    Object.assign(container.style, { opacity: '1', transition: 'opacity 150ms' });
  };
  container.style.opacity = '0';
  map.once('load', show);
  const waited = new Promise<void>((over) => setTimeout(over, REST_WITHIN_MS));
  const coasts = new Promise<void>((known) => {
    map.on('sourcedata', ({ sourceId, isSourceLoaded }) => {
      if (sourceId === GROUND_SOURCE && isSourceLoaded) known();
    });
    // A map without them still has its stations.
    map.on('error', (event: object) => {
      if ('sourceId' in event && event.sourceId === GROUND_SOURCE) known();
    });
    setTimeout(known, COASTS_WITHIN_MS);
  });
  void Promise.all([waited, coasts]).then(show);
}

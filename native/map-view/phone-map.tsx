/*
 * Turns the props into the native library's components: one text for the whole style, and a source
 * with its layers for each overlay. Style, overlays and pictures flow down as props, while camera
 * moves go through `ref` and read two refs: the mounted camera, and the centre where the last
 * region change ended. Presses and settled views come back through the callbacks. The tile cache
 * works on the library's global managers instead of on one map.
 */
import {
  Camera,
  type CameraRef,
  GeoJSONSource,
  Images,
  Layer,
  type LayerProps,
  LogManager,
  Marker,
  Map as NativeMap,
  OfflineManager,
  RasterSource,
} from '@maplibre/maplibre-react-native';
import { useImperativeHandle, useMemo, useRef, useSyncExternalStore } from 'react';
import { View } from 'react-native';
import type { FeatureCollection, LngLat, MapModule, MapOverlay, MapTileCache, MapViewProps, StyleLayer } from './api';

/** The pictures are 72 pixels wide, which the map takes for 48 points. */
const PICTURE_SCALE = 72 / 48;

export const phoneMap: MapModule = { MapView };

export const phoneTileCache: MapTileCache = {
  invalidate: () => OfflineManager.invalidateAmbientCache(),
  clear: () => OfflineManager.clearAmbientCache(),
  setLimit: (bytes) => OfflineManager.setMaximumAmbientCacheSize(bytes),
  followLog(listener) {
    // The answer false leaves an entry to the library's own logging as well.
    LogManager.onLog((entry) => {
      listener(entry);
      return false;
    });
    LogManager.start();
    return () => LogManager.stop();
  },
};

function MapView(props: MapViewProps) {
  const { ref, style, overlays, markers = [], images, home, label, northUp = false, ink } = props;
  const { onPress, onLongPress, onGrab, onSettle, onLoad, onLoadFailure } = props;
  const camera = useRef<CameraRef>(null);
  // Where the last move ended: the native camera doesn't know how to keep its centre while it turns.
  const center = useRef<LngLat>(home.center);
  // The layers of `above` come last in the text, so an overlay put below the first of them still
  // covers the ground.
  const styleText = useMemo(() => {
    const { above, ...ground } = style;
    return JSON.stringify({ ...ground, layers: [...ground.layers, ...above] });
  }, [style]);
  const scaledImages = useMemo(() => scaled(images), [images]);
  // Rounded to four decimals these are part of the camera's key: 11.00001 and 11.00002 both give
  // 11.0000 and keep the view, while 11.0002 mounts a new camera that starts at the new home.
  const [longitude, latitude] = home.center;

  useImperativeHandle(
    ref,
    () => ({
      async easeTo({ durationMs, ...move }) {
        if (!camera.current) throw new Error('The camera’s ref is null, wait for the map');
        // A move that only turns the map gets the last settled centre: after a drag that ended at
        // [11, 48] it is sent with [11, 48].
        const [longitude, latitude] = move.center ?? center.current;
        await camera.current.setStop({ ...move, center: [longitude, latitude], duration: durationMs, easing: 'ease' });
      },
    }),
    [],
  );

  return (
    <NativeMap
      style={{ flex: 1 }}
      mapStyle={styleText}
      touchPitch={false}
      touchRotate={!northUp}
      compass={false}
      logo={false}
      tintColor={ink}
      accessibilityLabel={label}
      onPress={({ nativeEvent }) => onPress?.(nativeEvent.lngLat)}
      onLongPress={({ nativeEvent }) => onLongPress?.(nativeEvent.lngLat)}
      onRegionWillChange={({ nativeEvent }) => {
        if (nativeEvent.userInteraction && !nativeEvent.animated) onGrab?.();
      }}
      onRegionDidChange={({ nativeEvent }) => {
        // Stored before the callback, so a move begun in `onSettle` starts from the new centre.
        center.current = nativeEvent.center;
        onSettle?.({ center: nativeEvent.center, zoom: nativeEvent.zoom, bearing: nativeEvent.bearing });
      }}
      onDidFinishLoadingMap={onLoad}
      onDidFailLoadingMap={onLoadFailure}
    >
      <Camera
        // A camera takes its first view once.
        key={`${longitude.toFixed(4)} ${latitude.toFixed(4)} ${home.zoom}`}
        ref={camera}
        initialViewState={{ center: [longitude, latitude], zoom: home.zoom }}
      />
      <Images images={scaledImages} />
      {overlays.map((overlay, index) => {
        // With A and B below and C on top, A goes below B's first layer, B below the first of
        // `above`, and C below none.
        const next = overlays[index + 1];
        const above = next && next.onTop === overlay.onTop ? next.layers : style.above;
        return <Overlay key={overlay.id} overlay={overlay} above={overlay.onTop ? undefined : above[0]?.id} />;
      })}
      {markers.map(({ id, at, anchor, view }) => (
        <Marker key={id} id={id} lngLat={[...at]} anchor={anchor}>
          <View>{view}</View>
        </Marker>
      ))}
    </NativeMap>
  );
}

function scaled(images: MapViewProps['images']) {
  const entries = Object.entries(images);
  return Object.fromEntries(entries.map(([name, uri]) => [name, { source: { uri, scale: PICTURE_SCALE } }]));
}

/** A layer that comes late would lie on top of all others, so each is told which one it belongs below. */
function Overlay({ overlay, above }: { readonly overlay: MapOverlay; readonly above: string | undefined }) {
  const { id, data, layers } = overlay;
  const features = useNewestFeatures(data);
  const text = useMemo(() => JSON.stringify(features), [features]);
  const drawn = layers.map((layer) => <Layer key={layer.id} {...layerProps(layer)} beforeId={above} />);
  if ('tiles' in data) {
    return (
      <RasterSource id={id} {...data} tiles={[...data.tiles]}>
        {drawn}
      </RasterSource>
    );
  }
  return (
    <GeoJSONSource id={id} data={text}>
      {drawn}
    </GeoJSONSource>
  );
}

/**
 * A moving source must answer the same object from `get` until something has changed: React
 * compares snapshots by identity, and a fresh object at each call would render without end.
 */
function useNewestFeatures(data: MapOverlay['data']): FeatureCollection | null {
  const newest = () => {
    if ('tiles' in data) return null;
    return 'get' in data ? data.get() : data;
  };
  return useSyncExternalStore('get' in data ? data.subscribe : never, newest);
}

/**
 * Stands in for `subscribe` where data doesn't move by itself. Being one constant, it causes no
 * new subscription at a render.
 */
const never = () => () => {};

/** The library's own type knows each kind of layer with all its properties. */
function layerProps(layer: StyleLayer): LayerProps {
  return layer as LayerProps;
}

/*
 * Draws a small map whose camera is worked out from a list of places, with buttons to fit it again
 * and to zoom. The outer component measures its width and turns the places into a view; the inner
 * one holds the map's handle and moves the camera when that view object is replaced. A press on
 * the fit button goes up as a counter, which yields a new view that comes back down as a camera
 * move.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import type { LatLon } from '../../foundation/great-circle';
import { useT } from '../../foundation/i18n-provider';
import { maplibre } from '../../native/map-view';
import type { MapModule, MapOverlay, MapViewHandle } from '../../native/map-view/api';
import { fonts, makeStyles, mouseFirst, radius, Touchable, useTheme } from '../../ui';
import { useBasemapStyle } from '../basemap/use-basemap-style';
import { type MapFitView, viewForPoints } from './fit-view';
import { mapCommand } from './map-command';

export interface FittedMapProps {
  /** The map shows all of them. */
  readonly places: readonly LatLon[];
  /** The camera follows the places when this changes, and otherwise stays where the user left it. */
  readonly fitKey: string;
  /**
   * Handed to the fitting alone. The zoom buttons have their own bound, MAX_ZOOM.
   */
  readonly maxZoom: number;
  readonly overlays: readonly MapOverlay[];
  readonly label: string;
  /** Names the map in the log. */
  readonly name: string;
  readonly height?: number;
  /** Told while a finger moves the map, so that the page around it stays. */
  readonly onTouchActive?: (active: boolean) => void;
  /** Stands in its place where there is nothing to draw, or nothing to draw it with. */
  readonly fallback: ReactNode;
}

const MARGIN = 28;
const FIT_MS = 350;
const ZOOM_MS = 200;
const MAX_ZOOM = 18;

/** A small map that fits itself to what it shows. */
export function FittedMap(props: FittedMapProps) {
  const { places, fitKey, maxZoom, height = 220, onTouchActive, fallback } = props;
  const styles = useMiniMapStyles();
  // Zero stands for a frame that hasn't been laid out yet, for which no view is worked out.
  const [width, setWidth] = useState(0);
  // The number itself means nothing. Counting up makes the memo below run again, so that the same
  // places give a new view object, which is what moves the camera back.
  const [fits, setFits] = useState(0);
  const module = maplibre();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells whether the places have gone elsewhere
  const view = useMemo(
    () => (width === 0 ? null : viewForPoints(places, { width, height, margin: MARGIN, maxZoom })),
    [fitKey, width, height, maxZoom, fits],
  );
  // Until the width is known the frame stays empty, as the fallback is for a missing module or an
  // empty list of places. A cancelled touch is told like an ended one, or the page around the map
  // would go on being held.
  return (
    <View style={styles.card}>
      <View
        onLayout={({ nativeEvent }) => setWidth(Math.round(nativeEvent.layout.width))}
        onTouchStart={() => onTouchActive?.(true)}
        onTouchEnd={() => onTouchActive?.(false)}
        onTouchCancel={() => onTouchActive?.(false)}
        style={[styles.frame, { height }]}
      >
        {module && places.length > 0
          ? view && <Drawn {...props} module={module} view={view} onFit={() => setFits((count) => count + 1)} />
          : fallback}
      </View>
    </View>
  );
}

interface DrawnProps extends FittedMapProps {
  readonly module: MapModule;
  readonly view: MapFitView;
  readonly onFit: () => void;
}

/**
 * One object for every render, so that the map isn't handed new images each time.
 */
const NO_IMAGES = {};

function Drawn({ module: { MapView }, view, overlays, label, name, onFit }: DrawnProps) {
  const styles = useMiniMapStyles();
  const { scheme, colors } = useTheme();
  const t = useT();
  const map = useRef<MapViewHandle>(null);
  const [isLoaded, setLoaded] = useState(false);
  // Until the map is there it can only be told where to begin.
  const [home, setHome] = useState(view);
  // Setting state while rendering makes React render again at once, and then both are equal. After
  // loading, home stays as it is and the effect below moves the camera instead.
  if (!isLoaded && home !== view) setHome(view);
  // The view that the camera was last given, be it as home or by a command. It keeps the effect
  // from easing to the same view again when only isLoaded or the name has changed.
  const shown = useRef(home);
  // Where the zoom is heading, not where it is. Two quick presses at 10 thus ask for 11 and then
  // 12, though the first move is still under way; onSettle puts the real value back.
  const zoom = useRef(view.zoom);

  useEffect(() => {
    if (shown.current === view) return;
    shown.current = view;
    zoom.current = view.zoom;
    if (isLoaded) mapCommand(`${name}.fit`, () => map.current?.easeTo({ ...view, durationMs: FIT_MS }));
  }, [view, name, isLoaded]);

  function zoomBy(steps: number) {
    // Keeps the target from 0 to 18: a press on plus at 17.5 asks for 18, and so does the next
    // one.
    zoom.current = Math.min(Math.max(zoom.current + steps, 0), MAX_ZOOM);
    const to = { zoom: zoom.current, durationMs: ZOOM_MS };
    mapCommand(`${name}.zoom`, () => map.current?.easeTo(to));
  }

  return (
    <>
      <MapView
        ref={map}
        style={useBasemapStyle(scheme)}
        overlays={overlays}
        images={NO_IMAGES}
        home={home}
        label={label}
        northUp
        ink={colors.neutral700}
        onLoad={() => setLoaded(true)}
        onSettle={(camera) => {
          zoom.current = camera.zoom;
        }}
      />
      <View style={styles.controls}>
        <Control name={t('ota.map.fit')} sign={t('ota.map.fit')} onPress={onFit} />
        <Control name={t('ota.map.zoomIn')} sign="+" onPress={() => zoomBy(1)} />
        <Control name={t('ota.map.zoomOut')} sign="−" onPress={() => zoomBy(-1)} />
      </View>
    </>
  );
}

interface ControlProps {
  readonly name: string;
  readonly sign: string;
  readonly onPress: () => void;
}

function Control({ name, sign, onPress }: ControlProps) {
  const styles = useMiniMapStyles();
  // A sign of one character gets the round button of fixed width, a longer one grows with its
  // text.
  const isWord = sign.length > 1;
  return (
    <Touchable
      role="button"
      aria-label={name}
      scaleTo={0.92}
      hitSlop={mouseFirst() ? 0 : 4}
      onPress={onPress}
      style={[styles.control, isWord && styles.wordControl]}
    >
      <Text allowFontScaling={false} style={isWord ? styles.word : styles.sign}>
        {sign}
      </Text>
    </Touchable>
  );
}

/** What small maps look like, also where one has nothing to show. */
export const useMiniMapStyles = makeStyles(({ colors, shadowSm, type }) => ({
  card: {
    marginHorizontal: 14,
    marginBottom: 12,
    borderRadius: radius.card,
    borderWidth: 1,
    borderColor: colors.border,
    overflow: 'hidden',
  },
  frame: { width: '100%', backgroundColor: colors.surfaceSunken },
  empty: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 20 },
  emptyText: { ...type.secondary, textAlign: 'center' },
  controls: { position: 'absolute', top: 8, right: 8, flexDirection: 'row', gap: 6 },
  control: {
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.mapPanel,
    ...shadowSm,
  },
  wordControl: { width: 'auto', paddingHorizontal: 12 },
  sign: { fontFamily: fonts.headingSemi, fontSize: 18, lineHeight: 22, color: colors.text },
  word: { ...type.buttonSmall, color: colors.text },
}));

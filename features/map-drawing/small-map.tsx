/*
 * Shows a map with buttons for fitting, zooming and going to the own position. Until the map has
 * loaded, a new view becomes the place where it begins; after that the camera is moved through the
 * map's handle. Two refs follow the camera without drawing anew: one holds the view that was last
 * shown, the other the zoom from which the buttons count. Whatever moves the camera has to keep
 * that zoom up to date.
 */
import { useEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import type { MapModule, MapOverlay, MapViewHandle, MapViewProps } from '../../native/map-view/api';
import { FixedText, fonts, makeStyles, mouseFirst, radius, Touchable, useTheme } from '../../ui';
import { useBasemapStyle } from '../basemap/use-basemap-style';
import type { MapFitView } from './fit-view';
import { mapCommand } from './map-command';
import { useMapView } from './use-map-view';

interface SmallMapProps extends Pick<MapViewProps, 'onPress' | 'onSettle'> {
  readonly module: MapModule;
  /** Where the camera goes when this changes. */
  readonly view: MapFitView;
  readonly overlays: readonly MapOverlay[];
  readonly label: string;
  /** Names the map in the log. */
  readonly name: string;
  /** Asks for the view that shows everything. */
  readonly onFit: () => void;
  /** What the button of the own position shows; without it there is none. */
  readonly home?: MapFitView | null;
  /** The buttons stand below each other, where there is room for it. */
  readonly tall?: boolean;
}

const FIT_MS = 350;
const ZOOM_MS = 200;
const MAX_ZOOM = 18;
/**
 * One object for all drawings, so that the map doesn't get a new value each time.
 */
const NO_IMAGES = {};

/** A map with some things on it and the buttons to look at them, as a part of a page. */
export function SmallMap(props: SmallMapProps) {
  // The place for the button is renamed, as home below is where the map begins.
  const { module, view, overlays, label, name, onFit, home: ownView = null, tall = false, onPress, onSettle } = props;
  const MapView = useMapView(module);
  const styles = useMiniMapStyles();
  const { scheme, colors } = useTheme();
  const t = useT();
  const map = useRef<MapViewHandle>(null);
  const [isLoaded, setLoaded] = useState(false);
  // Until the map is there it can only be told where to begin.
  const [home, setHome] = useState(view);
  // Setting state while drawing makes React draw again at once, and the comparison ends that after
  // one round. Once the map is loaded, home stays as it is.
  if (!isLoaded && home !== view) setHome(view);
  // Begins with the first view, so the effect has nothing to do when the map appears.
  const shown = useRef(home);
  const zoom = useRef(view.zoom);

  // Views are compared by identity: a caller that builds a new one at each drawing would pull the
  // camera back each time. A view that comes before loading is noted as shown without a movement,
  // since home already carries it. When loading ends, the effect runs again and stops at its first
  // line.
  useEffect(() => {
    if (shown.current === view) return;
    shown.current = view;
    zoom.current = view.zoom;
    if (isLoaded) mapCommand(`${name}.fit`, () => map.current?.easeTo({ ...view, durationMs: FIT_MS }));
  }, [view, name, isLoaded]);

  // Counts from the zoom that was last asked for and not from where the camera is. Two quick
  // presses at 10 thus lead to 12, even if the first movement is still under way.
  function zoomBy(steps: number) {
    zoom.current = Math.min(Math.max(zoom.current + steps, 0), MAX_ZOOM);
    const to = { zoom: zoom.current, durationMs: ZOOM_MS };
    mapCommand(`${name}.zoom`, () => map.current?.easeTo(to));
  }

  // Leaves the shown view alone, so the effect doesn't take the camera back. The zoom is noted for
  // the next press of + or −.
  function goTo(place: MapFitView) {
    zoom.current = place.zoom;
    mapCommand(`${name}.home`, () => map.current?.easeTo({ ...place, durationMs: FIT_MS }));
  }

  // The style comes from a hook inside the markup, so no early return may stand above this.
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
        halo={colors.mapHalo}
        onPress={onPress}
        onLoad={() => setLoaded(true)}
        onSettle={(camera) => {
          // Catches up with movements made by hand; without it the next press would count from an
          // old zoom.
          zoom.current = camera.zoom;
          onSettle?.(camera);
        }}
      />
      <View style={[styles.controls, tall && styles.column]}>
        <Control name={t('ota.map.fit')} sign={t('ota.map.fit')} onPress={onFit} />
        <Control name={t('ota.map.zoomIn')} sign="+" onPress={() => zoomBy(1)} />
        <Control name={t('ota.map.zoomOut')} sign="−" onPress={() => zoomBy(-1)} />
        {ownView && <Control name={t('grid.map.locate')} sign="◎" onPress={() => goTo(ownView)} />}
      </View>
    </>
  );
}

interface ControlProps {
  readonly name: string;
  readonly sign: string;
  readonly onPress: () => void;
}

/**
 * A sign of one character gets the round button, a longer one a button as wide as its text. The
 * name is what a screen reader says, since + or ◎ tells little.
 */
function Control({ name, sign, onPress }: ControlProps) {
  const styles = useMiniMapStyles();
  const isWord = sign.length > 1;
  // Where the mouse doesn't come first, the area for a press grows by 4 on each side, from 32 to
  // 40.
  return (
    <Touchable
      role="button"
      aria-label={name}
      scaleTo={0.92}
      hitSlop={mouseFirst() ? 0 : 4}
      onPress={onPress}
      style={[styles.control, isWord && styles.wordControl]}
    >
      <FixedText style={isWord ? styles.word : styles.sign}>{sign}</FixedText>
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
  column: { flexDirection: 'column', alignItems: 'flex-end' },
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

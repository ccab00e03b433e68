/*
 * Draws the map with its overlays and markers, and lays the notes, the SOS button, the controls
 * and the picker for stacked targets over it. Content and settings become marker and trail
 * features in memos; markers then wait for their pictures before they reach the map view. Touches
 * go the other way, through the tap handlers to onTap, or to the camera, which moves the map by
 * the handle that it shares with the map view. The view that the map settles at comes back through
 * settle and feeds the overlays and controls.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { maplibre } from '../../../native/map-view';
import type { MapModule } from '../../../native/map-view/api';
import { onHardwareBack, SchemeProvider, useScreenFocused, useTheme } from '../../../ui';
import { useThemeOf } from '../../../ui/theme';
import { basemapSource } from '../../basemap/basemap-source';
import { useBasemapStyle } from '../../basemap/use-basemap-style';
import { resolveMapScheme } from '../../map-drawing/map-options';
import type { Tapped } from '../../map-drawing/map-target';
import { buildMarkerFeatures, type MarkerFeatureSet, markerSizing, NO_MARKERS } from '../../map-drawing/markers';
import { resolveSymbolImages } from '../../map-drawing/symbol-pictures';
import { buildTrailFeatures } from '../../map-drawing/trails';
import { useMapView } from '../../map-drawing/use-map-view';
import { buildWorldFeatures } from '../../world/world-features';
import { worldRings } from '../../world/world-rings';
import { CoverageNote } from '../controls/coverage-note';
import { MapControls } from '../controls/map-controls';
import { SosButton } from '../controls/sos-button';
import { useCanvasOverlays } from '../overlays/canvas-overlays';
import { ISS_PICTURE } from '../overlays/iss-overlay';
import { useStationFades } from '../overlays/use-station-fades';
import { BasemapBanner } from './basemap-banner';
import { useMapArea } from './map-area';
import type { CoverageFocus, MapContent } from './map-content';
import { PendingPin } from './pending-pin';
import { StackBackdrop, StackPicker } from './stack-picker';
import { type CameraWishes, useCanvasCamera } from './use-canvas-camera';
import { useMapTaps } from './use-map-taps';
import { WorldBadge } from './world-badge';

interface MapCanvasProps {
  readonly content: MapContent;
  readonly camera: CameraWishes;
  readonly onTap: (tapped: Tapped) => void;
  readonly onFollowingChange: (following: boolean) => void;
  readonly onCoverageFocusChange: (focus: CoverageFocus | null) => void;
  /** Shown in place of the map where there is none. */
  readonly fallback: ReactNode;
}

/** The stations and everything else on the map, with its controls over it. */
export function MapCanvas(props: MapCanvasProps) {
  // The check has a component to itself because hooks can't be called conditionally: DrawnMap may
  // count on a module in all of its hooks.
  const module = maplibre();
  return module ? <DrawnMap module={module} {...props} /> : props.fallback;
}

function DrawnMap(props: MapCanvasProps & { readonly module: MapModule }) {
  const { module, content, camera: wishes, onTap, onFollowingChange, onCoverageFocusChange } = props;
  const MapView = useMapView(module);
  const { stations, objects = NOTHING, layers, trails, pin, coverageFocus = null, showUserLocation } = content;
  const { following = false } = wishes;
  const settings = useEngineValue(({ config, viewFilter }) => ({
    appearance: config.mapAppearance,
    textSize: config.mapTextSize,
    symbolSize: config.mapSymbolSize,
    coverageScope: config.mapCoverageScope,
    showSos: config.mapSosButton,
    maxAgeMin: viewFilter.maxAgeMin,
  }));
  const t = useT();
  // The theme is looked up by scheme, as this component stands outside the SchemeProvider below.
  // The controls and notes aren't wrapped in it either and keep the app's own scheme.
  const scheme = resolveMapScheme(settings.appearance, useTheme().scheme);
  const theme = useThemeOf(scheme);
  const style = useBasemapStyle(scheme);

  const sizing = useMemo(
    () => markerSizing(settings.textSize, settings.symbolSize),
    [settings.textSize, settings.symbolSize],
  );
  const fades = useStationFades(stations, layers.fade, settings.maxAgeMin);
  // Taken out of the layers one by one, so that switching another layer, such as the trails,
  // doesn't build all markers anew.
  const { stations: showsStations, objects: showsObjects } = layers;
  // Null both for a layer that is off and for content without a world, so the memo below sees one
  // value for nothing.
  const shownWorld = (layers.world && content.world) || null;
  const { markers, world, images } = usePicturedMarkers(
    useMemo(
      () => buildMarkerFeatures(stations, objects, { stations: showsStations, objects: showsObjects }, fades),
      [stations, objects, showsStations, showsObjects, fades],
    ),
    useMemo(() => buildWorldFeatures(shownWorld), [shownWorld]),
    layers.iss,
  );
  const trailFeatures = useMemo(
    () => (layers.trails && trails ? buildTrailFeatures(trails, fades) : null),
    [layers.trails, trails, fades],
  );
  const looking = useScreenFocused();
  const { covered } = useMapArea();
  const { camera, home, view, size, settle, layOut } = useCanvasCamera(wishes, content.digiPaths);
  const drawn = { theme, sizing, markers, world, trails: trailFeatures, view, size, looking };
  const { overlays, iss, isCoverageMissing } = useCanvasOverlays(content, drawn);
  const { press, longPress, stack, choose, closeStack } = useMapTaps(content, {
    onTap,
    camera,
    trails: trailFeatures,
    iss,
  });
  // Stays true while a stack is open, though MapControls is told that the panel is closed. So the
  // panel comes back after the stack, unless it was closed meanwhile.
  const [panelOpen, setPanelOpen] = useState(false);
  // Both ways out need the screen to be in focus, so that a press on another screen doesn't close
  // something here unseen.
  useWayOut(looking && panelOpen, () => setPanelOpen(false));
  useWayOut(looking && stack !== null, closeStack);
  const [failed, setFailed] = useState(false);
  // The key of the map view: a new number makes React drop the view and mount another, which loads
  // its style from the beginning.
  const [instance, setInstance] = useState(0);

  function retry() {
    setFailed(false);
    detached('basemap.retry', basemapSource.reprobeOnlineBasemap());
    // Another map takes its place, which begins where the first one did.
    setInstance((count) => count + 1);
    // Goes through the same function as onSettle, so that view and controls don't keep the place
    // and turn of the map that was dropped.
    settle({ ...home, bearing: 0 });
  }

  return (
    <View style={styles.canvas} onLayout={({ nativeEvent }) => layOut(nativeEvent.layout)}>
      <SchemeProvider scheme={scheme}>
        <MapView
          key={instance}
          ref={camera.handle}
          style={style}
          overlays={overlays}
          images={images}
          markers={[
            ...(pin ? [{ id: 'pending-pin', at: pin, anchor: 'bottom', view: <PendingPin /> } as const] : NOTHING),
            ...(layers.pulses && layers.world ? worldRings(content.worldRings ?? NOTHING, scheme) : NOTHING),
          ]}
          home={home}
          label={t('map.a11y.listed', { place: t('stations.title') })}
          ink={theme.colors.neutral700}
          halo={theme.colors.mapHalo}
          onPress={press}
          onLongPress={longPress}
          onGrab={() => {
            // Without this, expanding the sheet would pull the map back to the chosen place after
            // the user had moved away. Following ends for the same reason, as the next position
            // would take the map along.
            camera.keepInSight(null);
            if (following) onFollowingChange(false);
          }}
          onSettle={settle}
          onLoad={() => setFailed(false)}
          onLoadFailure={() => setFailed(true)}
        />
      </SchemeProvider>
      <View pointerEvents="box-none" style={[styles.notes, { right: NOTES_INSET + covered.right }]}>
        {failed && <BasemapBanner onRetry={retry} />}
        {shownWorld && content.worldAsOf ? <WorldBadge asOf={content.worldAsOf} /> : null}
      </View>
      <CoverageNote
        isOn={layers.coverage}
        isHidden={panelOpen}
        isMissing={isCoverageMissing}
        digi={coverageFocus?.digi ?? null}
        scope={settings.coverageScope}
        aboveSos={settings.showSos}
      />
      {stack && <StackBackdrop onClose={closeStack} />}
      {settings.showSos && <SosButton />}
      <MapControls
        coverageFocus={coverageFocus}
        onCoverageFocusChange={onCoverageFocusChange}
        view={view}
        size={size}
        // What was tapped is chosen first.
        panelOpen={panelOpen && stack === null}
        onPanelOpenChange={setPanelOpen}
        onZoomIn={() => camera.zoomIn()}
        onZoomOut={() => camera.zoomOut()}
        onNorthUp={() => camera.northUp()}
        onPin={(at) => onTap({ kind: 'place', at })}
        following={showUserLocation ? following : null}
        onFollowingChange={onFollowingChange}
      />
      {stack && <StackPicker targets={stack} onChoose={choose} onClose={closeStack} />}
    </View>
  );
}

/**
 * One list for all renders. A fresh [] as the default for objects would be a new dependency each
 * time, and the marker features would be built again on every render.
 */
const NOTHING: readonly never[] = [];

/** The back button and the Escape key close what stands over the map before they leave it. */
function useWayOut(isOpen: boolean, close: () => void): void {
  // The callers may pass a new function on each render. The ref always leads to the latest, so the
  // listener needn't be registered again for it.
  const newest = useRef(close);
  useEffect(() => {
    newest.current = close;
  });
  // Depends on isOpen alone. What onHardwareBack returns is the cleanup, so the listener goes when
  // the thing closes, the screen loses focus or the map unmounts.
  useEffect(() => {
    if (!isOpen) return;
    return onHardwareBack(() => {
      newest.current();
      return true;
    });
  }, [isOpen]);
}

/**
 * What belongs together: the images are those found for the names that both sets of markers need,
 * and for the ISS while its layer is on.
 */
interface PicturedMarkers {
  readonly markers: MarkerFeatureSet;
  readonly world: MarkerFeatureSet;
  readonly images: Readonly<Record<string, string>>;
}

/** New marks are drawn together with their pictures. Until these are found, the ones before them stay. */
function usePicturedMarkers(markers: MarkerFeatureSet, world: MarkerFeatureSet, withIss: boolean): PicturedMarkers {
  const [pictured, setPictured] = useState<PicturedMarkers>({ markers: NO_MARKERS, world: NO_MARKERS, images: {} });
  // A string, since useMemo compares by identity and a new array would always differ. Without
  // duplicates and sorted, the same pictures give the same key: p1 and a5 for the stations and p1
  // for the world make "a5 p1". A name must not contain a space.
  const names = [...new Set([...markers.needed, ...world.needed, ...(withIss ? [ISS_PICTURE] : [])])].sort().join(' ');
  // Splitting an empty string would give one empty name instead of none. The memo holds the
  // promise, so new markers that need the same pictures don't look them up again.
  const pictures = useMemo(() => resolveSymbolImages(names === '' ? [] : names.split(' ')), [names]);
  useEffect(() => {
    // Belongs to this run of the effect. Once newer markers or pictures arrive, the cleanup clears
    // it, and a slow lookup can't put the older set back over the newer.
    let isWanted = true;
    async function show() {
      const images = await pictures;
      if (isWanted) setPictured({ markers, world, images });
    }
    // An effect can't be async itself, as React takes what it returns for the cleanup.
    detached('map.symbols', show());
    return () => {
      isWanted = false;
    };
  }, [markers, world, pictures]);
  return pictured;
}

/**
 * Also added to what a panel covers on the right: with 300 covered, the notes end 312 from the
 * edge.
 */
const NOTES_INSET = 12;

const styles = StyleSheet.create({
  canvas: { flex: 1, overflow: 'hidden' },
  notes: { position: 'absolute', top: NOTES_INSET, left: NOTES_INSET, gap: 8 },
});

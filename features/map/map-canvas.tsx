import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { AppConfig } from '../../config/app-config';
import type { AppEngine } from '../../engine/app-engine';
import type { WindowEngine } from '../../engine/use-engine';
import type { ViewFilter } from '../../engine/view-filter';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { maplibre } from '../../native/map-view';
import type { FeatureCollection, MapModule } from '../../native/map-view/api';
import type { AprsObject, Station, TrackPoint, WorldPoint } from '../../storage';
import { onHardwareBack, SchemeProvider, useScreenFocused, useTheme } from '../../ui';
import { useThemeOf } from '../../ui/theme';
import { basemapSource } from '../basemap/basemap-source';
import { useBasemapStyle } from '../basemap/use-basemap-style';
import type { IssTle } from '../iss/orbit';
import type { OtaPlacedPerson } from '../ota/placed-people';
import type { BeaconHeld } from '../radio/beacon-now';
import { buildWorldFeatures, type WorldMapData } from '../world/world-features';
import type { WorldRing } from '../world/world-live';
import { worldRings } from '../world/world-rings';
import { BasemapBanner } from './basemap-banner';
import { useCanvasOverlays } from './canvas-overlays';
import { CoverageNote } from './coverage-note';
import type { DigiPath } from './digi-path';
import { ISS_PICTURE } from './iss-overlay';
import { useMapArea } from './map-area';
import type { CameraRequest, CanvasSize, CanvasView, FocusRequest, SettledView } from './map-camera';
import { MapControls } from './map-controls';
import type { LngLat } from './map-geometry';
import { type MapLayers, resolveMapScheme } from './map-options';
import { buildMarkerFeatures, type MarkerFeatureSet, markerSizing, NO_MARKERS } from './markers';
import { PendingPin } from './pending-pin';
import { SosButton } from './sos-button';
import { StackPicker } from './stack-picker';
import { resolveSymbolImages } from './symbol-pictures';
import { buildTrailFeatures } from './trails';
import { useCanvasCamera } from './use-canvas-camera';
import { useMapTaps } from './use-map-taps';
import { useStationFades } from './use-station-fades';
import { WorldBadge } from './world-badge';

/** From where a station was last placed by the chosen origin, radio or internet, to where it is now. */
export interface OriginLink {
  readonly callsign: string;
  readonly from: LngLat;
  readonly to: LngLat;
}

export interface UserPosition {
  readonly latitude: number;
  readonly longitude: number;
  /** In metres. */
  readonly accuracy?: number | null;
}

/** The digipeater whose coverage is shown. */
export interface CoverageFocus {
  readonly digi: string;
}

export interface MapCanvasProps {
  readonly stations: readonly Station[];
  readonly objects?: readonly AprsObject[];
  /** Every known station, also those that the map doesn't show. */
  readonly stationIndex?: ReadonlyMap<string, Station>;
  readonly maxAgeMin?: number | null;

  readonly layers: MapLayers;
  readonly onToggleLayer: (layer: keyof MapLayers) => void;
  readonly lockedLayers?: ReadonlySet<keyof MapLayers>;

  readonly centre: LngLat;
  readonly zoom?: number;
  readonly mapAppearance?: AppConfig['mapAppearance'];
  readonly onMapAppearanceChange: (value: AppConfig['mapAppearance']) => void;
  readonly mapTextSize?: AppConfig['mapTextSize'];
  readonly onMapTextSizeChange: (value: AppConfig['mapTextSize']) => void;
  readonly mapSymbolSize?: AppConfig['mapSymbolSize'];
  readonly onMapSymbolSizeChange: (value: AppConfig['mapSymbolSize']) => void;
  readonly followSource?: AppConfig['mapFollowSource'];
  readonly onFollowSourceChange: (value: AppConfig['mapFollowSource']) => void;

  /** Draws the own position and offers to follow it. */
  readonly showUserLocation?: boolean;
  readonly userPosition?: UserPosition | null;
  readonly following?: boolean;
  readonly followTarget?: LngLat | null;
  readonly onFollowingChange?: (following: boolean) => void;

  readonly coverageScope?: AppConfig['mapCoverageScope'];
  readonly onCoverageScopeChange: (value: AppConfig['mapCoverageScope']) => void;
  readonly coverageFocus?: CoverageFocus | null;
  readonly onCoverageFocusChange?: (focus: CoverageFocus | null) => void;
  readonly loadCoverage?: AppEngine['coverageCells'];

  readonly originLinks?: readonly OriginLink[] | null;
  readonly originFilter?: ViewFilter['origin'];
  readonly rangeLines?: FeatureCollection | null;
  /** People of an op whom the station hasn't heard itself. */
  readonly otaEstimates?: readonly OtaPlacedPerson[];
  readonly trails?: ReadonlyMap<string, readonly TrackPoint[]> | null;
  /** What the back-end knows beyond what was heard here, and where something has just been heard. */
  readonly world?: WorldMapData | null;
  readonly worldRings?: readonly WorldRing[];
  /** From when it is, while there is nothing newer to be had. */
  readonly worldAsOf?: number | null;

  /** The selected station's. */
  readonly track: readonly TrackPoint[];
  readonly selectedPoint?: TrackPoint | null;
  readonly onSelectTrackPoint?: (point: TrackPoint) => void;
  /** The area that an ambiguous position stands for. */
  readonly ambiguityArea?: readonly LngLat[] | null;
  /** The ways that the selected station's packets took, and whose they are. */
  readonly digiPaths?: readonly DigiPath[];
  readonly digiPathsSource?: string | null;
  /** The own station, if it stands on the map. */
  readonly selfCallsign?: string | null;
  /** What is heard while the map shows. The rest of it follows at a pace at which it can be drawn. */
  readonly live?: Pick<WindowEngine, 'stations' | 'packets'>;
  /** Of the space station, while it is known. */
  readonly issOrbit?: IssTle | null;

  /** A place that was pressed long. */
  readonly pin?: LngLat | null;
  readonly onLongPressMap?: (at: LngLat) => void;
  readonly onSelect: (station: Station) => void;
  readonly onSelectObject?: (object: AprsObject) => void;
  readonly onSelectWorld?: (point: WorldPoint) => void;
  readonly onPressEmpty: () => void;

  readonly focusRequest?: FocusRequest | null;
  readonly cameraRequest?: CameraRequest | null;
  readonly sheetExpanded?: boolean;
  readonly onViewSettled?: (view: SettledView) => void;

  readonly onBeaconNow?: AppEngine['beaconNow'] | null;
  readonly beaconHeld?: BeaconHeld | null;
  readonly showSos?: boolean;
  /** Shown in place of the map where there is none. */
  readonly fallback?: ReactNode;
}

/** What the canvas hands to the controls that stand over it. */
export interface MapControlsProps {
  readonly map: MapCanvasProps;
  readonly view: CanvasView;
  readonly size: CanvasSize | null;
  readonly panelOpen: boolean;
  readonly onPanelOpenChange: (open: boolean) => void;
  readonly onZoomIn: () => void;
  readonly onZoomOut: () => void;
  readonly onNorthUp: () => void;
}

/** The stations and everything else on the map, with its controls over it. */
export function MapCanvas(props: MapCanvasProps) {
  const module = maplibre();
  return module ? <DrawnMap module={module} map={props} /> : props.fallback;
}

function DrawnMap({ module: { MapView }, map }: { readonly module: MapModule; readonly map: MapCanvasProps }) {
  const { stations, objects = NOTHING, layers, maxAgeMin = null, trails, pin, showSos = false } = map;
  const t = useT();
  const scheme = resolveMapScheme(map.mapAppearance ?? 'auto', useTheme().scheme);
  const theme = useThemeOf(scheme);
  const style = useBasemapStyle(scheme);

  const sizing = useMemo(
    () => markerSizing(map.mapTextSize ?? 'normal', map.mapSymbolSize ?? 'normal'),
    [map.mapTextSize, map.mapSymbolSize],
  );
  const fades = useStationFades(stations, layers.fade, maxAgeMin);
  const { stations: showsStations, objects: showsObjects } = layers;
  const shownWorld = (layers.world && map.world) || null;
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
  const { camera, home, view, size, settle, layOut } = useCanvasCamera(map);
  const drawn = { theme, sizing, markers, world, trails: trailFeatures, view, size, looking };
  const { overlays, iss, isCoverageMissing } = useCanvasOverlays(map, drawn);
  const { press, longPress, stack, choose, closeStack } = useMapTaps(map, { camera, trails: trailFeatures, iss });
  const [panelOpen, setPanelOpen] = useState(false);
  useWayOut(looking && panelOpen, () => setPanelOpen(false));
  useWayOut(looking && stack !== null, closeStack);
  const [failed, setFailed] = useState(false);
  const [instance, setInstance] = useState(0);

  function retry() {
    setFailed(false);
    detached('basemap.retry', basemapSource.reprobeOnlineBasemap());
    // Another map takes its place, which begins where the first one did.
    setInstance((count) => count + 1);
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
            ...(layers.pulses && layers.world ? worldRings(map.worldRings ?? NOTHING, scheme) : NOTHING),
          ]}
          home={home}
          label={t('map.screenTitle')}
          ink={theme.colors.neutral700}
          onPress={press}
          onLongPress={longPress}
          onGrab={() => {
            camera.keepInSight(null);
            if (map.following) map.onFollowingChange?.(false);
          }}
          onSettle={settle}
          onLoad={() => setFailed(false)}
          onLoadFailure={() => setFailed(true)}
        />
      </SchemeProvider>
      <View pointerEvents="box-none" style={[styles.notes, { right: NOTES_INSET + covered.right }]}>
        {failed && <BasemapBanner onRetry={retry} />}
        {shownWorld && map.worldAsOf ? <WorldBadge asOf={map.worldAsOf} /> : null}
      </View>
      <CoverageNote
        isOn={layers.coverage}
        isHidden={panelOpen}
        isMissing={isCoverageMissing}
        digi={map.coverageFocus?.digi ?? null}
        scope={map.coverageScope ?? 'mine'}
        aboveSos={showSos}
      />
      {stack && <StackPicker targets={stack} onChoose={choose} onClose={closeStack} />}
      {showSos && <SosButton />}
      <MapControls
        map={map}
        view={view}
        size={size}
        // What was tapped is chosen first.
        panelOpen={panelOpen && stack === null}
        onPanelOpenChange={setPanelOpen}
        onZoomIn={() => camera.zoomIn()}
        onZoomOut={() => camera.zoomOut()}
        onNorthUp={() => camera.northUp()}
      />
    </View>
  );
}

const NOTHING: readonly never[] = [];

/** The back button and the Escape key close what stands over the map before they leave it. */
function useWayOut(isOpen: boolean, close: () => void): void {
  const newest = useRef(close);
  useEffect(() => {
    newest.current = close;
  });
  useEffect(() => {
    if (!isOpen) return;
    return onHardwareBack(() => {
      newest.current();
      return true;
    });
  }, [isOpen]);
}

interface PicturedMarkers {
  readonly markers: MarkerFeatureSet;
  readonly world: MarkerFeatureSet;
  readonly images: Readonly<Record<string, string>>;
}

/** New marks are drawn together with their pictures. Until these are found, the ones before them stay. */
function usePicturedMarkers(markers: MarkerFeatureSet, world: MarkerFeatureSet, withIss: boolean): PicturedMarkers {
  const [pictured, setPictured] = useState<PicturedMarkers>({ markers: NO_MARKERS, world: NO_MARKERS, images: {} });
  const names = [...new Set([...markers.needed, ...world.needed, ...(withIss ? [ISS_PICTURE] : [])])].sort().join(' ');
  const pictures = useMemo(() => resolveSymbolImages(names === '' ? [] : names.split(' ')), [names]);
  useEffect(() => {
    let isWanted = true;
    async function show() {
      const images = await pictures;
      if (isWanted) setPictured({ markers, world, images });
    }
    detached('map.symbols', show());
    return () => {
      isWanted = false;
    };
  }, [markers, world, pictures]);
  return pictured;
}

const NOTES_INSET = 12;

const styles = StyleSheet.create({
  canvas: { flex: 1, overflow: 'hidden' },
  notes: { position: 'absolute', top: NOTES_INSET, left: NOTES_INSET, gap: 8 },
});

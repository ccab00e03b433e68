import type { ReactNode } from 'react';
import { View } from 'react-native';
import type { AppConfig } from '../../config/app-config';
import type { AppEngine } from '../../engine/app-engine';
import type { ViewFilter } from '../../engine/view-filter';
import type { FeatureCollection } from '../../native/map-view/api';
import type { AprsObject, Station, StoredPacket, TrackPoint } from '../../storage';
import type { BeaconHeld } from '../radio/beacon-now';
import type { CameraRequest, CanvasSize, CanvasView, FocusRequest } from './map-camera';
import type { LngLat } from './map-geometry';
import type { MapLayers } from './map-options';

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

export interface SettledView {
  readonly center: LngLat;
  readonly zoom: number;
  readonly width: number;
  readonly height: number;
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
  readonly trails?: ReadonlyMap<string, readonly TrackPoint[]> | null;

  /** The selected station's. */
  readonly track: readonly TrackPoint[];
  readonly selectedPoint?: TrackPoint | null;
  readonly onSelectTrackPoint?: (point: TrackPoint) => void;
  /** The area that an ambiguous position stands for. */
  readonly ambiguityArea?: readonly LngLat[] | null;
  /** The ways that the selected station's packets took, and whose they are. */
  readonly digiPaths?: readonly { readonly points: readonly LngLat[] }[];
  readonly digiPathsSource?: string | null;
  readonly selfCallsign?: string | null;
  readonly packets?: readonly StoredPacket[];

  /** A place that was pressed long. */
  readonly pin?: LngLat | null;
  readonly onLongPressMap?: (at: LngLat) => void;
  readonly onSelect: (station: Station) => void;
  readonly onSelectObject?: (object: AprsObject) => void;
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
export function MapCanvas({ fallback }: MapCanvasProps) {
  return <View style={{ flex: 1 }}>{fallback}</View>;
}

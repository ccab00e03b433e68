import type { ViewFilter } from '../../../engine/view-filter';
import type { FeatureCollection } from '../../../native/map-view/api';
import type { AprsObject, Station, TrackPoint } from '../../../storage';
import type { IssTle } from '../../iss/orbit';
import type { LngLat } from '../../map-drawing/map-geometry';
import type { MapLayers } from '../../map-drawing/map-options';
import type { UserPosition } from '../../map-drawing/own-place';
import type { OtaPlacedPerson } from '../../ota/people/placed-people';
import type { WorldMapData } from '../../world/world-features';
import type { WorldRing } from '../../world/world-live';
import type { DigiPath } from '../overlays/digi-path';

/** From where a station was last placed by the chosen origin, radio or internet, to where it is now. */
export interface OriginLink {
  readonly callsign: string;
  readonly from: LngLat;
  readonly to: LngLat;
}

/** The digipeater whose coverage is shown. */
export interface CoverageFocus {
  readonly digi: string;
}

/** What there is to draw on the map. */
export interface MapContent {
  readonly layers: MapLayers;
  readonly stations: readonly Station[];
  readonly objects?: readonly AprsObject[];
  /** Every known station, also those that the map doesn't show. */
  readonly stationIndex?: ReadonlyMap<string, Station>;
  /** The own station, if it stands on the map. */
  readonly selfCallsign?: string | null;
  /** The own position may be drawn, and followed. */
  readonly showUserLocation?: boolean;
  readonly userPosition?: UserPosition | null;
  readonly trails?: ReadonlyMap<string, readonly TrackPoint[]> | null;
  readonly originLinks?: readonly OriginLink[] | null;
  readonly originFilter?: ViewFilter['origin'];
  readonly rangeLines?: FeatureCollection | null;
  readonly coverageFocus?: CoverageFocus | null;
  /** Of the space station, while it is known. */
  readonly issOrbit?: IssTle | null;
  /** People of an op whom the station hasn't heard itself. */
  readonly otaEstimates?: readonly OtaPlacedPerson[];

  /** What the back-end knows beyond what was heard here, and where something has just been heard. */
  readonly world?: WorldMapData | null;
  readonly worldRings?: readonly WorldRing[];
  /** From when it is, while there is nothing newer to be had. */
  readonly worldAsOf?: number | null;

  /** The selected station's. */
  readonly track: readonly TrackPoint[];
  readonly selectedPoint?: TrackPoint | null;
  /** The area that an ambiguous position stands for. */
  readonly ambiguityArea?: readonly LngLat[] | null;
  /** The ways that the selected station's packets took, and whose they are. */
  readonly digiPaths?: readonly DigiPath[];
  readonly digiPathsSource?: string | null;
  /** A place that was pressed long. */
  readonly pin?: LngLat | null;
}

import type { ComponentType } from 'react';
import type { TrackPoint } from '../../storage';

export interface TrackMiniMapProps {
  readonly callsign: string;
  /** The oldest first. */
  readonly points: readonly TrackPoint[];
  readonly onOpen: () => void;
  /** Told while a finger moves the map, so that the page around it stays. */
  readonly onTouchActive?: (active: boolean) => void;
}

/** What a station's track amounts to. */
export interface TrackSummary {
  readonly pointCount: number;
  readonly segmentCount: number;
  readonly firstAt: number | null;
  readonly lastAt: number | null;
  readonly metres: number;
}

/** Parts of a station's page that are still being built. Whoever builds one puts it here, and the page shows it. */
export interface StationParts {
  readonly TrackMiniMap: ComponentType<TrackMiniMapProps> | null;
  readonly summariseTrack: ((points: readonly TrackPoint[]) => TrackSummary) | null;
  /** Whether there is a page at `/track/…` that writes a track into a file. */
  readonly trackExport: boolean;
  readonly WeatherHistory: ComponentType<{ readonly callsign: string }> | null;
  readonly TelemetryHistory: ComponentType<{ readonly callsign: string }> | null;
  readonly WhoisLookup: ComponentType<{ readonly target: string }> | null;
}

export const STATION_PARTS: StationParts = {
  TrackMiniMap: null,
  summariseTrack: null,
  trackExport: false,
  WeatherHistory: null,
  TelemetryHistory: null,
  WhoisLookup: null,
};

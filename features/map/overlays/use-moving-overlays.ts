import { useEffect, useMemo, useRef, useState } from 'react';
import { useLiveViews } from '../../../engine/use-engine';
import { halfTurn } from '../../../foundation/great-circle';
import type { MapOverlay, StyleLayer } from '../../../native/map-view/api';
import type { Snapshot } from '../../../seam/service';
import type { Theme } from '../../../ui/theme';
import { viewBoundsOf } from '../../grid/graticule';
import type { CanvasSize, CanvasView } from '../../map-drawing/map-camera';
import type { LngLat } from '../../map-drawing/map-geometry';
import type { MapContent } from '../canvas/map-content';
import { DigiPathDrawing, digiPathLayers } from './digi-path-drawing';
import type { MovingDrawing } from './moving-drawing';
import { PacketPulses, pulseLayers } from './packet-pulses';

// These follow what is heard by themselves: the map draws thousands of stations at a slower pace.

interface Drawn {
  readonly theme: Theme;
  readonly looking: boolean;
  readonly view: CanvasView;
  readonly size: CanvasSize | null;
}

/** A ring around each station and object that has just been heard. */
export function usePulseOverlay(content: MapContent, { theme, looking, view, size }: Drawn): MapOverlay | null {
  const { layers, stations, objects } = content;
  const live = useLiveViews();
  const [pulses] = useState(() => new PacketPulses());
  const shown = useMemo(
    () => ({
      stations: new Set(layers.stations ? stations.map(({ callsign }) => callsign) : []),
      objects: new Set(layers.objects ? objects?.map(({ name }) => name) : []),
    }),
    [layers.stations, layers.objects, stations, objects],
  );
  const isOn = looking && layers.pulses;
  useLooks(pulses, {
    source: isOn && live.stations,
    shown,
    look: (heard) => pulses.look({ heard, ...shown, isInView: seenFrom(view, size) }),
  });
  return useMovingOverlay(
    'packet-pulses',
    isOn ? pulses.drawing : null,
    useMemo(() => pulseLayers(theme.colors), [theme]),
  );
}

/** The ways of the selected station's packets, and of every packet that comes in. */
export function useDigiPathOverlay(content: MapContent, { theme, looking, view, size }: Drawn): MapOverlay | null {
  const { layers, stations, stationIndex = NO_STATIONS, digiPaths = NO_PATHS } = content;
  const live = useLiveViews();
  const [paths] = useState(() => new DigiPathDrawing());
  const routes = looking && layers.digiPaths ? digiPaths : NO_PATHS;
  useEffect(() => paths.sweep(routes), [paths, routes]);
  useEffect(() => () => paths.drawing.stop(), [paths]);

  const isOn = looking && layers.livePaths;
  const shown = useMemo(() => new Set(isOn ? stations.map(({ callsign }) => callsign) : []), [isOn, stations]);
  useLooks(paths, {
    source: isOn && live.packets,
    shown,
    look: ({ packets }) =>
      paths.look({
        packets,
        stations: shown,
        stationIndex,
        muted: routes.length > 0 ? (content.digiPathsSource ?? null) : null,
        self: content.selfCallsign ?? null,
        zoom: view.zoom,
        isInView: seenFrom(view, size),
      }),
  });
  return useMovingOverlay(
    'digi-paths',
    looking && (layers.digiPaths || layers.livePaths) ? paths.drawing : null,
    useMemo(() => digiPathLayers(theme), [theme]),
  );
}

interface Looks<View> {
  /** Nothing while nobody wants to see the drawing. */
  readonly source: Snapshot<View> | false;
  /** What the map shows: the news of what has just come to it are news then. */
  readonly shown: unknown;
  readonly look: (heard: View) => void;
}

/** Has a drawing look at what is heard whenever there is more of it. */
function useLooks<View>(drawing: { stopLooking(): void }, { source, shown, look }: Looks<View>): void {
  const newest = useRef(look);
  useEffect(() => {
    newest.current = look;
  });
  useEffect(() => {
    if (!source) return;
    const stopFollowing = source.subscribe(() => newest.current(source.get()));
    return () => {
      stopFollowing();
      drawing.stopLooking();
    };
  }, [source, drawing]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has come to the map may be news
  useEffect(() => {
    if (source) newest.current(source.get());
  }, [source, shown]);
}

const NO_STATIONS: NonNullable<MapContent['stationIndex']> = new Map();
const NO_PATHS: NonNullable<MapContent['digiPaths']> = [];

/** Whether a place is in view, or so near that it soon may be. */
function seenFrom(view: CanvasView, size: CanvasSize | null): (at: LngLat) => boolean {
  if (!size) return () => false;
  const { west, east, south, north } = viewBoundsOf(view, { width: size.width * 1.5, height: size.height * 1.5 });
  const [middle, reach] = [(west + east) / 2, (east - west) / 2];
  return ([longitude, latitude]) =>
    latitude >= south && latitude <= north && Math.abs(halfTurn(longitude - middle)) <= reach;
}

/** Also there while nothing moves: each source that comes or goes has the map place all its symbols anew. */
function useMovingOverlay(id: string, data: MovingDrawing | null, layers: readonly StyleLayer[]): MapOverlay | null {
  return useMemo(() => data && { id, data, layers }, [id, data, layers]);
}

import { useEffect, useMemo, useRef, useState } from 'react';
import type { MapOverlay, StyleLayer } from '../../native/map-view/api';
import type { Theme } from '../../ui/theme';
import { DigiPathDrawing, digiPathLayers } from './digi-path-drawing';
import type { MapCanvasProps } from './map-canvas';
import type { MovingDrawing } from './moving-drawing';
import { PacketPulses, pulseLayers } from './packet-pulses';

// These follow what is heard by themselves: the map draws thousands of stations at a slower pace.

interface Drawn {
  readonly theme: Theme;
  readonly looking: boolean;
}

/** A ring around each station and object that has just been heard. */
export function usePulseOverlay(map: MapCanvasProps, { theme, looking }: Drawn): MapOverlay | null {
  const { live, layers, stations, objects } = map;
  const [pulses] = useState(() => new PacketPulses());
  const shown = useMemo(
    () => ({
      stations: new Set(layers.stations ? stations.map(({ callsign }) => callsign) : []),
      objects: new Set(layers.objects ? objects?.map(({ name }) => name) : []),
    }),
    [layers.stations, layers.objects, stations, objects],
  );
  const heard = live?.stations;
  const look = useNewest(() => heard && pulses.look({ heard: heard.get(), ...shown }));
  const isOn = looking && layers.pulses;
  useEffect(() => {
    if (!isOn || !heard) return;
    const stopFollowing = heard.subscribe(look);
    return () => {
      stopFollowing();
      pulses.stop();
    };
  }, [isOn, heard, look, pulses]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has come to the map may be news
  useEffect(() => {
    if (isOn) look();
  }, [isOn, shown, look]);
  return useMovingOverlay(
    'packet-pulses',
    isOn ? pulses.drawing : null,
    useMemo(() => pulseLayers(theme.colors), [theme]),
  );
}

/** The ways of the selected station's packets, and of every packet that comes in. */
export function useDigiPathOverlay(
  map: MapCanvasProps,
  { theme, zoom, looking }: Drawn & { readonly zoom: number },
): MapOverlay | null {
  const {
    live,
    layers,
    stations,
    stationIndex = NO_STATIONS,
    digiPaths = NO_PATHS,
    digiPathsSource,
    selfCallsign,
  } = map;
  const [paths] = useState(() => new DigiPathDrawing());
  const routes = looking && layers.digiPaths ? digiPaths : NO_PATHS;
  useEffect(() => paths.sweep(routes), [paths, routes]);
  useEffect(() => () => paths.drawing.stop(), [paths]);

  const isOn = looking && layers.livePaths;
  const shown = useMemo(() => new Set(isOn ? stations.map(({ callsign }) => callsign) : []), [isOn, stations]);
  const packets = live?.packets;
  const look = useNewest(
    () =>
      packets &&
      paths.look({
        packets: packets.get().packets,
        stations: shown,
        stationIndex,
        muted: routes.length > 0 ? (digiPathsSource ?? null) : null,
        self: selfCallsign ?? null,
        zoom,
      }),
  );
  useEffect(() => {
    if (!isOn || !packets) return;
    const stopFollowing = packets.subscribe(look);
    return () => {
      stopFollowing();
      paths.stopLooking();
    };
  }, [isOn, packets, look, paths]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has come to the map may be news
  useEffect(() => {
    if (isOn) look();
  }, [isOn, shown, look]);
  return useMovingOverlay(
    'digi-paths',
    looking && (layers.digiPaths || layers.livePaths) ? paths.drawing : null,
    useMemo(() => digiPathLayers(theme), [theme]),
  );
}

const NO_STATIONS: NonNullable<MapCanvasProps['stationIndex']> = new Map();
const NO_PATHS: NonNullable<MapCanvasProps['digiPaths']> = [];

/** Also there while nothing moves: each source that comes or goes has the map place all its symbols anew. */
function useMovingOverlay(id: string, data: MovingDrawing | null, layers: readonly StyleLayer[]): MapOverlay | null {
  return useMemo(() => data && { id, data, layers }, [id, data, layers]);
}

/** A function that stays the same and does what it was last told to. */
function useNewest(work: () => void): () => void {
  const newest = useRef(work);
  useEffect(() => {
    newest.current = work;
  });
  return useRef(() => newest.current()).current;
}

import { createContext, useContext, useMemo } from 'react';
import { onceAttached, type StationLink } from '../seam/attach';
import { paced } from '../seam/paced';
import type { Snapshot } from '../seam/service';
import { useSnapshot, useSnapshotPart, useSnapshotWhile } from '../seam/use-snapshot';
import type { AppEngine, BlockedView, LinkStatusView, PacketsView, StationsView, ThreadsView } from './app-engine';

export type { AppEngine };

/** The engine as a window holds it: its record and the five views, each to be watched by itself. */
export interface WindowEngine {
  readonly engine: Snapshot<AppEngine>;
  readonly threads: Snapshot<ThreadsView>;
  readonly stations: Snapshot<StationsView>;
  readonly packets: Snapshot<PacketsView>;
  readonly linkStatus: Snapshot<LinkStatusView>;
  readonly blocked: Snapshot<BlockedView>;
  readonly link: Snapshot<StationLink>;
}

export const EngineContext = createContext<WindowEngine | null>(null);

/** The station's state and operations. The record is a new one whenever its state changes; the operations stay. */
export function useEngine(): AppEngine {
  return useSnapshot(useWindowEngine('useEngine').engine);
}

// The record and the views are new ones with every packet that the station counts. What is drawn often, or shows one thing
// of them, reads that one thing and is drawn again only when it has changed.

export function useEngineValue<Value>(read: (engine: AppEngine) => Value): Value {
  return useSnapshotPart(useWindowEngine('useEngineValue').engine, read);
}

export function useThreadsValue<Value>(read: (view: ThreadsView) => Value): Value {
  return useSnapshotPart(useWindowEngine('useThreadsValue').threads, read);
}

export function useStationsValue<Value>(read: (view: StationsView) => Value): Value {
  return useSnapshotPart(useWindowEngine('useStationsValue').stations, read);
}

export function useLinkStatusValue<Value>(read: (view: LinkStatusView) => Value): Value {
  return useSnapshotPart(useWindowEngine('useLinkStatusValue').linkStatus, read);
}

export function usePacketsValue<Value>(read: (view: PacketsView) => Value): Value {
  return useSnapshotPart(useWindowEngine('usePacketsValue').packets, read);
}

export function useThreads(): ThreadsView {
  return useSnapshot(useWindowEngine('useThreads').threads);
}

export function useStations(): StationsView {
  return useSnapshot(useWindowEngine('useStations').stations);
}

/**
 * The same for a screen that takes long to draw them, and may be covered by another. It hears of changes at a pace that
 * `pauseAfter` sets, and of none while nobody is looking. Give it a function that stays the same.
 */
export function useStationsWhile(looking: boolean, pauseAfter: (view: StationsView) => number): StationsView {
  const { stations } = useWindowEngine('useStationsWhile');
  const snapshot = useMemo(() => paced(stations, pauseAfter), [stations, pauseAfter]);
  return useSnapshotWhile(snapshot, looking);
}

export function usePackets(): PacketsView {
  return useSnapshot(useWindowEngine('usePackets').packets);
}

export function useLinkStatus(): LinkStatusView {
  return useSnapshot(useWindowEngine('useLinkStatus').linkStatus);
}

export function useBlocked(): BlockedView {
  return useSnapshot(useWindowEngine('useBlocked').blocked);
}

/** Whether the window has lost its station: all that it shows is then as it was. */
export function useStationLost(): boolean {
  return useSnapshot(useWindowEngine('useStationLost').link).kind === 'lost';
}

/** For what was typed and is saved without a further word: while the window has lost its station, saving waits for it. */
export function useOnceAttached(): (save: () => void) => void {
  const link = useContext(EngineContext)?.link ?? null;
  return (save) => (link ? onceAttached(link, save) : save());
}

/** What is heard, for what follows it on its own, without a screen being drawn. */
export function useLiveViews(): Pick<WindowEngine, 'stations' | 'packets'> {
  return useWindowEngine('useLiveViews');
}

function useWindowEngine(reader: string): WindowEngine {
  const engine = useContext(EngineContext);
  if (!engine) throw new Error(`${reader} must be used inside <AppEngineProvider>`);
  return engine;
}

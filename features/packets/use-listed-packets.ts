import { useMemo, useRef } from 'react';
import { useEngineValue, usePackets, useStationsValue } from '../../engine/use-engine';
import { isNoopViewFilter, type ViewFilter } from '../../engine/view-filter';
import { timeOfDay } from '../../foundation/time/timing';
import type { Station, StoredPacket } from '../../storage';
import { type ListItem, listItems, type QuickFilter, quickFilterTest, searchTest, silentGaps } from './listed-packets';
import type { WindowContent } from './packet-window';
import type { JumpState } from './use-packet-jump';
import { classifyStation, packetMatches } from './view-filter-matching';

interface ListedBy {
  readonly quickFilter: QuickFilter;
  readonly search: string;
  readonly everyCopy: boolean;
  readonly selected: number | null;
}

interface ListedPackets {
  /** Everything that the filters let through. */
  readonly packets: readonly StoredPacket[];
  /** The same with the gaps between them. */
  readonly items: readonly ListItem[];
  /** Another object once the operator asks for other packets. */
  readonly filters: unknown;
}

export function useListedPackets(
  { rows, gaps, copies }: WindowContent,
  { pinned, highlighted }: Pick<JumpState, 'pinned' | 'highlighted'>,
  { quickFilter, search, everyCopy, selected }: ListedBy,
): ListedPackets {
  const { packets: newest } = usePackets();
  const identity = useEngineValue((engine) => engine.identity);
  const inView = useViewFilterTest();
  // What the station holds anyway fills the list until the log has been read.
  const held = rows ?? newest;
  const all = pinned?.rows ?? held;

  const packets = useMemo(() => {
    const passes = quickFilterTest(quickFilter, identity);
    const isFound = searchTest(search);
    const isInView = pinned ? () => true : inView(timeOfDay());
    return all.filter((packet) => isInView(packet) && passes(packet) && isFound(packet));
  }, [all, pinned, inView, quickFilter, identity, search]);

  const showsGaps = !pinned && search.trim() === '';
  const silent = useMemo(() => (showsGaps ? silentGaps(gaps, held) : []), [showsGaps, gaps, held]);

  const before = useRef<readonly ListItem[]>([]);
  const items = useMemo(() => {
    const shownCopies = everyCopy ? copies : null;
    before.current = listItems(before.current, { packets, gaps: silent, copies: shownCopies, highlighted, selected });
    return before.current;
  }, [packets, silent, everyCopy, copies, highlighted, selected]);
  const viewFilter = useEngineValue((engine) => engine.viewFilter);
  const filters = useMemo(
    () => ({ viewFilter, quickFilter, search, pinned }),
    [viewFilter, quickFilter, search, pinned],
  );
  return { packets, items, filters };
}

const NO_STATIONS: readonly Station[] = [];

/** The view filter as a test for packets at a given time. Only some filters need to know the stations. */
function useViewFilterTest(): (now: number) => (packet: StoredPacket) => boolean {
  const filter = useEngineValue((engine) => engine.viewFilter);
  const asksStations = filter.kinds !== null || filter.pinnedOnly;
  const stations = useStationsValue((view) => (asksStations ? view.stations : NO_STATIONS));
  return useMemo(() => viewFilterTest(filter, stations), [filter, stations]);
}

function viewFilterTest(filter: ViewFilter, stations: readonly Station[]) {
  if (isNoopViewFilter(filter)) return () => () => true;
  const byCallsign = new Map(stations.map((station) => [station.callsign, station]));
  const isPinned = (source: string) => byCallsign.get(source)?.pinned ?? false;
  const kindOf = (source: string) => {
    const station = byCallsign.get(source);
    return station && classifyStation(station);
  };
  return (now: number) => (packet: StoredPacket) => packetMatches(filter, packet, kindOf, now, isPinned);
}

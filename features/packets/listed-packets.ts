import { decodeWireText, viaIss } from '../../core';
import type { PacketCopy, ReceptionGap, StoredPacket } from '../../storage';
import { type CopiesByPacket, WINDOW_ROWS } from './packet-window';

export const QUICK_FILTERS = ['all', 'rf', 'mine', 'gated', 'digipeated', 'iss', 'errors'] as const;
export type QuickFilter = (typeof QUICK_FILTERS)[number];

type Packets = readonly StoredPacket[];
type Test = (packet: StoredPacket) => boolean;

const isGated: Test = ({ handled }) => handled.includes('gate-is') || handled.includes('gate-rf');
const isRepeated: Test = ({ handled }) => handled.includes('digi');
const wentViaIss: Test = ({ path }) => viaIss(path);

export interface Own {
  readonly call: string;
  readonly ssid: number;
}

export function quickFilterTest(filter: QuickFilter, { call, ssid }: Own): Test {
  switch (filter) {
    case 'all':
      return () => true;
    case 'rf':
      return ({ isLocalRF }) => isLocalRF;
    case 'mine':
      return ({ source }) => source === call || source === `${call}-${ssid}`;
    case 'gated':
      return isGated;
    case 'digipeated':
      return isRepeated;
    case 'iss':
      return wentViaIss;
    case 'errors':
      return ({ errors }) => errors.length > 0;
  }
}

/** The quick filters that could find something, and the one that is in force: what can't find anything falls back. */
export function quickFilterChoice(
  chosen: QuickFilter,
  window: Packets | null,
  hasRadio: boolean,
): { readonly offered: readonly QuickFilter[]; readonly inForce: QuickFilter } {
  const finds: Partial<Record<QuickFilter, boolean>> = {
    rf: hasRadio,
    gated: window?.some(isGated) ?? false,
    digipeated: window?.some(isRepeated) ?? false,
    iss: chosen === 'iss' || (window?.some(wentViaIss) ?? false),
  };
  return {
    offered: QUICK_FILTERS.filter((filter) => finds[filter] !== false),
    inForce: finds[chosen] === false ? 'all' : chosen,
  };
}

/** Finds the text anywhere in a packet's line. */
export function searchTest(search: string): Test {
  const wanted = search.trim().toLowerCase();
  return ({ raw }) => wanted === '' || decodeWireText(raw).toLowerCase().includes(wanted);
}

/**
 * The gaps in which really nothing came in, both lists with the newest first. A list cut off at its limit says nothing
 * about what came before it.
 */
export function silentGaps(gaps: readonly ReceptionGap[], packets: Packets): readonly ReceptionGap[] {
  const from = packets.length === WINDOW_ROWS ? packets.at(-1)!.receivedAt : Number.NEGATIVE_INFINITY;
  return gaps.filter(({ startedAt, endedAt }) => {
    const before = packets[firstAtOrBefore(packets, endedAt)];
    return startedAt >= from && (before === undefined || before.receivedAt < startedAt);
  });
}

/** The place of the newest packet that isn't later than this. */
function firstAtOrBefore(packets: Packets, time: number): number {
  let [low, high] = [0, packets.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (packets[middle]!.receivedAt > time) low = middle + 1;
    else high = middle;
  }
  return low;
}

interface PacketItem {
  readonly kind: 'packet';
  readonly id: string;
  readonly packet: StoredPacket;
  /** To be listed below it. */
  readonly copies: readonly PacketCopy[] | null;
  readonly highlighted: boolean;
  readonly selected: boolean;
}

interface GapItem {
  readonly kind: 'gap';
  readonly id: string;
  readonly gap: ReceptionGap;
}

export type ListItem = PacketItem | GapItem;

interface ItemsOf {
  readonly packets: Packets;
  readonly gaps: readonly ReceptionGap[];
  /** Null while they aren't shown. */
  readonly copies: CopiesByPacket | null;
  readonly highlighted: number | null;
  readonly selected: number | null;
}

/** Packets and gaps in one list, the newest first. An item that shows the same as before stays the same record. */
export function listItems(before: readonly ListItem[], { packets, gaps, copies, ...marked }: ItemsOf): ListItem[] {
  const heldById = new Map(before.map((item) => [item.id, item]));
  const items: ListItem[] = [];
  const gapsLeft = [...gaps].sort((a, b) => a.endedAt - b.endedAt);
  const addGapsFrom = (time: number) => {
    while (gapsLeft.length > 0 && gapsLeft.at(-1)!.endedAt >= time) items.push(gapItem(gapsLeft.pop()!, heldById));
  };
  for (const packet of packets) {
    addGapsFrom(packet.receivedAt);
    const { id } = packet;
    const item: PacketItem = {
      kind: 'packet',
      id: String(id),
      packet,
      copies: copies?.get(id) ?? null,
      highlighted: id === marked.highlighted,
      selected: id === marked.selected,
    };
    const held = heldById.get(item.id);
    items.push(held?.kind === 'packet' && showsSame(held, item) ? held : item);
  }
  addGapsFrom(Number.NEGATIVE_INFINITY);
  return items;
}

function gapItem(gap: ReceptionGap, heldById: ReadonlyMap<string, ListItem>): ListItem {
  const id = `gap-${gap.id}`;
  const held = heldById.get(id);
  return held?.kind === 'gap' && held.gap === gap ? held : { kind: 'gap', id, gap };
}

function showsSame(a: PacketItem, b: PacketItem): boolean {
  return a.packet === b.packet && a.copies === b.copies && a.highlighted === b.highlighted && a.selected === b.selected;
}

import { useCallback, useEffect, useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import type { MessageKey } from '../../i18n/catalog';
import type { StoredPacket } from '../../storage';
import type { ListItem } from './listed-packets';

const HIGHLIGHT_MS = 3200;
/** Further down, the list is cut to begin near the packet: rows that were never measured can't be scrolled to exactly. */
const SCROLLED_TO = 15;
export const ROWS_ABOVE_ANCHOR = 3;

/** What is read around a packet that isn't in the list. */
export const EARLIER_ROWS = 1000;
const LATER_ROWS = 200;
const LATER_MS = 60_000;

/** Packets from another time, around the one that somebody came for. */
interface PinnedWindow {
  readonly id: number;
  readonly at: number;
  readonly rows: readonly StoredPacket[];
}

export interface JumpState {
  /** The packet to go to, until it is reached. */
  readonly target: number | null;
  readonly highlighted: number | null;
  /** The list begins just above this packet. */
  readonly anchor: number | null;
  readonly pinned: PinnedWindow | null;
  readonly note: MessageKey | null;
}

const NOWHERE: JumpState = { target: null, highlighted: null, anchor: null, pinned: null, note: null };

export interface PacketJump extends JumpState {
  go(id: number): void;
  /** Back to the newest packets. */
  end(): void;
  dismissNote(): void;
  readonly change: (part: Partial<JumpState>) => void;
}

export function usePacketJump(): PacketJump {
  const [state, setState] = useState(NOWHERE);
  const change = useCallback((part: Partial<JumpState>) => setState((before) => ({ ...before, ...part })), []);
  const { highlighted } = state;
  useEffect(() => {
    if (highlighted === null) return;
    const timer = setTimeout(() => change({ highlighted: null }), HIGHLIGHT_MS);
    return () => clearTimeout(timer);
  }, [highlighted, change]);
  return {
    ...state,
    change,
    go: useCallback((target) => change({ target, note: null, pinned: null }), [change]),
    end: useCallback(() => setState(NOWHERE), []),
    dismissNote: useCallback(() => change({ note: null }), [change]),
  };
}

/** Takes the list to the jump's target as soon as the list holds anything. `scrollTo` gets the place of its row. */
export function useArrival(
  { target, pinned, anchor, change }: PacketJump,
  items: readonly ListItem[],
  loaded: boolean,
  scrollTo: (row: number) => void,
): void {
  const packetFor = useEngineValue((engine) => engine.packetFor);
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const place = target !== null && loaded ? placeOf(target, items) : -1;
  const isMissing = target !== null && loaded && place < 0;
  const isPinned = target !== null && pinned?.id === target;

  useEffect(() => {
    if (target === null || place < 0) return;
    const near = place <= SCROLLED_TO;
    change({ target: null, highlighted: target, anchor: near ? null : target });
    scrollTo(near ? place : 0);
  }, [target, place, change, scrollTo]);

  useEffect(() => {
    if (!isMissing) return;
    if (isPinned) return change({ target: null, pinned: null, note: 'packets.notShown' });
    let wanted = true;
    const lookUp = async () => {
      const packet = await packetFor(target);
      if (!wanted) return;
      if (!packet) return change({ target: null, note: 'packets.pruned' });
      const at = packet.receivedAt;
      const earlier = await listPackets({ until: at, limit: EARLIER_ROWS });
      const later = await listPackets({ since: at + 1, until: at + LATER_MS, limit: LATER_ROWS });
      if (wanted) change({ pinned: { id: target, at, rows: [...later, ...earlier] } });
    };
    detached('packets.jump', lookUp());
    return () => {
      wanted = false;
    };
  }, [target, isMissing, isPinned, packetFor, listPackets, change]);

  const anchorGone = anchor !== null && loaded && placeOf(anchor, items) < 0;
  useEffect(() => {
    if (anchorGone) change({ anchor: null });
  }, [anchorGone, change]);
}

export function placeOf(id: number, items: readonly ListItem[]): number {
  return items.findIndex((item) => item.kind === 'packet' && item.packet.id === id);
}

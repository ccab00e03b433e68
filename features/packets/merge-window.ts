import type { StoredPacket } from '../../storage';

/** How far before the newest row it held a window is read again: copies of a packet come in for a while. */
export const REFRESH_OVERLAP_MS = 60_000;

interface WindowBounds {
  /** The fresh rows are all that were received since then. */
  readonly since: number;
  /** Rows from before it have no place in the window. */
  readonly cutoff?: number;
  readonly limit: number;
}

type Packets = readonly StoredPacket[];

/**
 * Joins what was read again to the window that is held, the newest first in both. Null when they don't meet, so that
 * the window has to be read as a whole; the held window itself when nothing has changed. Unchanged rows stay the same
 * records, so that they aren't drawn again.
 */
export function mergeWindow(held: Packets, fresh: Packets, { since, cutoff, limit }: WindowBounds): Packets | null {
  const [newest] = held;
  if (!newest || fresh.length >= limit) return null;
  const freshById = byId(fresh);
  if (!freshById.has(newest.id)) return null;

  const older = held.findIndex(({ receivedAt }) => receivedAt < since);
  const overlap = older < 0 ? held : held.slice(0, older);
  if (!overlap.every(({ id }) => freshById.has(id))) return null;
  const kept = keepRows(overlap, fresh);
  const agedOut = cutoff !== undefined && held.at(-1)!.receivedAt < cutoff;
  if (kept === overlap && !agedOut) return held;

  const rows = [...kept, ...held.slice(overlap.length)];
  return (cutoff === undefined ? rows : rows.filter(({ receivedAt }) => receivedAt >= cutoff)).slice(0, limit);
}

/** The fresh rows, each as the record that was held where it is still the same; the held list when all of them are. */
function keepRows(held: Packets, fresh: Packets): Packets {
  const heldById = byId(held);
  const rows = fresh.map((row) => {
    const before = heldById.get(row.id);
    return before && isSameRow(before, row) ? before : row;
  });
  return rows.length === held.length && rows.every((row, index) => row === held[index]) ? held : rows;
}

/** Compares what can still change of a packet once it is in the log. */
function isSameRow(a: StoredPacket, b: StoredPacket): boolean {
  return (
    a.isLocalRF === b.isLocalRF &&
    a.onInternet === b.onInternet &&
    a.digipeated === b.digipeated &&
    a.path === b.path &&
    a.sentVia?.length === b.sentVia?.length &&
    (a.copies ?? 0) === (b.copies ?? 0) &&
    a.handled.join() === b.handled.join()
  );
}

function byId(packets: Packets): ReadonlyMap<number, StoredPacket> {
  return new Map(packets.map((packet) => [packet.id, packet]));
}

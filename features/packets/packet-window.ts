import type { QueryOperations } from '../../engine/app-engine';
import { captureCrash } from '../../foundation/reports/crash-reports';
import { MINUTE_MS } from '../../foundation/time/durations';
import { timeOfDay } from '../../foundation/time/timing';
import { Published } from '../../seam/service';
import type { PacketCopy, ReceptionGap, StoredPacket } from '../../storage';
import { mergeWindow, REFRESH_OVERLAP_MS } from './merge-window';
import { createSerialRefresh, type SerialRefresh } from './serial-refresh';

/** The most packets that a screen holds. */
export const WINDOW_ROWS = 5000;

/** What is read again in between on a busy feed, where the last minute holds thousands of packets. */
const SHORT_OVERLAP_MS = 2000;

/** A window of 5,000 packets in one answer would hold up everything else in it and in the station. */
const PAGE_ROWS = 500;

export type CopiesByPacket = ReadonlyMap<number, readonly PacketCopy[]>;

interface WindowWanted {
  readonly maxAgeMin: number | null;
  /** Counts what has brought older packets into the log. */
  readonly imports: number;
  /** The packets' later copies are asked for too. */
  readonly everyCopy: boolean;
}

export interface WindowContent {
  /** The newest first; null until they have been read. */
  readonly rows: readonly StoredPacket[] | null;
  readonly gaps: readonly ReceptionGap[];
  readonly copies: CopiesByPacket;
}

type WindowSource = Pick<QueryOperations, 'listPackets' | 'listReceptionGaps' | 'copiesFor'>;

/** The newest part of the packet log, for a screen that shows it: read whole once, and then only what may have changed. */
export class PacketWindow {
  readonly content = new Published<WindowContent>({ rows: null, gaps: [], copies: new Map() });

  private readonly source: WindowSource;
  private readonly now: () => number;
  private loaded: Pick<WindowWanted, 'maxAgeMin' | 'imports'> = { maxAgeMin: null, imports: 0 };
  /** When the whole last minute is worth reading again. */
  private rereadAt = 0;
  private refresh: SerialRefresh<WindowWanted> | null = null;

  constructor(source: WindowSource, now: () => number = timeOfDay) {
    this.source = source;
    this.now = now;
  }

  start(): void {
    this.refresh = createSerialRefresh<WindowWanted>(
      (wanted, current) => this.read(wanted, current),
      (error) => captureCrash(error, 'nonfatal', { where: 'packets.fetchWindow' }),
      (a, b) => a.maxAgeMin === b.maxAgeMin,
    );
  }

  stop(): void {
    this.refresh?.dispose();
  }

  request(wanted: WindowWanted): void {
    this.refresh?.request(wanted);
  }

  private async read({ maxAgeMin, imports, everyCopy }: WindowWanted, current: () => boolean): Promise<void> {
    const cutoff = maxAgeMin === null ? undefined : this.now() - maxAgeMin * MINUTE_MS;
    const isLoaded = this.loaded.maxAgeMin === maxAgeMin && this.loaded.imports === imports;
    const rows = await this.readRows(isLoaded ? (this.content.get().rows ?? []) : [], cutoff, current);
    if (!current()) return;
    this.loaded = { maxAgeMin, imports };
    this.content.update((held) => ({ ...held, rows }));

    const gaps = await this.source.listReceptionGaps({ since: cutoff });
    if (!current()) return;
    this.content.update((held) => ({ ...held, gaps }));

    if (!everyCopy) return;
    const copies = await this.readCopies(rows);
    if (current()) this.content.update((held) => ({ ...held, copies }));
  }

  private async readRows(
    held: readonly StoredPacket[],
    cutoff: number | undefined,
    current: () => boolean,
  ): Promise<readonly StoredPacket[]> {
    const limit = WINDOW_ROWS;
    const [newest] = held;
    if (newest) {
      const now = this.now();
      const isWhole = now >= this.rereadAt;
      const overlap = isWhole ? REFRESH_OVERLAP_MS : SHORT_OVERLAP_MS;
      // A clock that was ahead has left times that are still to come.
      const since = Math.max(cutoff ?? 0, Math.min(newest.receivedAt, now) - overlap);
      const fresh = await this.listPages(since, current);
      // The more there was, the longer until the next time: a millisecond for each packet.
      if (isWhole) this.rereadAt = now + fresh.length;
      // On a feed this busy the last minute alone is a whole window.
      if (fresh.length >= limit) return fresh;
      const merged = mergeWindow(held, fresh, { since, cutoff, limit });
      if (merged) return merged;
    }
    return this.listPages(cutoff, current);
  }

  /** Ends where nobody wants them any more: whatever else the station is asked waits behind them. */
  private async listPages(since: number | undefined, current: () => boolean): Promise<readonly StoredPacket[]> {
    const rows = new Map<number, StoredPacket>();
    for (let until: number | undefined; current(); ) {
      const page = await this.source.listPackets({ since, until, limit: PAGE_ROWS });
      const held = rows.size;
      for (const row of page) rows.set(row.id, row);
      if (page.length < PAGE_ROWS || rows.size >= WINDOW_ROWS) return [...rows.values()].slice(0, WINDOW_ROWS);
      // A page begins with the packets of the same millisecond that the one before ended with.
      if (rows.size === held) return this.source.listPackets({ since, limit: WINDOW_ROWS });
      until = page.at(-1)!.receivedAt;
    }
    return [];
  }

  /** Asks only for packets that have more copies than are held. */
  private async readCopies(rows: readonly StoredPacket[]): Promise<CopiesByPacket> {
    const held = this.content.get().copies;
    const repeated = rows.filter(({ copies = 0 }) => copies > 0);
    const changed = repeated.filter(({ id, copies }) => held.get(id)?.length !== copies);
    if (changed.length === 0 && repeated.length === held.size) return held;
    const fresh = changed.length > 0 ? await this.source.copiesFor(changed.map(({ id }) => id)) : held;
    return new Map(repeated.map(({ id }) => [id, fresh.get(id) ?? held.get(id) ?? []]));
  }
}

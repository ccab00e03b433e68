import { dequal } from 'dequal';
import { ClockWatch } from '../../foundation/time/clock-watch';
import type { Clocks } from '../../foundation/time/timing';

interface HeardRow {
  readonly lastHeardAt: number;
}

interface LatestHeardSource<Row> {
  readonly clocks: Clocks;
  readonly limit: number;
  readonly keyOf: (row: Row) => string;
  /** All rows heard since then, the last heard first; 0 for those of all times. */
  readonly read: (since: number) => Promise<readonly Row[]>;
}

/** A row as the list shows it. */
interface Listed<Row> {
  readonly key: string;
  readonly row: Row;
  readonly storedAt: number;
  readonly foundAt: number;
  /** By how much the clock had been set when this was heard; null for what was stored long before it was found. */
  readonly clockSet: number | null;
}

/** A packet's later copies change its row without making it newer, and a busy station files a little behind. */
const REACH_BACK_MS = 40_000;
const READ_ALL_EVERY_MS = 600_000;
/** What was heard just now has a time that is no further from that of the reading. */
const JUST_NOW_MS = 60_000;

/**
 * A long list of what was heard, the last heard first. It is read several times a second while few of its rows change,
 * so only those heard lately are read again; the others stay as they are, and stay the same objects.
 *
 * When somebody sets the clock, what has been heard since the start is dated by the clock as it is now.
 */
export class LatestHeard<Row extends HeardRow> {
  private readonly source: LatestHeardSource<Row>;
  private readonly clock: ClockWatch;
  /** By how much the clock has been set since the start. */
  private clockSet = 0;
  private listed: readonly Listed<Row>[] = [];
  private readAt = 0;
  private readAllAt = Number.NEGATIVE_INFINITY;

  constructor(source: LatestHeardSource<Row>) {
    this.source = source;
    this.clock = new ClockWatch(source.clocks);
  }

  /** The next reading takes all rows: some have gone, or have changed without being heard. */
  forget(): void {
    this.readAllAt = Number.NEGATIVE_INFINITY;
  }

  async read(): Promise<readonly Row[]> {
    const leap = this.clock.leap();
    this.clockSet += leap;
    const now = this.source.clocks.now();
    // A clock that was set back gives times that were read already.
    const readsAll = now - this.readAllAt >= READ_ALL_EVERY_MS || now < this.readAt || leap !== 0;
    const since = readsAll ? 0 : this.readAt - REACH_BACK_MS;
    if (readsAll) this.readAllAt = now;
    this.readAt = now;
    try {
      this.listed = this.merge(await this.source.read(since), since, now);
    } catch (error) {
      this.forget();
      throw error;
    }
    return this.listed.map(({ row }) => row);
  }

  private merge(heard: readonly Row[], since: number, now: number): readonly Listed<Row>[] {
    const { keyOf, limit } = this.source;
    const keys = new Set(heard.map(keyOf));
    const before = new Map<string, Listed<Row>>();
    const untouched: Listed<Row>[] = [];
    for (const one of this.listed) {
      if (keys.has(one.key)) before.set(one.key, one);
      else if (one.storedAt < since) untouched.push(one);
    }
    const newest = heard.map((row) => this.list(row, before.get(keyOf(row)), now));
    return [...newest, ...untouched].sort((one, other) => other.row.lastHeardAt - one.row.lastHeardAt).slice(0, limit);
  }

  private list(stored: Row, before: Listed<Row> | undefined, now: number): Listed<Row> {
    const storedAt = stored.lastHeardAt;
    const isJustNow = Math.abs(now - storedAt) <= JUST_NOW_MS;
    const { foundAt, clockSet } =
      before?.storedAt === storedAt ? before : { foundAt: now, clockSet: isJustNow ? this.clockSet : null };
    const heardAt = storedAt + (clockSet === null ? 0 : this.clockSet - clockSet);
    // A clock that was ahead in an earlier run has left times that are still to come: whatever comes now is newer.
    const lastHeardAt = heardAt > now + JUST_NOW_MS ? foundAt : heardAt;
    const row = { ...stored, lastHeardAt };
    return {
      key: this.source.keyOf(stored),
      row: before && dequal(before.row, row) ? before.row : row,
      storedAt,
      foundAt,
      clockSet,
    };
  }
}

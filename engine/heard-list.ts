import { dequal } from 'dequal';

interface HeardRow {
  readonly lastHeardAt: number;
}

interface HeardListSource<Row> {
  readonly limit: number;
  readonly keyOf: (row: Row) => string;
  /** All rows heard since then, the last heard first; 0 for those of all times. */
  readonly read: (since: number) => Promise<readonly Row[]>;
}

/** A packet's later copies change its row without making it newer, and a busy station files a little behind. */
const REACH_BACK_MS = 40_000;
const READ_ALL_EVERY_MS = 600_000;
/** A reading may find what came while it ran, but nothing of a later time than this. */
const AHEAD_MS = 60_000;

/**
 * A long list of what was heard, the last heard first. It is read several times a second while few of its rows change,
 * so only those heard lately are read again; the others stay as they are, and stay the same objects.
 */
export class HeardList<Row extends HeardRow> {
  private readonly source: HeardListSource<Row>;
  private rows: readonly Row[] = [];
  private readAt = 0;
  private readAllAt = Number.NEGATIVE_INFINITY;
  /** The rows whose time is still to come, with the time of the reading that found it. */
  private ahead: ReadonlyMap<string, { readonly lastHeardAt: number; readonly foundAt: number }> = new Map();

  constructor(source: HeardListSource<Row>) {
    this.source = source;
  }

  /** The next reading takes all rows: some have gone, or have changed without being heard. */
  forget(): void {
    this.readAllAt = Number.NEGATIVE_INFINITY;
  }

  async read(now: number): Promise<readonly Row[]> {
    // A clock that was set back gives times that were read already.
    const readsAll = now - this.readAllAt >= READ_ALL_EVERY_MS || now < this.readAt;
    const since = readsAll ? 0 : this.readAt - REACH_BACK_MS;
    if (readsAll) this.readAllAt = now;
    this.readAt = now;
    try {
      this.rows = this.merge(this.inThePast(await this.source.read(since), now), since);
    } catch (error) {
      this.forget();
      throw error;
    }
    return this.rows;
  }

  /** What a clock that was ahead has dated later counts as heard when that was found: whatever comes now is newer. */
  private inThePast(rows: readonly Row[], now: number): readonly Row[] {
    const isAhead = ({ lastHeardAt }: Row) => lastHeardAt > now + AHEAD_MS;
    const found = this.ahead;
    this.ahead = new Map(
      rows.filter(isAhead).map((row) => {
        const key = this.source.keyOf(row);
        const known = found.get(key);
        const { lastHeardAt } = row;
        return [key, known?.lastHeardAt === lastHeardAt ? known : { lastHeardAt, foundAt: now }];
      }),
    );
    if (this.ahead.size === 0) return rows;
    return rows.map((row) => {
      const known = this.ahead.get(this.source.keyOf(row));
      return known ? { ...row, lastHeardAt: known.foundAt } : row;
    });
  }

  private merge(heard: readonly Row[], since: number): readonly Row[] {
    const { keyOf, limit } = this.source;
    const keys = new Set(heard.map(keyOf));
    const before = new Map<string, Row>();
    const untouched: Row[] = [];
    for (const row of this.rows) {
      if (keys.has(keyOf(row))) before.set(keyOf(row), row);
      else if (row.lastHeardAt < since) untouched.push(row);
    }
    const newest = heard.map((row) => {
      const known = before.get(keyOf(row));
      return known && dequal(known, row) ? known : row;
    });
    const rows = [...newest, ...untouched];
    if (this.ahead.size > 0) rows.sort((one, other) => other.lastHeardAt - one.lastHeardAt);
    return rows.slice(0, limit);
  }
}

import Database from 'better-sqlite3';

/** The place of a row, and its values. */
type Row = readonly [place: bigint, ...values: unknown[]];

interface Stretch {
  readonly rows: readonly (readonly unknown[])[];
  /** Where to read on. */
  readonly next: number;
}

export function openDamaged(path: string): Database.Database {
  const damaged = new Database(path);
  // Has SQLite read on where a part of the schema or the end of the file is missing.
  damaged.unsafeMode().pragma('writable_schema = ON');
  damaged.defaultSafeIntegers();
  return damaged;
}

/** What can still be read of a table in a damaged database. */
export class DamagedTable {
  readonly columns: readonly string[];
  private readonly select: Database.Statement<[number, number], Row>;

  constructor(damaged: Database.Database, table: string) {
    this.select = damaged
      .prepare<[number, number], Row>(`SELECT rowid, * FROM ${table} WHERE rowid >= ? ORDER BY rowid LIMIT ?`)
      .raw();
    const [, ...columns] = this.select.columns().map(({ name }) => name);
    this.columns = columns;
  }

  /** The first rows from a place on that don't lie in damaged pages, so many at most; null when there are no more. */
  readOn(start: number, most: number): Stretch | null {
    let from = start;
    let together = most;
    while (from < Number.MAX_SAFE_INTEGER) {
      const rows = this.read(from, together);
      if (rows?.length === 0) return null;
      if (rows) {
        // The last row's number may be damaged itself, and lead back to rows that have been read.
        const next = Math.max(from, Number(rows.at(-1)![0])) + 1;
        return { rows: rows.map(([, ...values]) => values), next };
      }
      if (together > 1) together = Math.floor(together / 2);
      else from = this.endOfGap(from);
    }
    return null;
  }

  private read(from: number, most: number): readonly Row[] | null {
    try {
      return this.select.all(from, most);
    } catch {
      return null;
    }
  }

  /** The first place behind a damaged one that can be read. A gap may be one row or half of the table. */
  private endOfGap(damaged: number): number {
    const isReadable = (place: number) => this.read(place, 1) !== null;
    let [last, step] = [damaged, 1];
    while (!isReadable(last + step)) {
      last += step;
      step *= 2;
      if (last + step > Number.MAX_SAFE_INTEGER) return Number.MAX_SAFE_INTEGER;
    }
    let first = last + step;
    while (first - last > 1) {
      const middle = Math.floor((last + first) / 2);
      if (isReadable(middle)) first = middle;
      else last = middle;
    }
    return first;
  }
}

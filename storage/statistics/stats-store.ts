import { parseJson } from '../../foundation/json';
import { isYoungerThan } from '../../foundation/time/stored-time';
import { timeOfDay } from '../../foundation/time/timing';
import { readMeta, writeMeta } from '../meta';
import { slices } from '../slices';
import type { SqlDatabase, SqlValue } from '../sql';
import { numberOf, placeholders, queryOne, textOf, textOrNull } from '../sql-values';
import { type BeaconFix, beaconLegMeters } from './distances';
import { addDays, localDay } from './local-days';
import { absorb, DaySums, type RosterTouch, StatsBuffer } from './stats-buffer';
import { type Fold, type RosterKind, STAT_METRICS, type StatMetric, type TotalMetric } from './stats-metrics';

/** The numbers of this device alone, or of all the user's devices. */
export type StatsScope = 'device' | 'all';

export const STATS_STARTED_KEY = 'stats_started_at';
export const STATS_PATHS_STARTED_KEY = 'stats_paths_started_at';

/** Days as `localDay` writes them, both included. */
interface StatsPeriod {
  readonly scope?: StatsScope;
  readonly from?: string;
  readonly to?: string;
}

/** The metric that counts the callsigns new to a roster on each day. */
const ROSTER_METRICS = { heard: 'stations', 'heard-rf': 'stationsRf', carried: 'carriers' } as const satisfies Record<
  RosterKind,
  StatMetric
>;

const LAST_BEACONS_KEY = 'stats_last_beacons';
const LATE_MS = 300_000;
const CALLS_PER_QUERY = 400;
const CALLS_PER_STEP = 10_000;

/**
 * The station's numbers by day, and the rosters of whom it heard and who carried its packets. Counting touches memory
 * alone; `flush` writes what has gathered.
 */
export class StatsStore {
  private readonly database: SqlDatabase;
  private readonly device: () => string;
  private buffer = new StatsBuffer();
  private readonly lastBeacons = new Map<string, BeaconFix>();
  private lastFlush: Promise<unknown> = Promise.resolve();
  private startedAtMs = 0;

  constructor(database: SqlDatabase, device: () => string) {
    this.database = database;
    this.device = device;
  }

  /** A store over the same tables that gathers apart, so that its numbers can be dropped when they can't be written. */
  apart(): StatsStore {
    return new StatsStore(this.database, this.device);
  }

  async open(): Promise<void> {
    const startedAt = await readMeta(this.database, STATS_STARTED_KEY);
    this.startedAtMs = startedAt === null ? timeOfDay() : Number(startedAt);
    for (const [call, fix] of beaconsFrom(await readMeta(this.database, LAST_BEACONS_KEY))) {
      if (!this.lastBeacons.has(call)) this.lastBeacons.set(call, fix);
    }
  }

  /** When counting as things happen began; earlier days are counted from the log. */
  get startedAt(): number {
    return this.startedAtMs;
  }

  note(metric: StatMetric, value: number, at: number): void {
    if (!Number.isFinite(value) || value === 0) return;
    if (STAT_METRICS[metric] === 'max' && value < 0) return;
    this.buffer.sums.add({ day: localDay(at), metric, value });
  }

  touch(
    kind: RosterKind,
    callsign: string,
    at: number,
    options: { readonly meters?: number | null; readonly countDay?: boolean } = {},
  ): void {
    const call = callsign.trim().toUpperCase();
    if (call === '') return;
    const { meters = null, countDay = true } = options;
    this.buffer.touch({ kind, call, day: localDay(at), first: at, last: at, count: 1, maxM: meters, countDay });
  }

  /** Counts a beacon and, when the position is the receiver's own, how far the station has moved since the last. */
  noteBeacon(callsign: string, fix: BeaconFix, fromGps: boolean): void {
    this.note('beacons', 1, fix.atMs);
    if (!fromGps) return;
    const call = callsign.trim().toUpperCase();
    const last = this.lastBeacons.get(call);
    if (last) this.note('beaconM', beaconLegMeters(last, fix), fix.atMs);
    // One that is late is counted, and leads nowhere. A last one that is still to come is from a clock that was ahead.
    if (last && fix.atMs < last.atMs && isYoungerThan(LATE_MS, last.atMs, fix.atMs)) return;
    this.lastBeacons.set(call, fix);
    this.buffer.beaconsMoved = true;
  }

  get pending(): boolean {
    return !this.buffer.isEmpty;
  }

  /** Writes what has gathered, with `step` in the same transaction. What can't be written waits for the next flush. */
  flush(step?: (transaction: SqlDatabase) => Promise<void>): Promise<void> {
    const flushed = this.lastFlush.then(
      () => this.write(step),
      () => this.write(step),
    );
    this.lastFlush = flushed;
    return flushed;
  }

  /** Every sum and greatest value of a period. */
  async totals(period: StatsPeriod = {}): Promise<Record<TotalMetric, number>> {
    await this.settle();
    const { where, values } = this.conditionsOf(period);
    const rows = await this.database.query(
      `SELECT metric, sum(value) AS sum, max(value) AS max FROM stats_days ${where} GROUP BY metric`,
      values,
    );
    const stored = new Map(rows.map((row) => [textOf(row.metric), row]));
    const totals: Partial<Record<StatMetric, number>> = {};
    for (const [metric, foldedBy] of Object.entries(STAT_METRICS) as [StatMetric, Fold][]) {
      if (foldedBy !== 'distinct') totals[metric] = numberOf(stored.get(metric)?.[foldedBy]);
    }
    return totals as Record<TotalMetric, number>;
  }

  /** A metric day by day, with 0 for the days that have none. */
  async series(
    metric: StatMetric,
    period: StatsPeriod & { readonly from: string; readonly to: string },
  ): Promise<{ day: string; value: number }[]> {
    await this.settle();
    const { where, values } = this.conditionsOf(period);
    const folded = STAT_METRICS[metric] === 'max' ? 'max(value)' : 'sum(value)';
    const rows = await this.database.query(
      `SELECT day, ${folded} AS value FROM stats_days ${where} AND metric = ? GROUP BY day`,
      [...values, metric],
    );
    const stored = new Map(rows.map((row) => [textOf(row.day), numberOf(row.value)]));
    const series: { day: string; value: number }[] = [];
    for (let day = period.from; day <= period.to; day = addDays(day, 1)) {
      series.push({ day, value: stored.get(day) ?? 0 });
    }
    return series;
  }

  /** How many stations were seen since a time, and how many of them for the first time. */
  async roster(
    kind: RosterKind,
    options: { readonly since?: number; readonly scope?: StatsScope } = {},
  ): Promise<{ seen: number; fresh: number }> {
    await this.settle();
    const { since = 0, scope = 'device' } = options;
    const devices = scope === 'device' ? [this.device()] : await this.countingDevices();
    const count = { seen: 0, fresh: 0 };
    // Some hundred thousand callsigns come together in a year. Counted at once, they would hold up the links.
    for (let after: string | null = ''; after !== null; ) {
      const end = await this.endOfStep(kind, devices, after);
      const row = await queryOne(
        this.database,
        `SELECT count(*) FILTER (WHERE last >= ?) AS seen, count(*) FILTER (WHERE first >= ?) AS fresh
         FROM (SELECT min(first_at) AS first, max(last_at) AS last FROM stats_calls
               WHERE device IN (${placeholders(devices.length)}) AND kind = ? AND call > ?
                 ${end === null ? '' : 'AND call <= ?'} GROUP BY call)`,
        [since, since, ...devices, kind, after, ...(end === null ? [] : [end])],
      );
      count.seen += numberOf(row?.seen);
      count.fresh += numberOf(row?.fresh);
      after = end;
    }
    return count;
  }

  async farthest(
    kind: RosterKind,
    options: { readonly scope?: StatsScope } = {},
  ): Promise<{ call: string; meters: number } | null> {
    await this.settle();
    const devices = this.devicesOf(options.scope);
    const row = await queryOne(
      this.database,
      `SELECT call, max_m FROM stats_calls WHERE kind = ? AND max_m IS NOT NULL AND ${devices.condition}
       ORDER BY max_m DESC LIMIT 1`,
      [kind, ...devices.values],
    );
    return row ? { call: textOf(row.call), meters: numberOf(row.max_m) } : null;
  }

  async hasOtherDevices(): Promise<boolean> {
    const row = await queryOne(this.database, 'SELECT 1 FROM stats_days WHERE device <> ? LIMIT 1', [this.device()]);
    return row !== undefined;
  }

  async firstDay(options: { readonly scope?: StatsScope } = {}): Promise<string | null> {
    await this.settle();
    const devices = this.devicesOf(options.scope);
    const sql = `SELECT min(day) AS day FROM stats_days WHERE ${devices.condition}`;
    return textOrNull((await queryOne(this.database, sql, devices.values))?.day);
  }

  /** The last callsign that can be counted together with those after the given one; null when the rest can. */
  private async endOfStep(kind: RosterKind, devices: readonly string[], after: string): Promise<string | null> {
    const ends: string[] = [];
    for (const device of devices) {
      const row = await queryOne(
        this.database,
        `SELECT call FROM stats_calls WHERE device = ? AND kind = ? AND call > ?
         ORDER BY call LIMIT 1 OFFSET ${CALLS_PER_STEP - 1}`,
        [device, kind, after],
      );
      if (row) ends.push(textOf(row.call));
    }
    return ends.sort()[0] ?? null;
  }

  /** Looked up one after another in the index; "DISTINCT" would read every row. */
  private async countingDevices(): Promise<string[]> {
    const rows = await this.database.query(
      `WITH RECURSIVE devices (device) AS (
         SELECT min(device) FROM stats_calls UNION ALL
         SELECT (SELECT min(device) FROM stats_calls WHERE device > devices.device) FROM devices WHERE device IS NOT NULL
       ) SELECT device FROM devices WHERE device IS NOT NULL`,
    );
    return rows.map((row) => textOf(row.device));
  }

  /** Brings the tables up to date for a query, which answers from what is stored when that fails. */
  private async settle(): Promise<void> {
    await this.flush().catch(() => undefined);
  }

  private async write(step?: (transaction: SqlDatabase) => Promise<void>): Promise<void> {
    const taken = this.buffer;
    if (taken.isEmpty && !step) return;
    this.buffer = new StatsBuffer();
    try {
      await this.database.transaction(async (transaction) => {
        const device = this.device();
        // A copy: the callsigns that were new are counted again when this fails.
        const sums = new DaySums();
        sums.merge(taken.sums);
        await writeTouches(transaction, device, taken.touches.values(), sums);
        await writeSums(transaction, device, sums);
        if (taken.beaconsMoved) await this.writeLastBeacons(transaction);
        await step?.(transaction);
      });
    } catch (error) {
      this.buffer.merge(taken);
      throw error;
    }
  }

  private async writeLastBeacons(transaction: SqlDatabase): Promise<void> {
    const fixes = JSON.stringify(Object.fromEntries(this.lastBeacons));
    await writeMeta(transaction, LAST_BEACONS_KEY, fixes);
  }

  private devicesOf(scope: StatsScope = 'device'): { condition: string; values: readonly SqlValue[] } {
    return scope === 'device'
      ? { condition: 'device = ?', values: [this.device()] }
      : { condition: 'TRUE', values: [] };
  }

  private conditionsOf({ scope, from, to }: StatsPeriod): { where: string; values: readonly SqlValue[] } {
    const { condition, values } = this.devicesOf(scope);
    const conditions = [condition];
    if (from !== undefined) conditions.push('day >= ?');
    if (to !== undefined) conditions.push('day <= ?');
    const days = [from, to].filter((day) => day !== undefined);
    return { where: `WHERE ${conditions.join(' AND ')}`, values: [...values, ...days] };
  }
}

/** Writes the rosters, and adds to `sums` how many callsigns were new to each of them on each day. */
async function writeTouches(
  transaction: SqlDatabase,
  device: string,
  touches: Iterable<Readonly<RosterTouch>>,
  sums: DaySums,
): Promise<void> {
  for (const [kind, calls] of byKindAndCall(touches)) {
    const lastSeen = await lastSightings(transaction, device, kind, [...calls.keys()]);
    for (const [call, days] of calls) {
      days.sort((a, b) => (a.day < b.day ? -1 : 1));
      const seenAt = lastSeen.get(call);
      let lastCounted = seenAt === undefined ? '' : localDay(seenAt);
      const row = { ...days[0]! };
      for (const [index, touch] of days.entries()) {
        if (index > 0) absorb(row, touch);
        if (!touch.countDay || touch.day <= lastCounted) continue;
        sums.add({ day: touch.day, metric: ROSTER_METRICS[kind], value: 1 });
        lastCounted = touch.day;
      }
      await transaction.execute(
        `INSERT INTO stats_calls (device, kind, call, first_at, last_at, count, max_m) VALUES (?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT (device, kind, call) DO UPDATE SET
           first_at = min(first_at, excluded.first_at), last_at = max(last_at, excluded.last_at),
           count = count + excluded.count,
           max_m = coalesce(max(max_m, excluded.max_m), max_m, excluded.max_m)`,
        [device, kind, call, row.first, row.last, row.count, row.maxM],
      );
    }
  }
}

function byKindAndCall(
  touches: Iterable<Readonly<RosterTouch>>,
): Map<RosterKind, Map<string, Readonly<RosterTouch>[]>> {
  const kinds = new Map<RosterKind, Map<string, Readonly<RosterTouch>[]>>();
  for (const touch of touches) {
    const calls = kinds.get(touch.kind) ?? new Map<string, Readonly<RosterTouch>[]>();
    kinds.set(touch.kind, calls);
    const days = calls.get(touch.call);
    if (days) days.push(touch);
    else calls.set(touch.call, [touch]);
  }
  return kinds;
}

async function lastSightings(
  transaction: SqlDatabase,
  device: string,
  kind: RosterKind,
  calls: readonly string[],
): Promise<ReadonlyMap<string, number>> {
  const lastSeen = new Map<string, number>();
  for (const asked of slices(calls, CALLS_PER_QUERY)) {
    const rows = await transaction.query(
      `SELECT call, last_at FROM stats_calls WHERE device = ? AND kind = ? AND call IN (${placeholders(asked.length)})`,
      [device, kind, ...asked],
    );
    for (const row of rows) lastSeen.set(textOf(row.call), numberOf(row.last_at));
  }
  return lastSeen;
}

async function writeSums(transaction: SqlDatabase, device: string, sums: DaySums): Promise<void> {
  for (const { day, metric, value } of sums) {
    const folded = STAT_METRICS[metric] === 'max' ? 'max(value, excluded.value)' : 'value + excluded.value';
    await transaction.execute(
      `INSERT INTO stats_days (device, day, metric, value) VALUES (?, ?, ?, ?)
       ON CONFLICT (device, day, metric) DO UPDATE SET value = ${folded}`,
      [device, day, metric, value],
    );
  }
}

function beaconsFrom(text: string | null): [string, BeaconFix][] {
  return Object.entries(parseJson(text ?? 'null') ?? {}).filter((entry): entry is [string, BeaconFix] =>
    isBeaconFix(entry[1]),
  );
}

function isBeaconFix(value: unknown): value is BeaconFix {
  const fix = value as Partial<BeaconFix> | null;
  return [fix?.latitude, fix?.longitude, fix?.atMs].every((part) => typeof part === 'number');
}

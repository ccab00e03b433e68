import type { SqlDatabase } from './sql';

/** How a day's values of a metric become one: added, the largest kept, or callsigns that were new on that day. */
type Fold = 'sum' | 'max' | 'distinct';

export const STAT_METRICS = {
  heardRf: 'sum',
  heardIs: 'sum',
  stations: 'distinct',
  stationsRf: 'distinct',
  txRf: 'sum',
  txIs: 'sum',
  beacons: 'sum',
  beaconsRf: 'sum',
  beaconsIs: 'sum',
  beaconM: 'sum',
  messagesSent: 'sum',
  messagesSentRf: 'sum',
  messagesSentIs: 'sum',
  messagesReceived: 'sum',
  messagesReceivedRf: 'sum',
  messagesReceivedIs: 'sum',
  digipeated: 'sum',
  gatedIs: 'sum',
  gatedRf: 'sum',
  airM: 'sum',
  airLegs: 'sum',
  reachM: 'max',
  carriers: 'distinct',
  dxM: 'max',
  runningMs: 'sum',
  connectedMs: 'sum',
} as const satisfies Record<string, Fold>;

export type StatMetric = keyof typeof STAT_METRICS;
/** Metrics that can be totalled over a period: a station heard on two days is still one station. */
export type TotalMetric = {
  [Metric in StatMetric]: (typeof STAT_METRICS)[Metric] extends 'distinct' ? never : Metric;
}[StatMetric];

export type RosterKind = 'heard' | 'heard-rf' | 'carried';
/** The numbers of this device alone, or of all the user's devices. */
export type StatsScope = 'device' | 'all';

export const STATS_STARTED_KEY = 'stats_started_at';
export const STATS_PATHS_STARTED_KEY = 'stats_paths_started_at';

export interface BeaconFix {
  readonly latitude: number;
  readonly longitude: number;
  readonly atMs: number;
}

/** Days as `localDay` writes them, both included. */
export interface StatsPeriod {
  readonly scope?: StatsScope;
  readonly from?: string;
  readonly to?: string;
}

export declare class StatsStore {
  constructor(db: SqlDatabase, device: () => string);
  open(): Promise<void>;
  get startedAt(): number;
  note(metric: StatMetric, value: number, at: number): void;
  touch(kind: RosterKind, callsign: string, at: number, options?: { meters?: number | null; countDay?: boolean }): void;
  noteBeacon(callsign: string, fix: BeaconFix, fromGps: boolean): void;
  get pending(): boolean;
  flush(step?: (transaction: SqlDatabase) => Promise<void>): Promise<void>;
  totals(period?: StatsPeriod): Promise<Record<TotalMetric, number>>;
  series(
    metric: StatMetric,
    period: StatsPeriod & { readonly from: string; readonly to: string },
  ): Promise<{ day: string; value: number }[]>;
  roster(kind: RosterKind, options?: { since?: number; scope?: StatsScope }): Promise<{ seen: number; fresh: number }>;
  farthest(kind: RosterKind, options?: { scope?: StatsScope }): Promise<{ call: string; meters: number } | null>;
  hasOtherDevices(): Promise<boolean>;
  firstDay(options?: { scope?: StatsScope }): Promise<string | null>;
}

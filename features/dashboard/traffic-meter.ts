import type { LatLon } from '../../foundation/great-circle';
import { isRecord } from '../../foundation/json';
import { type TrafficSummary, trackTrafficSummary } from '../../foundation/reports/analytics';
import { loadState, saveState } from '../../foundation/state/state-file';
import { MINUTE_MS } from '../../foundation/time/durations';
import { isYoungerThan } from '../../foundation/time/stored-time';
import { timeOfDay } from '../../foundation/time/timing';
import { type BeaconFix, beaconLegMeters, haversineMeters } from '../../storage/statistics/distances';

const FILE = 'traffic-meter.json';
const SAVE_MS = 60_000;
const SUMMARY_MS = 3_600_000;
/** A longer time without a tick means that the app stood still. */
const MAX_TICK_GAP_MS = 120_000;
/** No signal goes further by radio from one station to the next, so one of the positions is wrong. */
const MAX_RF_LEG_M = 1_000_000;

/** What the station has done since the last summary of a day. */
type TrafficDay = { readonly day: string } & Readonly<Record<Count, number>>;
type Count = (typeof COUNTS)[number];

const COUNTS = [
  'rxRf',
  'rxIs',
  'txRf',
  'txIs',
  'messagesSent',
  'messagesReceived',
  'gaps',
  'runningMs',
  'connectedMs',
  'beaconM',
  'rfLegM',
  'rfLegs',
  'dxM',
  'digipeated',
  'gated',
] as const;

interface TrafficMeterDeps {
  readonly now: () => number;
  /** The time is given in seconds. */
  readonly report: (summary: TrafficSummary, time: number) => void;
}

/**
 * Sums up the station's traffic for usage statistics: once an hour at the most, and at the end of a day. Its days are
 * those of UTC, so that the days of all stations cover the same hours; those of the dashboard are the operator's own.
 */
export class TrafficMeter {
  private readonly deps: TrafficMeterDeps;
  private today: TrafficDay;
  private reportedAt: number;
  private savedAt = 0;
  private tickedAt: number | null = null;
  private lastBeacon: BeaconFix | null = null;
  private loaded = false;

  constructor(deps: TrafficMeterDeps) {
    this.deps = deps;
    this.reportedAt = deps.now();
    this.today = newDay(utcDay(this.reportedAt));
  }

  meterRx(isLocalRF: boolean): void {
    this.add(isLocalRF ? 'rxRf' : 'rxIs');
  }

  meterTx(isLocalRF: boolean): void {
    this.add(isLocalRF ? 'txRf' : 'txIs');
  }

  meterMessageSent(): void {
    this.add('messagesSent');
  }

  meterMessageReceived(): void {
    this.add('messagesReceived');
  }

  meterGap(): void {
    this.add('gaps');
  }

  meterDigipeat(): void {
    this.add('digipeated');
  }

  meterGated(): void {
    this.add('gated');
  }

  meterBeaconPosition(latitude: number, longitude: number, atMs: number): void {
    const beacon = { latitude, longitude, atMs };
    if (this.lastBeacon) this.add('beaconM', beaconLegMeters(this.lastBeacon, beacon));
    this.lastBeacon = beacon;
  }

  meterRfGeometry(legs: readonly number[], direct: number | null): void {
    for (const leg of legs) {
      this.add('rfLegM', leg);
      this.add('rfLegs');
    }
    if (direct === null) return;
    this.load();
    this.today = { ...this.today, dxM: Math.max(this.today.dxM, direct) };
  }

  meterTick(connected: boolean): void {
    this.load();
    const now = this.deps.now();
    const passed = this.tickedAt === null ? 0 : now - this.tickedAt;
    this.tickedAt = now;
    if (passed > 0 && passed < MAX_TICK_GAP_MS) {
      this.add('runningMs', passed);
      if (connected) this.add('connectedMs', passed);
    }
    const day = utcDay(now);
    if (day !== this.today.day) {
      // A clock that was set back leaves nothing to sum up.
      if (this.today.day < day && this.report(this.today)) this.reportedAt = now;
      this.today = newDay(day);
      this.save();
    } else if (!this.reportHourly() && !isYoungerThan(SAVE_MS, this.savedAt, now)) {
      this.save();
    }
  }

  /** For when the app may be about to end. */
  persistMeter(): void {
    this.load();
    if (!this.reportHourly()) this.save();
  }

  private add(count: Count, value = 1): void {
    this.load();
    this.today = { ...this.today, [count]: this.today[count] + value };
  }

  /** Answers whether an hour was over. What has been summed up is counted no more. */
  private reportHourly(): boolean {
    const now = this.deps.now();
    if (isYoungerThan(SUMMARY_MS, this.reportedAt, now)) return false;
    this.reportedAt = now;
    if (this.report(this.today)) this.today = newDay(this.today.day);
    this.save();
    return true;
  }

  private report(day: TrafficDay): boolean {
    if (!isWorthReporting(day)) return false;
    this.deps.report(toSummary(day), closeTimestamp(day.day, this.deps.now()));
    return true;
  }

  private save(): void {
    this.savedAt = this.deps.now();
    // What can't be written now is part of the next time.
    saveState(FILE, { ...this.today, reportedAt: this.reportedAt }, { mayBeLost: true });
  }

  /** Goes on from where the last run ended. Not before it counts: the files of a page are there only once it has started. */
  private load(): void {
    if (this.loaded) return;
    this.loaded = true;
    const saved = loadState(FILE, parsePersisted);
    if (!saved) return;
    const { day, reportedAt } = saved;
    if (reportedAt !== null && reportedAt < this.reportedAt) this.reportedAt = reportedAt;
    if (day.day === this.today.day) this.today = day;
    else if (day.day < this.today.day) this.report(day);
  }
}

export const trafficMeter = new TrafficMeter({ now: timeOfDay, report: trackTrafficSummary });

/** The distances between known points that follow each other. */
export function rfHopLegs(points: readonly (LatLon | null)[]): readonly number[] {
  return points.slice(1).flatMap((to, index) => {
    const from = points[index];
    const leg = from && to ? haversineMeters(from, to) : 0;
    return leg > 0 && leg <= MAX_RF_LEG_M ? [leg] : [];
  });
}

function utcDay(time: number): string {
  return new Date(time).toISOString().slice(0, 10);
}

function newDay(day: string): TrafficDay {
  return { day, ...(Object.fromEntries(COUNTS.map((count) => [count, 0])) as Record<Count, number>) };
}

/** A day that is over is summed up as of its last second. */
function closeTimestamp(day: string, now: number): number {
  return Math.floor(Math.min(now, Date.parse(`${day}T23:59:59Z`)) / 1000);
}

function isWorthReporting(day: TrafficDay): boolean {
  const { rxRf, rxIs, txRf, txIs, messagesSent, messagesReceived, gaps, digipeated, gated, runningMs } = day;
  const happened = [rxRf, rxIs, txRf, txIs, messagesSent, messagesReceived, gaps, digipeated, gated];
  return happened.some((count) => count > 0) || runningMs >= 60_000;
}

function toSummary({ day: _, runningMs, connectedMs, beaconM, rfLegM, dxM, ...counts }: TrafficDay): TrafficSummary {
  return {
    ...counts,
    minutes: Math.round(runningMs / MINUTE_MS),
    connectedMinutes: Math.round(connectedMs / MINUTE_MS),
    beaconKm: Math.round(beaconM / 1000),
    rfKm: Math.round(rfLegM / 1000),
    dxKm: Math.round(dxM / 1000),
  };
}

function parsePersisted(stored: unknown): { readonly day: TrafficDay; readonly reportedAt: number | null } | null {
  if (!isRecord(stored) || typeof stored.day !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(stored.day)) return null;
  const counts: [Count, number][] = [];
  for (const count of COUNTS) {
    const value = stored[count];
    if (typeof value !== 'number' || !Number.isFinite(value) || value < 0) return null;
    counts.push([count, Math.floor(value)]);
  }
  const { reportedAt } = stored;
  const isTime = typeof reportedAt === 'number' && Number.isFinite(reportedAt) && reportedAt > 0;
  return {
    day: { ...newDay(stored.day), ...Object.fromEntries(counts) },
    reportedAt: isTime ? reportedAt : null,
  };
}

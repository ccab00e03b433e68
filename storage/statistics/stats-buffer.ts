import { type RosterKind, STAT_METRICS, type StatMetric } from './stats-metrics';

interface DaySum {
  readonly day: string;
  readonly metric: StatMetric;
  value: number;
}

/** A callsign in a roster on one day. */
export interface RosterTouch {
  readonly kind: RosterKind;
  readonly call: string;
  readonly day: string;
  first: number;
  last: number;
  count: number;
  maxM: number | null;
  /** May count the callsign as new on its day. */
  countDay: boolean;
}

export class DaySums {
  private readonly sums = new Map<string, DaySum>();

  get size(): number {
    return this.sums.size;
  }

  add({ day, metric, value }: Readonly<DaySum>): void {
    const key = `${metric} ${day}`;
    const known = this.sums.get(key);
    if (!known) this.sums.set(key, { day, metric, value });
    else known.value = STAT_METRICS[metric] === 'max' ? Math.max(known.value, value) : known.value + value;
  }

  merge(other: DaySums): void {
    for (const sum of other) this.add(sum);
  }

  [Symbol.iterator](): Iterator<Readonly<DaySum>> {
    return this.sums.values();
  }
}

/** What has been counted and not been written yet. */
export class StatsBuffer {
  readonly sums = new DaySums();
  readonly touches = new Map<string, RosterTouch>();
  beaconsMoved = false;

  get isEmpty(): boolean {
    return this.sums.size === 0 && this.touches.size === 0 && !this.beaconsMoved;
  }

  touch(touch: Readonly<RosterTouch>): void {
    const key = `${touch.kind} ${touch.day} ${touch.call}`;
    const known = this.touches.get(key);
    if (known) absorb(known, touch);
    else this.touches.set(key, { ...touch });
  }

  /** Takes back what could not be written. */
  merge(other: StatsBuffer): void {
    this.sums.merge(other.sums);
    for (const touch of other.touches.values()) this.touch(touch);
    this.beaconsMoved ||= other.beaconsMoved;
  }
}

/** Adds what one touch of a callsign knows to another. */
export function absorb(known: RosterTouch, touch: Readonly<RosterTouch>): void {
  known.first = Math.min(known.first, touch.first);
  known.last = Math.max(known.last, touch.last);
  known.count += touch.count;
  if (touch.maxM !== null) known.maxM = Math.max(known.maxM ?? 0, touch.maxM);
  known.countDay ||= touch.countDay;
}

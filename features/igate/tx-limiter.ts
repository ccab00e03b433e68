/*
 * Decides whether a frame may be transmitted now, from the times of recent transmissions and the
 * keys of recent frames. Both are filled by record(), undone by takeBack() and thinned out by
 * prune(), which runs at each record. Times must come from one steady clock, as only their
 * differences count.
 */
import type { Frame } from '../../core';
import { MINUTE_MS } from '../../foundation/time/durations';
import { dedupKey } from '../../links/transport';

interface TxLimits {
  readonly perMinute: number;
  readonly perFiveMinutes: number;
  readonly dedupeMs: number;
  readonly historySize: number;
}

type TxRefusal = 'duplicate' | 'rate-minute' | 'rate-five-minutes';

export const DEFAULT_TX_LIMIT_PER_MINUTE = 6;
export const DEFAULT_TX_LIMIT_PER_FIVE_MINUTES = 10;
const DEFAULT_TX_DEDUPE_MS = 60_000;

const FIVE_MINUTES_MS = 300_000;

/**
 * Keeps a transmitter from filling the channel. Whoever sends checks first and records at once: several frames may be on
 * their way to the radio together. One that it doesn't take is taken back.
 */
export class TxLimiter {
  private readonly limits: TxLimits;
  private sent: readonly number[] = [];
  private readonly recent = new Map<string, number>();

  constructor(limits: Partial<TxLimits> = {}) {
    this.limits = {
      perMinute: DEFAULT_TX_LIMIT_PER_MINUTE,
      perFiveMinutes: DEFAULT_TX_LIMIT_PER_FIVE_MINUTES,
      dedupeMs: DEFAULT_TX_DEDUPE_MS,
      historySize: 50,
      ...limits,
    };
  }

  /**
   * With the defaults, six frames at 0 s block a seventh until 60 s. Four more then make ten, and
   * the next waits until the first six are five minutes old.
   */
  check(frame: Frame, now: number): TxRefusal | null {
    const lastAt = this.recent.get(dedupKey(frame));
    // The bound is included: a repeat exactly 60,000 ms later is still a duplicate.
    if (lastAt !== undefined && now - lastAt <= this.limits.dedupeMs) return 'duplicate';
    const sentWithin = (ms: number) => this.sent.filter((at) => now - at < ms).length;
    if (sentWithin(MINUTE_MS) >= this.limits.perMinute) return 'rate-minute';
    if (sentWithin(FIVE_MINUTES_MS) >= this.limits.perFiveMinutes) return 'rate-five-minutes';
    return null;
  }

  record(frame: Frame, at: number): void {
    this.recent.set(dedupKey(frame), at);
    this.sent = [...this.sent, at];
    this.prune(at);
  }

  takeBack(frame: Frame, at: number): void {
    // Frames recorded in the same millisecond share a time, so just one entry is taken out.
    const place = this.sent.indexOf(at);
    if (place >= 0) this.sent = this.sent.toSpliced(place, 1);
    this.recent.delete(dedupKey(frame));
  }

  clear(): void {
    this.sent = [];
    this.recent.clear();
  }

  prune(now: number): void {
    this.sent = this.sent.filter((at) => now - at < FIVE_MINUTES_MS);
    for (const [key, at] of this.recent) if (now - at > this.limits.dedupeMs) this.recent.delete(key);
    // A Map yields its keys in the order they were first put in, so the earliest go until the size
    // fits.
    for (const key of this.recent.keys()) {
      if (this.recent.size <= this.limits.historySize) break;
      this.recent.delete(key);
    }
  }
}

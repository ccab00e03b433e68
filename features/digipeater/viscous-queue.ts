import { type Callsign, callsignEquals, type Frame } from '../../core';
import { usedHops } from './digi-rules';

/** A packet to repeat, now or once nobody else has done it. */
export interface HeldRepeat {
  /** What makes two copies the same packet. */
  readonly key: string;
  readonly original: Frame;
  readonly receivedAt: number;
  /** As it is to be transmitted. */
  readonly frame: Frame;
  readonly toChannelIds: readonly string[];
  /** By the uptime. */
  readonly dueAt: number;
}

/** How late a repeat may still go out: an older one would only confuse whoever hears it. */
const MAX_HOLD_LATENESS_MS = 30_000;
const DEFAULT_CAPACITY = 100;

/** Holds packets back for a while: where another digipeater repeats one meanwhile, this station stays silent. */
export class ViscousQueue {
  private readonly maxPending: number;
  private readonly pending = new Map<number, HeldRepeat>();
  private sequence = 0;

  constructor(maxPending = DEFAULT_CAPACITY) {
    this.maxPending = maxPending;
  }

  get size(): number {
    return this.pending.size;
  }

  /** False where the same packet is held for all of its channels already. */
  hold(repeat: HeldRepeat): boolean {
    const taken = new Set(this.heldFor(repeat.key).flatMap(([, held]) => held.toChannelIds));
    const toChannelIds = repeat.toChannelIds.filter((channel) => !taken.has(channel));
    if (toChannelIds.length === 0) return false;
    this.sequence += 1;
    this.pending.set(this.sequence, { ...repeat, toChannelIds });
    for (const oldest of this.pending.keys()) {
      if (this.pending.size <= this.maxPending) break;
      this.pending.delete(oldest);
    }
    return true;
  }

  has(key: string): boolean {
    return this.heldFor(key).length > 0;
  }

  /** A copy was heard: true where it shows that another digipeater served that channel, which then needs no repeat. */
  witnessRepeat(key: string, copy: Frame, ourCallsign: Callsign, channelId: string): boolean {
    const found = this.heldFor(key).find(([, held]) => held.toChannelIds.includes(channelId));
    if (found === undefined) return false;
    const [sequence, held] = found;
    const known = [ourCallsign, ...usedHops(held.original)];
    const isNew = (hop: Callsign) => !known.some((other) => callsignEquals(other, hop));
    if (!usedHops(copy).some(isNew)) return false;
    const toChannelIds = held.toChannelIds.filter((channel) => channel !== channelId);
    if (toChannelIds.length === 0) this.pending.delete(sequence);
    else this.pending.set(sequence, { ...held, toChannelIds });
    return true;
  }

  /** Takes out what is due, and gives what isn't too late. */
  due(now: number, lateness = MAX_HOLD_LATENESS_MS): readonly HeldRepeat[] {
    const due = [...this.pending].filter(([, { dueAt }]) => dueAt <= now);
    for (const [sequence] of due) this.pending.delete(sequence);
    return due.map(([, held]) => held).filter(({ dueAt }) => now - dueAt <= lateness);
  }

  nextDueAt(): number | null {
    return this.size === 0 ? null : Math.min(...[...this.pending.values()].map((held) => held.dueAt));
  }

  clear(): void {
    this.pending.clear();
  }

  private heldFor(key: string): readonly [number, HeldRepeat][] {
    return [...this.pending].filter(([, held]) => held.key === key);
  }
}

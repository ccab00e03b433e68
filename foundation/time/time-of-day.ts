import { type Clocks, ClockWatch } from './clock-watch';

/** No version of this program is older, so a clock that says an earlier time was never set. */
const EARLIEST = Date.UTC(2025, 0, 1);
const STEADY_MS = 86_400_000;

/**
 * A small computer without a clock battery begins in 1970 or 2000, and is told the time some minutes later. Until then
 * time goes on from the last moment that the station remembers, so that nothing new looks older than all that is stored.
 */
export class TimeOfDay {
  private readonly clocks: Clocks;
  /** The remembered time at which the uptime was zero. */
  private epoch = EARLIEST;
  /** By how much the clock that counts is ahead of the one at hand. */
  private ahead = 0;
  private readonly watch: ClockWatch;
  /** When somebody last set the clock, by the uptime. */
  private steadySince = 0;

  constructor(clocks: Clocks) {
    this.clocks = clocks;
    this.watch = new ClockWatch({ now: () => this.now(), uptime: clocks.uptime });
  }

  now(): number {
    const told = this.clocks.now() + this.ahead;
    return told >= EARLIEST ? told : this.epoch + this.clocks.uptime();
  }

  /**
   * The time by which stored things have grown old. A clock that is ahead would take everything for that, so one that
   * was set counts after a day. Until then no more time has gone by than since the last moment that is remembered.
   */
  steady(): number {
    const uptime = this.clocks.uptime();
    const epoch = this.now() - uptime;
    if (this.watch.leap() !== 0) this.steadySince = uptime;
    if (uptime - this.steadySince >= STEADY_MS) this.epoch = epoch;
    return Math.min(this.epoch, epoch) + uptime;
  }

  set(time: number): void {
    this.ahead = time - this.clocks.now();
  }

  /** The station was up at this time, which therefore lies behind. */
  remember(time: number): void {
    this.epoch = Math.max(this.epoch, time - this.clocks.uptime());
  }
}

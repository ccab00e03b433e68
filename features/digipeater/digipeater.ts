/*
 * Decides which heard packets to repeat, and sends them at once or holds them to see whether
 * another digipeater is faster. A heard frame passes the fixed policy, the list of sources, the
 * block list and the rules; the result goes to the radios directly or waits in the queue for a
 * shared timer. `duty` is null while nothing runs, and the entry points for frames then do
 * nothing. Due times and limits go by uptime, while events carry the time from `now`. Changes are
 * reported through `onChange` with a fresh state.
 */
import {
  type DigipeaterSettings,
  digiOutChannelIds,
  digiRfChannels,
  digiSourcePatterns,
} from '../../config/digipeater-settings';
import { type Callsign, type Frame, formatCallsign, parseCallsign } from '../../core';
import { detached } from '../../foundation/detached';
import type { TimerHandle, Timing } from '../../foundation/time/timing';
import { dedupKey, type FrameMeta, type Provenance } from '../../links/transport';
import type { TransportHub } from '../../links/transport-hub';
import type { HandledMark } from '../../storage';
import type { GatewayRuntime, RuntimeOptions } from '../igate/gateway-links';
import { isTaken, transmittable, withNewest } from '../igate/gateway-links';
import type { TxLimiter } from '../igate/tx-limiter';
import { digiLimiter, digipeatFrame, matchDigiRule, policyAllowsDigipeat } from './digi-rules';
import { type DigiCounters, type DigipeaterEvent, type DigipeaterState, EMPTY_DIGI_COUNTERS } from './digipeater-state';
import { type SourcePattern, sourcesMatch } from './source-patterns';
import { type HeldRepeat, ViscousQueue } from './viscous-queue';

export interface DigipeaterDeps {
  readonly timing: Timing;
  readonly hub: TransportHub;
  /**
   * Called once for each channel whose radio took the repeat, so one packet sent on two channels
   * counts twice.
   */
  readonly meterDigipeat: () => void;
  readonly isBlocked: (callsign: string) => boolean;
  readonly onChange: (state: DigipeaterState) => void;
  /**
   * The id it resolves to, or null, goes into `noteRepeated` and the activity event.
   */
  readonly noteHandled: (frame: Frame, mark: HandledMark, receivedAt: number) => Promise<number | null>;
  readonly noteRepeated: (frame: Frame, own: string, at: number, packetId: number | null) => void;
}

/** What the digipeater works by while it runs. */
interface Duty {
  readonly callsign: Callsign;
  readonly settings: DigipeaterSettings;
  /**
   * Worked out when the duty is made, so it isn't done again for each packet.
   */
  readonly sources: readonly SourcePattern[];
}

/**
 * `keyof` leaves out private members, so a plain object can stand in for the class. The class type
 * itself would not allow that.
 */
export type DigipeaterRuntime = Pick<Digipeater, keyof Digipeater>;

/** Repeats what the radios hear, by the operator's rules. */
export class Digipeater implements GatewayRuntime<DigipeaterSettings> {
  private readonly deps: DigipeaterDeps;
  private readonly queue = new ViscousQueue();
  /**
   * One for each output channel, made on first use, so a busy channel doesn't use up the allowance
   * of another. They survive a reconfiguration while running, but not a stop.
   */
  private readonly limiters = new Map<string, TxLimiter>();
  private duty: Duty | null = null;
  private timer: { readonly handle: TimerHandle; readonly dueAt: number } | null = null;
  /**
   * `holding` stays 0 in here; the `state` getter fills it in from the queue.
   */
  private counters: DigiCounters = EMPTY_DIGI_COUNTERS;
  private events: readonly DigipeaterEvent[] = [];

  constructor(deps: DigipeaterDeps) {
    this.deps = deps;
  }

  get state(): DigipeaterState {
    return { counters: { ...this.counters, holding: this.queue.size }, events: this.events };
  }

  /**
   * Stops first, so a restart drops held packets and limits. Where no duty is possible it ends
   * there, and the counters and events of the last run stay visible with `startedAt` at 0.
   */
  start(settings: RuntimeOptions<DigipeaterSettings>): void {
    this.stop();
    this.duty = dutyBy(settings);
    if (!this.duty) return;
    this.events = [];
    this.counters = { ...EMPTY_DIGI_COUNTERS, startedAt: this.now() };
    this.changed();
  }

  /**
   * Keeps counters, events and limits if it runs before and after; otherwise it is a full start.
   * Only a new callsign or new rules drop what is held, so editing the sources leaves waiting
   * packets in place.
   */
  reconfigure(settings: RuntimeOptions<DigipeaterSettings>): void {
    const duty = dutyBy(settings);
    if (!this.duty || !duty) {
      this.start(settings);
      return;
    }
    // What is held was taken by the old rules, and has the old callsign in its path.
    const terms = ({ callsign, settings: { rules } }: Duty) => JSON.stringify([callsign, rules]);
    if (terms(duty) !== terms(this.duty)) this.dropHeld();
    this.duty = duty;
    this.changed();
  }

  stop(): void {
    this.duty = null;
    this.dropHeld();
    this.limiters.clear();
    this.counters = { ...this.counters, startedAt: 0 };
    this.changed();
  }

  noteFrame(frame: Frame, provenance: Provenance): void {
    const [meta] = provenance;
    if (meta) this.consider(frame, meta, meta.receivedAt);
  }

  /** A copy from another link: it may show that somebody was faster, and its own channel may want a repeat. */
  noteArrival(frame: Frame, meta: FrameMeta, provenance: Provenance): void {
    // If one copy was sent by this station, the packet is our own coming back, and it is neither a
    // sign of a faster digipeater nor worth repeating.
    if (!meta.isLocalRF || meta.fromCapture || [meta, ...provenance].some(({ sentByUs }) => sentByUs)) return;
    // Comes before `consider`, so the copy is weighed against what was held earlier and not
    // against a repeat made from itself.
    this.noteRepeat(frame, meta);
    // Uses the earliest reception: copies heard at 1_000 and 1_400 are both noted with 1_000.
    this.consider(frame, meta, Math.min(...[meta, ...provenance].map(({ receivedAt }) => receivedAt)));
  }

  noteRepeat(frame: Frame, meta: FrameMeta): void {
    const { duty, queue } = this;
    if (!duty || !meta.isLocalRF || meta.sentByUs) return;
    if (!queue.witnessRepeat(dedupKey(frame), frame, duty.callsign, meta.transportId)) return;
    this.count('covered');
    this.record({
      at: this.now(),
      kind: 'covered',
      summary: frame.raw,
      channelId: meta.transportId,
      packetId: null,
    });
    this.scheduleFlush();
  }

  flush(): void {
    const held = this.queue.size;
    // The sends are not awaited, so a slow radio delays neither the other repeats nor the next
    // timer.
    for (const repeat of this.queue.due(this.deps.timing.uptime())) detached('digipeater.held', this.transmit(repeat));
    this.scheduleFlush();
    // Not all that was held goes out, and then no event tells of it.
    if (this.queue.size !== held) this.changed();
  }

  private consider(frame: Frame, meta: FrameMeta, receivedAt: number): void {
    const { duty, deps } = this;
    if (!duty) return;
    const { callsign: ourCallsign, settings, sources } = duty;
    const { transportId, isLocalRF, sentByUs = false, fromCapture = false } = meta;
    if (policyAllowsDigipeat(frame, { ourCallsign, isLocalRF, sentByUs, fromCapture }) !== null) return;
    if (settings.sourcesOnly && !sourcesMatch(sources, frame.source)) return;
    if (deps.isBlocked(formatCallsign(frame.source))) return;

    // A rule that drops the packet still counts as the match, so no later rule gets to repeat it.
    const match = matchDigiRule(frame, transportId, settings.rules, ourCallsign);
    const repeated = match?.rule.action === 'repeat' ? digipeatFrame(frame, match, ourCallsign) : null;
    if (!match || !repeated) return;
    const { viscousMs } = match.rule;
    const repeat: HeldRepeat = {
      key: dedupKey(frame),
      original: frame,
      receivedAt,
      frame: repeated,
      toChannelIds: digiOutChannelIds(match.rule, transportId),
      dueAt: this.deps.timing.uptime() + viscousMs,
    };
    // Without a delay the packet never enters the queue, so hearing another digipeater can't
    // withdraw it and just the limiter stops duplicates. `hold` returns false when it takes
    // nothing new, and then neither timer nor state needs an update.
    if (viscousMs === 0) {
      detached('digipeater.repeat', this.transmit(repeat));
    } else if (this.queue.hold(repeat)) {
      this.scheduleFlush();
      this.changed();
    }
  }

  private async transmit(repeat: HeldRepeat): Promise<void> {
    await Promise.all(repeat.toChannelIds.map((channelId) => this.transmitOn(channelId, repeat)));
  }

  private async transmitOn(channelId: string, { original, receivedAt, frame }: HeldRepeat): Promise<void> {
    const { duty, deps } = this;
    const at = this.now();
    const sentAt = deps.timing.uptime();
    const radio = duty && transmittable(deps.hub, channelId);
    // A radio is only looked up with a duty, so `duty` is known to be set further down. Being read
    // before the awaits, it also stays usable if `stop` runs during the send.
    if (!radio) return;
    const limiter = this.limiterFor(channelId);
    const refusal = limiter.check(frame, sentAt);
    if (refusal !== null) {
      // The channel already had this packet, so nothing was withheld for lack of room and the
      // counter stays as it is.
      if (refusal === 'duplicate') return;
      this.count('limited');
      this.changed();
      return;
    }
    // Recorded before the send is awaited, or a second copy arriving meanwhile would pass the
    // check too. If the radio doesn't take the frame, the same `sentAt` is used to take the entry
    // back.
    limiter.record(frame, sentAt);
    if (!(await isTaken(radio.send(frame)))) {
      limiter.takeBack(frame, sentAt);
      return;
    }

    deps.meterDigipeat();
    this.count('repeated');
    const packetId = await deps.noteHandled(original, 'digi', receivedAt);
    deps.noteRepeated(frame, formatCallsign(duty.callsign), at, packetId);
    this.record({ at, kind: 'repeated', summary: frame.raw, channelId, packetId });
  }

  private limiterFor(channelId: string): TxLimiter {
    const limiter = this.limiters.get(channelId) ?? digiLimiter();
    this.limiters.set(channelId, limiter);
    return limiter;
  }

  /** One timer serves all that is held: it waits for what is due first. */
  private scheduleFlush(): void {
    const dueAt = this.queue.nextDueAt();
    // An earlier timer may stay. If it is set for 5_000, its packet gets covered and the next is
    // due at 8_000, it rings at 5_000, finds nothing due and is set anew for 8_000.
    if (dueAt !== null && this.timer && this.timer.dueAt <= dueAt) return;
    this.cancelTimer();
    if (dueAt === null) return;
    const ring = () => {
      // Cleared before `flush`, because `scheduleFlush` would otherwise see the old, earlier time
      // and set no new timer.
      this.timer = null;
      this.flush();
    };
    const handle = this.deps.timing.setTimeout(ring, Math.max(0, dueAt - this.deps.timing.uptime()));
    this.timer = { handle, dueAt };
  }

  private cancelTimer(): void {
    if (this.timer) this.deps.timing.clearTimeout(this.timer.handle);
    this.timer = null;
  }

  private dropHeld(): void {
    this.cancelTimer();
    this.queue.clear();
  }

  /**
   * Doesn't report the change; the caller does so through `record` or `changed`.
   */
  private count(name: 'repeated' | 'covered' | 'limited'): void {
    this.counters = { ...this.counters, [name]: this.counters[name] + 1 };
  }

  private record(event: DigipeaterEvent): void {
    this.events = withNewest(event, this.events);
    this.counters = { ...this.counters, last: event };
    this.changed();
  }

  private changed(): void {
    this.deps.onChange(this.state);
  }

  private now(): number {
    return this.deps.timing.now();
  }
}

/** Null where it can't work. */
function dutyBy({ config, stationCallsign, channels }: RuntimeOptions<DigipeaterSettings>): Duty | null {
  const callsign = parseCallsign(stationCallsign);
  // One channel that may transmit is enough. Without any, there is no duty, even if radios can
  // listen.
  const canRepeat = config.enabled && digiRfChannels(channels).some(({ isTransmit }) => isTransmit);
  return canRepeat && callsign ? { callsign, settings: config, sources: digiSourcePatterns(config) } : null;
}

/*
 * Connects transports inside one process through a shared channel, without a radio. A transport
 * attaches itself on connecting; its `send` hands the frame to `broadcast`, which passes it to the
 * other attached transports, at once or after the latency. With a digipeat path, a repeated copy
 * follows, which the sender hears too. Timing and chance can be passed in, so a test can decide
 * both.
 */
import { type Frame, formatCallsign, parseTnc2 } from '../core';
import { systemTiming, type Timing } from '../foundation/time/timing';
import { BaseTransport, requireConnected } from '../links/transport';

interface LoopbackChannelOptions {
  readonly latencyMs?: number;
  /** The probability with which a station misses a frame. */
  readonly lossRate?: number;
  readonly timing?: Timing;
  readonly random?: () => number;
}

/** A radio channel inside the process: what one station sends, the others hear. */
export class LoopbackChannel {
  /** Everything sent on the channel, in order. */
  readonly transmitted: Frame[] = [];
  /**
   * A set, so connecting twice doesn't make a station hear twice. Frames are handed out in the
   * order of attaching.
   */
  private readonly attached = new Set<LoopbackTransport>();
  private readonly timing: Timing;
  private readonly random: () => number;
  private readonly latencyMs: number;
  private readonly lossRate: number;

  constructor(options: LoopbackChannelOptions = {}) {
    this.timing = options.timing ?? systemTiming;
    this.random = options.random ?? Math.random;
    this.latencyMs = options.latencyMs ?? 0;
    this.lossRate = options.lossRate ?? 0;
  }

  createTransport(id: string, options?: LoopbackTransportOptions): LoopbackTransport {
    return new LoopbackTransport(id, this, options);
  }

  attach(transport: LoopbackTransport): void {
    this.attached.add(transport);
  }

  detach(transport: LoopbackTransport): void {
    this.attached.delete(transport);
  }

  broadcast(from: LoopbackTransport, frame: Frame): void {
    this.transmitted.push(frame);
    for (const transport of this.attached) {
      // With a loss rate, luck is drawn for the sender as well, which matters to a test that
      // counts on a sequence of draws. Without one, nothing is drawn.
      const isMissed = this.lossRate > 0 && this.random() < this.lossRate;
      if (transport !== from && !isMissed) this.deliverTo(transport, frame);
    }
  }

  /** Nothing gets lost on this way. */
  deliverTo(transport: LoopbackTransport, frame: Frame): void {
    // The time is read on arrival, not on sending.
    const deliver = () => transport.deliver(frame, this.timing.now());
    // Without latency the listeners run inside `send`, before its promise resolves.
    if (this.latencyMs > 0) this.timing.setTimeout(deliver, this.latencyMs);
    else deliver();
  }
}

interface LoopbackTransportOptions {
  readonly isLocalRF?: boolean;
  /** Digipeaters that repeat everything the station sends. */
  readonly digipeatPath?: readonly string[];
}

export class LoopbackTransport extends BaseTransport {
  private readonly channel: LoopbackChannel;
  private readonly digipeatPath: readonly string[];

  constructor(id: string, channel: LoopbackChannel, options: LoopbackTransportOptions = {}) {
    super(id, 'loopback', { canTransmit: true, isLocalRF: options.isLocalRF ?? true, supportsPath: true });
    this.channel = channel;
    this.digipeatPath = options.digipeatPath ?? [];
  }

  async connect(): Promise<void> {
    this.setState('connecting');
    this.channel.attach(this);
    this.setState('connected');
  }

  async close(): Promise<void> {
    this.channel.detach(this);
    this.setState('closed');
  }

  async send(frame: Frame): Promise<void> {
    this.requireTransmitAllowed();
    requireConnected(this);
    this.channel.broadcast(this, frame);
    // Null when there is no path or the repeated frame can't be parsed; the original has gone out
    // by then.
    const echo = this.digipeatPath.length > 0 ? withUsedPath(frame, this.digipeatPath) : null;
    if (echo === null) return;
    this.channel.broadcast(this, echo);
    this.channel.deliverTo(this, echo);
  }

  deliver(frame: Frame, receivedAt: number): void {
    // A frame still under way when the station closes is dropped here.
    if (this.state === 'connected') this.emitFrame(frame, this.meta(receivedAt));
  }
}

/** The frame as the last of these digipeaters repeats it. */
function withUsedPath(frame: Frame, path: readonly string[]): Frame | null {
  // These hops replace the frame's own path: DIGI and WIDE1 become `,DIGI*,WIDE1*`, and a WIDE1-1
  // in the original is gone.
  const hops = path.map((hop) => `,${hop}*`).join('');
  const parsed = parseTnc2(
    `${formatCallsign(frame.source)}>${formatCallsign(frame.destination)}${hops}:${frame.payload}`,
  );
  return parsed.ok ? parsed.value.frame : null;
}

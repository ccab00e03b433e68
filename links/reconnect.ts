import { asError } from '../foundation/as-error';
import { systemTiming, type TimerHandle, type Timing } from '../foundation/time/timing';
import type { Unsubscribe } from './listener-set';
import { BaseTransport, type TransportCapabilities, type TransportKind } from './transport';

export interface ReconnectPolicy {
  readonly initialDelayMs: number;
  readonly backoffFactor: number;
  readonly maxDelayMs: number;
  /** 0 means that the link never gives up. */
  readonly maxAttempts: number;
  /** By which part of itself a wait is lengthened at most, so that stations don't return to a server all at once. */
  readonly jitter: number;
}

const DEFAULT_RECONNECT_POLICY: ReconnectPolicy = {
  initialDelayMs: 1000,
  backoffFactor: 2,
  maxDelayMs: 60_000,
  maxAttempts: 0,
  jitter: 0.3,
};

/** For devices in reach: nobody shares them with a thousand others, and their owner stands beside them and waits. */
export const NEARBY_RECONNECT_POLICY: ReconnectPolicy = { ...DEFAULT_RECONNECT_POLICY, maxDelayMs: 10_000, jitter: 0 };

/** A link that stayed up this long works: after its loss the waits start from the shortest one again. */
const LINK_PROVEN_MS = 30_000;

/** A radio that was switched off at the wrong moment may never let go of its port. */
const CLOSING_MS = 5000;

/** How long to wait before a reconnect; the first one is attempt 1. */
export function reconnectDelay(policy: ReconnectPolicy, attempt: number, random: () => number = Math.random): number {
  const wait = policy.initialDelayMs * policy.backoffFactor ** Math.max(0, attempt - 1);
  return Math.round(Math.min(wait, policy.maxDelayMs) * (1 + policy.jitter * random()));
}

export interface ReconnectOptions {
  readonly reconnect?: ReconnectPolicy;
  readonly timing?: Timing;
  /** Uniform values from 0 up to, not including, 1. */
  readonly random?: () => number;
}

/** What a stream of bytes and a stream of lines have in common. */
interface DialedStream {
  open(): Promise<void>;
  close(): Promise<void>;
  onClose(listener: (error?: Error) => void): Unsubscribe;
  pause?(isPaused: boolean): void;
}

/** A link over a stream that is made anew for every dial. It dials again after every loss, until it is closed. */
export abstract class ReconnectingTransport<Stream extends DialedStream> extends BaseTransport {
  protected readonly timing: Timing;
  /** The stream in use. Whatever comes of another one is no longer of interest. */
  protected stream: Stream | null = null;
  /** Reconnects in a row; 0 while the first dial or a proven link is the last thing that happened. */
  protected attempt = 0;
  /** Nobody wants the link any more. */
  protected closing = false;
  protected connectedAt: number | null = null;
  protected isPaused = false;
  private readonly createStream: () => Stream;
  private readonly policy: ReconnectPolicy;
  private readonly random: () => number;
  private leaveStream: readonly Unsubscribe[] = [];
  private due: { readonly at: number; readonly timer: TimerHandle } | null = null;

  constructor(
    id: string,
    kind: TransportKind,
    capabilities: TransportCapabilities,
    createStream: () => Stream,
    options: ReconnectOptions,
  ) {
    super(id, kind, capabilities);
    this.createStream = createStream;
    this.policy = options.reconnect ?? DEFAULT_RECONNECT_POLICY;
    this.timing = options.timing ?? systemTiming;
    this.random = options.random ?? Math.random;
  }

  /** Opens a stream and takes it into use. Rejects only when there is none to open; the rest shows in the state. */
  protected abstract dial(): Promise<void>;

  protected abstract listenTo(stream: Stream): Unsubscribe;

  /** A stream that is stuck is left behind after a while: whoever works on the links, or ends the station, waits. */
  async close(): Promise<void> {
    this.closing = true;
    this.cancelReconnect();
    this.endLink();
    await new Promise<void>((resolve) => {
      const tooLate = this.timing.setTimeout(resolve, CLOSING_MS);
      void this.dropStream().finally(() => {
        this.timing.clearTimeout(tooLate);
        resolve();
      });
    });
    // Somebody may have connected again meanwhile.
    if (this.closing) this.setState('closed');
  }

  pauseReceiving(isPaused: boolean): void {
    this.isPaused = isPaused;
    this.stream?.pause?.(isPaused);
  }

  /** Dials when a reconnect is overdue: timers stand still while a phone sleeps. */
  pumpReconnect(): void {
    if (this.closing || this.due === null || this.timing.uptime() < this.due.at) return;
    this.redial();
  }

  /** The new stream once it is open, or null when it failed or nobody waits for it any more. */
  protected async openStream(): Promise<Stream | null> {
    this.cancelReconnect();
    this.endLink();
    // Not waited for: a stream that is stuck while closing must not keep the next one from opening.
    void this.dropStream();
    this.setState(this.attempt === 0 ? 'connecting' : 'reconnecting');
    const stream = this.holdNewStream();
    try {
      await stream.open();
    } catch (error) {
      if (this.stream === stream) this.linkLost(asError(error));
      else await closeQuietly(stream);
      return null;
    }
    if (this.isPaused) stream.pause?.(true);
    if (this.stream === stream) return stream;
    await closeQuietly(stream);
    return null;
  }

  protected linkLost(error?: Error): void {
    this.endLink();
    void this.dropStream();
    this.setState('error', error);
    this.scheduleReconnect();
  }

  protected endLink(): void {
    if (this.isProven) this.attempt = 0;
    this.connectedAt = null;
  }

  /** Null while the link isn't up. */
  protected get isProven(): boolean | null {
    return this.connectedAt === null ? null : this.timing.uptime() - this.connectedAt >= LINK_PROVEN_MS;
  }

  protected scheduleReconnect(): void {
    if (this.due !== null) return;
    this.attempt++;
    if (this.policy.maxAttempts > 0 && this.attempt > this.policy.maxAttempts) {
      this.setState('closed');
      return;
    }
    const delay = reconnectDelay(this.policy, this.attempt, this.random);
    this.due = { at: this.timing.uptime() + delay, timer: this.timing.setTimeout(() => this.redial(), delay) };
    this.setState('reconnecting');
  }

  protected cancelReconnect(): void {
    if (this.due === null) return;
    this.timing.clearTimeout(this.due.timer);
    this.due = null;
  }

  protected redial(): void {
    this.cancelReconnect();
    this.dial().catch(() => {
      // The link's state tells of it, and the next reconnect is scheduled.
    });
  }

  private holdNewStream(): Stream {
    try {
      const stream = this.createStream();
      this.stream = stream;
      const leaveClose = stream.onClose((error) => {
        if (this.stream === stream) this.linkLost(error);
      });
      this.leaveStream = [leaveClose, this.listenTo(stream)];
      return stream;
    } catch (error) {
      this.linkLost(asError(error));
      throw error;
    }
  }

  private async dropStream(): Promise<void> {
    const { stream, leaveStream } = this;
    this.stream = null;
    this.leaveStream = [];
    for (const leave of leaveStream) leave();
    if (stream !== null) await closeQuietly(stream);
  }
}

async function closeQuietly(stream: DialedStream): Promise<void> {
  try {
    await stream.close();
  } catch {
    // Nobody uses the stream any more.
  }
}

import type { LiveSyncDeps } from '../../../engine/features/cloud';
import { detached } from '../../../foundation/detached';
import { isRecord, parseJson } from '../../../foundation/json';
import type { TimerHandle } from '../../../foundation/time/timing';
import { openSocket } from '../../../native/web-socket';
import type { OpenSocket, TextSocket } from '../../../native/web-socket/api';

const FIRST_RETRY_MS = 5000;
const LONGEST_RETRY_MS = 60_000;
/** For what doesn't pass by itself: no credentials, or a back-end that won't have this line. */
const LONG_WAIT_MS = 600_000;
const PING_EVERY_MS = 25_000;
/** A network that was left behind takes every ping and brings nothing. */
const MOST_UNANSWERED = 2;
const NORMAL_CLOSE = 1000;
/** Too many lines at once: the one refusal that soon passes. */
const TOO_MANY = 'too-many';

export interface LiveSyncOptions extends LiveSyncDeps {
  readonly createSocket?: OpenSocket;
}

/** One attempt to hold the line, from asking for the token to the end of its socket. */
interface Attempt {
  socket: TextSocket | null;
  wasReady: boolean;
  isRefusedForLong: boolean;
  /** Pings since something was heard. */
  unanswered: number;
}

/**
 * The line on which the back-end says that something of the account has changed, so that this device fetches it at
 * once. It only carries notices, and is made anew for as long as it is wanted.
 */
export class LiveSync {
  private readonly options: LiveSyncOptions;
  /** The newest; null while none is under way. */
  private attempt: Attempt | null = null;
  private wanted = false;
  private retryTimer: TimerHandle = null;
  private pingTimer: TimerHandle = null;
  private retryMs = FIRST_RETRY_MS;
  /** Until this back-end has answered a ping, its silence says nothing. */
  private isAnswering = false;

  constructor(options: LiveSyncOptions) {
    this.options = options;
  }

  start(): void {
    if (this.wanted) return;
    this.wanted = true;
    this.retryMs = FIRST_RETRY_MS;
    this.connect();
  }

  stop(): void {
    this.wanted = false;
    const socket = this.attempt?.socket;
    this.end();
    socket?.close(NORMAL_CLOSE);
  }

  restart(): void {
    this.stop();
    this.start();
  }

  private connect(): void {
    const attempt: Attempt = { socket: null, wasReady: false, isRefusedForLong: false, unanswered: 0 };
    this.attempt = attempt;
    detached('sync.liveLine', this.open(attempt));
  }

  private async open(attempt: Attempt): Promise<void> {
    const { baseUrl, token, createSocket = openSocket } = this.options;
    const isCurrent = () => this.attempt === attempt;
    const bearer = await token();
    if (!isCurrent()) return;
    if (bearer === null) return this.retryIn(LONG_WAIT_MS);
    const socket = opened(createSocket, `${baseUrl.replace(/\/+$/, '').replace(/^http/, 'ws')}/api/sync/live`);
    if (!socket) return this.retryLater();
    attempt.socket = socket;
    socket.addEventListener('open', () => {
      if (isCurrent()) socket.send(bearer);
    });
    socket.addEventListener('message', ({ data }) => {
      if (isCurrent()) this.hear(data, attempt, socket);
    });
    socket.addEventListener('close', () => {
      if (isCurrent()) this.closed(attempt);
    });
    // The close that follows does the work.
    socket.addEventListener('error', () => {});
  }

  private hear(data: unknown, attempt: Attempt, socket: TextSocket): void {
    const { onLine, onChanged, onNewVersion } = this.options;
    attempt.unanswered = 0;
    if (data === 'pong') this.isAnswering = true;
    const frame = typeof data === 'string' ? parseJson(data) : null;
    if (!isRecord(frame)) return;
    const { type, collection, reason } = frame;
    switch (type) {
      case 'ready':
        attempt.wasReady = true;
        this.retryMs = FIRST_RETRY_MS;
        this.pingLater(attempt, socket);
        onLine({ kind: 'ready' });
        // Whatever happened without the line.
        onChanged(null);
        return;
      case 'changed':
        onChanged(typeof collection === 'string' ? collection : null);
        return;
      case 'update':
        onNewVersion();
        return;
      case 'refused':
        attempt.isRefusedForLong = reason !== TOO_MANY;
        onLine({ kind: 'refused', reason: typeof reason === 'string' ? reason : 'no reason given' });
    }
  }

  private closed({ wasReady, isRefusedForLong }: Attempt): void {
    if (isRefusedForLong) this.retryIn(LONG_WAIT_MS);
    else this.retryLater();
    if (wasReady) this.options.onLine({ kind: 'dropped' });
  }

  private end(): void {
    const { timing } = this.options;
    this.attempt = null;
    timing.clearTimeout(this.retryTimer);
    timing.clearTimeout(this.pingTimer);
  }

  private retryLater(): void {
    this.retryIn(this.retryMs);
    this.retryMs = Math.min(this.retryMs * 2, LONGEST_RETRY_MS);
  }

  private retryIn(ms: number): void {
    this.end();
    this.retryTimer = this.options.timing.setTimeout(() => this.connect(), ms);
  }

  private pingLater(attempt: Attempt, socket: TextSocket): void {
    const { timing } = this.options;
    timing.clearTimeout(this.pingTimer);
    this.pingTimer = timing.setTimeout(() => {
      if (this.isAnswering && attempt.unanswered >= MOST_UNANSWERED) {
        this.closed(attempt);
        socket.close(NORMAL_CLOSE);
        return;
      }
      attempt.unanswered++;
      socket.send('ping');
      this.pingLater(attempt, socket);
    }, PING_EVERY_MS);
  }
}

function opened(createSocket: OpenSocket, address: string): TextSocket | null {
  try {
    return createSocket(address);
  } catch {
    return null;
  }
}

import { formatBytes } from '../../foundation/file-kinds';
import { noteApp } from '../../foundation/logs/app-log';

export interface WantedFile {
  readonly fileName: string;
  readonly url: string;
  /** 0 where nobody knows it. */
  readonly bytes: number;
}

export interface TransferFailure {
  readonly ok: false;
  readonly reason: 'failed' | 'canceled';
  /** A failure's own words. */
  readonly detail: string | null;
}

export const CANCELED: TransferFailure = { ok: false, reason: 'canceled', detail: null };

export function failed(error: unknown): TransferFailure {
  return { ok: false, reason: 'failed', detail: errorText(error) };
}

/** Node.js says only "fetch failed", and why in the cause. */
export function errorText(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return error.cause instanceof Error && error.cause.message !== '' ? error.cause.message : error.message;
}

/** So much stays free beside a download, for what the station itself has to keep. */
export const STORAGE_HEADROOM_BYTES = 64 * 1024 * 1024;

/** The waits before a download that has lost its connection goes on. Every byte that arrives starts them anew. */
const RESUME_DELAYS_MS: readonly number[] = [1000, 2000, 5000, 10_000, 20_000];

const BLOCK_BYTES = 1024 * 1024;
const PROGRESS_MS = 250;

/** Where the bytes go. What fails here ends the transfer with that exception. */
interface TransferTarget {
  /** How many bytes it has from an earlier attempt. */
  readonly held: number;
  write(block: Uint8Array<ArrayBuffer>): Promise<void>;
  /** Forgets all that was written. */
  startOver(): Promise<void>;
}

export interface TransferOptions {
  /** What the file is, for the log. */
  readonly subject: string;
  readonly target: TransferTarget;
  /** Gets the part that has arrived, from 0 to 1. */
  readonly progress: (fraction: number) => void;
  readonly signal: AbortSignal;
  readonly resumeDelays?: readonly number[];
  /** More of them, for a file of which something has arrived. */
  readonly furtherDelays?: readonly number[];
}

/** Fetches a file piece by piece, across lost connections. Answers null once the target has all of it. */
export function transfer(wanted: WantedFile, options: TransferOptions): Promise<TransferFailure | null> {
  return new Transfer(wanted, options).run();
}

class Transfer {
  private readonly wanted: WantedFile;
  private readonly options: Required<TransferOptions>;
  private written: number;
  private total: number;
  private tries = 0;
  private writtenAtLastTry: number;
  private reportedAt = Number.NEGATIVE_INFINITY;
  private blocks: Uint8Array[] = [];
  private waiting = 0;

  constructor(wanted: WantedFile, options: TransferOptions) {
    this.wanted = wanted;
    this.options = { resumeDelays: RESUME_DELAYS_MS, furtherDelays: [], ...options };
    this.written = options.target.held;
    this.writtenAtLastTry = this.written;
    this.total = wanted.bytes;
  }

  async run(): Promise<TransferFailure | null> {
    const { signal } = this.options;
    this.report(true);
    while (!(this.wanted.bytes > 0 && this.written >= this.wanted.bytes)) {
      if (signal.aborted) return CANCELED;
      const response = await this.ask().catch((error: unknown) => new LostConnection(error));
      const wasAnswered = !(response instanceof LostConnection);
      const end = wasAnswered ? await this.receive(response) : response;
      if (signal.aborted) return CANCELED;
      if (!(end instanceof LostConnection)) return end;
      if (!(await this.waitToResume(wasAnswered))) return failed(end.cause);
    }
    return null;
  }

  private ask(): Promise<Response> {
    const headers: HeadersInit = this.written > 0 ? { Range: `bytes=${this.written}-` } : {};
    return fetch(this.wanted.url, { headers, cache: 'no-store', signal: this.options.signal });
  }

  /** Null at the end of the file. */
  private async receive(response: Response): Promise<TransferFailure | LostConnection | null> {
    const refusal = await this.refusalOf(response);
    if (refusal !== null || !response.body) {
      await response.body?.cancel().catch(() => undefined);
      return failed(refusal ?? 'empty response');
    }
    if (this.total <= 0) this.total = Number(response.headers.get('Content-Length')) || 0;

    const expected = this.wanted.bytes;
    const reader = response.body.getReader();
    try {
      for (;;) {
        const piece = await reader.read().catch((error: unknown) => new LostConnection(error));
        if (piece instanceof LostConnection) {
          await this.flush();
          return piece;
        }
        if (piece.done) break;
        if (expected > 0 && this.written + this.waiting + piece.value.length > expected) return await this.otherFile();
        this.blocks.push(piece.value);
        this.waiting += piece.value.length;
        if (this.waiting >= BLOCK_BYTES) await this.flush();
        this.report(false);
      }
      await this.flush();
    } finally {
      // Whatever ended the reading, nobody wants the rest.
      await reader.cancel().catch(() => undefined);
    }
    if (expected > 0 && this.written !== expected) return this.otherFile();
    this.report(true);
    return null;
  }

  private async refusalOf({ status, headers }: Response): Promise<string | null> {
    if (status === 206 && this.written > 0) {
      const [, start] = /^bytes (\d+)-/.exec(headers.get('Content-Range') ?? '') ?? [];
      const isNext = start === undefined || Number(start) === this.written;
      return isNext ? null : `range started at ${start}, not ${this.written}`;
    }
    // It has fewer bytes than are here.
    if (status === 416) await this.options.target.startOver();
    if (status !== 200) return `HTTP ${status}`;
    if (this.written > 0) {
      this.note('the server sent the whole file again, starting over');
      await this.options.target.startOver();
      this.written = 0;
      this.writtenAtLastTry = 0;
    }
    return null;
  }

  /** Another attempt is not to go on from here. */
  private async otherFile(): Promise<TransferFailure> {
    await this.options.target.startOver();
    return failed('size mismatch');
  }

  private async flush(): Promise<void> {
    if (this.waiting === 0) return;
    const block = new Uint8Array(this.waiting);
    let at = 0;
    for (const piece of this.blocks) {
      block.set(piece, at);
      at += piece.length;
    }
    this.blocks = [];
    this.waiting = 0;
    await this.options.target.write(block);
    this.written += block.length;
  }

  private report(isForced: boolean): void {
    const now = performance.now();
    if (this.total <= 0 || (!isForced && now - this.reportedAt < PROGRESS_MS)) return;
    this.reportedAt = now;
    this.options.progress(Math.min(1, (this.written + this.waiting) / this.total));
  }

  /** False when there were enough tries. */
  private async waitToResume(wasAnswered: boolean): Promise<boolean> {
    const { resumeDelays, furtherDelays, signal } = this.options;
    const delays = this.written > 0 ? [...resumeDelays, ...furtherDelays] : resumeDelays;
    if (this.written > this.writtenAtLastTry) this.tries = 0;
    this.writtenAtLastTry = this.written;
    const delay = delays[this.tries];
    if (delay === undefined) return false;
    this.tries++;
    if (wasAnswered) {
      const place = `connection lost at ${formatBytes(this.written)}`;
      const tries = `try ${this.tries} of ${delays.length}`;
      this.note(`${place}, resuming (${tries})`);
    }
    await pause(delay, signal);
    return true;
  }

  private note(text: string): void {
    noteApp('app', `${this.options.subject}: ${this.wanted.fileName}: ${text}`);
  }
}

/** The file goes on where it broke off, if the network comes back. */
class LostConnection {
  readonly cause: string;

  constructor(error: unknown) {
    this.cause = errorText(error);
  }
}

/** Ends early when the signal does. */
function pause(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((over) => {
    const end = () => {
      clearTimeout(timer);
      signal.removeEventListener('abort', end);
      over();
    };
    const timer = setTimeout(end, ms);
    signal.addEventListener('abort', end);
    if (signal.aborted) end();
  });
}

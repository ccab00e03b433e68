/*
 * Downloads one file over HTTP into a target that may already hold its beginning, and goes on
 * after a lost connection by asking for the bytes from the written count onwards. The loop in
 * `run` asks, receives and waits; pieces gather in memory and reach the target as larger blocks. A
 * lost connection travels as a `LostConnection` value and leads to another try, while refusals and
 * cancellation are answered as a `RegionFailure`. Exceptions from the target pass through to the
 * caller.
 */
import { noteApp } from '../../foundation/app-log';
import { formatBytes } from '../../foundation/file-kinds';
import type { RegionFailure, RegionProgress, WantedRegion } from './api';
import { CANCELED, errorText, failed } from './region-file';

/** The waits before a download that has lost its connection goes on. Every byte that arrives starts them anew. */
const RESUME_DELAYS_MS: readonly number[] = [1000, 2000, 5000, 10_000, 20_000];

/**
 * Pieces wait in memory until they come to at least this much, so the target gets few large writes
 * instead of many small ones.
 */
const BLOCK_BYTES = 1024 * 1024;
const PROGRESS_MS = 250;

/** Where the bytes go. What fails here ends the transfer with that exception. */
interface TransferTarget {
  /** How many bytes it has from an earlier attempt. */
  readonly held: number;
  /**
   * Gets one block at a time, in file order; the next piece is read only once this has resolved.
   */
  write(block: Uint8Array<ArrayBuffer>): Promise<void>;
  /** Forgets all that was written. */
  startOver(): Promise<void>;
}

interface TransferOptions {
  readonly target: TransferTarget;
  readonly progress: RegionProgress;
  readonly signal: AbortSignal;
  readonly resumeDelays?: readonly number[];
  /** More of them, for a file of which something has arrived. */
  readonly furtherDelays?: readonly number[];
}

/** Fetches a file piece by piece, across lost connections. Answers null once the target has all of it. */
export function transfer(wanted: WantedRegion, options: TransferOptions): Promise<RegionFailure | null> {
  return new Transfer(wanted, options).run();
}

class Transfer {
  private readonly wanted: WantedRegion;
  private readonly options: Required<TransferOptions>;
  /**
   * Bytes that the target has taken, and so the offset where the next request starts. Bytes still
   * in `blocks` aren't counted.
   */
  private written: number;
  private total: number;
  /**
   * Index of the next wait in the list of delays. It returns to 0 when bytes were written since
   * the last loss.
   */
  private tries = 0;
  private writtenAtLastTry: number;
  private reportedAt = Number.NEGATIVE_INFINITY;
  private blocks: Uint8Array[] = [];
  private waiting = 0;

  constructor(wanted: WantedRegion, options: TransferOptions) {
    this.wanted = wanted;
    this.options = { resumeDelays: RESUME_DELAYS_MS, furtherDelays: [], ...options };
    this.written = options.target.held;
    this.writtenAtLastTry = this.written;
    this.total = wanted.bytes;
  }

  async run(): Promise<RegionFailure | null> {
    const { signal } = this.options;
    this.report(true);
    // A size of 0 or less means unknown: the loop then ends only through a return. With a known
    // size, a target that already holds everything causes no request.
    while (!(this.wanted.bytes > 0 && this.written >= this.wanted.bytes)) {
      if (signal.aborted) return CANCELED;
      // Caught here and turned into a value, so that network errors stay apart from exceptions of
      // the target, which must end the transfer.
      const response = await this.ask().catch((error: unknown) => new LostConnection(error));
      const wasAnswered = !(response instanceof LostConnection);
      const end = wasAnswered ? await this.receive(response) : response;
      // An abort also makes the fetch or the reading fail, which looks like a lost connection.
      // Checked first, it is answered as canceled.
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
  private async receive(response: Response): Promise<RegionFailure | LostConnection | null> {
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
          // What arrived before the loss is still handed over, so the next request starts after
          // it.
          await this.flush();
          return piece;
        }
        if (piece.done) break;
        // Checked before the piece is kept: with 1000 expected, 600 written and 300 waiting, a
        // piece of 150 would make 1050 and fails.
        if (expected > 0 && this.written + this.waiting + piece.value.length > expected) return failed('size mismatch');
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
    // A stream that ended without an error but too short counts as a wrong file, and isn't tried
    // again.
    if (expected > 0 && this.written !== expected) return failed('size mismatch');
    this.report(true);
    return null;
  }

  private async refusalOf({ status, headers }: Response): Promise<string | null> {
    // With 500 bytes written, `bytes 400-999/1000` is refused, since appending it would garble the
    // file. A missing `Content-Range` is let through.
    if (status === 206 && this.written > 0) {
      const [, start] = /^bytes (\d+)-/.exec(headers.get('Content-Range') ?? '') ?? [];
      const isNext = start === undefined || Number(start) === this.written;
      return isNext ? null : `range started at ${start}, not ${this.written}`;
    }
    if (status !== 200) return `HTTP ${status}`;
    // A 200 brings the file from its first byte, so what the target holds has to go before
    // anything is written.
    if (this.written > 0) {
      noteApp('app', `offline map: ${this.wanted.fileName}: the server sent the whole file again, starting over`);
      await this.options.target.startOver();
      this.written = 0;
      // Left at the old mark, the bytes of the new start wouldn't count as headway until they had
      // passed it.
      this.writtenAtLastTry = 0;
    }
    return null;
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
    // Raised only after the write has succeeded, so the count never runs ahead of the target.
    this.written += block.length;
  }

  private report(isForced: boolean): void {
    const now = performance.now();
    if (this.total <= 0 || (!isForced && now - this.reportedAt < PROGRESS_MS)) return;
    this.reportedAt = now;
    // Waiting bytes count too, so that progress moves between two blocks.
    this.options.progress(Math.min(1, (this.written + this.waiting) / this.total));
  }

  /** False when there were enough tries. */
  private async waitToResume(wasAnswered: boolean): Promise<boolean> {
    const { resumeDelays, furtherDelays, signal } = this.options;
    const delays = this.written > 0 ? [...resumeDelays, ...furtherDelays] : resumeDelays;
    if (this.written > this.writtenAtLastTry) this.tries = 0;
    this.writtenAtLastTry = this.written;
    const delay = delays[this.tries];
    // The list is used up. With the default delays and nothing arriving, five waits are granted
    // and the sixth loss in a row ends the transfer.
    if (delay === undefined) return false;
    this.tries++;
    if (wasAnswered) {
      const place = `connection lost at ${formatBytes(this.written)}`;
      const tries = `try ${this.tries} of ${delays.length}`;
      noteApp('app', `offline map: ${this.wanted.fileName}: ${place}, resuming (${tries})`);
    }
    await pause(delay, signal);
    return true;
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
    // A signal that was aborted earlier fires no event any more, so it is asked directly. The
    // promise resolves all the same, and `run` then sees the abort.
    if (signal.aborted) end();
  });
}

import { noteApp } from '../../foundation/logs/app-log';
import { uptime } from '../../foundation/time/uptime';
import { errorText } from '../../native/downloads/transfer';
import { version } from '../../package.json';

/** So long a provider may send nothing. */
export const SILENCE_MS = 8000;
const PAUSE_AFTER_ERROR_MS = 30_000;
/** No directory and no tile comes near it, packed or not. */
export const LARGEST_BYTES = 16 * 1024 * 1024;

/** Somebody who gives away maps, and is left alone for a while when that fails. */
export class MapProvider<Opened> {
  private readonly name: string;
  /** Another server may have to name it first: the time that takes isn't the provider's. */
  private readonly address: () => Promise<string>;
  private readonly open: (address: string) => Promise<Opened>;
  private opened: Promise<Opened> | null = null;
  private isAnswering = true;
  private restsUntil = 0;

  constructor(name: string, address: () => Promise<string>, open: (address: string) => Promise<Opened>) {
    this.name = name;
    this.address = address;
    this.open = open;
  }

  /** Null where it can't be asked now. */
  async ask<T>(question: (opened: Opened) => Promise<T>): Promise<T | null> {
    if (uptime() < this.restsUntil) return null;
    try {
      const answer = await this.askOpened(question).catch((error: unknown) => {
        if (error instanceof NewerMap) return this.askOpened(question);
        throw error;
      });
      this.isAnswering = true;
      return answer;
    } catch (error) {
      if (this.isAnswering) noteApp('map', `${this.name} does not answer: ${errorText(error)}`);
      this.isAnswering = false;
      this.restsUntil = uptime() + PAUSE_AFTER_ERROR_MS;
      return null;
    }
  }

  private async askOpened<T>(question: (opened: Opened) => Promise<T>): Promise<T> {
    this.opened ??= this.address().then((address) => this.openInTime(address));
    const { opened } = this;
    try {
      return await question(await opened);
    } catch (error) {
      // The map may have changed or moved meanwhile.
      if (this.opened === opened) this.opened = null;
      throw error;
    }
  }

  private openInTime(address: string): Promise<Opened> {
    const opened = this.open(address);
    return new Promise((resolve, reject) => {
      const patience = setTimeout(() => {
        reject(new Error('no answer'));
        // What comes too late for these maps is there for whoever asks next.
        const keep = () => {
          this.opened ??= opened;
          this.restsUntil = 0;
        };
        opened.then(keep, () => {});
      }, SILENCE_MS);
      opened.then(resolve, reject).finally(() => clearTimeout(patience));
    });
  }
}

/** The provider has published another file under the same address: nothing in it lies where it did. */
export class NewerMap extends Error {}

interface Fetched {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly etag: string | null;
}

export async function fetchPolitely(
  url: string,
  headers: Readonly<Record<string, string>> = {},
  silenceMs = SILENCE_MS,
): Promise<Fetched> {
  const canceller = new AbortController();
  const giveUp = () => canceller.abort(new Error('no answer'));
  let silence = setTimeout(giveUp, silenceMs);
  try {
    const asking = { ...headers, 'User-Agent': `Quilvane/${version}` };
    const response = await fetch(url, { headers: asking, signal: canceller.signal });
    // Who doesn't know ranges sends the map of the whole world.
    if (response.status !== ('Range' in headers ? 206 : 200)) throw new Error(`HTTP ${response.status}`);
    const parts: Uint8Array[] = [];
    let length = 0;
    for await (const part of response.body ?? []) {
      clearTimeout(silence);
      silence = setTimeout(giveUp, silenceMs);
      parts.push(part);
      length += part.length;
      if (length > LARGEST_BYTES) throw new Error('the answer has no end');
    }
    return { bytes: new Uint8Array(Buffer.concat(parts)), etag: response.headers.get('ETag') };
  } finally {
    clearTimeout(silence);
    canceller.abort();
  }
}

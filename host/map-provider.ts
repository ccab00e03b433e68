import { EtagMismatch, type RangeResponse, type Source } from 'pmtiles';
import { noteApp } from '../foundation/app-log';
import { errorText } from '../native/map-regions/region-file';
import { version } from '../package.json';

/** So long a provider may send nothing. */
const SILENCE_MS = 8000;
const PAUSE_AFTER_ERROR_MS = 30_000;
/** No directory and no tile comes near it. */
const LARGEST_BYTES = 16 * 1024 * 1024;

/** Somebody who gives away maps, and is left alone for a while when that fails. */
export class MapProvider<Opened> {
  private readonly name: string;
  private readonly open: () => Promise<Opened>;
  private opened: Promise<Opened> | null = null;
  private isAnswering = true;
  private restsUntil = 0;

  constructor(name: string, open: () => Promise<Opened>) {
    this.name = name;
    this.open = open;
  }

  /** Null where it can't be asked now. */
  async ask<T>(question: (opened: Opened) => Promise<T>): Promise<T | null> {
    if (Date.now() < this.restsUntil) return null;
    this.opened ??= this.open();
    try {
      const answer = await question(await this.opened);
      this.isAnswering = true;
      return answer;
    } catch (error) {
      if (this.isAnswering) noteApp('map', `${this.name} does not answer: ${errorText(error)}`);
      this.isAnswering = false;
      this.restsUntil = Date.now() + PAUSE_AFTER_ERROR_MS;
      // The map may have moved meanwhile.
      this.opened = null;
      return null;
    }
  }
}

/** A map file that lies elsewhere. */
export class DistantFile implements Source {
  private readonly url: string;

  constructor(url: string) {
    this.url = url;
  }

  getKey(): string {
    return this.url;
  }

  async getBytes(offset: number, length: number, _signal?: AbortSignal, known?: string): Promise<RangeResponse> {
    const { bytes, etag } = await fetchPolitely(this.url, { Range: `bytes=${offset}-${offset + length - 1}` });
    if (known && etag && etag !== known) throw new EtagMismatch();
    // The first piece is asked for before anybody knows how long the file is.
    if (bytes.length !== length && offset > 0) throw new Error(`${bytes.length} bytes came instead of ${length}`);
    return { data: bytes.buffer, ...(etag && { etag }) };
  }
}

interface Fetched {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly etag: string | null;
}

export async function fetchPolitely(url: string, headers: Readonly<Record<string, string>> = {}): Promise<Fetched> {
  const canceller = new AbortController();
  const giveUp = () => canceller.abort(new Error('no answer'));
  let silence = setTimeout(giveUp, SILENCE_MS);
  try {
    const {
      status,
      headers: facts,
      body,
    } = await fetch(url, {
      headers: { ...headers, 'User-Agent': `Quilvane/${version}` },
      signal: canceller.signal,
    });
    // Who doesn't know ranges sends the map of the whole world.
    if (status !== ('Range' in headers ? 206 : 200)) throw new Error(`HTTP ${status}`);
    const parts: Uint8Array[] = [];
    let length = 0;
    for await (const part of body ?? []) {
      clearTimeout(silence);
      silence = setTimeout(giveUp, SILENCE_MS);
      parts.push(part);
      length += part.length;
      if (length > LARGEST_BYTES) throw new Error('the answer has no end');
    }
    return { bytes: new Uint8Array(Buffer.concat(parts)), etag: facts.get('ETag') };
  } finally {
    clearTimeout(silence);
    canceller.abort();
  }
}

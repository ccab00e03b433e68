import type { IncomingMessage, ServerResponse } from 'node:http';
import { refreshManifest } from '../features/basemap/map-manifest';
import { noteApp } from '../foundation/app-log';
import { TaskQueue } from '../foundation/task-queue';
import { keepPiece, keptPiece, type MapPiece } from '../native/map-cache/index.node';
import { PLANET_ADDRESS } from '../native/map-cache/planet-address';
import { errorText, HEADER_BYTES } from '../native/map-regions/region-file';
import { version } from '../package.json';
import type { Page } from './page';

const REQUESTS_AT_ONCE = 4;
/** So long the provider may send nothing. */
const SILENCE_MS = 8000;
const PAUSE_AFTER_ERROR_MS = 30_000;

/** The page, and beside it the map of the whole world. Whatever number of windows reads it, its provider sees one guest. */
export function withPlanet(page: Page, planetUrl = newestPlanetUrl): Page {
  const planet = new Planet(planetUrl);
  return {
    ...page,
    answer(request, response) {
      if (request.url === PLANET_ADDRESS) void planet.answer(request, response);
      else page.answer(request, response);
    },
  };
}

async function newestPlanetUrl(): Promise<string> {
  return (await refreshManifest()).online.planetUrl;
}

class Planet {
  private readonly planetUrl: () => Promise<string>;
  private readonly lanes = Array.from({ length: REQUESTS_AT_ONCE }, () => new TaskQueue());
  private requests = 0;
  private readonly underWay = new Map<string, Promise<MapPiece>>();
  private url: Promise<string> | null = null;
  private isAnswering = true;
  private restsUntil = 0;

  constructor(planetUrl: () => Promise<string>) {
    this.planetUrl = planetUrl;
  }

  async answer({ headers }: IncomingMessage, response: ServerResponse): Promise<void> {
    const [, range, first, last] = /^bytes=((\d+)-(\d+))$/.exec(headers.range ?? '') ?? [];
    if (range === undefined) {
      response.writeHead(416).end();
      return;
    }
    // Windows ask for less than a header only to learn whether the provider is there.
    const isProbe = Number(last) - Number(first) + 1 < HEADER_BYTES;
    const piece = (isProbe ? null : await keptPiece(range)) ?? (await this.fetchInTurn(range, isProbe, response));
    // Without a network this is no error, and browsers would list it as one.
    if (!piece) response.writeHead(204).end();
    else {
      const { bytes, version } = piece;
      const place = `bytes ${first}-${Number(first) + bytes.length - 1}/*`;
      const facts = { 'Content-Length': bytes.length, 'Content-Range': place, ETag: `"${version}"` };
      response.writeHead(206, { ...facts, 'Cache-Control': 'no-store' }).end(bytes);
    }
  }

  /** Null where the provider can't be asked now, or the window has lost interest. */
  private fetchInTurn(range: string, isProbe: boolean, response: ServerResponse): Promise<MapPiece | null> {
    const lane = this.lanes[this.requests++ % REQUESTS_AT_ONCE]!;
    return lane.run(async () => {
      if (response.destroyed || Date.now() < this.restsUntil) return null;
      try {
        const piece = await this.fetchOnce(range, isProbe);
        this.isAnswering = true;
        return piece;
      } catch (error) {
        if (this.isAnswering) noteApp('map', `the map's provider does not answer: ${errorText(error)}`);
        this.isAnswering = false;
        this.restsUntil = Date.now() + PAUSE_AFTER_ERROR_MS;
        // The map may have moved meanwhile.
        this.url = null;
        return null;
      }
    });
  }

  /** Several windows may want the same piece, also while it is on its way. */
  private async fetchOnce(range: string, isProbe: boolean): Promise<MapPiece> {
    const arriving = this.underWay.get(range) ?? this.fetch(range, isProbe);
    this.underWay.set(range, arriving);
    try {
      return await arriving;
    } finally {
      this.underWay.delete(range);
    }
  }

  private async fetch(range: string, isProbe: boolean): Promise<MapPiece> {
    const kept = isProbe ? null : await keptPiece(range);
    if (kept) return kept;
    this.url ??= this.planetUrl();
    const piece = await fetchPiece(await this.url, range);
    if (!isProbe) {
      // A full disk takes nothing from the map that is looked at now.
      await keepPiece(range, piece).catch((error) =>
        noteApp('map', `a piece of the map was not kept: ${errorText(error)}`),
      );
    }
    return piece;
  }
}

async function fetchPiece(url: string, range: string): Promise<MapPiece> {
  const canceller = new AbortController();
  const giveUp = () => canceller.abort();
  let silence = setTimeout(giveUp, SILENCE_MS);
  try {
    const headers = { Range: `bytes=${range}`, 'User-Agent': `Quilvane/${version}` };
    const response = await fetch(url, { headers, signal: canceller.signal });
    if (response.status !== 206 || !response.body) throw new Error(`HTTP ${response.status}`);
    const parts: Uint8Array[] = [];
    for await (const part of response.body) {
      clearTimeout(silence);
      silence = setTimeout(giveUp, SILENCE_MS);
      parts.push(part);
    }
    const etag = response.headers.get('ETag') ?? '';
    return { version: etag.replace(/[^A-Za-z0-9-]/g, ''), bytes: Buffer.concat(parts) };
  } finally {
    clearTimeout(silence);
    canceller.abort();
  }
}

import type { ServerResponse } from 'node:http';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { refreshManifest } from '../../features/basemap/map-manifest';
import { HOSTED_MAP_URL } from '../../foundation/build-settings';
import { isRecord, parseJson } from '../../foundation/json';
import { noteApp } from '../../foundation/logs/app-log';
import { TaskQueue } from '../../foundation/task-queue';
import { DAY_MS } from '../../foundation/time/durations';
import { timeOfDay } from '../../foundation/time/timing';
import { errorText } from '../../native/downloads/transfer';
import { type KeptTile, keepTile, keptTile } from '../../native/map-cache/index.node';
import { PLANET_ADDRESS } from '../../native/map-cache/planet-address';
import type { Page } from '../windows/page';
import { DistantMap, type TilePlace } from './distant-map';
import { fetchPolitely, MapProvider } from './map-provider';

const REQUESTS_AT_ONCE = 4;
/** An older tile is shown all the same, and fetched anew for the next time. */
const FRESH_MS = 30 * DAY_MS;

const pack = promisify(gzip);

interface MapAddresses {
  readonly planetUrl: () => Promise<string>;
  /** Of the service that stands in for the map file; empty where there is none. */
  readonly hostedUrl: string;
}

/**
 * The page, and beside it the map of the whole world, tile by tile. Whatever number of windows looks at it, its providers
 * see one guest. Tiles are what is kept, for pieces of a provider's file say nothing beside those of the next one.
 */
export function withPlanet(page: Page, addresses: MapAddresses = { planetUrl, hostedUrl: HOSTED_MAP_URL }): Page {
  const planet = new Planet(addresses);
  return {
    ...page,
    answer(request, response) {
      const [address, ...place] = /^\/map-planet(?:\/(\d+)\/(\d+)\/(\d+))?$/.exec(request.url ?? '') ?? [];
      if (address === PLANET_ADDRESS) void planet.answerProbe(response);
      else if (address) void planet.answerTile(place.map(Number) as unknown as TilePlace, response);
      else page.answer(request, response);
    },
  };
}

async function planetUrl(): Promise<string> {
  return (await refreshManifest()).online.planetUrl;
}

class Planet {
  private readonly file: MapProvider<DistantMap>;
  /** Knows the addresses of its tiles by a pattern. */
  private readonly service: MapProvider<string> | null;
  private readonly lanes = Array.from({ length: REQUESTS_AT_ONCE }, () => new TaskQueue());
  private isKeeping = true;

  constructor({ planetUrl, hostedUrl }: MapAddresses) {
    this.file = new MapProvider("the map's provider", planetUrl, DistantMap.open);
    this.service = hostedUrl ? new MapProvider("the map's other provider", async () => hostedUrl, tilePattern) : null;
  }

  async answerProbe(response: ServerResponse): Promise<void> {
    answer(response, await this.file.ask((file) => file.firstBytes()));
  }

  async answerTile(place: TilePlace, response: ServerResponse): Promise<void> {
    const [, x, y] = place;
    const name = place.join('.');
    const kept = await keptTile(name);
    if (kept) answer(response, kept.bytes, 'gzip');
    if (isFresh(kept)) return;
    // Neighbours come side by side. Who asks for a tile that is on its way finds it kept.
    const lane = this.lanes[(x + 2 * y) % REQUESTS_AT_ONCE]!;
    const tile = await lane.run(async () => {
      const arrived = await keptTile(name);
      if (isFresh(arrived)) return arrived.bytes;
      return kept || !response.destroyed ? this.fetch(place, name) : null;
    });
    if (!kept) answer(response, tile, 'gzip');
  }

  private async fetch(place: TilePlace, name: string): Promise<Uint8Array | null> {
    const tile =
      (await this.file.ask((file) => file.tile(place))) ??
      (await this.service?.ask(async (pattern) => pack((await fetchPolitely(addressIn(pattern, place))).bytes)));
    if (!tile) return null;
    try {
      await keepTile(name, tile);
      this.isKeeping = true;
    } catch (error) {
      // A full disk takes nothing from the map that is looked at now.
      if (this.isKeeping) noteApp('map', `the map is not kept: ${errorText(error)}`);
      this.isKeeping = false;
    }
    return tile;
  }
}

function isFresh(tile: KeptTile | null): tile is KeptTile {
  return tile !== null && timeOfDay() - tile.fetchedAt < FRESH_MS;
}

async function tilePattern(hostedUrl: string): Promise<string> {
  const { bytes } = await fetchPolitely(hostedUrl);
  const answer = parseJson(new TextDecoder().decode(bytes));
  const [pattern] = isRecord(answer) && Array.isArray(answer.tiles) ? answer.tiles : [];
  if (typeof pattern !== 'string') throw new Error('it names no tiles');
  return pattern;
}

function addressIn(pattern: string, [z, x, y]: TilePlace): string {
  return pattern.replace('{z}', `${z}`).replace('{x}', `${x}`).replace('{y}', `${y}`);
}

/** Without a network it is no error that nothing is there, and browsers would list it as one. */
function answer(response: ServerResponse, bytes: Uint8Array | null, encoding = 'identity'): void {
  if (!bytes) response.writeHead(204).end();
  else response.writeHead(200, { 'Content-Encoding': encoding, 'Cache-Control': 'no-store' }).end(bytes);
}

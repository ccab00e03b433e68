import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { geoJSONToTile } from '@maplibre/geojson-vt';
import { fromGeojsonVt } from '@maplibre/vt-pbf';
import { mapFile } from '../scripts/map-file.mjs';

const DEEPEST_ZOOM = 15;
/** Deeper, the map file has only the tiles around its town. */
const WHOLE_WORLD_ZOOM = 5;
const TILES_AROUND_TOWN = 3;

/**
 * The host of the map files: a whole-world file as browsers read it, piece by piece, and a service that hands out the same
 * tiles one by one. Their world has one round sea, near Frankfurt, with a motorway and a town of streets.
 */
export class FakeMapFiles {
  /** The paths that were asked for. */
  readonly requests: string[] = [];
  planet: 'there' | 'missing' | 'no map file' = 'there';
  hosted = true;
  /** Of the whole-world file. */
  version = 1;
  /** Where the next answers break off, counted from the beginning of the file. */
  readonly breaks: number[] = [];
  port = 0;
  readonly file = worldFile();
  private readonly server = createServer((request, response) => this.answer(request, response));

  get url(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  /** Listens on a free port; after a `stop`, on the same one again. */
  async start(): Promise<void> {
    await new Promise<void>((resolve) => this.server.listen(this.port, '127.0.0.1', resolve));
    this.port = (this.server.address() as AddressInfo).port;
  }

  async stop(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  private answer({ url = '', method, headers }: IncomingMessage, response: ServerResponse): void {
    response.setHeader('Access-Control-Allow-Origin', '*');
    response.setHeader('Access-Control-Allow-Headers', '*');
    response.setHeader('Access-Control-Expose-Headers', '*');
    if (method === 'OPTIONS') {
      response.writeHead(204).end();
      return;
    }
    this.requests.push(url);
    const [, z, x, y] = /^\/tiles\/(\d+)\/(\d+)\/(\d+)\.mvt/.exec(url) ?? [];
    if (url.endsWith('.pmtiles') && this.planet !== 'missing') this.answerPiece(headers.range, response);
    else if (url.startsWith('/tiles/v4.json') && this.hosted) response.end(JSON.stringify(this.tileJson()));
    else if (z) response.end(tile(Number(z), Number(x), Number(y)));
    else response.writeHead(404).end();
  }

  private answerPiece(range: string | undefined, response: ServerResponse): void {
    const file = this.planet === 'there' ? this.file : Buffer.from('<html>Welcome to the internet café</html>');
    const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? [];
    const breakAt = this.breaks.shift();
    if (breakAt !== undefined) {
      response.writeHead(first ? 206 : 200, { 'Content-Length': file.length - Number(first ?? 0) });
      response.write(file.subarray(Number(first ?? 0), breakAt), () => response.destroy());
      return;
    }
    if (!first) {
      response.end(file);
      return;
    }
    const piece = file.subarray(Number(first), last ? Number(last) + 1 : undefined);
    const place = `bytes ${first}-${Number(first) + piece.length - 1}/${file.length}`;
    response.writeHead(206, { 'Content-Range': place, ETag: `"${this.version}"` }).end(piece);
  }

  private tileJson() {
    return { tilejson: '3.0.0', tiles: [`${this.url}/tiles/{z}/{x}/{y}.mvt`], minzoom: 0, maxzoom: DEEPEST_ZOOM };
  }
}

function tile(z: number, x: number, y: number): Uint8Array {
  const layers = Object.entries(WORLD).map(([name, features]) => {
    const data = { type: 'FeatureCollection' as const, features };
    return [name, geoJSONToTile(data, z, x, y, { clip: true, buffer: 64, tolerance: 0 })];
  });
  return fromGeojsonVt(Object.fromEntries(layers), { version: 2, extent: 4096 });
}

const TOWN = [8.68, 50.11] as const;
/** As parts of the map's width and height. */
const TOWN_IN_WORLD = [0.52411, 0.33867] as const;
const SEA = Array.from({ length: 49 }, (_, step) => {
  const angle = (step / 48) * 2 * Math.PI;
  return [8.2 + 0.25 * Math.cos(angle), 50.3 + 0.15 * Math.sin(angle)];
});

/** Every 300 metres one to the north and one to the east. */
const STREETS = Array.from({ length: 13 }, (_, index) => (index - 6) / 6).flatMap((step) => {
  const [longitude, latitude] = TOWN;
  const [across, along] = [0.025, 0.016];
  const street = { kind: 'minor_road', kind_detail: 'residential', min_zoom: 11, name: `Street ${step.toFixed(1)}` };
  return [
    feature(
      street,
      'LineString',
      [-1, 1].map((end) => [longitude + step * across, latitude + end * along]),
    ),
    feature(
      street,
      'LineString',
      [-1, 1].map((end) => [longitude + end * across, latitude + step * along]),
    ),
  ];
});

/** By the layers and properties that the basemap draws. */
const WORLD: Readonly<Record<string, GeoJSON.Feature[]>> = {
  earth: [
    feature({ kind: 'earth' }, 'Polygon', [
      [
        [-180, -85],
        [180, -85],
        [180, 85],
        [-180, 85],
        [-180, -85],
      ],
    ]),
  ],
  water: [feature({ kind: 'water' }, 'Polygon', [SEA])],
  roads: [
    feature({ kind: 'highway', min_zoom: 3, name: 'A 3', shield_text: 'A3' }, 'LineString', [
      [7.2, 50.9],
      [8, 50.2],
      [...TOWN],
      [9.9, 49.8],
    ]),
    feature({ kind: 'major_road', min_zoom: 5, name: 'Ring' }, 'LineString', [
      [8.4, 50],
      [8.9, 49.9],
      [9, 50.3],
      [8.5, 50.4],
    ]),
    ...STREETS,
  ],
  places: [
    feature({ kind: 'locality', name: 'Frankfurt', min_zoom: 3, population_rank: 12 }, 'Point', TOWN),
    feature({ kind: 'locality', name: 'Łódź-Süd', min_zoom: 4, population_rank: 9 }, 'Point', [8.9, 50.25]),
  ],
};

function feature(properties: GeoJSON.GeoJsonProperties, type: string, coordinates: unknown): GeoJSON.Feature {
  return { type: 'Feature', properties, geometry: { type, coordinates } as GeoJSON.Geometry };
}

function worldFile(): Buffer {
  const tiles: Parameters<typeof mapFile>[0][number][] = [];
  for (let z = 0; z <= DEEPEST_ZOOM; z++) {
    const [townX, townY] = TOWN_IN_WORLD.map((part) => Math.floor(part * 2 ** z)) as [number, number];
    const reach = z <= WHOLE_WORLD_ZOOM ? 2 ** z : TILES_AROUND_TOWN;
    for (let x = Math.max(0, townX - reach); x <= Math.min(2 ** z - 1, townX + reach); x++) {
      for (let y = Math.max(0, townY - reach); y <= Math.min(2 ** z - 1, townY + reach); y++) {
        tiles.push({ z, x, y, bytes: tile(z, x, y) });
      }
    }
  }
  return mapFile(tiles);
}

/*
 * Makes up a repeatable world of stations and objects and answers the `/api/world` requests of a
 * FakeBackEnd from it. The constructor sorts the points into lists by tile and registers the
 * replies, which run later, when a request comes. A tile's list serves for its ids: the current
 * state is looked up in `points`, so a move shows in the next tile answer without touching the
 * lists. The same move also waits in `moved` until the changes are asked for. Points hold
 * milliseconds; `packed` and `stationOf` turn them into seconds.
 */
import { ancestorsOf, tileBounds, tileId, WORLD_TILE_LEVELS } from '../features/world/world-tiles';
import { DAY_MS } from '../foundation/time/durations';
import type { WorldPoint, WorldTileAddress } from '../storage';
import type { BackEndRequest, FakeBackEnd } from './fake-back-end';

/** Latitude, longitude and how many tenths of a degree the stations of a region lie apart from its middle. */
const REGIONS = [
  [50, 9, 60],
  [52, -1, 25],
  [48, 2, 35],
  [41, -4, 40],
  [44, 11, 35],
  [60, 18, 50],
  [40, -75, 40],
  [42, -88, 60],
  [34, -84, 60],
  [36, -119, 45],
  [47, -122, 30],
  [31, -97, 50],
  [35, 138, 30],
  [-34, 150, 40],
  [-25, -48, 60],
  [14, 101, 40],
] as const;
/**
 * Two characters each, because `lineOf` puts the first between latitude and longitude and the
 * second after the longitude.
 */
const SYMBOLS = ['/>', '/-', '/_', '/#', 'I&', '/k', '/[', 'L#', '\\n', '/j'] as const;

/** Stations and some objects all over the world, most of them where many are; always the same ones. */
export function worldPoints(count: number, now: number): readonly WorldPoint[] {
  // The modulus is prime, so the seed can't become 0: random() stays strictly between 0 and 1, and
  // the region index below in range. The products stay far below 2 ** 53, so nothing gets rounded.
  let seed = 1;
  const random = () => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed / 2_147_483_647;
  };
  return Array.from({ length: count }, (_, index): WorldPoint => {
    // The power favours the front of the list: 0.5 becomes 0.354, times 16 regions is 5.66, so
    // index 5. One more draw anywhere in here changes all points after it.
    const [latitude, longitude, reach] = REGIONS[Math.floor(random() ** 1.5 * REGIONS.length)]!;
    // Three draws gather around the middle. With a reach of 60 the result stays within 9 degrees
    // either way.
    const away = () => ((random() + random() + random() - 1.5) * reach) / 10;
    const object = index % 50 === 49;
    // 46,656 is 36 ** 3, which gives four digits from the start and a different name for each
    // index: 0 becomes Q1000, 49 becomes Q101D.
    const name = `Q${(index + 46_656).toString(36).toUpperCase()}`;
    return {
      id: object ? `;${name}` : `${name}-${index % 16}`,
      latitude: latitude + away(),
      longitude: longitude + 1.5 * away(),
      symbol: SYMBOLS[index % SYMBOLS.length]!,
      reportedAt: Math.floor((now - random() ** 3 * 0.95 * DAY_MS) / 1000) * 1000,
      object,
    };
  });
}

/** The part of a back-end that has heard the whole world. */
export class FakeWorld {
  /** By id. */
  readonly points = new Map<string, WorldPoint>();
  /** What has changed since the last question. */
  private moved: WorldPoint[] = [];

  constructor(backEnd: FakeBackEnd, points: readonly WorldPoint[]) {
    for (const point of points) this.points.set(point.id, point);
    const byTile = new Map<string, WorldPoint[]>();
    for (const level of WORLD_TILE_LEVELS) {
      const tiles = Array.from({ length: 4 ** level.z }, (_, index): WorldTileAddress => {
        // At z = 2 there are 16 tiles, and index 7 becomes x = 1, y = 3.
        return { z: level.z, x: index >> level.z, y: index % 2 ** level.z };
      });
      for (const tile of tiles) {
        byTile.set(tileId(tile), []);
        // The list is still empty here; the loop below fills the same array before a request can
        // read it.
        backEnd.reply(`/api/world/tile/${tileId(tile)}`, (request) => this.tile(request, byTile.get(tileId(tile))!));
      }
    }
    for (const point of points) {
      const close = closeTile(point);
      // A tile without a list, at a level that is not served, is skipped.
      for (const tile of [close, ...ancestorsOf(close)]) byTile.get(tileId(tile))?.push(point);
    }
    backEnd.reply('/api/world/station', ({ query }) => this.station(query.id ?? ''));
    backEnd.reply('/api/world/weather', () => ({ body: weather() }));
    backEnd.reply('/api/world/search', ({ query }) => this.search(query.q ?? ''));
    backEnd.reply('/api/world/changes', () => {
      // Asking empties the list, so a second question gets nothing. A point that moved twice is in
      // it twice.
      const p = this.moved.map(packed);
      this.moved = [];
      return { body: { status: 'ok', t: Date.now(), p, gone: [] } };
    });
    backEnd.reply('/api/world/pulse', () => ({ body: this.pulse() }));
  }

  /** A station says that it is somewhere else now. */
  move(id: string, latitude: number, longitude: number): void {
    // The id has to be known, as symbol and kind come from the old point. Setting an existing key
    // keeps its place in the map, on which `pulse` relies.
    const point = { ...this.points.get(id)!, latitude, longitude, reportedAt: Date.now() };
    this.points.set(id, point);
    this.moved.push(point);
  }

  private tile({ headers }: BackEndRequest, listed: readonly WorldPoint[]) {
    const points = listed.map(({ id }) => this.points.get(id)!);
    // The newest report stands for the whole tile, so a move with a later time makes the old tag
    // invalid. An empty tile has "0".
    const etag = `"${points.reduce((newest, { reportedAt }) => Math.max(newest, reportedAt), 0)}"`;
    if (headers['if-none-match'] === etag) return { status: 304 };
    return { headers: { etag }, body: { status: 'ok', p: points.map(packed) } };
  }

  private station(id: string) {
    const point = this.points.get(id);
    if (!point) return { body: { status: 'unknown' } };
    const heard = point.reportedAt / 1000;
    // Newest first, five minutes apart; the last line is 95 minutes older than the first.
    const raw = Array.from({ length: 20 }, (_, index) => [heard - index * 300, lineOf(point, index)]);
    return { headers: { etag: `"${heard}"` }, body: { status: 'ok', station: stationOf(point), raw } };
  }

  private search(text: string) {
    const found = [...this.points.values()].filter(({ id }) => id.includes(text)).slice(0, 20);
    return { body: { status: 'ok', results: found.map(stationOf) } };
  }

  private pulse() {
    // A fortieth of the points takes its turn each second: 25 of 1000, and all of them within 40
    // seconds.
    const some = [...this.points.values()].filter((_, index) => index % 40 === Math.floor(Date.now() / 1000) % 40);
    const p = some.flatMap(({ latitude, longitude }, index) => [
      Math.round(latitude * 10),
      Math.round(longitude * 10),
      index % 60,
      index % 4,
    ]);
    return { t: Math.floor(Date.now() / 1000), p };
  }
}

function closeTile({ latitude, longitude }: WorldPoint): WorldTileAddress {
  const { z } = WORLD_TILE_LEVELS[0];
  const x = Math.floor(((longitude + 180) / 360) * 2 ** z);
  const rows = Array.from({ length: 2 ** z }, (_, y) => ({ z, x, y }));
  // Takes the first row whose southern edge lies below the point, so y has to count from north to
  // south.
  return rows.find((tile) => tileBounds(tile).south < latitude)!;
}

function packed({ id, latitude, longitude, symbol, reportedAt, object }: WorldPoint): readonly unknown[] {
  return [id, latitude, longitude, symbol, reportedAt / 1000, object ? 1 : 0];
}

function stationOf({ id, latitude, longitude, symbol, reportedAt, object }: WorldPoint): object {
  const heard = reportedAt / 1000;
  const told = { comment: 'Heard far away', status: 'QRV 145.500 MHz', path: 'TCPIP*,qAC,T2FAKE' };
  return {
    id,
    object,
    source: object ? 'Q9OWN' : id,
    lat: latitude,
    lon: longitude,
    symbol,
    ...told,
    heard,
    position: heard,
  };
}

/** It comes from the north and drives south. */
function lineOf({ id, latitude, longitude, symbol }: WorldPoint, ago: number): string {
  // Degrees and minutes without the sign, which the letter behind them tells: 50.5 with two digits
  // becomes 5030.00, -1.25 with three becomes 00115.00.
  const degrees = (value: number, digits: number) => {
    const whole = Math.floor(Math.abs(value));
    return String(whole).padStart(digits, '0') + ((Math.abs(value) - whole) * 60).toFixed(2).padStart(5, '0');
  };
  const north = latitude + ago * 0.005;
  const place = [
    degrees(north, 2),
    north < 0 ? 'S' : 'N',
    symbol![0],
    degrees(longitude, 3),
    longitude < 0 ? 'W' : 'E',
  ];
  return `${id.replace(';', '')}>APRS,TCPIP*,qAC,T2FAKE:!${place.join('')}${symbol![1]}180/030/A=000300 On the way`;
}

function weather(): object {
  // The start of the current hour, in seconds; the rows go back from it through 168 hours, a week.
  const hour = Math.floor(Date.now() / 3_600_000) * 3600;
  const hours = Array.from({ length: 168 }, (_, ago) => {
    const warmth = 50 + 12 * Math.sin((ago / 24) * 2 * Math.PI);
    return [hour - ago * 3600, 12, warmth - 3, warmth + 4, warmth, 6 + (ago % 7), 12 + (ago % 9), (ago * 17) % 360];
  });
  // The names have to follow the order of the values in a row, here and for the three added to
  // both below.
  const cols = ['t', 'n', 'tmin', 'tmax', 'tavg', 'wind', 'gust', 'dir'];
  return {
    status: 'ok',
    cols: [...cols, 'rain', 'hum', 'pres'],
    hours: hours.map((row, ago) => [...row, ago % 30 === 0 ? 12 : 0, 60 + (ago % 30), 10_130 - (ago % 50)]),
  };
}

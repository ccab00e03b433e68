/*
 * Tests the planet over real HTTP on the loopback address: a host made by withPlanet asks a
 * provider that serves ranges of built map files and, where a test wants it, a service of single
 * tiles. Tests steer the provider through sendMap and build, and see in asked what reached it. The
 * cache of tiles is common to all hosts, so beforeEach empties it and resets those three.
 */
import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { DAY_MS } from '../../foundation/time/durations';
import { applyMapCacheSize, clearMapCache, measureMapCacheBytes } from '../../native/map-cache/index.node';
import { version } from '../../package.json';
import { mapFile } from '../../scripts/map-file.mjs';
import { withPlanet } from './map-planet';

const COLUMNS = [0, 1, 2, 3, 4, 5, 6, 7];
/** In each build of the map the same tile lies elsewhere, and none where the file begins. */
const BUILDS = ['old', 'newer'].map((build, index) =>
  mapFile(
    [
      { z: 0, x: 0, y: 0, bytes: randomBytes(20_000 + index) },
      ...COLUMNS.map((x) => ({ z: 3, x, y: 0, bytes: Buffer.from(`${build} ${x}`) })),
    ],
    3,
  ),
);

const asked: IncomingMessage[] = [];
/**
 * Picks the build that is served and is its ETag too: a change makes a file opened before fail
 * with NewerMap and be opened anew.
 */
let build = 0;
let busy = 0;
let busiest = 0;

const sendPiece = ({ headers }: IncomingMessage, response: ServerResponse) => {
  const [, first, last] = /^bytes=(\d+)-(\d+)$/.exec(headers.range ?? '') ?? [];
  response.writeHead(206, { ETag: `"${build}"` }).end(BUILDS[build]!.subarray(Number(first), Number(last) + 1));
};
let sendMap = sendPiece;

const servers: ReturnType<typeof createServer>[] = [];
async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer);
  servers.push(server);
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

let provider = '';
let service = '';
beforeAll(async () => {
  provider = await serve((request, response) => {
    asked.push(request);
    busiest = Math.max(busiest, ++busy);
    response.on('close', () => busy--);
    // The delay lets requests overlap, so that busiest can tell. As sendMap is looked up when it
    // ends, a swap also reaches requests that already wait.
    setTimeout(() => sendMap(request, response), 10);
  });
  service = await serve(({ url }, response) => {
    const tiles = [`${service}/{z}/{x}/{y}?key=1`];
    response.end(url === '/tiles.json?key=1' ? JSON.stringify({ tiles }) : `service ${url}`);
  });
});
beforeEach(async () => {
  vi.restoreAllMocks();
  // Without it the clock would stay where the test before has set it, and every tile would be old.
  vi.useRealTimers();
  // Only Date stands still; the servers' delays and the limits on silence run on real timers.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Kept tiles outlive their host: left there, they would answer the next test without a word to
  // the provider.
  await clearMapCache();
  asked.length = 0;
  build = 0;
  sendMap = sendPiece;
});
afterAll(() => {
  vi.useRealTimers();
  for (const server of servers) server.close();
});

/** Answers how a window of a fresh host reads a tile: null for one that can't be had now. */
async function startHost(
  hostedUrl = '',
  planetUrl = async () => `${provider}/planet`,
): Promise<(x: number) => Promise<string | null>> {
  const page = { answer: (_: unknown, response: ServerResponse) => void response.end('the page') };
  // The method may be taken off its object, as it uses no `this`. Each host has its own Planet, so
  // one host's pause doesn't bind another.
  const host = await serve(withPlanet(page, { planetUrl, hostedUrl }).answer);
  return async (x) => {
    const answer = await fetch(`${host}/map-planet/3/${x}/0`);
    // By the Content-Encoding, fetch has already unpacked the tile, so this is its plain text.
    return answer.status === 204 ? null : answer.text();
  };
}

test('the map’s provider sees one polite guest, however many windows look at the map', async () => {
  const read = await startHost();
  // Both reads of a column share a lane, x % 4 in row 0, so the second waits and finds the tile
  // kept.
  const seen = await Promise.all([...COLUMNS, ...COLUMNS].map(read));
  expect(seen).toEqual([...COLUMNS, ...COLUMNS].map((x) => `old ${x}`));
  // The file's beginning leads to three directories, and these to the tiles.
  expect(asked).toHaveLength(1 + 3 + COLUMNS.length);
  expect(busiest).toBeLessThanOrEqual(4);
  expect(new Set(asked.map(({ headers }) => headers['user-agent']))).toEqual(new Set([`Quilvane/${version}`]));
});

test('what was seen of the map stays when there is a newer one, until that has come', async () => {
  const read = await startHost();
  expect([await read(0), await read(1)]).toEqual(['old 0', 'old 1']);
  build = 1;
  // Tile 2 comes with another ETag than the opened file had, so the file is opened again and asked
  // once more. Tile 0 is kept and asks nobody.
  expect([await read(2), await read(0)]).toEqual(['newer 2', 'old 0']);

  vi.setSystemTime(Date.now() + 31 * DAY_MS);
  // After 31 days the tile is past the 30 for which it is fresh: it is still answered at once, and
  // fetched behind that answer, hence the poll below.
  expect(await read(0)).toBe('old 0');
  await expect.poll(() => read(0)).toBe('newer 0');
  sendMap = (_, response) => response.destroy();
  expect([await read(0), await read(1), await read(3)]).toEqual(['newer 0', 'old 1', null]);
});

test('only the limit takes from what is kept: first what was not looked at for longest', async () => {
  const read = await startHost();
  for (const x of [0, 1, 2, 0]) await read(x);
  const size = (await measureMapCacheBytes())! / 3;
  // The limit is given in mebibytes and outlasts this test, so a roomy one is set again at its
  // end.
  await applyMapCacheSize((2 * size) / 1024 / 1024);
  expect(await measureMapCacheBytes()).toBe(2 * size);
  sendMap = (_, response) => response.destroy();
  expect([await read(0), await read(1), await read(2)]).toEqual(['old 0', null, 'old 2']);
  await applyMapCacheSize(250);
});

test.each<[string, typeof sendMap]>([
  ['has moved away', (_, response) => response.writeHead(404).end()],
  ['is out of order', (_, response) => response.writeHead(500).end()],
  ['sends the whole world', (_, response) => response.writeHead(200).end(BUILDS[0])],
  [
    'breaks off',
    (_, response) => response.writeHead(206, { 'Content-Length': 9 }).write('PMT', () => response.destroy()),
  ],
  ['sends too little', (_, response) => response.writeHead(206).end('PMT')],
  ['is the login page of a hotel', (_, response) => response.writeHead(302, { Location: service }).end()],
])('a provider that %s is left alone for half a minute, and the service beside it stands in', async (_, answer) => {
  const [read, readBoth] = [await startHost(), await startHost(`${service}/tiles.json?key=1`)];
  sendMap = answer;
  expect([await read(0), await read(1), await readBoth(2)]).toEqual([null, null, 'service /3/2/0?key=1']);
  const before = asked.length;
  expect(await read(3)).toBeNull();
  expect(asked).toHaveLength(before);
  sendMap = sendPiece;
  const halfAMinuteOn = performance.now() + 30_000;
  vi.spyOn(performance, 'now').mockReturnValue(halfAMinuteOn);
  // Tile 2 comes from the cache: the other host kept the service's tile there under the same name,
  // though this host has no service.
  expect([await read(0), await read(2)]).toEqual(['old 0', 'service /3/2/0?key=1']);
});

test('over a weak phone a map does without its streets at first, and the next one has them', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const read = await startHost();
  let arrive = () => {};
  sendMap = (...asked) => {
    arrive = () => sendPiece(...asked);
  };
  const first = read(0);
  await expect.poll(() => asked.length).toBe(1);
  // This ends the wait in openInTime but not the request itself, which may stay silent for 20,000
  // ms while the file is opened.
  await vi.advanceTimersByTimeAsync(8000);
  expect([await first, await read(0)]).toEqual([null, null]);
  sendMap = sendPiece;
  // The late opening is still taken over and ends the pause, so the next read needn't wait out the
  // half minute.
  arrive();
  await expect.poll(() => read(0)).toBe('old 0');
});

test('a back-end that takes long to name the provider takes nothing from the time that the provider has', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const planetUrl = vi.fn(() => new Promise<string>((name) => setTimeout(name, 8000, `${provider}/planet`)));
  const read = await startHost('', planetUrl);
  const first = read(0);
  await expect.poll(() => planetUrl.mock.calls.length).toBe(1);
  // The provider's own 8000 ms start once its address is known; counted from the first read, they
  // would be used up here.
  await vi.advanceTimersByTimeAsync(8000);
  expect(await first).toBe('old 0');
});

test('a tile that unpacks to more than any map holds stays out, and its neighbours come', async () => {
  const tiles = [Buffer.alloc(20_000_000), Buffer.from('street')].map((bytes, x) => ({ z: 3, x, y: 0, bytes }));
  BUILDS[2] = mapFile(tiles);
  build = 2;
  const read = await startHost();
  // Tile 0 has 20,000,000 bytes where 16,777,216 may be unpacked. For it tile() gives null instead
  // of throwing, so no pause starts and tile 1 can be fetched.
  expect([await read(0), await read(1)]).toEqual([null, 'street']);
});

/*
 * Reads map pieces through a host whose provider answers only when told to. `asked` keeps what
 * reached the provider and `waiting` the answers still due, which shows how many requests are open
 * at once and which reads the cache served. The steps of the test build on the cache and counts
 * that earlier ones left.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { applyMapCacheSize, measureMapCacheBytes } from '../native/map-cache/index.node';
import { version } from '../package.json';
import { withPlanet } from './map-planet';

const asked: IncomingMessage[] = [];
const waiting: ServerResponse[] = [];
let build = 'first';
const provider = createServer((request, response) => {
  asked.push(request);
  waiting.push(response);
});
/**
 * The address is a function because the provider has no port until beforeAll has it listen.
 */
const page = withPlanet({ answer: (_, response) => void response.end('the page') }, async () => addressOf(provider));
const host = createServer(page.answer);

beforeAll(() =>
  Promise.all([provider, host].map((server) => new Promise<void>((up) => server.listen(0, '127.0.0.1', up)))),
);
afterAll(() => void host.close());

const addressOf = (server: typeof host) => `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

/** The tenth piece of a thousand bytes, and so on. */
async function read(piece: number): Promise<readonly [status: number, bytes: number]> {
  const headers = { Range: `bytes=${piece}000-${piece}999` };
  const answer = await fetch(`${addressOf(host)}/map-planet`, { headers });
  return [answer.status, (await answer.arrayBuffer()).byteLength];
}

function provide(): void {
  for (const response of waiting.splice(0)) response.writeHead(206, { ETag: `"${build}"` }).end(Buffer.alloc(1000));
}

test('the map’s provider sees one polite guest, and what it gave stays', async () => {
  // Eight reads of six pieces: four requests go out, two follow once those are answered, and the
  // repeated 1 and 2 cost none.
  const windows = Promise.all([1, 2, 3, 4, 5, 6, 1, 2].map(read));
  await expect.poll(() => waiting.length).toBe(4);
  provide();
  await expect.poll(() => waiting.length).toBe(2);
  provide();
  expect(await windows).toEqual(Array(8).fill([206, 1000]));
  expect(asked.map(({ headers }) => headers.range)).toHaveLength(6);
  expect(asked[0]!.headers['user-agent']).toBe(`Quilvane/${version}`);

  // Room for two: those that were looked at last.
  await read(3);
  await applyMapCacheSize(2000 / 1024 / 1024);
  expect(await measureMapCacheBytes()).toBe(2000);
  expect(await read(3)).toEqual([206, 1000]);
  expect(asked).toHaveLength(6);

  // Pieces of the next build don't fit to those of this one.
  build = 'second';
  // Not awaited yet: the answer comes only after `provide`, so waiting here would never end.
  const next = read(7);
  await expect.poll(() => waiting.length).toBe(1);
  provide();
  await next;
  expect(await measureMapCacheBytes()).toBe(1000);

  provider.closeAllConnections();
  await new Promise((closed) => provider.close(closed));
  // Piece 7 comes from the cache; piece 3 went with the first build, and no provider is left to
  // ask for it.
  expect([await read(7), await read(3)]).toEqual([
    [206, 1000],
    [204, 0],
  ]);
});

/*
 * Checks, against one fake back-end shared by both tests, what the world client makes of each kind
 * of reply and which queries and headers it sends. The list of requests is not emptied in between,
 * so the second test has to leave out the tile requests of the first.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type BackEndReply, FakeBackEnd } from '../../test/fake-back-end';
import { createWorldClient } from './world-client';

const backEnd = new FakeBackEnd();
beforeAll(() => backEnd.start());
afterAll(() => backEnd.stop());

const TILE = '/api/world/tile/6/1/2';
const ADDRESS = { z: 6, x: 1, y: 2 };
/**
 * The base URL ends in two slashes while replies are registered under paths with one, so requests
 * only match if joining them drops the extra ones. Null stands for having no install; undefined
 * takes the default headers.
 */
const client = (headers: Readonly<Record<string, string>> | null = { authorization: 'Bearer 1' }, timeoutMs?: number) =>
  createWorldClient({ baseUrl: `${backEnd.url}//`, auth: async () => headers, timeoutMs });

test.each<[string, BackEndReply, object | null]>([
  ['an answer', { headers: { etag: 'W/"5"' }, body: [1] }, { kind: 'ok', body: [1], etag: 'W/"5"' }],
  ['one without a tag', { body: {} }, { kind: 'ok', body: {}, etag: null }],
  ['nothing new', { status: 304 }, { kind: 'not-modified' }],
  ['no JSON', { status: 200 }, null],
  ['an error', { status: 500, body: {} }, null],
  ['a broken connection', 'break', null],
  ['silence', 'silence', null],
])('%s', async (_, reply, answer) => {
  backEnd.reply(TILE, reply);
  expect(await client(undefined, reply === 'silence' ? 1 : undefined).tile(ADDRESS, null)).toEqual(answer);
});

test('an install asks in its own name for what has changed, and not at all without one', async () => {
  for (const path of ['station', 'changes']) backEnd.reply(`/api/world/${path}`, { body: {} });
  const { station, changes } = client();
  await station(';NET & 1', '"5"');
  // Null leaves the cursor out, -5.7 is floored to -6 and raised to 0, and 99.9 becomes 99.
  for (const since of [null, -5.7, 99.9]) await changes([ADDRESS, { z: 6, x: 3, y: 4 }], since);
  // Without an install the client returns before asking, so the list below has no entry for the
  // pulse.
  expect(await client(null).pulse()).toBeNull();
  const asked = backEnd.requests.filter(({ path }) => path !== TILE);
  expect(asked.map(({ query }) => query)).toEqual([
    { id: ';NET & 1' },
    { tiles: '6/1/2,6/3/4' },
    { tiles: '6/1/2,6/3/4', since: '0' },
    { tiles: '6/1/2,6/3/4', since: '99' },
  ]);
  expect(asked[0]?.headers).toMatchObject({ authorization: 'Bearer 1', 'if-none-match': '"5"' });
});

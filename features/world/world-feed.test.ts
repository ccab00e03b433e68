/*
 * Runs the live feed with a real client, a fake back-end and a test store, and follows tiles,
 * details and searches through fresh, stale and unanswered requests. Each test gets a new store
 * and a running feed, while the back-end is shared and has its list of requests emptied. A second
 * feed on the same store stands for a window opened later: its memory is empty, so what it shows
 * without an answer must have been saved.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { clearAppLog, readAppLog } from '../../foundation/logs/app-log';
import type { AprsStore, WorldTileAddress } from '../../storage';
import { type BackEndReply, FakeBackEnd } from '../../test/fake-back-end';
import { openTestStore } from '../../test/test-store';
import { createWorldClient } from './world-client';
import { LiveWorldFeed } from './world-feed';

const MINUTE = 60_000;
const START = Date.UTC(2031, 3, 9, 12);
const TILE = { z: 6, x: 33, y: 21 };
const WIDE = { z: 3, x: 4, y: 2 };

const backEnd = new FakeBackEnd();
let store: AprsStore;
let feed: LiveWorldFeed;

beforeAll(() => backEnd.start());
afterAll(() => backEnd.stop());
beforeEach(async () => {
  // Only Date is faked. Timers and requests run for real, so polling works while the age of a tile
  // changes only through setSystemTime.
  vi.useFakeTimers({ toFake: ['Date'], now: START });
  store = await openTestStore();
  feed = newFeed();
  backEnd.requests.length = 0;
  clearAppLog();
});
afterEach(async () => {
  vi.useRealTimers();
  await store.close();
});

/** What a window has once it is opened. */
function newFeed(): LiveWorldFeed {
  const client = createWorldClient({ baseUrl: `${backEnd.url}/`, auth: () => ({ authorization: 'Bearer 1' }) });
  const feed = new LiveWorldFeed(store.world, client);
  // Without run the feed would skip its queued tile writes, and the tests that read them back from
  // the store would fail.
  onEnd(feed.run());
  return feed;
}

const ends: (() => void)[] = [];
const onEnd = (end: () => void) => void ends.push(end);
afterEach(() => {
  // Taking the functions out of the list while walking it keeps a feed from being ended again
  // after the next test.
  for (const end of ends.splice(0)) end();
});

const pathOf = ({ z, x, y }: WorldTileAddress) => `/api/world/tile/${z}/${x}/${y}`;
const body = (...ids: string[]) => ({ status: 'ok', p: ids.map((id) => [id, 50, 8, '/>', START / 1000, 0]) });
const idsOf = async (of: LiveWorldFeed, address: WorldTileAddress) =>
  (await of.operations.standIns([address])).map(({ points }) => points.map(({ id }) => id));
/**
 * Cuts off all up to the log's area name and replaces durations, the two parts of a line that
 * differ from run to run.
 */
const logged = () => readAppLog().map((line) => line.replace(/^.* map +/, '').replace(/\d+ ms/g, 'N ms'));

test('a tile is fetched once while it is fresh, then only if it has changed, and outlasts the window', async () => {
  backEnd.reply(pathOf(TILE), ({ headers }) =>
    headers['if-none-match'] === '"1"' ? { status: 304 } : { headers: { etag: '"1"' }, body: body('Q1') },
  );
  const { refreshTiles } = feed.operations;
  await refreshTiles([TILE], { log: true });
  // Nothing is stale here, so the refresh returns before it writes a log line, even with log set.
  // That is why only two lines are expected below.
  await refreshTiles([TILE], { log: true });
  expect(backEnd.requests).toHaveLength(1);
  expect(await idsOf(feed, TILE)).toEqual([['Q1']]);

  vi.setSystemTime(START + 5 * MINUTE);
  // Five minutes is too old for a tile at this level, but not while live changes come in. Only the
  // second call asks, and it sends the tag it knows.
  await refreshTiles([TILE], { live: true });
  await refreshTiles([TILE], { log: true });
  expect(backEnd.requests.map(({ headers }) => headers['if-none-match'])).toEqual([undefined, '"1"']);
  expect(logged()).toEqual([
    'world: asked 1 of 1 tiles at level 6, 1 new with 1 stations, 0 unchanged, first after N ms, done after N ms',
    'world: asked 1 of 1 tiles at level 6, 0 new with 0 stations, 1 unchanged, done after N ms',
  ]);

  // Writes are queued and not awaited by the refresh, so the store has to be polled before a new
  // feed can be expected to find the tile.
  await expect.poll(() => store.world.tiles([TILE], 0)).toMatchObject([{ fetchedAt: START + 5 * MINUTE }]);
  expect(await idsOf(newFeed(), TILE)).toEqual([['Q1']]);
});

test('without an answer no further tile is asked for, and what is saved is shown until there is one again', async () => {
  backEnd.reply(pathOf(WIDE), { body: { ...body('Q1'), c: [[50, 8, 12]] } });
  await feed.operations.refreshTiles([WIDE]);
  // These 36 tiles lie inside the wide one: three levels up, x 32 to 37 divided by 8 gives 4, and
  // y 16 to 21 gives 2.
  const close = Array.from({ length: 36 }, (_, index) => ({
    z: 6,
    x: 32 + (index % 6),
    y: 16 + Math.floor(index / 6),
  }));
  for (const address of close) backEnd.reply(pathOf(address), 'break');
  await feed.operations.refreshTiles(close);
  // One request was for the wide tile. Each of the four workers then sent one that broke, and none
  // took a second.
  expect([backEnd.requests.length, feed.state.get().online]).toEqual([5, false]);
  // The wider tile stands in for the one that holds its station.
  const shown = await feed.operations.standIns(close);
  expect(shown.flatMap(({ points }) => points.map(({ id }) => id))).toEqual(['Q1']);
  expect(shown.flatMap(({ clusters }) => clusters)).toHaveLength(1);
  // Asked again, it is the same, so that nothing is laid out anew.
  expect((await feed.operations.standIns(close)).every((tile, index) => tile === shown[index])).toBe(true);

  for (const address of close) backEnd.reply(pathOf(address), { body: body() });
  await feed.operations.refreshTiles(close);
  // The failed refresh is logged although it didn't ask for it; the later one that succeeds adds
  // only the line about the server answering again.
  expect(logged()).toEqual([
    'world: the server did not answer, showing what is saved',
    'world: asked 36 of 36 tiles at level 6, 0 new with 0 stations, 0 unchanged, then no answer, done after N ms',
    'world: the server is answering again',
  ]);
});

test('a view that has moved on doesn’t wait for the tiles of the last one', async () => {
  const tiles = Array.from({ length: 12 }, (_, x) => ({ z: 6, x, y: 0 }));
  const next = tiles.slice(-1);
  let moved: Promise<void> | undefined;
  for (const address of tiles) {
    backEnd.reply(pathOf(address), () => {
      // The first request to arrive starts the next refresh in the middle of this one. The others
      // find the promise already set.
      moved ??= feed.operations.refreshTiles(next);
      return { body: body() };
    });
  }
  await feed.operations.refreshTiles(tiles);
  await moved;
  // At most four requests of the first refresh were under way when the view moved, and the second
  // adds one.
  expect(backEnd.requests.length).toBeLessThanOrEqual(5);
  expect(backEnd.to(pathOf(next[0]!))).toHaveLength(1);
});

test('a station is asked about every five minutes, and remembered for when nobody answers', async () => {
  const station = { id: 'Q1', heard: START / 1000 };
  const hours = { status: 'ok', cols: ['t', 'tavg'], hours: [[START / 1000, 60]] };
  // The first reply carries a tag, the second confirms it, and once the list is empty the
  // connection breaks.
  const replies: BackEndReply[] = [{ headers: { etag: '"1"' }, body: { status: 'ok', station } }, { status: 304 }];
  backEnd.reply('/api/world/station', () => replies.shift() ?? 'break');
  backEnd.reply('/api/world/weather', { body: hours });
  const { detail, weather } = feed.operations;
  // A page and its header ask at once.
  expect((await Promise.all([detail('Q1'), detail('Q1')]))[1]?.detail.station.id).toBe('Q1');
  expect((await weather('Q1'))?.hours).toMatchObject([{ tempAvg: 60 }]);
  vi.setSystemTime(START + 4 * MINUTE);
  await detail('Q1');
  expect(backEnd.to('/api/world/station')).toHaveLength(1);

  vi.setSystemTime(START + 5 * MINUTE);
  expect((await detail('Q1'))?.fetchedAt).toBe(START + 5 * MINUTE);
  vi.setSystemTime(START + 11 * MINUTE);
  // The copy is six minutes old and the server fails, so the new feed returns it with the time of
  // its last confirmation.
  expect((await newFeed().operations.detail('Q1'))?.fetchedAt).toBe(START + 5 * MINUTE);
  expect(backEnd.to('/api/world/station').map(({ headers }) => headers['if-none-match'])).toEqual([
    undefined,
    '"1"',
    '"1"',
  ]);
  expect(await detail('Q2')).toBeNull();
});

test('a search that the server doesn’t answer looks through what is saved', async () => {
  backEnd.reply(pathOf(TILE), { body: body('Q1', 'Q2', ';Q1NET') });
  await feed.operations.refreshTiles([TILE]);
  await expect.poll(() => feed.operations.recent(0, 9)).toHaveLength(3);
  // Q8 has no time at which it was heard and is missing from the result.
  backEnd.reply('/api/world/search', { body: { status: 'ok', results: [{ id: 'Q7', heard: 1 }, { id: 'Q8' }] } });
  expect((await feed.operations.search(' q ')).map(({ id }) => id)).toEqual(['Q7']);
  expect(backEnd.requests.at(-1)?.query).toEqual({ q: 'Q' });
  backEnd.reply('/api/world/search', 'break');
  // The fallback compares names, not ids, so ;Q1NET is found as Q1NET.
  expect((await feed.operations.search('q1')).map(({ name }) => name).sort()).toEqual(['Q1', 'Q1NET']);
  expect(await feed.operations.search('  ')).toEqual([]);
});

/*
 * Checks that a room's history survives a station out of reach and reads that overlap. The back
 * end and the clock are mocks. Rooms stay in the client's memory between tests, so each test takes
 * a group of its own.
 */
import { expect, test, vi } from 'vitest';
import { olderRoomHistory, refreshRoomHistory } from './room-client';

/**
 * vi.mock is lifted above the imports, so the mocks its factories use have to be hoisted as well.
 */
const askBackEnd = vi.hoisted(() => vi.fn<(path: string) => Promise<object>>());
vi.mock('../../../foundation/remote/back-end', () => ({ askBackEnd }));
const uptime = vi.hoisted(() => vi.fn(() => 0));
vi.mock('../../../foundation/time/uptime', () => ({ uptime }));
const auth = () => ({});

test('a room whose station is out of reach is read another time', async () => {
  const outOfReach = () => Promise.reject(new Error('The connection to the station was lost'));
  await expect(refreshRoomHistory(outOfReach, 'HIKERS', null)).resolves.toBeNull();
});

test('earlier posts that come while the newest are read again stay', async () => {
  askBackEnd.mockImplementation(async (path) => {
    const at = path.includes('before') ? 100 : 200;
    await new Promise((answered) => setTimeout(answered, path.includes('before') ? 0 : 20));
    const body = { status: 'ok', now: 300, reach: 1, more: true, posts: [{ at, from: 'Q1ABC', text: 'Hello' }] };
    return { status: 200, ok: true, body };
  });
  await refreshRoomHistory(auth, 'HOTG', null);
  // A refresh within 60 seconds of the last gives back what is held; at exactly 60,000 it asks
  // again.
  uptime.mockReturnValue(60_000);
  // Left running on purpose: its answer takes 20 ms, and the older page is asked for meanwhile.
  // The room's queue runs the two in turn, so neither overwrites the other's posts.
  const refreshed = refreshRoomHistory(auth, 'HOTG', null);
  const older = await olderRoomHistory(auth, 'HOTG');
  expect(older?.posts.map(({ at }) => at)).toEqual([100, 200]);
  await refreshed;
  expect((await refreshRoomHistory(auth, 'HOTG', null))?.posts).toHaveLength(2);
});

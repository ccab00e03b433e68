/*
 * Sets the free space of the disk by hand and watches which packets a test store gives up and
 * which optional writes it puts off. The first test passes the free space straight to `make`; the
 * second changes what the mocked `diskRoom` answers and opens the same store several times.
 */
import { expect, test, vi } from 'vitest';
import { openTestStore, received } from '../test/test-store';
import { NEWER_KEPT_KEY } from './sql';
import { queryNumber } from './sql-values';

/**
 * The mock reads this at every call, so a test can fill or empty the disk between two steps.
 */
let freeOnDisk = 1e12;
vi.mock('../native/disk-room', () => ({ diskRoom: async () => freeOnDisk }));

test('a log that has filled its disk takes new packets in the place of the oldest ones', async () => {
  const store = await openTestStore();
  let at = Date.UTC(2031, 3, 9);
  const hear = async (count: number) => {
    const heard = Array.from({ length: count }, () => received(`Q0WX>APRS,WIDE1-1:>Report ${++at}`, at));
    await store.ingestAll(heard.map(([packet, meta]) => ({ packet, meta })));
  };
  await hear(8000);
  const gone = await store.room.make(0);
  expect(gone).toBeGreaterThan(1000);
  expect(gone).toBeLessThan(4000);
  const [oldest] = (await store.packets.list({ limit: 8000 })).slice(-1);
  // The first packet was heard at `at - 8000 + 1`. With 2000 gone, the oldest one left is the
  // 2001st.
  expect(oldest?.receivedAt).toBe(at - 8000 + gone + 1);
  const fileSize = () => queryNumber(store.db, 'PRAGMA page_count');
  const full = await fileSize();
  await hear(1000);
  expect(await fileSize()).toBe(full);
  // 1e9 bytes are more than the 32 MiB wanted at most, so no batch is deleted.
  expect(await store.room.make(1e9)).toBe(0);
  await store.close();
});

test('an index that a new version brings, and the copy that an older one makes, wait for room on the disk', async () => {
  const store = await openTestStore();
  const { db, settings } = store;
  const openAs = async (version: number) => {
    await db.execute("UPDATE meta SET value = ? WHERE key = 'schema_version'", [String(version)]);
    await store.open();
  };
  const indexes = () => queryNumber(db, "SELECT count(*) FROM sqlite_master WHERE name = 'idx_packets_addressee'");
  await db.execute('DROP INDEX idx_packets_addressee');
  freeOnDisk = 10_000;
  // At 35 no step is left to run, yet opening still tries the indexes.
  await openAs(35);
  expect(await indexes()).toBe(0);
  await openAs(99);
  expect(await settings.getJson(NEWER_KEPT_KEY, null)).toBeNull();
  freeOnDisk = 1e12;
  await openAs(99);
  expect(await settings.getJson(NEWER_KEPT_KEY, null)).toMatch(/version-99$/);
  await openAs(35);
  expect(await indexes()).toBe(1);
  await store.close();
});

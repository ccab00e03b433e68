import { expect, test } from 'vitest';
import { openTestStore, received } from '../test/test-store';
import { queryNumber } from './sql-values';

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
  expect(oldest?.receivedAt).toBe(at - 8000 + gone + 1);
  const fileSize = () => queryNumber(store.db, 'PRAGMA page_count');
  const full = await fileSize();
  await hear(1000);
  expect(await fileSize()).toBe(full);
  expect(await store.room.make(1e9)).toBe(0);
  await store.close();
});

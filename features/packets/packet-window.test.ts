import { expect, test } from 'vitest';
import type { StoredPacket } from '../../storage';
import { mergeWindow } from './merge-window';
import { PacketWindow } from './packet-window';
import { createSerialRefresh } from './serial-refresh';

/**
 * Packet 41 came in at 41,000 ms, so a `since` or a cutoff can be read as an id. The cast is
 * needed because only some fields are filled.
 */
const packet = (id: number, change: Partial<StoredPacket> = {}) =>
  ({ id, receivedAt: id * 1000, path: '', handled: [], copies: 0, ...change }) as unknown as StoredPacket;
/** The newest first. */
const packets = (to: number, from = 1) => Array.from({ length: to - from + 1 }, (_, i) => packet(to - i));

test('joins new packets to those that are held, and keeps the records of what is the same', () => {
  const held = packets(100);
  // Packet 41 lies exactly on `since` and is part of the answer. Packet 99 differs by one copy, so
  // it has to replace the held record.
  const fresh = [packet(101), ...packets(100, 41).map((row) => (row.id === 99 ? { ...row, copies: 1 } : row))];
  const bounds = { since: 41_000, limit: 5000 };
  const merged = mergeWindow(held, fresh, bounds)!;
  expect(merged.map(({ id }) => id)).toEqual(packets(101).map(({ id }) => id));
  expect(merged.filter((row) => !held.includes(row)).map(({ id }) => id)).toEqual([101, 99]);

  // The fresh rows are new objects with equal content, and still the held array itself comes back.
  expect(mergeWindow(held, packets(100, 41), bounds)).toBe(held);
  // Packet 1, at 1000, falls before the cutoff; packet 2, exactly on it, stays: 99 of 100.
  expect(mergeWindow(held, packets(100, 41), { ...bounds, cutoff: 2000 })).toHaveLength(99);
  expect(mergeWindow(held, fresh, { ...bounds, limit: 70 })).toHaveLength(70);
});

test.each([
  ['nothing is held', [], packets(3)],
  ['the newest packet is gone', packets(3), packets(2)],
  ['one in between is gone', packets(3), [packet(3), packet(1)]],
  ['the answer was cut off', packets(3), packets(14, 5)],
])('reads the window as a whole when %s', (_, held, fresh) => {
  // Null makes `readRows` read everything from the cutoff. In the last case ten rows fill the
  // limit and end at packet 5, while the held ones begin at 3, so packet 4 could be missed.
  expect(mergeWindow(held, fresh, { since: 0, limit: 10 })).toBeNull();
});

test('however often it is asked during a run, one run follows, with what was asked for last', async () => {
  const runs: { value: string; current: () => boolean; end: (failure?: Error) => void }[] = [];
  const failures: unknown[] = [];
  const refresh = createSerialRefresh<string>(
    (value, current) =>
      new Promise((resolve, reject) => {
        runs.push({ value, current, end: (failure) => (failure ? reject(failure) : resolve()) });
      }),
    (error) => failures.push(error),
  );
  for (const value of ['a', 'b', 'c']) refresh.request(value);
  // Only `a` has started, and it is already unwanted because `c` is the latest value by now.
  expect(runs.map(({ value, current }) => [value, current()])).toEqual([['a', false]]);
  // A failed run must not block the queue: `c` starts although `a` was rejected.
  runs[0]?.end(new Error('disk'));
  await expect.poll(() => runs.map(({ value }) => value)).toEqual(['a', 'c']);
  expect(failures).toEqual([new Error('disk')]);
  expect(runs[1]?.current()).toBe(true);
  // `d` is waiting when the queue is disposed, so ending the second run must not start a third.
  refresh.request('d');
  refresh.dispose();
  expect(runs[1]?.current()).toBe(false);
  runs[1]?.end();
  await new Promise((resolve) => setTimeout(resolve));
  expect(runs).toHaveLength(2);
});

test('reads the newest minute again and asks for new copies alone, until more is wanted', async () => {
  const asked: unknown[] = [];
  let log = packets(200).map((row) => (row.id === 150 ? { ...row, copies: 1 } : row));
  const window = new PacketWindow(
    {
      listPackets: async ({ since } = {}) => {
        asked.push(since);
        return log.filter(({ receivedAt }) => receivedAt >= (since ?? 0));
      },
      listReceptionGaps: async () => [],
      copiesFor: async (ids) => {
        asked.push(ids);
        // One copy in the list matches `copies: 1`, so the next refresh finds nothing to ask for.
        return new Map(ids.map((id) => [id, [{ id: 1, packetId: id }] as never]));
      },
    },
    () => 201_000,
  );
  window.start();
  const content = async (maxAgeMin: number | null, asks: number, imports = 0) => {
    window.request({ maxAgeMin, imports, everyCopy: true });
    await expect.poll(() => asked.length).toBe(asks);
    // The last question is noted before its answer is published, so the run needs a moment to
    // finish.
    await new Promise((resolve) => setTimeout(resolve));
    return window.content.get();
  };
  const first = await content(null, 2);
  log = [packet(201), ...log];
  const second = await content(null, 3);
  // First everything, then the copies of 150, then from 60,000 ms before packet 200.
  expect(asked).toEqual([undefined, [150], 140_000]);
  expect(second.rows).toHaveLength(201);
  expect(second.rows?.slice(1).every((row, i) => row === first.rows?.[i])).toBe(true);
  expect(second.copies).toBe(first.copies);

  // So soon after the whole minute, only its end is read again.
  await content(null, 4);
  // The whole reread returned 62 packets, so the next is due at 201,062. The clock still says
  // 201,000, hence 201,000 − 2000.
  expect(asked.at(-1)).toBe(199_000);
  expect((await content(1, 5)).rows).toHaveLength(61);

  // A clock that was ahead.
  log = [packet(4000), ...log];
  await content(1, 6);
  await content(1, 7);
  // Packet 4000 is now the newest held, but the clock caps its time; otherwise the read would
  // begin at 3,998,000 and miss what comes in now.
  expect(asked.at(-1)).toBe(199_000);
  await content(1, 8, 1);
  // A changed import count drops the held rows, so the read starts at the cutoff, 201,000 −
  // 60,000.
  expect(asked.at(-1)).toBe(141_000);
});

test.each([
  ['a few', 7],
  ['more than are read at once', 600],
])('reads every packet of a long log when %s came in the same moment', async (_, together) => {
  // With 600 in one moment, the second page adds only packet 1300 and the third adds nothing.
  // Paging by time can't get further, so the rows are then read in one answer.
  const log = packets(1800).map((row) => ({ ...row, receivedAt: Math.floor(row.id / together) }));
  const window = new PacketWindow({
    listPackets: async ({ until = Number.POSITIVE_INFINITY, limit } = {}) =>
      log.filter(({ receivedAt }) => receivedAt <= until).slice(0, limit),
    listReceptionGaps: async () => [],
    copiesFor: async () => new Map(),
  });
  window.start();
  window.request({ maxAgeMin: null, imports: 0, everyCopy: false });
  await expect.poll(() => window.content.get().rows).toEqual(log);
});

test('a screen that has gone has the station read no more of a long log', async () => {
  const log = packets(1800);
  const asked: unknown[] = [];
  const window = new PacketWindow({
    async listPackets({ limit } = {}) {
      asked.push(limit);
      // Stopping during the first page makes `current` false before the second; the full log would
      // take four pages.
      window.stop();
      return log.slice(0, limit);
    },
    listReceptionGaps: async () => [],
    copiesFor: async () => new Map(),
  });
  window.start();
  window.request({ maxAgeMin: null, imports: 0, everyCopy: false });
  await new Promise((resolve) => setTimeout(resolve));
  expect(asked).toHaveLength(1);
});

/*
 * Checks the log in memory against a file that is only an array: how both are kept short, and what
 * becomes of the lines when loading is late or writing fails.
 */
import { expect, test, vi } from 'vitest';
import { type LogSink, PersistentLog } from './persistent-log';

/** A log file in memory. */
function fileOf(lines: string[]): LogSink & { lines: string[] } {
  return {
    lines,
    load: () => [...lines],
    append: (line) => void lines.push(line),
    // Changes the array in place, because the tests go on looking at the same one.
    rewrite: (kept) => void lines.splice(0, lines.length, ...kept),
  };
}

test('the file is cut back when it would hold twice what the log holds, and never sees unkept lines', () => {
  const file = fileOf(['a', 'b', 'c', 'd', 'e']);
  const log = new PersistentLog(file, 3);
  expect(log.lines()).toEqual(['c', 'd', 'e']);
  log.note('f');
  log.note('from the internet', false);
  expect(file.lines).toEqual(['a', 'b', 'c', 'd', 'e', 'f']);
  // The file holds 6 lines, twice the capacity of 3, so this note rewrites it from the ring and
  // leaves out the unkept line.
  log.note('g');
  expect(log.lines()).toEqual(['f', 'from the internet', 'g']);
  expect(file.lines).toEqual(['f', 'g']);
});

test('a file that can’t be cut back goes on growing, and is tried again only after as many lines more', () => {
  const file = fileOf(['a', 'b', 'c', 'd']);
  const rewrite = vi.fn(() => {
    throw new Error('EBUSY');
  });
  const log = new PersistentLog({ ...file, rewrite }, 2);
  for (const line of ['e', 'f', 'g']) log.note(line);
  // The 4 loaded lines are already twice the capacity, so 'e' sets off the rewrite that fails and
  // is missing here. The count was put to 2 beforehand, which leaves room to append 'f' and 'g'.
  expect(file.lines).toEqual(['a', 'b', 'c', 'd', 'f', 'g']);
  expect(rewrite).toHaveBeenCalledOnce();
});

test('lines noted while the file is still being read come after it, once', async () => {
  const file = fileOf(['old']);
  const log = new PersistentLog({ ...file, load: async () => ['old'] }, 10);
  // Appended to the file at once; the loaded lines arrive a microtask later and are put in front
  // of it in memory.
  log.note('new');
  await Promise.resolve();
  expect(log.lines()).toEqual(['old', 'new']);
  expect(file.lines).toEqual(['old', 'new']);
});

test('a remote sender cannot write entries of his own', () => {
  const file = fileOf([]);
  new PersistentLog(file, 10).note('rx DL1ABC>APRS:hello\r\n\r2025-01-01 00:00:00.000 tx forged\n');
  expect(file.lines).toEqual(['rx DL1ABC>APRS:hello 2025-01-01 00:00:00.000 tx forged ']);
});

test('a full disk costs the file its lines, not the log', () => {
  const full = () => {
    throw new Error('ENOSPC');
  };
  const log = new PersistentLog({ load: full, append: full, rewrite: full }, 2);
  for (const line of ['a', 'b', 'c', 'd', 'e', 'f']) log.note(line);
  expect(log.lines()).toEqual(['e', 'f']);
});

/*
 * Gives the same directory bytes to findEntry and to the reader of the pmtiles library, which must
 * agree on each id asked for. A second test hands findEntry a count that its bytes can't hold.
 */
import { type Entry, findTile, ResolvedValueCache } from 'pmtiles';
import { expect, test } from 'vitest';
import { directoryOf } from '../../scripts/map-file.mjs';
import { findEntry } from './distant-map';

test('a tile is found in a directory as the reader of map files finds it', async () => {
  // Tiles that lie apart or share their bytes, runs of them, and other directories.
  const entries: { readonly id: number; readonly run: number; readonly at: number; readonly length: number }[] = [];
  for (let id = 5, at = 0, step = 1; entries.length < 500; step = (step * 7) % 31) {
    entries.push({ id, run: step % 5, at, length: 100 * step });
    // Ids must rise even past a directory, whose run is 0: step 5 moves id by 0 + 2 + 1 = 3.
    id += (step % 5) + (step % 3) + (step % 5 === 0 ? 1 : 0);
    at = step % 4 === 0 ? 0 : at + 100 * step;
  }
  const directory = Uint8Array.from(directoryOf(entries));
  const reader = new ResolvedValueCache(1, false, async (bytes) => bytes);
  const source = { getKey: () => '', getBytes: async () => ({ data: directory.buffer }) };
  const read: Entry[] = await reader.getDirectory(source, 0, directory.length, {} as never);
  for (let id = 0; id < entries.at(-1)!.id + 10; id++) {
    const known = findTile(read, id);
    const wanted = known && { offset: known.offset, length: known.length, isDirectory: known.runLength === 0 };
    expect(findEntry(directory, id)).toEqual(wanted);
  }
});

test('a damaged directory is refused, however many entries it claims to have', () => {
  // The first seven bytes read as a count of 2^49 − 1, far more than ten bytes can hold, so it
  // throws before it loops over them.
  expect(() => findEntry(Uint8Array.of(255, 255, 255, 255, 255, 255, 127, 1, 1, 1), 5)).toThrow('damaged');
});

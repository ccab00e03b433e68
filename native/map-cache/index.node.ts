import { mkdir, readdir, readFile, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { TaskQueue } from '../../foundation/task-queue';
import { dataFolder } from '../data-folder';
import { freeBytes } from '../downloads/disk';
import { STORAGE_HEADROOM_BYTES } from '../downloads/transfer';
import { takePlace } from '../files/take-place';
import { BYTES_PER_MB, type MapCache } from './api';

/** The tiles that the host has fetched for its windows: a file on the disk for each, which says by its times of what age. */

export interface KeptTile {
  readonly bytes: Uint8Array;
  /** In milliseconds since the epoch. */
  readonly fetchedAt: number;
}

const LISTED_TOGETHER = 1000;

/** The size of each file, the one first that was not looked at for longest. */
const sizes = new Map<string, number>();
let listed: Promise<void> | null = null;
let held = 0;
/** Until the station has told it, which it does soon after its start, everything is kept. */
let limit = Number.POSITIVE_INFINITY;
const changes = new TaskQueue();

export const { cacheLiesOn, isTileCacheAvailable, applyMapCacheSize, clearMapCache, measureMapCacheBytes }: MapCache = {
  cacheLiesOn: 'computer',
  isTileCacheAvailable: () => true,
  async applyMapCacheSize(megabytes) {
    limit = Math.max(0, megabytes) * BYTES_PER_MB;
    await changes.run(() => eraseDownTo(limit));
    return true;
  },
  async clearMapCache() {
    await changes.run(() => eraseDownTo(0));
    return true;
  },
  async measureMapCacheBytes() {
    await list();
    return held;
  },
};

/** Null for a tile that isn't kept. */
export async function keptTile(name: string): Promise<KeptTile | null> {
  const path = join(folder(), name);
  const [bytes, facts] = await Promise.all([readFile(path), stat(path)]).catch(() => []);
  // A power cut may leave a file without its content.
  if (!bytes?.length || !facts) return null;
  const size = sizes.get(name);
  if (size !== undefined && sizes.delete(name)) sizes.set(name, size);
  // The next run of the station learns from it what was looked at last.
  await utimes(path, new Date(), facts.mtime).catch(() => undefined);
  return { bytes, fetchedAt: facts.mtimeMs };
}

/** Takes the place of an older one of that name only when it is whole. */
export function keepTile(name: string, bytes: Uint8Array): Promise<void> {
  return changes.run(async () => {
    await list();
    if (bytes.length > limit) return;
    await mkdir(folder(), { recursive: true, mode: 0o700 });
    // The last room on a disk is for what the station hears: there, new tiles take the place of old ones.
    const most = (await isNearlyFull()) ? Math.min(limit, held) : limit;
    await eraseDownTo(most - bytes.length);
    const path = join(folder(), name);
    try {
      await writeFile(`${path}.part`, bytes, { mode: 0o600 });
      await takePlace(`${path}.part`, path);
    } catch (error) {
      await rm(`${path}.part`, { force: true });
      throw error;
    }
    held += bytes.length - (sizes.get(name) ?? 0);
    sizes.delete(name);
    sizes.set(name, bytes.length);
  });
}

async function isNearlyFull(): Promise<boolean> {
  return (await freeBytes(folder())) < STORAGE_HEADROOM_BYTES;
}

async function eraseDownTo(bytes: number): Promise<void> {
  await list();
  for (const [name, size] of sizes) {
    if (held <= bytes) return;
    sizes.delete(name);
    held -= size;
    await rm(join(folder(), name), { force: true });
  }
}

function list(): Promise<void> {
  listed ??= readFolder();
  return listed;
}

async function readFolder(): Promise<void> {
  const names = await readdir(folder()).catch(() => []);
  const files: { readonly name: string; readonly size: number; readonly usedAt: number }[] = [];
  const note = async (name: string) => {
    const facts = await stat(join(folder(), name)).catch(() => null);
    if (facts) files.push({ name, size: facts.size, usedAt: facts.atimeMs });
  };
  while (names.length > 0) await Promise.all(names.splice(-LISTED_TOGETHER).map(note));
  files.sort((a, b) => a.usedAt - b.usedAt);
  for (const { name, size } of files) {
    sizes.set(name, size);
    held += size;
  }
}

function folder(): string {
  return join(dataFolder(), 'map-cache');
}

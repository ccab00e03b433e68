import { mkdir, readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { TaskQueue } from '../../foundation/task-queue';
import { dataFolder } from '../data-folder';
import { BYTES_PER_MB, type MapCache } from './api';

/** What the host has fetched of the world's map file for its windows: a file on the disk for each piece. */

export interface MapPiece {
  /** Of the whole map file. Pieces of two versions don't fit together. */
  readonly version: string;
  readonly bytes: Uint8Array;
}

/** A full disk takes a little more room than the piece that didn't fit. */
const AFTER_FULL_DISK = 0.9;

/** The size of each file, the one first that was not looked at for longest. */
const sizes = new Map<string, number>();
let listed: Promise<void> | null = null;
let version = '';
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

/** The piece of that range, "first-last" in bytes, or null where it isn't kept. */
export async function keptPiece(range: string): Promise<MapPiece | null> {
  await list();
  const current = version;
  const name = `${current}.${range}`;
  const size = sizes.get(name);
  const bytes = size === undefined ? null : await readFile(join(folder(), name)).catch(() => null);
  // A power cut may leave a file without its content.
  if (size === undefined || !bytes?.length) return null;
  if (sizes.delete(name)) sizes.set(name, size);
  const now = new Date();
  // The next run of the station learns from it what was looked at last.
  await utimes(join(folder(), name), now, now).catch(() => undefined);
  return { version: current, bytes };
}

export function keepPiece(range: string, piece: MapPiece): Promise<void> {
  return changes.run(async () => {
    await list();
    if (piece.version !== version) await eraseDownTo(0);
    version = piece.version;
    const { length } = piece.bytes;
    if (length > limit) return;
    await eraseDownTo(limit - length);
    const name = `${version}.${range}`;
    const path = join(folder(), name);
    try {
      await mkdir(folder(), { recursive: true, mode: 0o700 });
      await writeFile(`${path}.part`, piece.bytes, { mode: 0o600 });
      await rename(`${path}.part`, path);
    } catch (error) {
      await rm(`${path}.part`, { force: true });
      await eraseDownTo(held * AFTER_FULL_DISK);
      throw error;
    }
    held += length - (sizes.get(name) ?? 0);
    sizes.set(name, length);
  });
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
  const facts = await Promise.all(names.map((name) => stat(join(folder(), name)).catch(() => null)));
  const files = names.flatMap((name, index) => (facts[index] ? [{ name, ...facts[index] }] : []));
  files.sort((a, b) => a.mtimeMs - b.mtimeMs);
  for (const { name, size } of files) {
    sizes.set(name, size);
    held += size;
  }
  version = files.at(-1)?.name.split('.', 1)[0] ?? '';
}

function folder(): string {
  return join(dataFolder(), 'map-cache');
}

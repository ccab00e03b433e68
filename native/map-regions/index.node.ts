import { type FileHandle, mkdir, open, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { dataFolder } from '../data-folder';
import { downloadInto, freeBytes } from '../downloads/disk';
import { failed } from '../downloads/transfer';
import { takePlace } from '../files/take-place';
import type { OfflineRegion, RegionFailure, RegionFiles, RegionOutcome } from './api';
import {
  exists,
  HEADER_BYTES,
  invalid,
  lackOfRoom,
  MAP_REGIONS_ADDRESS,
  outcomeOf,
  parsePmtilesHeader,
  REGION_ENDING,
  regionFileName,
  regionOf,
  sortedById,
  usableName,
} from './region-file';

/** Nobody waits in front of a station, and half of a large file is worth an hour's patience with the network. */
const FURTHER_DELAYS_MS = Array.from({ length: 60 }, () => 60_000);

/** Names that are being written. */
const inFlight = new Set<string>();

export const regionFiles: RegionFiles = {
  async list() {
    const names = await readdir(folder()).catch(ifMissing([]));
    const regions = await Promise.all(names.filter(usableName).map(readRegion));
    return sortedById(regions.filter((region) => region !== null));
  },

  download: (wanted, progress, signal) =>
    writeRegion(wanted.fileName, wanted.bytes, signal, (part) =>
      downloadInto(part, wanted, { subject: 'offline map', progress, signal, furtherDelays: FURTHER_DELAYS_MS }),
    ),

  async delete(id) {
    const path = regionFilePath(id + REGION_ENDING);
    if (path) await rm(path, { force: true });
  },
};

/** Where a stored map file lies that a window names, or null where the name is none. */
export function regionFilePath(fileName: string): string | null {
  return usableName(fileName) ? join(folder(), fileName) : null;
}

/** Stores what a window sends of the file that the user has picked there. */
export function importRegionFile(
  name: string,
  bytes: number,
  content: AsyncIterable<Uint8Array>,
): Promise<RegionOutcome> {
  return writeRegion(regionFileName(name), bytes, undefined, async (part) => {
    await part.truncate();
    for await (const piece of content) await part.appendFile(piece);
    return null;
  });
}

/** Has a file written beside its place, and puts it there once it is whole. */
async function writeRegion(
  fileName: string,
  bytes: number,
  signal: AbortSignal | undefined,
  write: (part: FileHandle) => Promise<RegionFailure | null>,
): Promise<RegionOutcome> {
  const path = regionFilePath(fileName);
  if (!path) return failed(`bad name ${fileName}`);
  if (inFlight.has(fileName)) return exists(fileName);
  inFlight.add(fileName);
  const partPath = `${path}.part`;
  const outcome = await outcomeOf(async () => {
    if (await readRegion(fileName)) return exists(fileName);
    await mkdir(folder(), { recursive: true, mode: 0o700 });
    const part = await open(partPath, 'a+', 0o600);
    try {
      const { size } = await part.stat();
      const failure = lackOfRoom(fileName, Math.max(0, bytes - size), await freeBytes(folder())) ?? (await write(part));
      if (failure) return failure;
      if (!(await headerOf(part))) return invalid(fileName);
      // A file has to be whole where its name says that it is, also after a power cut.
      await part.sync();
    } catch (error) {
      if (!isCode(error, 'ENOSPC')) throw error;
      return { ok: false, reason: 'space', detail: fileName, needed: bytes, free: await freeBytes(folder()) };
    } finally {
      await part.close();
    }
    await takePlace(partPath, path);
    return { ok: true, region: (await readRegion(fileName))! };
  }, signal);
  await rm(partPath, { force: true });
  inFlight.delete(fileName);
  return outcome;
}

async function readRegion(fileName: string): Promise<OfflineRegion | null> {
  const file = await open(join(folder(), fileName)).catch(() => null);
  if (!file) return null;
  try {
    const header = await headerOf(file);
    const { size: bytes, mtimeMs } = await file.stat();
    // Maps remember what they have read under an address, and another file may take over the name.
    const url = `pmtiles://${MAP_REGIONS_ADDRESS}${fileName}?${Math.trunc(mtimeMs)}`;
    return header && regionOf({ fileName, bytes, url }, header);
  } catch {
    // A folder, or a disk that can't be read: either way no map.
    return null;
  } finally {
    await file.close();
  }
}

async function headerOf(file: FileHandle) {
  const { buffer, bytesRead } = await file.read({ buffer: new Uint8Array(HEADER_BYTES), position: 0 });
  return parsePmtilesHeader(buffer.subarray(0, bytesRead));
}

function folder(): string {
  return join(dataFolder(), 'basemaps');
}

function ifMissing<Value>(value: Value): (error: unknown) => Value {
  return (error) => {
    if (isCode(error, 'ENOENT')) return value;
    throw error;
  };
}

function isCode(error: unknown, code: string): boolean {
  return error instanceof Error && 'code' in error && error.code === code;
}

/*
 * Keeps map files in the browser's storage. Downloads and imports share writeRegion and differ
 * only in the function that supplies the bytes: the name is checked and reserved, room is looked
 * for, the bytes are written, and the header is read back before a region is reported. A file
 * counts as a region only if that header parses, so an empty or foreign one neither shows in the
 * list nor blocks a later write under its name.
 */
import { failed, transfer } from '../downloads/transfer';
import { askToKeepStorageForRegions } from '../tab-lock';
import type { OfflineRegion, RegionFailure, RegionFiles, RegionOutcome } from './api';
import {
  exists,
  HEADER_BYTES,
  invalid,
  lackOfRoom,
  outcomeOf,
  parsePmtilesHeader,
  REGION_ENDING,
  regionFileName,
  regionOf,
  sortedById,
  usableName,
} from './region-file';
import { isNamed, regionsDirectory, storedRegionUrl } from './stored-region';

/**
 * Slices keep a large file from being held in memory whole: one of 20 MB is written as 8, 8 and 4
 * MB.
 */
const IMPORT_SLICE_BYTES = 8 * 1024 * 1024;

/** Names that this page is writing. */
const inFlight = new Set<string>();

export function browserRegionsAvailable(): boolean {
  // Having file handles isn't enough, as a browser may offer them without createWritable. The
  // typeof test comes first because a missing global would throw.
  const canWrite = typeof FileSystemFileHandle !== 'undefined' && 'createWritable' in FileSystemFileHandle.prototype;
  return canWrite && !!navigator.storage?.getDirectory;
}

export const browserRegions: RegionFiles = {
  async list() {
    const directory = await regionsDirectory().catch(() => null);
    const regions: OfflineRegion[] = [];
    for await (const entry of directory?.values() ?? []) {
      if (entry.kind !== 'file' || !usableName(entry.name)) continue;
      // One unreadable file is left out instead of failing the whole list.
      const region = await readRegion(entry).catch(() => null);
      if (region) regions.push(region);
    }
    return sortedById(regions);
  },

  download: (wanted, progress, signal) =>
    writeRegion(
      wanted.fileName,
      wanted.bytes,
      (file) => {
        const target = {
          held: 0,
          write: (block: Uint8Array<ArrayBuffer>) => file.write(block),
          async startOver() {
            // A transfer that begins again must not leave old bytes behind or go on writing after
            // them, so the file is emptied and the position set to its start.
            await file.truncate(0);
            await file.seek(0);
          },
        };
        return transfer(wanted, { subject: 'offline map', target, progress, signal });
      },
      signal,
    ),

  async delete(id) {
    const fileName = id + REGION_ENDING;
    if (usableName(fileName)) await remove(await regionsDirectory(), fileName);
  },
};

export async function importBrowserRegion(picked: File): Promise<RegionOutcome> {
  const fileName = regionFileName(picked.name);
  if (!(await headerOf(picked))) return invalid(fileName);
  return writeRegion(fileName, picked.size, async (file) => {
    for (let at = 0; at < picked.size; at += IMPORT_SLICE_BYTES) {
      await file.write(await picked.slice(at, at + IMPORT_SLICE_BYTES).arrayBuffer());
    }
    return null;
  });
}

/** Has a file written. The browser shows none of it under its name before all of it is there. */
async function writeRegion(
  fileName: string,
  bytes: number,
  write: (file: FileSystemWritableFileStream) => Promise<RegionFailure | null>,
  signal?: AbortSignal,
): Promise<RegionOutcome> {
  if (!usableName(fileName)) return failed(`bad name ${fileName}`);
  // No await stands between this check and the reservation below, so two calls for the same name
  // can't both get through.
  if (inFlight.has(fileName)) return exists(fileName);
  inFlight.add(fileName);
  const outcome = await outcomeOf(async () => {
    const directory = await regionsDirectory({ create: true });
    if (!directory) return failed('no storage');
    const handle = await directory.getFileHandle(fileName, { create: true });
    // Asking for the handle has already created an empty file where there was none. Only a
    // readable header shows that a region is stored here.
    if (await readRegion(handle)) return exists(fileName);
    askToKeepStorageForRegions();
    const failure = (await lackOfBrowserRoom(fileName, bytes)) ?? (await writeInto(handle, bytes, write));
    const region = failure ? null : await readRegion(handle);
    if (region) return { ok: true, region };
    // Takes away the empty file that the handle created, or a complete one that turned out to be
    // no map.
    await remove(directory, fileName);
    return failure ?? invalid(fileName);
  }, signal);
  // Reached after errors too, since outcomeOf turns them into outcomes; otherwise the name would
  // stay blocked until the page is loaded again.
  inFlight.delete(fileName);
  return outcome;
}

async function writeInto(
  handle: FileSystemFileHandle,
  bytes: number,
  write: (file: FileSystemWritableFileStream) => Promise<RegionFailure | null>,
): Promise<RegionFailure | null> {
  const file = await handle.createWritable();
  try {
    const failure = await write(file);
    // Closing puts the written bytes in place, while aborting drops them.
    await (failure ? file.abort() : file.close());
    return failure;
  } catch (error) {
    // The stream may already be broken, and a second error from aborting must not hide the first.
    await file.abort().catch(() => undefined);
    if (!isNamed(error, 'QuotaExceededError')) return failed(error);
    return { ok: false, reason: 'space', detail: handle.name, needed: bytes, free: (await freeBytes()) ?? 0 };
  }
}

async function lackOfBrowserRoom(fileName: string, needed: number): Promise<RegionFailure | null> {
  const free = await freeBytes();
  // Where free space is unknown the write goes ahead, and writeInto reports the lack if the quota
  // is hit.
  return free === null ? null : lackOfRoom(fileName, needed, free);
}

/** Null where the browser doesn't tell. */
async function freeBytes(): Promise<number | null> {
  const { quota, usage } = (await navigator.storage.estimate?.().catch(() => null)) ?? {};
  // Usage above the quota counts as no room: 100 and 120 give 0, not -20.
  return quota === undefined || usage === undefined ? null : Math.max(0, quota - usage);
}

async function remove(directory: FileSystemDirectoryHandle | null, fileName: string): Promise<void> {
  await directory?.removeEntry(fileName).catch((error: unknown) => {
    // A file that is already gone counts as removed.
    if (!isNamed(error, 'NotFoundError')) throw error;
  });
}

async function readRegion(handle: FileSystemFileHandle): Promise<OfflineRegion | null> {
  const file = await handle.getFile();
  const { name: fileName, size: bytes, lastModified } = file;
  const header = await headerOf(file);
  return header && regionOf({ fileName, bytes, url: storedRegionUrl(fileName, lastModified) }, header);
}

export async function headerOf(file: File) {
  return parsePmtilesHeader(new Uint8Array(await file.slice(0, HEADER_BYTES).arrayBuffer()));
}

import { CANCELED, failed, STORAGE_HEADROOM_BYTES } from '../downloads/transfer';
import type { OfflineRegion, RegionBounds, RegionFailure, RegionOutcome } from './api';

/** What a PMTiles archive of version 3 says about itself in its first bytes. */
export interface PmtilesHeader {
  readonly minZoom: number;
  readonly maxZoom: number;
  readonly bounds: RegionBounds;
}

export const REGION_ENDING = '.pmtiles';
export const HEADER_BYTES = 127;

/** Where the host shows its map files to windows. */
export const MAP_REGIONS_ADDRESS = '/map-regions/';

const MAGIC = 'PMTiles';
const VERSION = 3;
const VECTOR_TILES = 1;
const UNITS_PER_DEGREE = 10_000_000;

/** Null for anything but an archive of vector tiles. */
export function parsePmtilesHeader(bytes: Uint8Array): PmtilesHeader | null {
  if (bytes.length < HEADER_BYTES) return null;
  const view = new DataView(bytes.buffer, bytes.byteOffset, HEADER_BYTES);
  const isMap = String.fromCharCode(...bytes.subarray(0, MAGIC.length)) === MAGIC && view.getUint8(7) === VERSION;
  if (!isMap || view.getUint8(99) !== VECTOR_TILES) return null;
  const degreesAt = (offset: number) => view.getInt32(offset, true) / UNITS_PER_DEGREE;
  return {
    minZoom: view.getUint8(100),
    maxZoom: view.getUint8(101),
    bounds: [degreesAt(102), degreesAt(106), degreesAt(110), degreesAt(114)],
  };
}

/** Where the header tells the place, and then the length, of the directories, the description and the tiles. */
const SECTIONS_AT = [8, 24, 40, 56];

/** Whether a map file of so many bytes ends before all that its first bytes tell of: a copy that was cut off. */
export function lacksItsEnd(firstBytes: Uint8Array, bytes: number): boolean {
  if (!parsePmtilesHeader(firstBytes)) return false;
  const view = new DataView(firstBytes.buffer, firstBytes.byteOffset);
  return SECTIONS_AT.some((at) => {
    const length = view.getBigUint64(at + 8, true);
    return length > 0 && view.getBigUint64(at, true) + length > bytes;
  });
}

/** The name under which a file of that name is stored. */
export function regionFileName(name: string): string {
  const plain = (name.trim() || 'region').replace(/[^A-Za-z0-9._-]+/g, '-');
  return (plain.endsWith(REGION_ENDING) ? plain : plain + REGION_ENDING).replace(/\.{2,}/g, '.');
}

/** Whether a name can be that of a stored region. No other one may reach the storage. */
export function usableName(name: string): boolean {
  return /^[A-Za-z0-9._-]+\.pmtiles$/.test(name) && !name.includes('..');
}

export function regionIdOf(fileName: string): string {
  return fileName.slice(0, -REGION_ENDING.length);
}

export function regionOf(
  file: Pick<OfflineRegion, 'fileName' | 'bytes' | 'url'>,
  header: PmtilesHeader,
): OfflineRegion {
  return { id: regionIdOf(file.fileName), ...file, ...header };
}

export function sortedById(regions: readonly OfflineRegion[]): readonly OfflineRegion[] {
  return regions.toSorted((a, b) => a.id.localeCompare(b.id));
}

export function exists(fileName: string): RegionFailure {
  return { ok: false, reason: 'exists', detail: fileName };
}

export function invalid(fileName: string): RegionFailure {
  return { ok: false, reason: 'invalid', detail: fileName };
}

/** Null when so many bytes fit beside what has to stay free. */
export function lackOfRoom(fileName: string, needed: number, free: number): RegionFailure | null {
  if (free >= needed + STORAGE_HEADROOM_BYTES) return null;
  return { ok: false, reason: 'space', detail: fileName, needed, free };
}

/** Turns whatever a step throws into how the whole ended. */
export async function outcomeOf(work: () => Promise<RegionOutcome>, signal?: AbortSignal): Promise<RegionOutcome> {
  try {
    return await work();
  } catch (error) {
    return signal?.aborted ? CANCELED : failed(error);
  }
}

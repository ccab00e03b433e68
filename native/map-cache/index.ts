/*
 * Limits, empties and measures the map tile cache on a phone. Limit and clearing go to the native
 * cache from the map view and answer false where there is none, while the size is summed from
 * database files on the disk.
 */
import { type Directory, File, Paths } from 'expo-file-system';
import { mapTileCache } from '../map-view';
import { BYTES_PER_MB, type MapCache } from './api';

/** The map's database, and the files that SQLite puts beside it. */
const DATABASE = 'mbgl-offline.db';

export const { cacheLiesOn, isTileCacheAvailable, applyMapCacheSize, clearMapCache, measureMapCacheBytes }: MapCache = {
  cacheLiesOn: 'phone',
  isTileCacheAvailable: () => mapTileCache() !== null,

  async applyMapCacheSize(megabytes) {
    await mapTileCache()?.setLimit(Math.max(0, Math.round(megabytes)) * BYTES_PER_MB);
    return mapTileCache() !== null;
  },

  async clearMapCache() {
    await mapTileCache()?.clear();
    return mapTileCache() !== null;
  },

  async measureMapCacheBytes() {
    const files = [Paths.document, Paths.cache].flatMap(databaseFiles);
    // Null says that no database file was found, which differs from files that add up to 0.
    return files.length === 0 ? null : files.reduce((sum, { size }) => sum + (size ?? 0), 0);
  },
};

function databaseFiles(folder: Directory): readonly File[] {
  try {
    return folder.list().filter((entry) => entry instanceof File && entry.name.startsWith(DATABASE)) as File[];
  } catch {
    return [];
  }
}

import type { MapCache } from './api';

/** The host draws no maps: its windows do, and keep what they have read. */
export const { cacheLiesOn, isTileCacheAvailable, applyMapCacheSize, clearMapCache, measureMapCacheBytes }: MapCache = {
  cacheLiesOn: 'computer',
  isTileCacheAvailable: () => false,
  applyMapCacheSize: async () => false,
  clearMapCache: async () => false,
  measureMapCacheBytes: async () => null,
};

/** What the map has fetched and keeps for the next time, up to a limit. */
export interface MapCache {
  readonly cacheLiesOn: 'phone' | 'computer' | 'browser';
  isTileCacheAvailable(): boolean;
  /** In megabytes; 0 keeps nothing. False where there is no such cache. */
  applyMapCacheSize(megabytes: number): Promise<boolean>;
  clearMapCache(): Promise<boolean>;
  /** In bytes; null where nothing can be measured. */
  measureMapCacheBytes(): Promise<number | null>;
}

export const BYTES_PER_MB = 1024 * 1024;

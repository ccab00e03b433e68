import { noteApp } from '../../foundation/app-log';
import { isDesktop } from '../../foundation/desktop';
import type { MapCache } from './api';
import { createBrowserMapCache } from './browser-map-cache';

const container = navigator.serviceWorker as ServiceWorkerContainer | undefined;

const browserMapCache = createBrowserMapCache({
  container,
  note: (line) => noteApp('map', line),
  channel: () => new MessageChannel(),
});

export const { cacheLiesOn, isTileCacheAvailable, applyMapCacheSize, clearMapCache, measureMapCacheBytes }: MapCache = {
  cacheLiesOn: isDesktop() ? 'computer' : 'browser',
  isTileCacheAvailable: () => container !== undefined,
  applyMapCacheSize: browserMapCache.setLimit,
  clearMapCache: browserMapCache.clear,
  measureMapCacheBytes: browserMapCache.measure,
};

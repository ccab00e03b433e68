/*
 * Chooses once, as the module loads, who keeps the map tiles: the desktop host, reached through
 * invoke, or the browser, reached through its service worker. Both branches give the same set of
 * functions, so callers need not ask which one answers.
 */
import { invoke, isDesktop } from '../../foundation/desktop';
import { noteApp } from '../../foundation/logs/app-log';
import type { MapCache } from './api';
import { createBrowserMapCache } from './browser-map-cache';

export const { cacheLiesOn, isTileCacheAvailable, applyMapCacheSize, clearMapCache, measureMapCacheBytes }: MapCache =
  isDesktop() ? cacheOfHost() : cacheOfPage();

/** The host keeps the map for all its windows, and knows the limit from the station's settings. */
function cacheOfHost(): MapCache {
  return {
    cacheLiesOn: 'computer',
    isTileCacheAvailable: () => true,
    applyMapCacheSize: async () => true,
    clearMapCache: async () => (await invoke('map_cache_clear')) === true,
    measureMapCacheBytes: async () => Number(await invoke('map_cache_measure')),
  };
}

function cacheOfPage(): MapCache {
  // The cast admits undefined, since browsers leave serviceWorker out where a page has no secure
  // context. The cache then reports itself as not available.
  const container = navigator.serviceWorker as ServiceWorkerContainer | undefined;
  const { setLimit, clear, measure } = createBrowserMapCache({
    container,
    note: (line) => noteApp('map', line),
    channel: () => new MessageChannel(),
  });
  return {
    cacheLiesOn: 'browser',
    isTileCacheAvailable: () => container !== undefined,
    applyMapCacheSize: setLimit,
    clearMapCache: clear,
    measureMapCacheBytes: measure,
  };
}

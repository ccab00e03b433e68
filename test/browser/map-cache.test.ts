/*
 * Reads pieces of one map file through the service worker and compares how many bytes arrive with
 * how many the cache holds. The steps depend on their order, since each starts from what the
 * earlier ones left: a changed file, a small limit, no network, a full disk, and the cache turned
 * off. The log is compared at the end and tells the same story.
 */
import { expect, test } from 'vitest';
import type { MapCache } from '../../native/map-cache/api';
import { FakeMapFiles } from '../fake-map-files';
import { openBrowser } from './browser';
import { serveModules } from './module-page';

declare global {
  var mapCache: MapCache;
  var readLog: () => string[];
}

const PAGE = `
  import * as mapCache from './native/map-cache';
  import { readAppLog } from './foundation/logs/app-log';
  Object.assign(globalThis, { mapCache, readLog: readAppLog });
`;
const WORKERS = { sw: 'public/sw.js', 'map-cache': 'public/map-cache.js' };

test('what the map has read is there without a network, up to the limit', async () => {
  const maps = new FakeMapFiles();
  await maps.start();
  const [browser, served] = await Promise.all([openBrowser(), serveModules(PAGE, WORKERS)]);
  const page = await browser.newPage();
  await page.goto(served.address);
  await page.waitForFunction(() => 'mapCache' in globalThis);
  const limit = (megabytes: number) => page.evaluate((size) => mapCache.applyMapCacheSize(size), megabytes);
  const held = () => page.evaluate(() => mapCache.measureMapCacheBytes());
  /** How many bytes arrive; none without an answer. */
  const read = (range: string) =>
    page.evaluate(
      async ([url, range]) => {
        // With no-store the browser's own HTTP cache stays out of it, so what arrives without a
        // network comes from the map cache.
        const answer = await fetch(url!, { headers: { range: `bytes=${range}` }, cache: 'no-store' }).catch(() => null);
        return answer?.status === 206 ? (await answer.arrayBuffer()).byteLength : 0;
      },
      [`${maps.url}/planet.pmtiles`, range],
    );

  expect(await limit(1)).toBe(true);
  // Until the worker controls the page, reads would go past it and nothing would be kept.
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  expect([await read('0-999'), await read('5000-5099'), await read('0-6')]).toEqual([1000, 100, 7]);
  // 1000 and 100 bytes; the range 0-6 lies within the first piece and adds nothing.
  await expect.poll(held).toBe(1100);

  // A new file on the server: its pieces and those of the old one don't fit together.
  maps.version = 2;
  expect(await read('6000-6099')).toBe(100);
  await expect.poll(held).toBe(100);

  // Room for 2097 bytes: what was looked at last stays.
  await limit(0.002);
  expect([await read('7000-7999'), await read('8000-8999')]).toEqual([1000, 1000]);
  // The 100 bytes held and the two new pieces make 2100, just over the limit. Clearing goes
  // further than it must: 2000 would fit, but only the latest piece stays.
  await expect.poll(held).toBe(1000);

  await maps.stop();
  expect([await read('8000-8999'), await read('6000-6099'), await read('0-6')]).toEqual([1000, 0, 0]);

  // A while later on a full disk, which can't even note that somebody has looked.
  const [worker] = page.context().serviceWorkers();
  // This changes the worker's clock and storage, not the page's. Only entries with a time of use
  // fail to be written, and the read must still give its bytes.
  await worker!.evaluate(() => {
    const [later, { put }] = [Date.now() + 120_000, IDBObjectStore.prototype];
    Date.now = () => later;
    IDBObjectStore.prototype.put = function (value, key) {
      if (value.used) throw new DOMException('The disk is full.', 'QuotaExceededError');
      return put.call(this, value, key);
    };
  });
  expect(await read('8000-8999')).toBe(1000);

  await limit(0);
  expect(await held()).toBe(0);
  const log = await page.evaluate(() => readLog().map((line) => line.replace(/^.*map cache: /, '')));
  expect(log).toEqual([
    'on in this browser, limit 1 MB',
    'the basemap file changed on the server, 0.0 MB kept from the old one erased',
    'limit 1 MB to 0.002 MB',
    'reached its 0.002 MB limit, 0.0 MB of the least recently viewed map erased',
    'turned off, 0.0 MB erased',
  ]);

  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Storage.clearDataForOrigin', { origin: served.address, storageTypes: 'indexeddb' });
  // The database has been erased under the open page, so the first tries may fail until it is
  // opened anew.
  await expect.poll(() => limit(1)).toBe(true);
  await browser.close();
  served.stop();
});

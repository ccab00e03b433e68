/*
 * Downloads a region in one page and reads it in another of the same context, as the map would.
 * The cases that must fail run after the whole download and partly depend on it. PAGE puts the
 * functions on globalThis, where code run by evaluate can reach them.
 */
import { expect, test } from 'vitest';
import type { RegionFiles, RegionOutcome } from '../../native/map-regions/api';
import { FakeMapFiles } from '../fake-map-files';
import { openBrowser } from './browser';
import { serveModules } from './module-page';

declare global {
  var regions: RegionFiles;
  var importFile: (file: File) => Promise<RegionOutcome>;
  /** The bytes of a tile, as the map reads it. */
  var tileOf: (url: string, tile: string) => Promise<number>;
}

const PAGE = `
  import { browserRegions, importBrowserRegion } from './native/map-regions/browser-regions';
  import { mapFileReader } from './native/map-view/map-file-reader';
  const read = mapFileReader();
  globalThis.importFile = importBrowserRegion;
  globalThis.tileOf = async (url, tile) =>
    (await read({ url: url + tile, type: 'arrayBuffer' }, new AbortController())).data.byteLength;
  globalThis.regions = browserRegions;
`;

test('a browser keeps regions for the map of its later pages', async () => {
  const maps = new FakeMapFiles();
  await maps.start();
  const [browser, served] = await Promise.all([openBrowser(), serveModules(PAGE)]);
  const context = await browser.newContext();
  const openPage = async () => {
    const page = await context.newPage();
    await page.goto(served.address);
    await page.waitForFunction(() => 'regions' in globalThis);
    return page;
  };

  // The download has to end whole in spite of this break.
  maps.breaks.push(3000);
  const wanted = { fileName: 'de-he.pmtiles', url: `${maps.url}/de-he.pmtiles`, bytes: maps.file.length, sha256: '' };
  const first = await openPage();
  const endings = await first.evaluate(async (wanted) => {
    const { signal } = new AbortController();
    const progress: number[] = [];
    const download = (change: object) =>
      regions.download({ ...wanted, ...change }, (fraction) => progress.push(fraction), signal);
    // This comes first, because the same download again is then refused as one that exists.
    const whole = await download({});
    const others = [await download({}), await download({ fileName: 'x.pmtiles', bytes: 2000 })];
    others.push(await download({ fileName: 'y.pmtiles', bytes: 1e15 }));
    others.push(await importFile(new File(['Dear sirs'], 'letter')));
    // A case that succeeds against expectation gives false in place of its reason, and so shows in
    // the comparison.
    return [whole.ok, progress[0], Math.max(...progress), ...others.map((other) => !other.ok && other.reason)];
  }, wanted);
  // In order: the whole download, its first and highest progress, the same file again, a size of
  // 2000 that doesn't fit the file, a size of 1e15 that no disk here has room for, and a letter
  // that is no map.
  expect(endings).toEqual([true, 0, 1, 'exists', 'failed', 'space', 'invalid']);

  const next = await openPage();
  const [ids, tile, left] = await next.evaluate(async () => {
    const stored = await regions.list();
    // The tile is named by zoom, column and row, added to the address that the list gives.
    const tile = await tileOf(stored[0]!.url, '/5/16/10');
    // A region is deleted by its id, which is the file name without its ending.
    await regions.delete('de-he');
    return [stored.map(({ id }) => id), tile, (await regions.list()).length] as const;
  });
  expect(ids).toEqual(['de-he']);
  expect(tile).toBeGreaterThan(100);
  expect(left).toBe(0);
  await browser.close();
  served.stop();
  await maps.stop();
});

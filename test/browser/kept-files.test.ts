/*
 * Checks that a downloaded file outlives the page that fetched it. Both pages belong to one
 * browser context and so share its storage. The script of the test page serves as the file, which
 * is why the text read back must contain keptFiles.
 */
import { expect, test } from 'vitest';
import type { KeptFiles } from '../../native/kept-files/api';
import { openBrowser } from './browser';
import { serveModules } from './module-page';

declare global {
  var keptFiles: KeptFiles;
}

const PAGE = `
  import { keptFiles } from './native/kept-files';
  globalThis.keptFiles = keptFiles;
`;

test('a file that one page has fetched is shown by the next one, until it is deleted', async () => {
  const [browser, served] = await Promise.all([openBrowser(), serveModules(PAGE)]);
  const context = await browser.newContext();
  const openPage = async () => {
    const page = await context.newPage();
    await page.goto(served.address);
    await page.waitForFunction(() => 'keptFiles' in globalThis);
    return page;
  };
  const first = await openPage();
  await first.evaluate(() => keptFiles.download('/stdin.js', {}, 'pictures/a.png'));
  // This folder begins with the same letters as the other. A list that compared only the beginning
  // of paths would take in this file too.
  await first.evaluate(() => keptFiles.download('/stdin.js', {}, 'pictures-of-others/a.png'));
  expect(await first.evaluate(() => keptFiles.list('pictures'))).toEqual(['a.png']);

  const next = await openPage();
  // The address is null until this page has opened the file, and from then on is the one that open
  // gave.
  const [before, shown, after] = await next.evaluate(async () => {
    const before = keptFiles.address('pictures/a.png');
    const address = await keptFiles.open('pictures/a.png');
    const bytes = await (await fetch(address ?? '')).text();
    return [before, bytes, keptFiles.address('pictures/a.png') === address];
  });
  expect(before).toBeNull();
  expect(shown).toContain('keptFiles');
  expect(after).toBe(true);

  await next.evaluate(() => keptFiles.delete('pictures/a.png'));
  expect(await next.evaluate(() => keptFiles.open('pictures/a.png'))).toBeNull();
  await browser.close();
  served.stop();
});

/*
 * Runs the SQLite contract inside a browser page, one test for each title. The test process reads
 * the titles from its own copy of the contract, and the page runs the check of that title against
 * its database. All tests share one page.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { SQLITE_CONTRACT } from '../../native/sqlite/contract';
import { openBrowser } from './browser';
import { type ModulePage, serveModules } from './module-page';

declare global {
  var keepSqliteContract: (title: string) => Promise<void>;
}

const MODULES = `
  import { sqlite } from './native/sqlite';
  import { SQLITE_CONTRACT } from './native/sqlite/contract';
  globalThis.keepSqliteContract = (title) => SQLITE_CONTRACT[title](sqlite);
`;

let browser: Browser;
let served: ModulePage;
let page: Page;

beforeAll(async () => {
  [browser, served] = await Promise.all([
    openBrowser(),
    serveModules(MODULES, { worker: 'node_modules/expo-sqlite/web/worker.ts' }),
  ]);
  page = await browser.newPage();
  await page.goto(served.address);
  // The global is set once the modules have loaded, so no test calls it too early.
  await page.waitForFunction(() => 'keepSqliteContract' in globalThis);
});
afterAll(async () => {
  await browser.close();
  served.stop();
});

test.each(Object.keys(SQLITE_CONTRACT))('%s', async (title) => {
  await page.evaluate((title) => keepSqliteContract(title), title);
});

/*
 * Checks in a real browser that small files outlive crashes, changes of tab and a closed database.
 * The module text in PAGE is served as a page, which puts the file store on its global object, and
 * the tests reach it through evaluate. Pages of one browser context share their storage and a new
 * context begins empty, so each test makes its own. Several tests watch localStorage, where writes
 * wait until they are stored for good.
 */
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SmallFiles } from '../../native/files/api';
import { FILES_CONTRACT } from '../../native/files/contract';
import { openBrowser } from './browser';
import { type ModulePage, serveModules } from './module-page';

/**
 * These globals exist in the page and not in the test process. They are declared so that functions
 * passed to evaluate can be type-checked.
 */
declare global {
  var files: SmallFiles;
  var keepContract: (name: string) => void;
}

/**
 * The globals are set only after the store has been filled, and files comes last. Once files is
 * there, keepContract is too.
 */
const PAGE = `
  import { FILES_CONTRACT } from './native/files/contract';
  import { fillSmallFiles, smallFiles } from './native/files';
  await fillSmallFiles();
  globalThis.keepContract = (name) => FILES_CONTRACT[name](smallFiles);
  globalThis.files = smallFiles;
`;

let served: ModulePage;
let browser: Browser;

beforeAll(async () => {
  [browser, served] = await Promise.all([openBrowser(), serveModules(PAGE)]);
});
afterAll(async () => {
  await browser.close();
  served.stop();
});

async function openPage(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  await page.goto(served.address);
  await page.waitForFunction(() => 'files' in globalThis);
  return page;
}

test('a page keeps files as the other platforms do', async () => {
  const page = await openPage(await browser.newContext());
  // A function cannot be handed to the page, so only the name of each check goes there and the
  // page looks it up in its own copy of the contract.
  for (const name of Object.keys(FILES_CONTRACT)) await page.evaluate((title) => keepContract(title), name);
});

test('a page that dies in the same moment has kept everything, once', async () => {
  const context = await browser.newContext();
  const dying = await openPage(context);
  await dying.evaluate(() => files.write('documents', 'crash-queue.json', '["older"]'));
  const died = dying.waitForEvent('crash');
  // The session is opened while the page still answers, because the endless loop below would block
  // it.
  const session = await context.newCDPSession(dying);
  dying
    .evaluate(() => {
      for (let line = 0; line < 300; line++) files.append('cache', 'logs/app.log', `${line}\n`);
      files.write('documents', 'crash-queue.json', '["older","last"]');
      for (;;); // The page never comes back to its event loop.
    })
    .catch(() => {});
  // The evaluation above never returns and cannot be awaited, so this pause gives it time to make
  // its writes and reach the loop.
  await new Promise((later) => setTimeout(later, 300));
  session.send('Page.crash').catch(() => {});
  await died;

  const lines = Array.from({ length: 300 }, (_, line) => `${line}\n`).join('');
  // The first page takes over what the dead one left, and the second shows that this happened
  // once. Appending the journal again would give 600 lines in place of 300.
  for (const _start of ['first', 'second']) {
    const next = await openPage(context);
    const kept = await next.evaluate(() => [
      files.read('documents', 'crash-queue.json'),
      files.read('cache', 'logs/app.log'),
    ]);
    expect(kept).toEqual(['["older","last"]', lines]);
    expect(await next.evaluate(() => localStorage.length)).toBe(0);
    await next.close();
  }
});

test('a tab that takes over has the files as the other one left them', async () => {
  const context = await browser.newContext();
  const [first, second] = [await openPage(context), await openPage(context)];
  await first.evaluate(() => files.write('documents', 'list.json', '[1]'));
  await second.waitForFunction(() => files.read('documents', 'list.json') === '[1]');
  await second.evaluate(() => files.write('documents', 'list.json', '[1,2]'));
  // With localStorage empty, the third tab cannot get the new list from there.
  await second.waitForFunction(() => localStorage.length === 0);
  const third = await openPage(context);
  expect(await third.evaluate(() => files.read('documents', 'list.json'))).toBe('[1,2]');
});

test('files are kept also after the browser has closed their database', async () => {
  const context = await browser.newContext();
  const page = await openPage(context);
  const session = await context.newCDPSession(page);
  await session.send('Storage.clearDataForOrigin', { origin: served.address, storageTypes: 'indexeddb' });
  // The journal keeps what was on its way just then, and would soon be full if it had to keep all that follows.
  const left = () =>
    page.evaluate(async () => {
      // The difference tells whether a write has left the journal: 0 entries before and 1 after
      // gives 1, and the poll tries again with another write. Zero or less means that storing
      // works again.
      const before = localStorage.length;
      files.write('documents', 'list.json', '[1]');
      await new Promise((later) => setTimeout(later, 200));
      return localStorage.length - before;
    });
  await expect.poll(left).toBeLessThanOrEqual(0);
  const next = await openPage(context);
  expect(await next.evaluate(() => files.read('documents', 'list.json'))).toBe('[1]');
});

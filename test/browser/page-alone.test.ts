/*
 * Runs the built site in a browser without any desktop host, so that the page itself is the
 * station. The tests share one browser and one served site, but each works in contexts of its own,
 * which keeps storage and locks apart. They cover the change to a new build, several tabs, a page
 * that is put aside, browsers that lack something, and dropped files. Conditions that are hard to
 * bring about are made by script: a faked clock, intercepted requests, removed functions and
 * events sent by hand.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { complaintsOf, openBrowser } from './browser';
import { MOUSE, setUpStation } from './first-steps';
import { type Site, serveSite } from './site';

let browser: Browser;
let site: Site;

beforeAll(async () => {
  [browser, site] = await Promise.all([openBrowser(), serveSite()]);
});
afterAll(async () => {
  await browser.close();
  site.stop();
});

test.concurrent('a page without a host runs a station of its own, and has it again in the next build of the site', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  // Installed before the page loads, so that the timers of the app follow fastForward and minutes
  // pass at once.
  await page.clock.install();
  const complaints = complaintsOf(page);
  // Such a station fetches the database of devices by itself.
  const headers = { 'access-control-allow-origin': '*' };
  // The page comes from another origin, so without this header the browser would not let it read
  // the answer.
  await page.route(/^https:/, (request) => request.fulfill({ json: { tocalls: {} }, headers }));
  await page.goto(site.address);
  await setUpStation(page, MOUSE);
  const callsign = page.getByRole('navigation').getByText('N1CALL-9');
  await callsign.waitFor();
  // A full load, not a step within the app, so the station that was set up has to come back from
  // storage.
  await page.goto(`${site.address}/winlink`);
  await page.getByRole('textbox', { name: 'Winlink password' }).fill('correct horse');
  await page.getByRole('button', { name: 'SAVE' }).first().click();
  const saved = page.getByText('Password saved on this device.');
  await saved.waitFor();

  const nextBuild = await publishNextBuild(page);
  // The next build must be published before these three minutes pass, since the page finds it
  // during them.
  await page.clock.fastForward(180_000);
  await page.getByText('A new version is ready').waitFor();
  const field = page.getByRole('textbox').last();
  await field.fill('Half a word');
  // Redefining the property fires no event, so the event that tells the app of the change is sent
  // as well.
  await page.evaluate(() => {
    Object.defineProperty(globalThis.document, 'visibilityState', { get: () => 'hidden' });
    globalThis.document.dispatchEvent(new Event('visibilitychange'));
  });
  await page.clock.fastForward(600_000);
  // Ten minutes out of sight would be enough for a reload, but the unsent words hold it back. Once
  // the field is empty, the same ten minutes lead to one.
  expect(await field.inputValue()).toBe('Half a word');
  await field.fill('');
  // Waiting starts before the clock moves, or the event could pass unnoticed.
  const reloaded = page.waitForEvent('domcontentloaded');
  await page.clock.fastForward(600_000);
  await reloaded;
  expect(await page.content()).toContain(nextBuild);
  await callsign.waitFor();
  await saved.waitFor();
  // The map of the introduction asks for streets, which nobody has here.
  expect(complaints.filter((text) => !text.endsWith('net::ERR_FAILED'))).toEqual([]);
});

test.concurrent('one tab has the station; another one can take it over', async () => {
  // Both tabs are in one context and so compete for the same storage. Pages from browser.newPage()
  // would each get their own and never meet.
  const context = await browser.newContext();
  const tabs = [await context.newPage(), await context.newPage()] as const;
  const button = (tab: Page, name: string) => tab.getByRole('button', { name });
  await tabs[0].goto(site.address);
  await button(tabs[0], 'Get started').waitFor();
  await tabs[1].goto(site.address);
  await button(tabs[1], 'Use here').click();
  await button(tabs[1], 'Get started').waitFor();
  await button(tabs[0], 'Use here').waitFor();
});

test.concurrent('a page that the browser puts aside leaves the database to others, and starts anew when it is back', async () => {
  const page = await browser.newPage();
  await page.goto(site.address);
  const begin = page.getByRole('button', { name: 'Get started' });
  await begin.waitFor();
  // Sends the event by hand while the page stays where it is. With persisted set, it says that the
  // page is kept for a return and not thrown away.
  const turn = (type: string) =>
    page.evaluate((type) => void dispatchEvent(new PageTransitionEvent(type, { persisted: true })), type);
  // Tries to open each database file for writing, which fails while a worker holds an access
  // handle to it. The abort drops the attempt, so the files keep their content.
  const isFree = async () => {
    const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('expo-sqlite');
    try {
      for await (const file of folder.values()) await (await (file as FileSystemFileHandle).createWritable()).abort();
      return true;
    } catch {
      return false;
    }
  };
  // Shows that the probe notices a held database; otherwise the wait after pagehide would prove
  // nothing.
  expect(await page.evaluate(isFree)).toBe(false);
  await turn('pagehide');
  await page.waitForFunction(isFree);
  const reloaded = page.waitForEvent('domcontentloaded');
  await turn('pageshow');
  await reloaded;
  await begin.waitFor();
});

test('what keeps a page from its station is told; without its fonts, and in Chrome 109, it goes on', async () => {
  // Each page gets a context of its own, and the init scripts run before any script of the site,
  // so the app finds the browser as it was altered here.
  const pages = await Promise.all(Array.from({ length: 5 }, () => browser.newPage()));
  const [ancient, old, inPrivate, cut, plain] = pages as [Page, Page, Page, Page, Page];
  await ancient.addInitScript(() => Object.assign(Array.prototype, { findLast: undefined }));
  await old.addInitScript(() => Object.assign(StorageManager.prototype, { getDirectory: undefined }));
  await inPrivate.addInitScript(() => {
    Object.assign(StorageManager.prototype, { getDirectory: () => Promise.reject(new Error('not here')) });
  });
  await cut.route('**/worker-*.js', (script) => script.abort());
  await plain.route('**/*.ttf', (font) => font.abort());
  await plain.addInitScript(() => {
    // Chrome has these four array methods from version 110 on.
    for (const name of ['toReversed', 'toSorted', 'toSpliced', 'with']) Reflect.deleteProperty(Array.prototype, name);
  });
  // Waits only until the document starts to arrive, because the texts looked for below tell when
  // each page is ready.
  await Promise.all(pages.map((page) => page.goto(site.address, { waitUntil: 'commit' })));
  await ancient.getByText(/too old/).waitFor();
  await old.getByRole('heading', { name: /too old/ }).waitFor();
  await inPrivate.getByRole('heading', { name: /may not keep data/ }).waitFor();
  await cut.getByText('The station is starting').waitFor();
  await plain.getByRole('button', { name: 'Get started' }).waitFor();
});

/** From now on the site's documents name another script, which holds the same. Answers its name. */
async function publishNextBuild(page: Page): Promise<string> {
  // For entry-1-3fa2 the name is the whole match and the hash is 3fa2, so the next name is
  // entry-1-0000: equally long but different.
  const [name = '', hash = ''] = /entry-1-([0-9a-f]+)/.exec(await page.content()) ?? [];
  const next = `entry-1-${'0'.repeat(hash.length)}`;
  // The new name exists only in this page's routes and is answered with the script that the build
  // really has.
  await page.route(`**/${next}.js`, (request) =>
    request.fulfill({ path: `build/page/_expo/static/js/web/${name}.js` }),
  );
  // Matches paths without a dot after the port, such as /winlink, which are documents. Scripts and
  // fonts have a dot and pass untouched.
  await page.route(/:\d+\/[^.]*$/, async (request) => {
    const document = await (await request.fetch()).text();
    await request.fulfill({ body: document.replace(name, next), contentType: 'text/html' });
  });
  return next;
}

test.concurrent('a file that is dropped on the page is not opened, which would end the station in Firefox', async () => {
  const context = await browser.newContext();
  const page = await context.newPage();
  await page.goto(site.address);
  await page.getByRole('button', { name: 'Get started' }).waitFor();
  const devTools = await context.newCDPSession(page);
  // Plays a drag from outside the page, in the order enter, over, drop. This test file is always
  // among what is dropped; texts come on top of it.
  const drop = async (...texts: readonly string[]) => {
    const items = texts.map((data) => ({ mimeType: 'text/plain', data }));
    const data = { items, files: [import.meta.filename], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await devTools.send('Input.dispatchDragEvent', { type, x: 100, y: 100, data });
    }
  };
  await drop();
  // A picture of another page is a file as well. Its address goes where somebody can write.
  const picture = 'https://example.org/hill.png';
  // Covers the whole window, so the drop at 100, 100 lands on a text field that nobody can write
  // in.
  await page.evaluate(() =>
    document.body.insertAdjacentHTML('beforeend', '<input readonly style="position: fixed; inset: 0">'),
  );
  await drop(picture);
  // Leaves time for a tab to open, since its absence can't be waited for.
  await page.waitForTimeout(1000);
  expect(context.pages()).toHaveLength(1);

  const field = page.getByRole('textbox');
  // The same drop on the same field must now insert the address, so text is still accepted where
  // it can be written.
  await field.evaluate((input) => input.removeAttribute('readonly'));
  await drop(picture);
  expect(await field.inputValue()).toBe(picture);
});

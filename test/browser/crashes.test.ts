/*
 * Checks in a real browser that crash records survive the page that made them. One page installs
 * the reporter, fails in three ways and is then crashed while its event loop is blocked; a second
 * page in the same browser context reads the queue. Both load the PAGE module, and the shared
 * context gives them the same storage.
 */
import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CapturedCrash } from '../../foundation/reports/crash-record';
import { openBrowser } from './browser';
import { type ModulePage, serveModules } from './module-page';

declare global {
  var queuedCrashes: () => readonly CapturedCrash[];
}

const PAGE = `
  import { installCrashReporter, queuedCrashes } from './foundation/reports/crash-reports';
  import { fillSmallFiles } from './native/files';
  await fillSmallFiles();
  installCrashReporter();
  globalThis.queuedCrashes = queuedCrashes;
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

test('an error that nobody caught outlives the page that died of it', async () => {
  const context = await browser.newContext();
  const open = async () => {
    const page = await context.newPage();
    await page.goto(served.address);
    // The module sets this global in its last statement, so the reporter is installed once it can
    // be seen.
    await page.waitForFunction(() => 'queuedCrashes' in globalThis);
    return page;
  };
  const dying = await open();
  const died = dying.waitForEvent('crash');
  const session = await context.newCDPSession(dying);
  dying
    .evaluate(() => {
      // A rejection is reported only after the running script has ended, so it is queued behind
      // the two errors below, though it happens first.
      void Promise.reject(new RangeError('nobody waited'));
      const run = (script: string) => {
        const element = document.createElement('script');
        element.textContent = script;
        document.head.append(element);
      };
      // This error's stack points into a browser extension, and it is expected to leave no record:
      // three failures, two entries.
      run(`throw Object.assign(new Error('not ours'), { stack: 'at chrome-extension://abc/inject.js:1:2' })`);
      run(`throw new TypeError('the end')`);
      addEventListener('unhandledrejection', () => {
        for (;;); // The page never comes back to its event loop.
      });
    })
    .catch(() => {});
  await new Promise((later) => setTimeout(later, 300));
  session.send('Page.crash').catch(() => {});
  await died;

  const next = await open();
  const crashes = await next.evaluate(() => queuedCrashes().map(({ kind, errorMessage }) => [kind, errorMessage]));
  expect(crashes).toEqual([
    ['nonfatal', 'the end'],
    ['rejection', 'nobody waited'],
  ]);
});

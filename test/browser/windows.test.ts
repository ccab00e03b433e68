import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const host = new DesktopHost();
let browser: Browser;

beforeAll(async () => {
  [browser] = await Promise.all([openBrowser(), host.start()]);
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
});

test('two windows lose their station, say so, and have it again when it was started again', async () => {
  const context = await browser.newContext();
  const windows = [await context.newPage(), await context.newPage()];
  const complaints = windows.map(complaintsOf);
  const everywhere = (look: (window: Page) => Promise<unknown>) => Promise.all(windows.map(look));
  const notice = 'The station doesn’t answer';

  await everywhere((window) => window.goto(host.address));
  await everywhere((window) => window.getByText(/SQLite [\d.]+ answers/).waitFor());
  const since = await windows[0]!.getByText(/\d\d:\d\d:\d\d/).textContent();
  expect(complaints).toEqual([[], []]);

  await host.kill();
  await everywhere((window) => window.getByText(notice).waitFor());
  await everywhere((window) => window.getByText(since!).waitFor());

  await host.start();
  await everywhere((window) => window.getByText(notice).waitFor({ state: 'detached' }));
  await everywhere((window) => window.getByText(since!).waitFor({ state: 'detached' }));
  await everywhere((window) => window.getByText(/SQLite [\d.]+ answers/).waitFor());
});

import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const host = new DesktopHost();
let browser: Browser;

beforeAll(async () => {
  await host.configure({ callsign: 'N1CALL' });
  [browser] = await Promise.all([openBrowser(), host.start()]);
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
});

test('two windows lose their station, say so, keep what was typed, and have it again when it is back', async () => {
  const context = await browser.newContext();
  const windows = [await context.newPage(), await context.newPage()];
  const complaints = windows.map(complaintsOf);
  const everywhere = (look: (window: Page) => Promise<unknown>) => Promise.all(windows.map(look));
  const notice = 'The station doesn’t answer';

  const search = (window: Page) => window.getByPlaceholder('Search callsign or text');

  await everywhere((window) => window.goto(host.address));
  await everywhere((window) => search(window).fill('N2CALL'));
  expect(complaints).toEqual([[], []]);

  await host.kill();
  await everywhere((window) => window.getByText(notice).waitFor());

  await host.start();
  await everywhere((window) => window.getByText(notice).waitFor({ state: 'detached' }));
  await everywhere((window) => window.evaluate(() => __APRS_BRIDGE__!.invoke('serial_list', {})));
  expect(await everywhere((window) => search(window).inputValue())).toEqual(['N2CALL', 'N2CALL']);
});

import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { FakeMapFiles } from '../fake-map-files';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const host = new DesktopHost();
const maps = new FakeMapFiles();
let browser: Browser;

beforeAll(async () => {
  await Promise.all([maps.start(), host.configure({ callsign: 'N1CALL' })]);
  const settings = { EXPO_PUBLIC_PLANET_URL: `${maps.url}/planet.pmtiles` };
  [browser] = await Promise.all([openBrowser(), host.start(settings)]);
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
});

test('a fresh station draws streets, and draws them again without a network', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  const complaints = complaintsOf(page);
  const hasStreets = async () => {
    const { x, y, width, height } = (await page.getByRole('region', { name: 'Map' }).boundingBox())!;
    // In the middle of the town, away from its name: along a street, and beside it.
    const drawnAt = (down: number) =>
      page.screenshot({ clip: { x: x + width / 2 + 130, y: y + height / 2 + down, width: 40, height: 8 } });
    return !(await drawnAt(-101)).equals(await drawnAt(-60));
  };

  await host.open(page, '/map?focus=N2CALL&packet=0@&lat=50.11&lon=8.68');
  await expect.poll(hasStreets, { timeout: 60_000 }).toBe(true);
  await maps.stop();
  await page.reload();
  await expect.poll(hasStreets, { timeout: 60_000 }).toBe(true);
  expect(complaints).toEqual([]);
});

/*
 * Checks that the map draws streets, still does without a network, and asks sparingly while none
 * come. The first test stops the map files and the second starts them again, so their order
 * matters. Whether there are streets is judged from pictures of the page.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser, Page } from 'playwright-core';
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
  await maps.stop();
});

test('a fresh station draws streets, and draws them again without a network', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  const complaints = complaintsOf(page);
  await host.open(page, TOWN);
  await expect.poll(() => hasStreets(page), { timeout: 60_000 }).toBe(true);
  await maps.stop();
  await page.reload();
  await expect.poll(() => hasStreets(page), { timeout: 60_000 }).toBe(true);
  expect(complaints).toEqual([]);
});

test('a map without streets asks for one tile now and then, and for all once that has come', async () => {
  await maps.start();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  // The page's timers can now be moved ahead, while sleep in the test still takes real time.
  await page.clock.install();
  let isAway = true;
  let asked = 0;
  await page.route(/\/map-planet\/\d/, (request) => {
    asked++;
    // Status 204 is an answer without content: the request succeeds but brings no tile.
    return isAway ? request.fulfill({ status: 204 }) : request.continue();
  });
  // True when the page has asked at least once, and not again for a second and a half.
  const rests = async () => {
    const before = asked;
    await sleep(1500);
    return asked > 0 && asked === before;
  };
  await host.open(page, TOWN);
  await expect.poll(rests, { timeout: 60_000 }).toBe(true);
  const first = asked;
  await page.clock.runFor(45_000);
  await expect.poll(rests, { timeout: 60_000 }).toBe(true);
  // In 45 seconds of the page's time, one tile is tried and not all that are missing.
  expect(asked - first).toBe(1);

  expect(await hasStreets(page)).toBe(false);
  isAway = false;
  // Each poll moves the page ten seconds on, until its next try is due and the other tiles follow.
  const hasStreetsLater = () => page.clock.runFor(10_000).then(() => hasStreets(page));
  await expect.poll(hasStreetsLater, { timeout: 60_000 }).toBe(true);
});

const TOWN = '/map?focus=N2CALL&packet=0@&lat=50.11&lon=8.68';

async function hasStreets(page: Page): Promise<boolean> {
  const { x, y, width, height } = (await page.getByRole('region', { name: 'Map' }).boundingBox())!;
  // In the middle of the town, away from its name: along a street, and beside it.
  const drawnAt = (down: number) =>
    page.screenshot({ clip: { x: x + width / 2 + 130, y: y + height / 2 + down, width: 40, height: 8 } });
  // Bare ground looks the same in both strips, so their pictures are equal byte for byte. A street
  // in one of them makes them differ.
  return !(await drawnAt(-101)).equals(await drawnAt(-60));
}

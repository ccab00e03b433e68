/*
 * Arranges the dashboard of a running host by mouse, keyboard and touch, and checks whose day
 * counts as today. Both tests share one host, which is given four small tiles and three heard
 * packets before it starts. The station keeps the arrangement, so a change made in one window
 * reaches the other, and each expected order builds on the one before.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';
import { enlargeLetters } from './large-letters';

const host = new DesktopHost();
let browser: Browser;

const zone = process.env.TZ;
/** 25 hours apart, so they never have the same day. */
const [STATION_ZONE, PAGE_ZONE] = ['Pacific/Kiritimati', 'Pacific/Niue'];

beforeAll(async () => {
  // The host process inherits this environment when it is spawned, so the zone has to be set
  // before the start, and before the packets are noted under today's date.
  process.env.TZ = STATION_ZONE;
  const dashboard = (['beacons', 'heard', 'sent', 'uptime'] as const).map((id) => ({ id, size: 'small' as const }));
  await host.configure({ callsign: 'N1CALL', dashboard }, async ({ statistics }) => {
    statistics.note('heardRf', 3, Date.now());
    await statistics.flush();
  });
  [browser] = await Promise.all([openBrowser(), host.start()]);
});
afterAll(async () => {
  process.env.TZ = zone;
  await browser.close();
  expect(await host.stop()).toBe(0);
});

const tiles = (page: Page) => page.locator('[role=group][aria-label*=" · "]');
const tile = (page: Page, name: string) => page.getByRole('group', { name: new RegExp(`^${name}`) });

/** A note that comes with them pushes the tiles down. */
const numbers = (page: Page) => tile(page, 'Beacons ·').waitFor();

/** "Beacons Small, Packets heard Small" */
async function board(page: Page): Promise<string> {
  const names = await tiles(page).evaluateAll((all) =>
    all.map((one) => {
      // The first part of a label is the tile's name and the last its size; the figures between
      // them are dropped.
      const said = one.ariaLabel?.split(' · ');
      return `${said?.at(0)} ${said?.at(-1)}`;
    }),
  );
  // Small is the size that the tiles start with, so only another size is left in the text, as in
  // "Packets sent, Beacons Wide".
  return names.join(', ').replaceAll(' Small', '');
}

async function pointOn(page: Page, name: string) {
  // A tile that isn't visible has no box, so callers wait for the tiles first.
  const { x, y } = (await tile(page, name).boundingBox())!;
  return { x: x + 20, y: y + 20 };
}

test('the board is arranged by mouse, by keyboard and by finger, and stays so', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  const complaints = complaintsOf(page);
  await host.open(page, '/dashboard');
  await numbers(page);

  const [from, to] = [await pointOn(page, 'Beacons'), await pointOn(page, 'Packets sent')];
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  await page.mouse.move(to.x, to.y, { steps: 5 });
  await page.mouse.up();
  // The two tiles have changed places. Had Beacons merely been inserted there, Packets heard would
  // now come first.
  await expect.poll(() => board(page)).toBe('Packets sent, Packets heard, Beacons, Time running');

  await tile(page, 'Beacons').press('Alt+ArrowLeft');
  await expect.poll(() => board(page)).toBe('Packets sent, Beacons, Packets heard, Time running');
  await tile(page, 'Beacons').press('Enter');
  await page.getByRole('menuitem', { name: 'Make wide' }).press('Enter');
  await expect.poll(() => board(page)).toBe('Packets sent, Beacons Wide, Packets heard, Time running');
  // The menu took the focus, and closing it must give it back to the tile, or the keyboard would
  // lose its place.
  await expect.poll(() => tile(page, 'Beacons').evaluate((one) => one === document.activeElement)).toBe(true);

  const phone = await browser.newPage({ viewport: { width: 390, height: 500 }, hasTouch: true, isMobile: true });
  await host.open(phone, '/dashboard');
  await numbers(phone);
  // Playwright's own touchscreen can only tap, so a drag is put together from raw touch events.
  const finger = await phone.context().newCDPSession(phone);
  const [start, end] = [await pointOn(phone, 'Packets sent'), await pointOn(phone, 'Beacons')];
  const touch = (type: 'touchStart' | 'touchMove', y: number) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: start.x, y }] });
  await touch('touchStart', start.y);
  // The finger rests before it moves, as a touch that moves at once could just as well be meant to
  // scroll.
  await phone.waitForTimeout(500);
  // From 100 to 300 the finger is reported at 140, 180, 220, 260 and 300, and stays at the same x.
  for (let step = 1; step <= 5; step++) await touch('touchMove', start.y + ((end.y - start.y) * step) / 5);
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  const arranged = 'Beacons Wide, Packets sent, Packets heard, Time running';
  await expect.poll(() => board(phone)).toBe(arranged);

  // Twice as large, the name of a tile, its figure and what is said about it still stand below each other.
  await enlargeLetters(phone, 2);
  await phone.reload();
  const standApart = () =>
    tile(phone, 'Time running').evaluate((one) => {
      const lines = [...one.parentElement!.querySelectorAll('[dir=auto]')].map((line) => line.getBoundingClientRect());
      // Each line has to begin at or below the bottom of the one before; the first has nothing to
      // be compared with.
      return lines.length === 3 && lines.every(({ top }, index) => index === 0 || top >= lines[index - 1]!.bottom);
    });
  await expect.poll(standApart).toBe(true);

  // This window was not reloaded after the phone's change, so the new order must have been sent to
  // it. The reload that follows shows that it was also stored.
  await expect.poll(() => board(page)).toBe(arranged);
  await page.reload();
  await expect.poll(() => board(page)).toBe(arranged);
  expect(complaints).toEqual([]);
});

test('what the station has counted today shows where it is still yesterday', async () => {
  const page = await browser.newPage({ timezoneId: PAGE_ZONE });
  await host.open(page, '/dashboard');
  // By its own calendar the page would look for another day's count, so it has to go by the
  // station's day. The space after the figure keeps 30 from passing for 3.
  await tile(page, 'Packets heard · 3 ').waitFor();
});

/*
 * Exercises what surrounds the pages of the app on one running host: the list beside a page, the
 * way back, tabs, drawer, focus, title and colours. A wide window shows list and page side by
 * side, a narrow one shows them one at a time. Each test opens a page in a browser context of its
 * own, but what it stores stays with the host and is there for the tests after it.
 */
import type { Browser } from 'playwright-core';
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

test('a list stands beside the pages that its rows open, and gives way to them in a narrow window', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  const complaints = complaintsOf(page);
  const path = () => new URL(page.url()).pathname;
  const row = page.getByRole('button', { name: /^APRS-IS,/ });
  const channelPage = page.getByRole('textbox', { name: 'Name', exact: true });
  const hint = page.getByText('Select a channel or a beacon');
  await page.goto(host.address);

  await page.getByRole('link', { name: 'Radio' }).click();
  await hint.waitFor();
  await row.click();
  await channelPage.waitFor();
  // Kept to open the same channel directly later on, when no list has been visited before it.
  const address = path();
  expect(address).toMatch(/^\/radio\/channel\/./);
  await page.reload();
  await channelPage.waitFor();
  await row.waitFor();
  // The reload added nothing to the history, so a single step back leads from the channel to the
  // empty place beside the list.
  await page.goBack();
  await hint.waitFor();

  await page.setViewportSize({ width: 390, height: 844 });
  await row.click();
  await channelPage.waitFor();
  // This looks once and doesn't wait, so it has to come after the channel's page has appeared.
  expect(await row.isVisible()).toBe(false);
  await page.getByRole('button', { name: 'Back' }).click();
  await row.waitFor();
  // The focus returns to the row that was opened, so that the keyboard can go on from there.
  await expect.poll(() => row.evaluate((element) => element === document.activeElement)).toBe(true);

  // Whatever a link leads to has the tabs below it.
  await page.goto(new URL(address, host.address).href);
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByRole('tab', { name: 'Messages' }).waitFor();
  await page.goto(new URL('/nowhere', host.address).href);
  await page.getByRole('tab', { name: 'Messages' }).waitFor();
  // An address that leads nowhere ends at the first screen, and the address bar has to say so too.
  expect(path()).toBe('/');
  // Not a second navigator with tabs of its own over the first.
  expect(await page.locator('#place-messages').count()).toBe(1);
  // The browser would move a page that is longer than its window, to show what has the focus, and nobody could move it back.
  expect(await page.evaluate(() => document.documentElement.scrollHeight - innerHeight)).toBe(0);
  expect(complaints).toEqual([]);
});

test('a place opens from a page that the browser takes long to leave, as Firefox does on a busy computer', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  // An init script runs before the page's own scripts, so the app finds the slow version from the
  // start.
  await page.addInitScript(() => {
    const { go } = History.prototype;
    // A plain function receives the history object as its this, which the real method needs. That
    // method was taken out beforehand, as looking it up here would find this replacement again.
    History.prototype.go = function (steps) {
      setTimeout(() => go.call(this, steps), 1000);
    };
  });
  await page.goto(host.address);
  // The second round asks for another place while the page may still be on its way out; the last
  // one asked for has to win.
  for (const places of [['Stations'], ['Stations', 'Packets']]) {
    await page.getByRole('link', { name: 'Radio' }).click();
    await page.getByText('Select a channel or a beacon').waitFor();
    for (const name of places) await page.getByRole('link', { name }).click();
    // Two seconds outlast the delay of one, so a step back that comes late and undoes the move
    // would show in the address.
    await page.waitForTimeout(2000);
    expect(new URL(page.url()).pathname).toBe(`/${places.at(-1)?.toLowerCase()}`);
  }
});

test('a finger in the drawer opens the place that it touches, and nothing on the page that comes up there', async () => {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true });
  await page.goto(host.address);
  await page.getByRole('button', { name: 'More', exact: true }).tap();
  await page.getByRole('button', { name: 'Settings', exact: true }).tap();
  await page.getByRole('heading', { name: 'Settings' }).waitFor();
  // Had the same touch also pressed a row of the settings, the address would have gone on to a
  // page below this one.
  expect(new URL(page.url()).pathname).toBe('/settings');
});

test('dragging the edge between list and page marks no text', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await host.open(page, '/radio');
  await page.getByText('Select a channel or a beacon').waitFor();
  // The second time, the list is as wide as it can be, and the mouse leaves its edge for the page.
  for (let drags = 0; drags < 2; drags++) {
    await page.getByRole('separator').hover();
    await page.mouse.down();
    // The target lies far to the right, beyond the greatest width of the list, so the second drag
    // begins where the first was held up.
    await page.mouse.move(1200, 700, { steps: 5 });
    await page.mouse.up();
  }
  expect(await page.evaluate(() => String(getSelection()))).toBe('');
});

test('the open tab gives the page its name, and the keyboard reaches nothing of those that were open before', async () => {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  await page.goto(host.address);
  await page.getByRole('textbox', { name: 'Search callsign or text' }).waitFor();
  await page.getByRole('tab', { name: 'Services' }).click();
  const search = page.getByRole('textbox', { name: 'Search services' });
  await search.waitFor();
  await expect.poll(() => page.title()).toBe('Services · Quilvane');
  // Tabs that were open before stay in the document under aria-hidden. The loose comparison makes
  // both null and undefined count as not being inside one.
  const behind = () => page.evaluate(() => document.activeElement?.closest('[aria-hidden="true"]') != null);
  // The focus is looked at before each Tab, and the check within fails at the 31st, so a field
  // that can't be reached ends the test instead of looping on.
  for (let tabs = 0; !(await search.evaluate((element) => element === document.activeElement)); tabs++) {
    await page.keyboard.press('Tab');
    expect([tabs < 30, await behind()]).toEqual([true, false]);
  }
});

test('where dark was chosen on a light computer, a page is dark from the first picture on', async () => {
  const page = await browser.newPage({ colorScheme: 'light' });
  await host.open(page, '/settings/display');
  await page.getByRole('radio', { name: 'Always dark' }).click();
  // The function runs inside the page, so it can't use anything from this file.
  const background = () => getComputedStyle(document.documentElement).backgroundColor;
  await expect.poll(() => page.evaluate(background)).toBe('rgb(19, 18, 17)');

  // Added only after the choice was made, so it watches the reload and not the change from light
  // to dark.
  await page.addInitScript(() => {
    const drawn = new Set<string>();
    const look = () => {
      // Before there is a body nothing of the page is drawn, so colours count from then on. The
      // set keeps each colour once, and a single light frame would leave a second entry.
      if (document.body) drawn.add(getComputedStyle(document.documentElement).backgroundColor);
      requestAnimationFrame(look);
    };
    look();
    Object.assign(globalThis, { drawn });
  });
  await page.reload();
  await page.getByRole('radio', { name: 'Always dark' }).waitFor();
  // Given as text, because TypeScript knows of no such global, and spread into an array that can
  // be handed back and compared.
  expect(await page.evaluate('[...drawn]')).toEqual(['rgb(19, 18, 17)']);
});

test('Enter stores what a field holds, and the keyboard goes on from there', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await host.open(page, '/radio');
  // A second try finds what the first one has stored.
  await page.getByRole('button', { name: /^(APRS-IS|Backbone),/ }).click();
  const name = page.getByRole('textbox', { name: 'Name', exact: true });
  await name.fill('Backbone');
  await name.press('Enter');
  // The heading takes the new name once it is stored, so the focus is checked after the page has
  // been drawn anew.
  await page.getByRole('heading', { name: 'Backbone' }).waitFor();
  await expect.poll(() => name.evaluate((element) => element === document.activeElement)).toBe(true);

  // A question takes the keyboard from the field, which is no reason to ask it again.
  await host.open(page, '/radio/beacon/primary');
  const callsign = page.getByRole('textbox', { name: 'Callsign', exact: true });
  await callsign.fill('HELLO');
  await callsign.press('Enter');
  // The question comes up because HELLO doesn't look like a callsign. Choosing to change it leads
  // back into the field with the text still unsaved.
  await page.getByRole('button', { name: 'Change it' }).click();
  await expect.poll(() => callsign.evaluate((element) => element === document.activeElement)).toBe(true);
  await expect.poll(() => page.getByRole('button', { name: 'Change it' }).count()).toBe(0);
  // Whoever then leaves it there hears that the station doesn't have it yet.
  await callsign.press('Tab');
  // This click succeeds only if leaving the field has brought the question up a second time.
  await page.getByRole('button', { name: 'Use it anyway' }).click();
});

/*
 * Checks what open windows do when their station goes away, when they lose their key, or when they
 * come from elsewhere. All tests share one DesktopHost and one fake TNC and run in order: the
 * packets heard in the first test are filed by the station, and later tests find their N3CALL row
 * there. Two tests kill the host and start it again, so each must leave it running for whatever
 * follows. Tests open browser contexts of their own, so they share no browser storage.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { defaultChannel } from '../../links/channels/channel';
import { FakeKissTnc } from '../fake-kiss-tnc';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const host = new DesktopHost();
const tnc = new FakeKissTnc();
let browser: Browser;

beforeAll(async () => {
  await tnc.start();
  // The port is read only after tnc.start() has ended, and goes into the configuration before the
  // host starts.
  const radio = defaultChannel('network', { id: 'radio', enabled: true, tcpHost: '127.0.0.1', tcpPort: tnc.port });
  await host.configure({ callsign: 'N1CALL', channels: [radio] });
  [browser] = await Promise.all([openBrowser(), host.start()]);
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
  await tnc.stop();
});

test('two windows lose their station, say so, keep what was typed, and go on when it is back', async () => {
  const context = await browser.newContext({ viewport: { width: 1280, height: 800 } });
  const windows = [await context.newPage(), await context.newPage()] as const;
  const complaints = windows.map(complaintsOf);
  const everywhere = (look: (window: Page) => Promise<unknown>) => Promise.all(windows.map(look));
  // The row's name goes on after the callsign, so only its beginning is compared.
  const open = (window: Page, peer: string) => window.getByRole('button', { name: new RegExp(`^${peer}`) }).click();
  const message = (window: Page, text: string) => window.getByRole('article').getByText(text);
  const draft = (window: Page) => window.getByRole('textbox', { name: 'Message N2CALL' });
  const notice = 'The station doesn’t answer';

  await everywhere((window) => window.goto(host.address));
  // The addressee is padded to nine characters: N1CALL and three spaces. Without a message number
  // at the end, the packet asks for no acknowledgement.
  tnc.hear('N2CALL>APRS,WIDE1-1::N1CALL   :From the hill');
  tnc.hear('N3CALL>APRS,WIDE1-1::N1CALL   :From the valley');
  await everywhere((window) => open(window, 'N2CALL'));
  await everywhere((window) => draft(window).fill('On my'));
  // Compared before the kill, since a browser may well complain about connections that fail after
  // it.
  expect(complaints).toEqual([[], []]);

  await host.kill();
  await everywhere((window) => window.getByText(notice).waitFor());
  const [first, second] = windows;
  // Enter must neither send nor clear the draft while the station is away: the same “On my” is
  // continued further down.
  await draft(first).press('Enter');
  // This conversation was not open before, so its message is awaited only once the station is
  // back.
  await open(second, 'N3CALL');
  // Each socket that fails would make people wait longer in Firefox once the station is back.
  const sockets: unknown[] = [];
  first.on('websocket', (socket) => sockets.push(socket));
  await first.waitForTimeout(1500);
  expect(sockets).toEqual([]);

  await host.start();
  await everywhere((window) => window.getByText(notice).waitFor({ state: 'detached' }));
  await message(second, 'From the valley').waitFor();
  await first.getByRole('link', { name: 'Messages', exact: true }).waitFor();
  // Puts the cursor behind “On my”, so that typing “ way” gives “On my way”.
  await draft(first).press('End');
  await first.keyboard.type(' way');
  await first.keyboard.press('Enter');
  await message(first, 'On my way').waitFor();
  await open(second, 'N2CALL');
  await message(second, 'On my way').waitFor();
  // The message sent from the first window shows up here, yet this window's own draft stays.
  expect(await draft(second).inputValue()).toBe('On my');
});

test('a browser that has lost its key is told how to get in again, and goes on once it has', async () => {
  const context = await browser.newContext();
  const window = await context.newPage();
  await window.goto(host.address);
  const row = window.getByRole('button', { name: /^N3CALL/ });
  await row.waitFor();
  await window.evaluate(() => localStorage.clear());
  await window.reload();
  await window.getByText('Type “npm start” in Quilvane’s folder').waitFor();
  // Pages of one context share localStorage, so opening the full address in a second page gives
  // the key back. The first window is not reloaded and has to notice by itself.
  await (await context.newPage()).goto(host.address);
  await row.waitFor();
});

test('a link on another page leads to the station, and so does “localhost”, but not without a click there', async () => {
  const window = await (await browser.newContext()).newPage();
  const row = window.getByRole('button', { name: /^N3CALL/ });
  const offer = window.getByRole('link', { name: 'Open the station' });
  await window.goto(host.address);
  await row.waitFor();
  // new URL('/map', …) keeps the origin and drops any query or fragment of host.address, so the
  // link brings nothing but the path.
  await window.goto(`data:text/html,<a href="${new URL('/map', host.address).href}">My station</a>`);
  await window.getByRole('link', { name: 'My station' }).click();
  await offer.click();
  await row.waitFor();
  await window.goto(`http://localhost:${new URL(host.address).port}`);
  await offer.click();
  await row.waitFor();

  await window.goto('data:text/html,');
  // The wait for the popup begins before the popup is opened, or its event could be missed. Inside
  // evaluate, open is the browser's own function, and void keeps its window from being returned.
  const [opened] = await Promise.all([
    window.waitForEvent('popup'),
    window.evaluate((address) => void open(address), new URL('/', host.address).href),
  ]);
  await opened.getByRole('link', { name: 'Open the station' }).click();
  await opened.getByRole('button', { name: /^N3CALL/ }).waitFor();
  // Although open() was called without “noopener”, the station's page must hold no way back to the
  // page that opened it.
  expect(await opened.evaluate(() => opener)).toBeNull();
});

test('a window on a computer whose clock is three hours ahead tells ages by the station', async () => {
  const context = await browser.newContext();
  // Runs before the page's own scripts. The original function is kept in ownClock, as the new one
  // would otherwise call itself.
  await context.addInitScript(() => {
    const ownClock = Date.now;
    Date.now = () => ownClock() + 3 * 3_600_000;
  });
  const window = await context.newPage();
  await window.goto(host.address);
  const row = window.getByRole('button', { name: /^N3CALL/ });
  // The packet is a few minutes old at most, so a line must read “now” or have a single digit,
  // such as “2m”. By the window's own clock it would be about three hours.
  await expect.poll(() => row.innerText()).toMatch(/^(now|\dm)$/m);
});

test('what is typed into the settings while the station is away is stored once it is back', async () => {
  const context = await browser.newContext({ viewport: { width: 1280, height: 800 } });
  const [texts, channel, templates] = [await context.newPage(), await context.newPage(), await context.newPage()];
  const words = texts.getByRole('textbox', { name: 'Confirm message' });
  const saved = texts.getByRole('button', { name: /From the hill/ });
  const name = channel.getByRole('textbox', { name: 'Name' });
  await host.open(texts, '/settings/ota');
  await host.open(channel, '/radio/channel/radio');
  await host.open(templates, '/settings/templates');
  const restore = templates.getByRole('button', { name: 'Restore defaults' });
  // All three pages must have loaded their contents before the kill, as they cannot get them
  // afterwards.
  await Promise.all([words.waitFor(), name.waitFor(), restore.waitFor()]);

  await host.kill();
  await Promise.all(
    [texts, channel, templates].map((window) => window.getByText('The station doesn’t answer').waitFor()),
  );
  await words.fill('Thanks a lot');
  await texts.getByRole('button', { name: 'Add a message' }).click();
  await texts.getByRole('textbox', { name: 'Message', exact: true }).fill('From the hill');
  await texts.getByRole('button', { name: 'Save', exact: true }).click();
  await channel.bringToFront();
  await name.fill('Cellar');
  await name.press('Tab');
  // Nothing happens, and must not later, when it would take with it what was typed since.
  await restore.click();
  await templates.getByRole('alertdialog').getByRole('button', { name: 'Restore defaults' }).click();
  await templates.getByRole('button', { name: /^QSL/ }).click();
  await templates.getByRole('textbox', { name: 'Message', exact: true }).fill('Thanks and 73');

  await host.start();
  // What was typed exists only in the pages until the station has it, so a reload before this
  // could lose it. After the reload, the values can only come from what was stored.
  await Promise.all([saved.waitFor(), channel.getByRole('heading', { name: 'Cellar' }).waitFor()]);
  await Promise.all([texts.reload(), channel.reload()]);
  await Promise.all([saved.waitFor(), name.waitFor()]);
  expect([await words.inputValue(), await name.inputValue()]).toEqual(['Thanks a lot', 'Cellar']);
  await templates.reload();
  // Had the restore been carried out late, the defaults would stand here in place of this text.
  await templates.getByText('Thanks and 73').waitFor();
});

/*
 * Drives the Radio page of a desktop host that starts without channels, while a fake APRS-IS
 * server and a fake network TNC stand at the far ends of the links. One test walks through the
 * whole life of both channels, so each step builds on the ones before it. What the page shows is
 * compared with what the fakes have counted or received.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { FakeAprsIs } from '../fake-aprs-is';
import { FakeKissTnc } from '../fake-kiss-tnc';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const host = new DesktopHost();
const internet = new FakeAprsIs();
const tnc = new FakeKissTnc();
let browser: Browser;
let page: Page;

beforeAll(async () => {
  await Promise.all([internet.start(), tnc.start(), host.configure({ callsign: 'N1CALL-9', channels: [] })]);
  // The host is configured before this, and starts beside the browser because neither needs the
  // other yet.
  [browser] = await Promise.all([openBrowser(), host.start()]);
  page = await browser.newPage({ viewport: { width: 1280, height: 900 } });
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
  await Promise.all([internet.stop(), tnc.stop()]);
});

/** What the list says of a channel, whose page stands beside it. */
const row = (name: string, state: string) => page.getByRole('button', { name: new RegExp(`^${name}, ${state}`) });
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
const press = (role: 'button' | 'radio' | 'menuitem', name: string | RegExp) => page.getByRole(role, { name }).click();

test('an operator adds a server and a TNC, and sees what becomes of their links', async () => {
  const complaints = complaintsOf(page);
  await page.goto(host.address);
  await page.getByRole('link', { name: 'Radio' }).click();

  await press('button', 'Add channel');
  await press('menuitem', /^APRS-IS/);
  await press('radio', 'Custom server');
  await field('Host').fill('127.0.0.1');
  await field('Port').fill(String(internet.port));
  await page.getByRole('switch', { name: 'Off' }).click();
  await row('APRS-IS', 'CONNECTED').waitFor();
  // The list must have exactly one entry, so a second login at this point would fail here too.
  expect(internet.logins).toMatchObject([{ verified: true, filter: expect.stringMatching(/^b\/N1CALL\* .*\/150/) }]);

  await press('button', 'EDIT FILTER');
  await press('radio', '300 KM');
  await field('Watch callsigns').fill('n2call*');
  await press('button', 'APPLY');
  await page.getByRole('button', { name: 'SAVED' }).waitFor();
  // A changed filter reaches the server in a later login, so the newest one is polled. The
  // callsign typed as n2call* must arrive in capitals, behind the host's own entries.
  await expect.poll(() => internet.logins.at(-1)?.filter).toMatch(/^b\/N1CALL\* .*\/300 b\/N2CALL\*/);

  await press('button', 'Add channel');
  await press('menuitem', /^Network TNC/);
  await field('Host').fill(`127.0.0.1:${tnc.port}`);
  await field('Name').fill('Shack');
  await page.getByRole('switch', { name: 'Off' }).click();
  await row('Shack', 'CONNECTED').waitFor();
  tnc.hear('N2CALL>APRS,WIDE1-1:>On the hill');
  await page.getByText(/^1 received/).waitFor();

  await tnc.stop();
  // The state is part of a pattern, so both CONNECTING and RECONNECTING will do. Neither of them
  // matches CONNECTED, which is awaited once the TNC is back.
  await row('Shack', '(RE)?CONNECTING').waitFor();
  await page.getByText(/^Last attempt: /).waitFor();
  await tnc.start();
  await row('Shack', 'CONNECTED').waitFor();

  // The second edit is made before the station has answered the first one.
  const dialled = [internet.connections, tnc.connections];
  await field('Name').fill('Hilltop');
  await press('radio', 'None');
  await row('Hilltop', 'CONNECTED').waitFor();
  await page.getByText('Sends no path.').waitFor();
  // Equal counts show that a new name and a new path were taken over without dialling either link
  // again.
  expect([internet.connections, tnc.connections]).toEqual(dialled);
  expect(complaints).toEqual([]);
});

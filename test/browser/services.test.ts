/*
 * Tries the pages for services, bots and hosted activations against one desktop host that is
 * linked to a fake APRS-IS server. The host and the server live through all tests, so packets of
 * earlier tests stay in the server's list. The first test plays the service by hand, while the
 * later ones that need answers attach FakeBots to the server and stop them at the end.
 */
import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DEFAULT_CONFIG } from '../../config/app-config';
import { newBeaconProfile } from '../../features/beacon/beacon-profile';
import { FakeAprsIs } from '../fake-aprs-is';
import { FakeBots } from '../fake-bots';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const internet = new FakeAprsIs();
const host = new DesktopHost();
let browser: Browser;

beforeAll(async () => {
  await internet.start();
  const [aprsIs] = DEFAULT_CONFIG.channels.filter(({ type }) => type === 'aprs-is');
  // The port is known only once the server has started, which is why that is awaited before the
  // channel is put together.
  const channel = { ...aprsIs!, enabled: true, isTransmit: true, isHost: '127.0.0.1', isPort: internet.port };
  // A fixed place gives the station a position without any receiver, and the last test needs one
  // for its position report.
  const place = { source: 'fixed', fixedLatitude: 50.11, fixedLongitude: 8.68 } as const;
  const beacon = { ...newBeaconProfile([]), ...place, enabled: true };
  await host.configure({ callsign: 'N1CALL', channels: [channel], beacons: [beacon] });
  [browser] = await Promise.all([openBrowser(), host.start()]);
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
  await internet.stop();
});

test('a service is asked by its form, and its answer stands on its page', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  const complaints = complaintsOf(page);
  await page.goto(host.address);
  await page.getByRole('link', { name: 'Services' }).click();
  await page.getByRole('textbox', { name: 'Search services' }).fill('forecast');
  await page.getByRole('button', { name: /^WXBOT/ }).click();
  await page.getByRole('button', { name: /^Forecast for a place/ }).click();
  const send = page.getByRole('button', { name: 'Send', exact: true });
  // The form cannot be sent while the place is empty. The click further down waits until the
  // button is enabled.
  expect(await send.isDisabled()).toBe(true);
  await page.getByRole('textbox', { name: 'Place' }).fill('30040');
  await page.getByRole('radio', { name: 'Tomorrow' }).click();
  // The preview shows the packet's own form, with WXBOT filled up to nine characters by four
  // spaces.
  await page.getByText(':WXBOT    :30040 tomorrow').waitFor();
  await send.click();

  // The brace at the end opens the message number, which the host adds on sending and the preview
  // above lacks.
  await expect.poll(() => internet.packets.at(-1)).toMatch(/^N1CALL>.*::WXBOT {4}:30040 tomorrow\{/);
  await page.getByText('nothing back yet').waitFor();
  // The acknowledgement must name the number just sent: a packet that ends in "tomorrow{5" is
  // answered by "ack5".
  const [, number] = /\{(\w+)/.exec(internet.packets.at(-1)!)!;
  // The acknowledgement makes the request count as delivered, and the second text is the answer
  // itself. Its {7 is the service's own message number and not part of what the page is awaited to
  // show.
  for (const text of [`ack${number}`, 'Cumming GA. Sunny High 63{7']) {
    internet.say(`WXBOT>APRS,TCPIP*,qAC,T2FAKE::N1CALL   :${text}`);
  }
  await page.getByText('Cumming GA. Sunny High 63').last().waitFor();
  await page.getByText(/SENT · Delivered/).waitFor();
  expect(complaints).toEqual([]);
});

test('a form tells in sight what it lacks, even if its button stands at the lower edge of the window', async () => {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await host.open(page, '/spots');
  await page.getByRole('button', { name: 'SPOT', exact: true }).click();
  // The box is measured from the top of the window, so its lower edge must lie above 800, the
  // height of the viewport. A message that is on the page but needs scrolling would fail.
  const problem = await page.getByRole('alert').boundingBox();
  expect(problem!.y + problem!.height).toBeLessThan(800);
});

test('bots answer on pages of their own, and what QRX holds is fetched as soon as it says so', async () => {
  const bots = new FakeBots(internet);
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  const complaints = complaintsOf(page);
  const open = (path: string) => host.open(page, path);
  const press = (name: string | RegExp) => page.getByRole('button', { name }).click();

  await open('/station/N2CALL-9');
  await press('WHO-IS Lookup');
  await page.getByText('Amateur Extra (E)').waitFor();
  await open('/repeat');
  await press('FIND');
  await press(/^N4RPT-1/);
  await open('/wxnow');
  await press('CHECK CONDITIONS');
  await page.getByText('270° at 5').waitFor();

  await open('/qrx');
  await press('REGISTER WITH QRX');
  await page.getByText('3 messages from 2 stations').waitFor();
  await page.getByRole('switch', { name: 'Pull automatically' }).click();
  // The notice from QRX must come after automatic pulling is on, so the text that confirms the
  // switch is awaited first.
  await page.getByText('When QRX says messages are waiting.').waitFor();
  bots.say('QRX', 'N1CALL', 'New msg from N3CALL. 3 waiting. Send R or RLY');
  await page.getByText(/^Relayed 3 messages/).waitFor();
  await open('/thread/direct%3AN3CALL');
  // The fetched message stands in the thread of N3CALL, who wrote it, and not in one with QRX.
  await page.getByText('via QRX').waitFor();
  bots.stop();
  expect(complaints).toEqual([]);
});

test('a host is chased up to the QSL, which the own position brings', async () => {
  const bots = new FakeBots(internet);
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  const complaints = complaintsOf(page);
  // Without the exact match, CALL would also fit any button whose name merely contains it, such as
  // one with N2CALL.
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click();

  await host.open(page, '/ota-host/N2CALL-7');
  await press('REQUEST INFO');
  await page.getByText('42 min left').waitFor();
  await press('CALL');
  // The call alone does not complete the contact here: the position report is sent before the page
  // is expected to say that N2CALL-7 was worked.
  await press('SEND POSITION REPORT');
  await page.getByText('Worked N2CALL-7').waitFor();
  await page.getByText('QSL Thx for the chase! 73').waitFor();
  await press('VIEW IN YOUR OPS');
  await page.getByText('Worked: QSL received').waitFor();
  bots.stop();
  expect(complaints).toEqual([]);
});

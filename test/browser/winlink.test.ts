/*
 * Reads a mail and answers it through Winlink, with both ends faked. The station's only channel
 * leads to FakeAprsIs, where FakeBots answers in place of the real service, so page, station,
 * server and bot are all passed in both directions. The server must run before the host is
 * configured, because its port goes into the channel.
 */
import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DEFAULT_CONFIG } from '../../config/app-config';
import { FakeAprsIs } from '../fake-aprs-is';
import { FakeBots } from '../fake-bots';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const internet = new FakeAprsIs();
const bots = new FakeBots(internet);
const host = new DesktopHost();
let browser: Browser;

beforeAll(async () => {
  await internet.start();
  const [aprsIs] = DEFAULT_CONFIG.channels.filter(({ type }) => type === 'aprs-is');
  // Starts from the first APRS-IS channel of the default configuration, which must have one, and
  // changes only what leads it to the fake server and lets it transmit.
  const channel = { ...aprsIs!, enabled: true, isTransmit: true, isHost: '127.0.0.1', isPort: internet.port };
  await host.configure({ callsign: 'N1CALL', channels: [channel] });
  [browser] = await Promise.all([openBrowser(), host.start()]);
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
  bots.stop();
  await internet.stop();
});

test('mail is read and answered through Winlink, and the station logs in by itself from then on', async () => {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  const complaints = complaintsOf(page);
  const open = (path: string) => host.open(page, path);
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
  await open('/winlink');
  await press('CHECK MAIL');
  const password = page.getByRole('textbox', { name: 'Password, or the three characters' });
  await password.fill('wrong horse');
  await press('LOG IN');
  await page.getByText('2 answers left before a two-hour lock-out.').waitFor();
  await password.fill('correct horse');
  await press('LOG IN');
  await page.getByText('Password saved on this device.').waitFor();
  await press('READ');
  await page.getByText('Bring the tent and the long ropes, please. We meet at the old mill at nine.').waitFor();

  // The session ends on the service's side only. No password is typed from here on, so the reply
  // can go out only if the station logs in with the saved one.
  bots.winlink.logOut();
  // %3A is an encoded colon: the conversation is called email:N2CALL.
  await open('/thread/email%3AN2CALL');
  await page.getByText('Goes by email through Winlink, subject: Re: Picnic').waitFor();
  await page.getByRole('textbox', { name: 'Reply by email' }).fill('I bring the ropes.');
  await press('Send');
  await page.getByText(/ · Delivered$/).waitFor();
  // The whole list is compared, so a reply that was sent twice would fail here.
  expect(bots.winlink.sent).toEqual([{ to: 'N2CALL', subject: 'Re: Picnic', lines: ['I bring the ropes.'] }]);
  expect(complaints).toEqual([]);
});

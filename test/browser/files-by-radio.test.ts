/*
 * Sends a photo between two stations, each a desktop host with a fake KISS TNC for a radio. The
 * setup crosses the two TNCs, so that what one transmits the other hears. The test then works
 * through the pages of both hosts: the file is chosen in one, accepted and opened in the other,
 * and reported as sent in the first.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { defaultChannel } from '../../links/channels/channel';
import { FakeKissTnc } from '../fake-kiss-tnc';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const CALLSIGNS = ['N1CALL', 'N2CALL-9'] as const;
const tncs = [new FakeKissTnc(), new FakeKissTnc()] as const;
const hosts = [new DesktopHost(), new DesktopHost()] as const;
let browser: Browser;

beforeAll(async () => {
  for (const [place, tnc] of tncs.entries()) {
    await tnc.start();
    // The index 1 - place turns 0 into 1 and 1 into 0, so each TNC is heard by the other and not
    // by itself.
    tnc.onTransmit = ({ bytes }) => tncs[1 - place]!.hear(bytes);
    // The port is known only once the TNC has started, and the channel has to be stored before the
    // host starts.
    const channel = defaultChannel('network', { enabled: true, tcpHost: '127.0.0.1', tcpPort: tnc.port });
    await hosts[place]!.configure({ callsign: CALLSIGNS[place], channels: [channel] });
  }
  [browser] = await Promise.all([openBrowser(), ...hosts.map((host) => host.start())]);
});
afterAll(async () => {
  await browser.close();
  for (const host of hosts) expect(await host.stop()).toBe(0);
  for (const tnc of tncs) await tnc.stop();
});

test('a photo is sent from one window by radio, and looked at in a window of the station that took it', async () => {
  const pages = await Promise.all(hosts.map(openFiles));
  const [sender, receiver] = pages.map(({ page }) => page) as [Page, Page];
  // The wait begins before the click, so that the event can't be missed; it is awaited further
  // down.
  const chosen = sender.waitForEvent('filechooser');
  await sender.getByRole('button', { name: 'Choose a file' }).click();
  // A kilobyte takes some ten seconds on the air.
  const photo = await sender.screenshot({ type: 'jpeg', quality: 10, clip: { x: 0, y: 0, width: 24, height: 12 } });
  await (await chosen).setFiles({ name: 'Hill.jpg', mimeType: 'image/jpeg', buffer: photo });
  await sender.getByRole('radio', { name: 'One station' }).click();
  await sender.getByRole('textbox', { name: 'To' }).fill('n2call-9');
  await sender.getByRole('button', { name: 'Send file' }).click();

  await receiver.getByRole('link', { name: 'Files, 1' }).waitFor();
  await receiver.getByRole('button', { name: 'Accept' }).click();
  // The button comes when the transfer is through, so this click waits up to two minutes, within
  // the three that the whole test has.
  await receiver.getByRole('button', { name: 'Open, Hill.jpg' }).click({ timeout: 120_000 });
  const picture = receiver.getByRole('img', { name: 'Hill.jpg' }).locator('img');
  // The natural width is 0 until the picture has been decoded, and then the 24 pixels that were
  // cut out above.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(24);
  await sender.getByText(/^Sent to N2CALL-9/).waitFor();
  expect(pages.flatMap(({ complaints }) => complaints)).toEqual([]);
}, 180_000);

async function openFiles(host: DesktopHost) {
  // The cookies of one address are those of all its ports.
  const page = await (await browser.newContext()).newPage();
  const complaints = complaintsOf(page);
  await page.goto(host.address);
  await page.getByRole('link', { name: 'Files' }).click();
  return { page, complaints };
}

/*
 * Plays one op from its announcement to its end in a browser, against a host with two channels, a
 * fake APRS-IS server and a fake KISS TNC. Text that the station transmits by radio is copied into
 * the packets of the fake server, to which the fake bots are attached. The test reads what went
 * out from the packets of the TNC, and what came of it from the page.
 */
import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DEFAULT_CONFIG } from '../../config/app-config';
import { defaultChannel } from '../../links/channels/channel';
import { FakeAprsIs } from '../fake-aprs-is';
import { FakeBots } from '../fake-bots';
import { FakeKissTnc } from '../fake-kiss-tnc';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const [internet, radio] = [new FakeAprsIs(), new FakeKissTnc()];
const host = new DesktopHost();
let browser: Browser;

beforeAll(async () => {
  // Both fakes start first because their ports go into the channels below.
  await Promise.all([internet.start(), radio.start()]);
  // An igate hears the radio.
  radio.onTransmit = ({ text }) => void (text && internet.packets.push(text));
  const channels = [
    { ...DEFAULT_CONFIG.channels[0]!, enabled: true, isTransmit: true, isHost: '127.0.0.1', isPort: internet.port },
    defaultChannel('network', { enabled: true, tcpHost: '127.0.0.1', tcpPort: radio.port }),
  ];
  await host.configure({ callsign: 'N1CALL', channels });
  [browser] = await Promise.all([openBrowser(), host.start()]);
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
  await Promise.all([internet.stop(), radio.stop()]);
});

test('an op goes on the air by radio, confirms who calls, and tells how it went', async () => {
  const bots = new FakeBots(internet);
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  const complaints = complaintsOf(page);
  // Without exact, END would match END? as well.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
  // Acknowledgements go out by radio too and could come last, so they are dropped before the
  // latest packet is looked at.
  const ownPackets = () => radio.packets.filter((packet) => !packet.includes(':ack'));
  await page.goto(host.address);
  await page.getByRole('link', { name: 'Quorvik' }).click();
  await press('HOST AN OP');
  await page.getByRole('textbox').fill('By the lake');
  await press('HOST AN OP');
  // An addressee fills nine characters, so OTA is followed by six spaces. The brace begins the
  // message number.
  await expect.poll(() => ownPackets().at(-1)).toMatch(/::OTA {6}:HOST By the lake\{/);
  await press('CONFIRM N4CALL-9');
  await expect.poll(() => ownPackets().at(-1)).toMatch(/::OTA {6}:QSL N4CALL-9 Thx for the chase! 73\{/);
  await page.getByText('1/1').waitFor();

  await press('SHARE THIS OP');
  // The button that opened the dialog has the same name, so the search is kept to the dialog.
  const share = page.getByRole('dialog').getByRole('button', { name: 'SHARE THIS OP' });
  const [picture] = await Promise.all([page.waitForEvent('download'), share.click()]);
  expect(picture.suggestedFilename()).toMatch(/^N1CALL-ota-.*\.png$/);

  await press('END');
  await press('END?');
  await page.getByText('Op complete.').waitFor();
  await page.getByRole('img', { name: 'POINTS 4' }).waitFor();
  await press('Done');
  await page.getByText('Ask the bot who is on').waitFor();
  bots.stop();
  expect(complaints).toEqual([]);
});

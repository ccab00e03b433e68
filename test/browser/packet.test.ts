/*
 * Lets an operator use the packet terminal against a mailbox that runs inside the test. Frames
 * pass through a fake TNC in both directions: what the app transmits is given to the mailbox, and
 * what the mailbox transmits is heard by the app. The single test first calls the mailbox from the
 * app, then has the mailbox call the app while the map is open.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { defaultChannel } from '../../links/channels/channel';
import { Ax25LinkManager } from '../../links/connected-mode/connected-link-manager';
import { FakeKissTnc } from '../fake-kiss-tnc';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const host = new DesktopHost();
const tnc = new FakeKissTnc();
/** A station within reach of the radio: a mailbox that answers every line, and whose operator calls now and then. */
const mailbox = new Ax25LinkManager({ transmit: (bytes) => tnc.hear(bytes) });
const [OWN, MAILBOX] = [
  { call: 'N1CALL', ssid: 9 },
  { call: 'N2BBS', ssid: 0 },
];
let browser: Browser;
let page: Page;

beforeAll(async () => {
  // Closes the loop with the transmit function above. It has to be in place before the host
  // starts, so that no frame of the app is lost.
  tnc.onTransmit = ({ bytes }) => void mailbox.receive(bytes);
  mailbox.listen(MAILBOX, () => true);
  mailbox.onIncoming((link) => {
    const say = (text: string) => link.send(new TextEncoder().encode(text));
    say('Welcome to N2BBS\r');
    // The answer repeats the received bytes with their line ending, so each typed line gives one
    // line back.
    link.onData((bytes) => say(`You said ${new TextDecoder().decode(bytes)}`));
  });
  await tnc.start();
  // The port is read after tnc.start(), and the host gets it in its settings before it starts.
  const radio = { ...defaultChannel('network', { enabled: true, tcpHost: '127.0.0.1', tcpPort: tnc.port }), id: 'tnc' };
  await host.configure({ callsign: 'N1CALL-9', channels: [{ ...radio, name: 'Shack' }] });
  [browser] = await Promise.all([openBrowser(), host.start()]);
  page = await browser.newPage({ viewport: { width: 1280, height: 900 } });
});
afterAll(async () => {
  await browser.close();
  expect(await host.stop()).toBe(0);
  await tnc.stop();
});

const press = (name: string | RegExp) => page.getByRole('button', { name }).click();

test('an operator reads a mailbox, finds the session again, and is called wherever the app stands', async () => {
  const complaints = complaintsOf(page);
  await page.goto(host.address);
  await page.getByRole('link', { name: /^Packet\b/ }).click();
  await page.getByText('On Shack').waitFor();
  await page.getByRole('textbox', { name: 'Connect to' }).pressSequentially('n2bbs');
  await page.keyboard.press('Enter');
  // What comes is also read aloud, so it stands on the page twice for a moment.
  await page.getByText('Welcome to N2BBS').first().waitFor();
  // The field has the focus, and keeps it from line to line.
  for (const line of ['first', 'second']) {
    // Typed at the keyboard without choosing a field, so the second line arrives only if the focus
    // stayed after the first.
    await page.keyboard.type(line);
    await page.keyboard.press('Enter');
    await page.getByText(`You said ${line}`).first().waitFor();
  }
  await press('Disconnect');
  await press('Close');
  await page
    .getByRole('button', { name: /^N2BBS/ })
    .last()
    .click();
  // The link is gone by now, so this text can only come from what was kept of the session.
  await page.getByText('You said second').first().waitFor();
  await page.getByRole('link', { name: 'Map' }).click();

  const call = mailbox.connect(MAILBOX, OWN);
  await page.getByRole('dialog', { name: 'N2BBS is calling' }).waitFor();
  await press('Answer');
  // The state belongs to the mailbox in this process and changes when the app's answer has come
  // back through the TNC, so it is polled. Only then is the mail sent.
  await expect.poll(() => call.state).toBe('connected');
  call.send(new TextEncoder().encode('Mail for you\r'));
  await page.getByText('Mail for you').last().waitFor();
  expect(complaints).toEqual([]);
});

/*
 * Runs a desktop host against a fake APRS-IS server, lets it hear some messages, answers one of
 * them in a browser page and saves a screenshot. The server starts first because its port goes
 * into the channel that the host is configured with, and the host is configured before it starts.
 * The acknowledgement comes after the answer, since it must repeat the number that the host gave
 * to it.
 */
import { DEFAULT_CONFIG } from '../../config/app-config';
import { FakeAprsIs } from '../fake-aprs-is';
import { openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

/** Takes the README's picture: a station on the evening of a small event. */
export default async function takePicture(): Promise<void> {
  const [host, server] = [new DesktopHost(), new FakeAprsIs()];
  await server.start();
  const [internet] = DEFAULT_CONFIG.channels.filter(({ type }) => type === 'aprs-is');
  const channel = { ...internet!, enabled: true, isTransmit: true, isHost: '127.0.0.1', isPort: server.port };
  await host.configure({ callsign: 'N1CALL', channels: [channel], beaconNoticeDismissed: true });
  const [browser] = await Promise.all([openBrowser(), host.start()]);
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 }, deviceScaleFactor: 1.5 });
  await page.goto(host.address);
  await page.getByRole('heading', { name: 'Messages' }).waitFor();

  const hear = async (from: string, text: string) => {
    // The addressee of an APRS message fills nine characters, so three spaces follow N1CALL.
    server.say(`${from}>APRS,TCPIP*,qAC,T2FAKE::N1CALL   :${text}`);
    await page.waitForTimeout(300);
  };
  await hear('N4CALL-7', 'Summit in 20 min, will be on 145.500');
  await hear('N3CALL', 'Net at 20:00 as usual?');
  await hear('N5CALL-10', 'Thanks for the relay. 73');
  await hear('N2CALL-9', 'Rest stop 3 needs water, about 40 bottles');
  await page.getByRole('button', { name: /^N2CALL/ }).click();
  await page.getByPlaceholder('Message N2CALL-9').fill('N6CALL is on the way with them, 15 min');
  await page.keyboard.press('Enter');
  await page.waitForTimeout(1000);
  // The dot stops at a line break, so the number is taken from the answer's own packet: "15 min{4"
  // would give 4.
  const [, number] = /on the way.*\{(\w+)/.exec(server.packets.join('\n')) ?? [];
  await hear('N2CALL-9', `ack${number}`);
  await hear('N2CALL-9', 'Great. The last runner has just passed here');
  await page.waitForTimeout(1500);
  await page.screenshot({ path: 'docs/messages.png' });

  await browser.close();
  await host.stop();
  await server.stop();
}

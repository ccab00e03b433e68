/*
 * Runs a host against a fake APRS-IS server and reads the positions it sends there. The test sets
 * coordinates only in the browser, so they have to reach the host through its window.
 */
import { expect, onTestFinished, test } from 'vitest';
import { defaultChannel } from '../../links/channels/channel';
import { FakeAprsIs } from '../fake-aprs-is';
import { openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

test('the station beacons from where the browser of its window is, also after it was started again', async () => {
  const internet = new FakeAprsIs();
  const host = new DesktopHost();
  await internet.start();
  const isHost = { isHost: '127.0.0.1', isPort: internet.port };
  const channels = [defaultChannel('aprs-is', { enabled: true, ...isHost })];
  await host.configure({ callsign: 'N1CALL-9', beaconing: true, channels });
  const [browser] = await Promise.all([openBrowser(), host.start()]);
  onTestFinished(async () => {
    await browser.close();
    expect(await host.stop()).toBe(0);
    await internet.stop();
  });
  const geolocation = { latitude: 48.2, longitude: 16.37 };
  const context = await browser.newContext({ permissions: ['geolocation'], geolocation });
  const page = await context.newPage();
  await page.goto(host.address);
  // A beacon that comes before the link is tried again after 15 seconds.
  const patience = { timeout: 20_000 };
  // APRS writes degrees and decimal minutes: 48.2° is 48° and 0.2 × 60 = 12.00 minutes, 16.37° is
  // 16° and 22.20 minutes.
  await expect.poll(() => internet.packets, patience).toEqual([expect.stringContaining(':=4812.00N/01622.20E')]);

  await host.kill();
  // The location changes while the host is down and the page is not loaded again, so the second
  // beacon proves that the open window found the restarted host and told it the new place.
  await context.setGeolocation({ ...geolocation, latitude: 48.3 });
  await host.start();
  await expect.poll(() => internet.packets, patience).toHaveLength(2);
  expect(internet.packets[1]).toContain(':=4818.00N/01622.20E');
});

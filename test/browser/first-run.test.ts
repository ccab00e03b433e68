/*
 * Takes a new operator through the introduction, by keyboard and by touch, and follows the outcome
 * to the APRS-IS server: the login, the first beacon and a message that comes in. These two runs
 * go on at the same time, so each has a host and a fake server of its own and shares only the
 * browser. Another test starts from a station that has a callsign but no position.
 */
import type { Browser, BrowserContextOptions } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';
import { FakeAprsIs } from '../fake-aprs-is';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';
import { FINGER, KEYBOARD, setUpStation, towardsFakeServer } from './first-steps';

let browser: Browser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

const WINDOW: BrowserContextOptions = { viewport: { width: 1280, height: 800 } };
const PHONE: BrowserContextOptions = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

// By mouse it is where the main road begins.
test.concurrent.for([
  { by: 'keyboard alone', hand: KEYBOARD, context: WINDOW },
  { by: 'finger on a phone', hand: FINGER, context: PHONE },
])('a new operator starts out by $by and hears who writes', async ({ hand, context }, { expect, onTestFinished }) => {
  const internet = new FakeAprsIs();
  const host = new DesktopHost();
  // The fake server comes first, because the host is told its port when it starts.
  await internet.start();
  await host.start(towardsFakeServer(internet));
  const page = await browser.newPage(context);
  onTestFinished(async () => {
    await page.context().close();
    expect(await host.stop()).toBe(0);
    await internet.stop();
  });
  const complaints = complaintsOf(page);
  await page.goto(host.address);
  // The browser's way back leads through the steps as well.
  await hand.press(page.getByRole('button', { name: 'Get started' }));
  await page.getByRole('heading', { name: 'How it works' }).waitFor();
  await page.goBack();
  // These steps begin with "Get started" again, so they work only if going back has led to the
  // first screen.
  await setUpStation(page, hand);

  // An array has to match in length too, so a second login would fail here.
  await expect.poll(() => internet.logins).toMatchObject([{ name: expect.stringMatching(/^N1CALL-/), verified: true }]);
  // A beacon that comes before the link is tried again after 15 seconds.
  const patience = { timeout: 20_000 };
  // The position is the middle of the square JO40IC that was typed in. It reaches from 50°05' to
  // 50°07.5' north and from 8°40' to 8°45' east, which makes 50°06.25' and 8°42.5'.
  await expect.poll(() => internet.packets.join(), patience).toMatch(/^N1CALL-9>[^:]*:=5006\.25N\/00842\.50E-/);
  // The part after the brace is the message number, which is not shown with the text.
  internet.say('N2CALL>APRS,TCPIP*,qAC,T2FAKE::N1CALL-9 :73 from the hill{1');
  // Screen readers are told of it in more words.
  const message = page.getByText('73 from the hill', { exact: true });
  await message.waitFor();
  // The message has to come back from the station, as the reload empties the page's memory.
  await page.reload();
  await message.waitFor();
  expect(complaints).toEqual([]);
});

test('whoever has left their place open is asked for it where it is missed, and the map goes there', async ({
  expect,
  onTestFinished,
}) => {
  const host = new DesktopHost();
  await host.configure({ callsign: 'N1CALL-9' });
  await host.start();
  const page = await browser.newPage(WINDOW);
  onTestFinished(async () => {
    await page.context().close();
    await host.stop();
  });
  await host.open(page, '/map');
  const missed = page.getByText('Set your position to see stations near you');
  await missed.waitFor();
  await page.getByRole('button', { name: 'SET POSITION' }).click();
  await page.getByRole('textbox', { name: 'Position' }).fill('münchen');
  await page.getByRole('button', { name: /^Munich/ }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await missed.waitFor({ state: 'detached' });
  await host.open(page, '/radio/beacon/primary');
  const position = page.getByRole('textbox', { name: 'Position' });
  // The beacon's page shows the place that was chosen on the map, so both work on the same
  // setting.
  expect(await position.inputValue()).toMatch(/^48\.1\d+, 11\.5\d+$/);
});

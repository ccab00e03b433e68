import type { Browser, BrowserContextOptions, Locator } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { FakeAprsIs } from '../fake-aprs-is';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

let browser: Browser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

/** A way to use a page. */
interface Hand {
  reach(control: Locator): Promise<void>;
  press(control: Locator): Promise<void>;
}

const MOUSE: Hand = { reach: (control) => control.click(), press: (control) => control.click() };
const FINGER: Hand = { reach: (control) => control.tap(), press: (control) => control.tap() };
const KEYBOARD: Hand = {
  async reach(control) {
    await control.waitFor();
    for (let tabs = 0; tabs < 20; tabs++) {
      if (await control.evaluate((element) => element === document.activeElement)) return;
      await control.page().keyboard.press('Tab');
    }
    throw new Error(`Tab does not reach ${control}`);
  },
  async press(control) {
    await KEYBOARD.reach(control);
    await control.page().keyboard.press('Space');
  },
};

const WINDOW: BrowserContextOptions = { viewport: { width: 1280, height: 800 } };
const PHONE: BrowserContextOptions = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

test.each([
  { by: 'mouse', hand: MOUSE, context: WINDOW },
  { by: 'keyboard alone', hand: KEYBOARD, context: WINDOW },
  { by: 'finger on a phone', hand: FINGER, context: PHONE },
])('a new operator sets the station up by $by and hears who writes', async ({ hand, context }) => {
  const internet = new FakeAprsIs();
  const host = new DesktopHost();
  await internet.start();
  await host.start({
    NODE_OPTIONS: `--import ${new URL('towards-fake-server.mjs', import.meta.url)}`,
    FAKE_APRS_IS_PORT: String(internet.port),
  });
  const page = await browser.newPage(context);
  onTestFinished(async () => {
    await page.context().close();
    expect(await host.stop()).toBe(0);
    await internet.stop();
  });
  const complaints = complaintsOf(page);
  const press = (role: 'button' | 'radio' | 'checkbox', name: string | RegExp) =>
    hand.press(page.getByRole(role, { name }));
  await page.goto(host.address);

  await press('button', 'Get started');
  await press('button', 'Next');
  await page.getByRole('heading', { name: 'What you can do' }).waitFor();
  await press('button', 'Next');
  await press('radio', /^No radio yet/);
  await press('button', 'Set up my station');
  await hand.reach(page.getByRole('textbox', { name: 'Your callsign' }));
  await page.keyboard.type('n1call-9');
  await press('checkbox', /^I hold a current amateur radio license/);
  await press('button', 'Agree and continue');
  await press('button', 'Continue');
  await press('button', 'Done');

  await expect.poll(() => internet.logins).toMatchObject([{ name: expect.stringMatching(/^N1CALL-/), verified: true }]);
  internet.say('N2CALL>APRS,TCPIP*,qAC,T2FAKE::N1CALL-9 :73 from the hill{1');
  await page.getByText('73 from the hill').waitFor();
  await page.reload();
  await page.getByText('73 from the hill').waitFor();
  expect(complaints).toEqual([]);
});

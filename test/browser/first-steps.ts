import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import { FakeAprsIs } from '../fake-aprs-is';
import { openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

/** A way to use a page. */
export interface Hand {
  reach(control: Locator): Promise<void>;
  press(control: Locator): Promise<void>;
}

export const MOUSE: Hand = { reach: (control) => control.click(), press: (control) => control.click() };
export const FINGER: Hand = { reach: (control) => control.tap(), press: (control) => control.tap() };
export const KEYBOARD: Hand = {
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

/** The environment of a host whose way to every APRS-IS server ends at the fake one. */
export function towardsFakeServer({ port }: FakeAprsIs): Readonly<Record<string, string>> {
  return { FAKE_APRS_IS_PORT: String(port) };
}

/**
 * A station, the server that it will reach, and a browser, until the test is over. Without settings the station is new,
 * and begins with the introduction.
 */
export async function newStation(settings?: Partial<AppConfig>) {
  const [internet, host] = [new FakeAprsIs(), new DesktopHost()];
  await internet.start();
  if (settings) await host.configure(settings);
  await host.start(towardsFakeServer(internet));
  const browser = await openBrowser();
  onTestFinished(async () => {
    await browser.close();
    expect(await host.stop()).toBe(0);
    await internet.stop();
  });
  return { internet, host, browser };
}

/** Walks through the introduction as N1CALL-9 in Frankfurt, who has no radio yet. */
export async function setUpStation(page: Page, hand: Hand): Promise<void> {
  const press = (role: 'button' | 'radio' | 'checkbox', name: string | RegExp) =>
    hand.press(page.getByRole(role, { name }));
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
  await hand.reach(page.getByRole('textbox', { name: 'Position' }));
  await page.keyboard.type('jo40ic');
  await press('button', 'Continue');
  await page.getByRole('heading', { name: 'Internet' }).waitFor();
  await press('button', 'Continue');
  await press('button', 'Done');
}

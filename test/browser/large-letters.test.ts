/*
 * Searches the screens of a phone for controls outside the window and names that overlap. Two
 * pages show the same station: letters has the full window with doubled text, whole has half the
 * width and height. Both visit each path, and faults gives the names of what is wrong, so an empty
 * list passes. A browser with a minimum letter size and a search under an open keyboard follow.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { openBrowser } from './browser';
import { MOUSE, newStation, setUpStation } from './first-steps';
import { enlargeLetters } from './large-letters';

const SCREENS = [
  '/',
  '/dashboard',
  '/stations',
  '/packets',
  '/services',
  '/radio',
  '/settings',
  '/cw-settings',
  '/repeat',
];

test('on a phone, letters or whole pages of twice their size leave nothing outside the window or over each other', async () => {
  const { internet, host, browser } = await newStation();
  const letters = await browser.newPage({
    viewport: { width: 390, height: 844 },
    locale: 'de-DE',
    reducedMotion: 'reduce',
  });
  // The change works through a script added for later loads, so it has to come before the page is
  // first opened.
  await enlargeLetters(letters, 2);
  // Browsers lay an enlarged page out in a smaller window.
  const whole = await browser.newPage({ viewport: { width: 195, height: 422 } });
  await whole.goto(host.address);
  await setUpStation(whole, MOUSE);
  // The message is sent only after the login, when there is a connection to carry it.
  await expect.poll(() => internet.logins).toHaveLength(1);
  internet.say('N2CALL-7>APRS,TCPIP*,qAC,T2FAKE::N1CALL-9 :Are you on the hill?{12');
  await whole.getByText('Are you on the hill?', { exact: true }).waitFor();
  // Also where the page learns after its first picture that nothing may move.
  await host.open(letters, '/');
  await letters.getByText('Are you on the hill?', { exact: true }).waitFor();

  for (const path of [...SCREENS, '/thread/direct%3AN2CALL-7', '/station/N2CALL-7']) {
    for (const page of [letters, whole]) {
      await host.open(page, path);
      await page.getByRole('heading').first().waitFor();
      await expect.poll(() => faults(page), { message: `${path}, ${page === whole ? 'page' : 'letters'}` }).toEqual([]);
    }
  }

  const noSmallLetters = await openBrowser('--blink-settings=minimumFontSize=20');
  onTestFinished(() => noSmallLetters.close());
  const packets = await noSmallLetters.newPage();
  await host.open(packets, '/packets');
  const time = packets.getByText(/^\d+:\d\d:\d\d/).first();
  // A difference above 0 would mean that the time is wider than its box.
  expect(await time.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0);

  await host.open(whole, '/');
  const search = whole.getByRole('textbox', { name: 'Search callsign or text' });
  await search.pressSequentially('N2');
  await openKeyboard(whole, 170);
  // These keys go to whatever has the focus. If the field lost it when the keyboard opened, its
  // value would stay N2.
  await whole.keyboard.type('CALL');
  await expect.poll(() => search.inputValue()).toBe('N2CALL');
});

/** A phone's keyboard covers the page. The page keeps its height, and less of it is seen. */
function openKeyboard(page: Page, height: number): Promise<void> {
  return page.evaluate((height) => {
    const seen = visualViewport!;
    // The height can't be assigned, so a property of the object itself hides the inherited one. It
    // can't be defined anew with another height, so this works once for each load.
    Object.defineProperty(seen, 'height', { value: seen.height - height });
    seen.dispatchEvent(new Event('resize'));
    // The timeout set within the frame fires after it, when the page has had its chance to draw.
    return new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
  }, height);
}

/** Controls that reach out of the window where nothing scrolls sideways, and names that run into each other. */
function faults(page: Page): Promise<readonly string[]> {
  return page.evaluate(() => {
    const shown = (selector: string) =>
      [...document.querySelectorAll<HTMLElement>(selector)].filter((one) => one.checkVisibility());
    // Climbs from parent to parent, and ends with false above the root element.
    const scrollsSideways = (element: Element | null): boolean =>
      element !== null &&
      (/auto|scroll/.test(getComputedStyle(element).overflowX) || scrollsSideways(element.parentElement));
    const nameOf = (element: HTMLElement) => element.ariaLabel ?? element.textContent;
    const outside = shown('button, input, textarea, [role=button], [role=switch], [role=radio], [role=tab]').filter(
      (control) => {
        const { left, right } = control.getBoundingClientRect();
        // In a window 390 wide, a control from 380 to 400 counts, unless something around it
        // scrolls sideways.
        return (left < 0 || right > innerWidth) && !scrollsSideways(control.parentElement);
      },
    );
    const tops = (text: HTMLElement) => text.getBoundingClientRect();
    const bar = shown('[id^=place-] > [dir=auto]');
    // Neighbours may overlap by one pixel, for rounding: after a name that ends at 100, one that
    // begins at 99 passes and one at 98 is reported.
    const running = bar.filter((name, index) => index > 0 && tops(name).left < tops(bar[index - 1]!).right - 1);
    return [...outside, ...running].map(nameOf);
  });
}

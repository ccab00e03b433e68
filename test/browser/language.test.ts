/*
 * Follows the language of a page from its first frame, through a choice in the settings, to a
 * reload and back again. A script that runs before the page's own notes which of two words have
 * been drawn and which language the document had early on. It runs anew at each load, so the
 * values after the reload are fresh.
 */
import { expect, test } from 'vitest';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

test('a page speaks the language of its device from the first picture on, and another one when it is chosen', async () => {
  const host = new DesktopHost();
  await host.configure({ callsign: 'N1CALL' });
  const [browser] = await Promise.all([openBrowser(), host.start()]);
  const page = await browser.newPage({ locale: 'de-AT', viewport: { width: 1280, height: 800 } });
  const complaints = complaintsOf(page);
  await page.addInitScript(() => {
    // A set keeps the order: a page that began in English would give Messages before Nachrichten.
    const drawn = new Set<string>();
    const look = () => {
      for (const [title] of document.body?.textContent.matchAll(/Messages|Nachrichten/g) ?? []) drawn.add(title);
      // Looking again before each frame also catches a word that is there only briefly.
      requestAnimationFrame(look);
    };
    look();
    Object.assign(globalThis, { drawn });
    // Firefox tells screen readers the language that the page has by then.
    const begin = () => Object.assign(globalThis, { begunIn: document.documentElement.lang });
    // The first change is to interactive, before deferred scripts run, so they would set the
    // language too late.
    document.addEventListener('readystatechange', begin, { once: true });
  });
  await page.goto(host.address);
  await page.getByRole('heading', { name: 'Nachrichten' }).waitFor();
  // A busy computer draws later than the page is read.
  await page.waitForFunction('drawn.size > 0');
  expect(await page.evaluate('[begunIn, ...drawn]')).toEqual(['de-AT', 'Nachrichten']);

  await page.getByRole('link', { name: 'Einstellungen' }).click();
  await page.getByText('Sprache').click();
  await page.getByRole('radio', { name: 'English' }).click();
  await page.getByRole('heading', { name: 'Language' }).waitFor();
  await expect.poll(() => page.title()).toBe('Language · Quilvane');
  await page.reload();
  // The device still asks for de-AT, so English can only come from the choice kept before the
  // reload.
  expect(await page.evaluate('begunIn')).toBe('en');
  await page.getByRole('radio', { name: 'German' }).click();
  await page.getByRole('heading', { name: 'Sprache' }).waitFor();
  await expect.poll(() => page.title()).toBe('Sprache · Quilvane');
  expect(complaints).toEqual([]);

  await browser.close();
  expect(await host.stop()).toBe(0);
});

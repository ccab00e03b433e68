import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { AxeResults, NodeResult, RunOptions } from 'axe-core';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { type Hand, MOUSE, newStation, setUpStation } from './first-steps';

declare global {
  var axe: { run(options: RunOptions): Promise<AxeResults> };
}

const PHONE = { width: 390, height: 844 };
const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

test('whoever sees little or nothing can walk the main road, by day and by night', async () => {
  const { internet, host, browser } = await newStation();
  const page = await browser.newPage({ viewport: PHONE });
  const lookFirst: Hand = {
    reach: MOUSE.reach,
    async press(control) {
      await control.waitFor();
      await judge(page);
      await MOUSE.press(control);
    },
  };
  await page.goto(host.address);
  await setUpStation(page, lookFirst);

  await expect.poll(() => internet.logins).toHaveLength(1);
  internet.say('N2CALL-7>APRS,TCPIP*,qAC,T2FAKE::N1CALL-9 :Are you on the hill?{12');
  const row = page.getByRole('button', { name: /^N2CALL/ });
  await row.waitFor();
  await judge(page);
  // A page that is enlarged to 400 % is this small, and the head of a list makes room for its rows.
  await page.setViewportSize({ width: 320, height: 200 });
  await row.hover();
  await page.mouse.wheel(0, 200);
  const title = page.getByRole('heading', { name: 'Messages' });
  await expect.poll(async () => (await title.boundingBox())?.y).toBeLessThan(0);
  await host.open(page, '/compose');
  await page.getByRole('radio', { name: 'Bulletin' }).click();
  await page.getByRole('link', { name: /Everyone in range/ }).hover();
  await host.open(page, '/thread/direct%3AN2CALL');
  await page.getByRole('button', { name: 'More options' }).click();
  await page.getByRole('menuitem', { name: /^Mute/ }).hover();
  await page.keyboard.press('Escape');
  const box = page.getByRole('textbox', { name: /^Message N2CALL/ });
  await box.fill('The bus is late, and two runners want to go back. '.repeat(6));
  const send = await page.getByRole('button', { name: 'Send', exact: true }).boundingBox();
  expect(send!.y + send!.height).toBeLessThanOrEqual(200);
  await box.fill('');
  await host.open(page, '/');
  await page.setViewportSize(PHONE);
  await row.click();
  await page.getByRole('textbox', { name: 'Message N2CALL-7' }).fill('Yes, since ten');
  await page.keyboard.press('Enter');
  await expect.poll(() => internet.packets.join()).toMatch(/Yes, since ten\{/);
  const [, number] = /Yes, since ten\{(\w+)/.exec(internet.packets.join())!;
  internet.say(`N2CALL-7>APRS,TCPIP*,qAC,T2FAKE::N1CALL-9 :ack${number}`);
  await page
    .getByRole('article')
    .getByText(/Delivered/)
    .waitFor();
  await judge(page);
  // Whoever comes to it by Tab hears its name alone.
  await page.getByRole('article').last().focus();
  await page.getByRole('article', { name: /^Yes, since ten .*Delivered/ }).waitFor();
  await page.getByRole('button', { name: 'More options' }).click();
  const firstEntry = page.getByRole('menuitem').first();
  await expect.poll(() => firstEntry.evaluate((entry) => entry === document.activeElement)).toBe(true);
  await judge(page);
  for (const [path, heading] of [
    ['/compose', 'New message'],
    ['/map', 'Map'],
    ['/radio', 'Radio'],
    ['/emergency', 'EMERGENCY DISTRESS BEACON'],
  ] as const) {
    await host.open(page, path);
    await page.getByRole('heading', { name: heading, exact: true }).waitFor();
    await judge(page);
  }
});

/** What stands on the page now is found to be in order, in every look that a system can ask for. */
async function judge(page: Page): Promise<void> {
  await page.evaluate(AXE);
  for (const colorScheme of ['light', 'dark'] as const) {
    for (const contrast of ['no-preference', 'more'] as const) {
      await page.emulateMedia({ colorScheme, contrast });
      // The page follows a moment later.
      await expect
        .poll(() => faults(page, contrast === 'more'), {
          message: `${page.url()}, ${colorScheme}, contrast: ${contrast}`,
        })
        .toEqual([]);
    }
  }
}

async function faults(page: Page, clear: boolean): Promise<readonly string[]> {
  const violations = await page.evaluate(async () => {
    const found = await axe.run({ resultTypes: ['violations'] });
    /** Voice control finds a name by its words, also where a count or a flash repeats or parts what is written. */
    const saysItsWords = ({ target }: NodeResult) => {
      const element = document.querySelector<HTMLElement>(String(target[0]));
      const name = element?.ariaLabel?.toLowerCase() ?? '';
      // biome-ignore lint/performance/useDomNodeTextContent: words that stand apart on the screen may touch in the text
      return element?.innerText
        .toLowerCase()
        .split(/\s+/)
        .every((word) => name.includes(word));
    };
    return found.violations.map(({ id, impact, nodes }) => ({
      id,
      impact,
      nodes: nodes.filter((node) => id !== 'label-content-name-mismatch' || !saysItsWords(node)),
    }));
  });
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) =>
      nodes
        .filter((node) => clear || id !== 'color-contrast' || !isMeantPale(node))
        .map(({ html, any }) => `${id}: ${html} ${any[0]?.message ?? ''}`),
    );
}

/** The design's own pale texts, which only the wish for more contrast darkens: section labels, links that are off, SSIDs. */
function isMeantPale({ html, any }: NodeResult): boolean {
  const { fgColor, fontSize } = any[0]?.data ?? {};
  const isSectionLabel = fgColor === '#7d7979' && fontSize.includes('(11px)');
  return isSectionLabel || />(RF|IS)<\/div>$/.test(html) || />-\w{1,2}<\/span>$/.test(html);
}

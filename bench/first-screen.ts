import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { browserOptions } from '../test/browser/browser';
import type { DesktopHost } from '../test/browser/desktop-host';

const RUNS = Number(process.env.RUNS ?? 3);
/** How many times slower than this machine's the browser's processor is. */
const SLOWNESS = [1, 6];
/** What is there when the screen is: the conversations' heading, and the map once it has drawn itself. */
const SCREENS = { '/': '[role=heading]', '/map': '.maplibregl-map[style*="opacity: 1"]' };
/** A browser keeps the scripts at the first visit, and what it has made of them at the second. */
const VISITS = ['first', 'second', 'third'];
const REST_MS = 1500;

/**
 * How long a window of a running station takes to show its first screen, in a browser that has never seen the page. As
 * the browser is watched, its first visit takes some 0.2 s longer than a person's.
 */
export async function measureFirstScreens(host: DesktopHost): Promise<void> {
  for (const slowness of SLOWNESS) {
    for (const [path, sign] of Object.entries(SCREENS)) {
      const runs: (readonly number[])[] = [];
      while (runs.length < RUNS) runs.push(await visit(host, path, sign, slowness));
      const times = VISITS.map((name, i) => `${name} visit ${median(runs.map((run) => run[i]!))} ms`);
      const computer = slowness === 1 ? 'this computer' : `one ${slowness} times slower`;
      console.log(`${path} is shown on ${computer}: ${times.join(', ')}`);
    }
  }
}

async function visit(host: DesktopHost, path: string, sign: string, slowness: number): Promise<readonly number[]> {
  const profile = mkdtempSync(join(tmpdir(), 'quilvane-profile-'));
  const browser = await chromium.launchPersistentContext(profile, browserOptions());
  const page = await slowPage(browser, slowness);
  await page.addInitScript(markFirstScreen, sign);
  await host.open(page, path);
  const times = [await firstScreen(page)];
  while (times.length < VISITS.length) {
    await page.waitForTimeout(REST_MS);
    await page.reload();
    times.push(await firstScreen(page));
  }
  await browser.close();
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  return times;
}

async function slowPage(browser: BrowserContext, rate: number): Promise<Page> {
  const page = browser.pages()[0]!;
  const client = await browser.newCDPSession(page);
  await client.send('Emulation.setCPUThrottlingRate', { rate });
  return page;
}

/** Runs in the page, before its own scripts. */
function markFirstScreen(sign: string): void {
  const look = () => {
    if (!document.querySelector(sign)) requestAnimationFrame(look);
    // A timer that is set before a frame is drawn runs after it.
    else requestAnimationFrame(() => setTimeout(() => performance.mark('first screen')));
  };
  look();
}

async function firstScreen(page: Page): Promise<number> {
  const mark = await page.waitForFunction(() => performance.getEntriesByName('first screen')[0]?.startTime);
  return (await mark.jsonValue())!;
}

function median(times: readonly number[]): string {
  return [...times].sort((a, b) => a - b)[Math.floor(times.length / 2)]!.toFixed(0);
}

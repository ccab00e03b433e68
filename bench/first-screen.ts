import { setTimeout as sleep } from 'node:timers/promises';
import type { DesktopHost } from '../test/browser/desktop-host';
import { PlainBrowser } from './plain-browser';

const RUNS = Number(process.env.RUNS ?? 3);
/** How many times slower than this machine's the browser's processor is. */
const SLOWNESS = [1, 6];
/** What is there when the screen is: the conversations' heading, and the map once it has drawn itself. */
const SCREENS = { '/': '[role=heading]', '/map': '.maplibregl-map[style*="opacity: 1"]' };
/** A browser keeps the scripts at the first visit, and what it has made of them at the second. */
const VISITS = ['first', 'second', 'third'];
const REST_MS = 1500;
const LOOK_MS = 100;

/** How long a window of a running station takes to show its first screen, in a browser that has never seen the page. */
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
  const browser = new PlainBrowser();
  await browser.start();
  await browser.call('Network.setCookie', { url: host.address, ...(await keyOf(host)) });
  await browser.call('Emulation.setCPUThrottlingRate', { rate: slowness });
  await browser.call('Page.addScriptToEvaluateOnNewDocument', { source: `(${markFirstScreen})('${sign}')` });
  const times: number[] = [];
  while (times.length < VISITS.length) {
    await browser.call('Page.navigate', { url: new URL(path, host.address).href });
    times.push(await firstScreen(browser));
    await sleep(REST_MS);
  }
  await browser.close();
  return times;
}

/** What opens the page to a browser. */
async function keyOf(host: DesktopHost): Promise<{ readonly name: string; readonly value: string }> {
  const cookie = (await fetch(host.address)).headers.get('set-cookie') ?? '';
  const [, name = '', value = ''] = /^(.+?)=(.+?);/.exec(cookie) ?? [];
  return { name, value };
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

async function firstScreen(browser: PlainBrowser): Promise<number> {
  for (;;) {
    await sleep(LOOK_MS);
    const time = await browser.valueOf("performance.getEntriesByName('first screen')[0]?.startTime");
    if (typeof time === 'number') return time;
  }
}

function median(times: readonly number[]): string {
  return [...times].sort((a, b) => a - b)[Math.floor(times.length / 2)]!.toFixed(0);
}

/*
 * Checks how a station starts and ends outside the browser: by an entry for the next login, by the
 * host and stop scripts, and on a hangup signal. The first test ends by stopping the station of
 * the shared `DesktopHost`. The second starts one of its own with another data directory, so it
 * doesn't need the first one running.
 */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { openSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openBrowser } from './browser';
import { DesktopHost } from './desktop-host';

const host = new DesktopHost();
const home = join(host.data, 'home');
let browser: Browser;

beforeAll(async () => {
  await host.configure({ callsign: 'N1CALL' });
  // The entry for the next sign-in must not end up in the home of whoever runs the tests.
  const start = host.start({ HOME: home, XDG_CONFIG_HOME: join(home, '.config'), APPDATA: home });
  [browser] = await Promise.all([openBrowser(), start]);
});
afterAll(async () => {
  await browser.close();
  await host.stop();
});

/**
 * Searches the files' contents, since the place of the entry depends on the system. The data path
 * tells this station's entry from anything else written to that home.
 */
function whatStartsAtLogin(): readonly string[] {
  const files = readdirSync(home, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  const texts = files.map((file) => readFileSync(join(file.parentPath, file.name), 'utf8'));
  return texts.filter((text) => text.includes(`--data=${host.data}`));
}

/**
 * Rejects when the script exits with an error code, so each call also checks that the script ends
 * well by itself.
 */
async function run(script: string, data = host.data): Promise<string> {
  const { stdout } = await promisify(execFile)(process.execPath, [script, '--data', data, '--no-open']);
  return stdout;
}

test('the computer starts the station if told to, and whoever comes later finds and stops it', async () => {
  const page = await browser.newPage();
  await host.open(page, '/radio/background');
  const startWithSystem = page.getByRole('switch', { name: /^Start with / });
  await startWithSystem.click();
  await expect.poll(whatStartsAtLogin).toHaveLength(1);
  await page.reload();
  await expect.poll(() => startWithSystem.isChecked()).toBe(true);
  await startWithSystem.click();
  await expect.poll(whatStartsAtLogin).toEqual([]);

  expect(await run('scripts/host.mjs')).toContain(host.address);
  expect(await run('scripts/stop.mjs')).toMatch('The station has stopped');
  expect(await run('scripts/stop.mjs')).toMatch('No station is running');
});

test.skipIf(process.platform === 'win32')('a station that was started with "nohup" outlives its terminal', async () => {
  const data = join(host.data, 'second');
  const command = ['scripts/host.mjs', '--port', '0', '--data', data, '--no-open'];
  const printed = join(host.data, 'nohup.out');
  const station = spawn(process.execPath, command, { stdio: ['ignore', openSync(printed, 'a'), 'ignore'] });
  await expect.poll(() => readFileSync(printed, 'utf8')).toContain('The station runs');
  station.kill('SIGHUP');
  // Node ends on SIGHUP by default. Were the station to do so, it would be gone after this second
  // and the stop script would find none to stop.
  await sleep(1000);
  // Listens before the stop script runs, as the exit event could otherwise pass unheard and the
  // test would hang.
  const ended = once(station, 'exit');
  expect(await run('scripts/stop.mjs', data)).toMatch('The station has stopped');
  // By the exit code its start file knows whether to start a newer release.
  expect(await ended).toEqual([0, null]);
});

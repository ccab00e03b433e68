/*
 * Runs the station from its unpacked archive, with a PATH that holds just the few tools linked
 * into it. One test leads through the first start, the entry for starting at login, a second start
 * beside the running station, a stop, and the trial of a release that hangs. The page stays open
 * throughout, so it also has to find its way back to the station.
 */
import { execFile } from 'node:child_process';
import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { failedRelease, releaseFolder, tryRelease } from '../../host/installation';
import { isMovableNode } from '../../scripts/movable-node.mjs';
import { complaintsOf, openBrowser } from './browser';
import { DesktopHost } from './desktop-host';
import { InstalledStation, replaceStation } from './installed-station';

const canTry = isMovableNode() && process.platform !== 'win32';

test.runIf(canTry)('an unpacked station needs no Node.js, and goes back from a release that hangs', async () => {
  const installed = new InstalledStation();
  const host = new DesktopHost([installed.startFile]);
  const browser = await openBrowser();
  // The station stops before its folder is removed, because it runs from there.
  onTestFinished(async () => {
    await browser.close();
    expect(await host.stop()).toBe(0);
    installed.remove();
  });
  await installed.unpack();
  await host.start(installed.environment);
  const page = await browser.newPage();
  const complaints = complaintsOf(page);
  await page.goto(host.address);
  await page.getByRole('button', { name: 'Get started' }).waitFor();
  expect(complaints).toEqual([]);
  // Once somebody has started it, the computer does.
  await expect.poll(() => installed.atLogin).toContain(installed.startFile);
  // A command that exits with an error rejects, and so fails the test.
  const run = (...args: string[]) => promisify(execFile)(installed.startFile, args, { env: installed.environment });
  // Without options it looks where people's data usually lie.
  mkdirSync(installed.environment.XDG_DATA_HOME);
  symlinkSync(host.data, join(installed.environment.XDG_DATA_HOME, 'quilvane'));
  // The PATH has no xdg-open of its own. This one does nothing and reports success, so no desktop
  // browser is needed.
  symlinkSync('/usr/bin/true', join(installed.environment.PATH, 'xdg-open'));
  expect((await run()).stdout).toContain('The station is already running');
  expect((await run('stop')).stdout).toContain('The station has stopped');

  const hanging = releaseFolder(installed, '99.0.0');
  installed.copyRelease(hanging, { version: '99.0.0' });
  // An endless loop neither exits nor answers, so the failure can't be told from an exit code.
  replaceStation(hanging, 'while (true);');
  tryRelease(installed, '99.0.0', 3000);
  // To tell of it, the page loads anew.
  const isRenewed = page.waitForEvent('load');
  // The start has to end with a working station although the release on trial hangs.
  await host.start(installed.environment);
  expect(failedRelease(installed)).toMatchObject({ version: '99.0.0' });
  await isRenewed;
  await page.getByRole('button', { name: 'Get started' }).click();
  await page.getByRole('heading', { name: 'How it works' }).waitFor();
});

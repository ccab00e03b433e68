/*
 * Drives one installed station through three releases in a real browser: one that brings another
 * runtime, one whose scripts fail, and one that works again. For each, publish() packs a changed
 * copy of the installed release, has the announcing script write its announcement and hands both
 * to the ReleaseServer. The station sees only what makers.announcement holds when CHECK FOR
 * UPDATES is pressed, so each release is published before that press. The steps build on each
 * other: each release starts from what the one before has left installed.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { failedRelease, type Release } from '../../host/installation';
import { isMovableNode } from '../../scripts/movable-node.mjs';
import { ReleaseServer } from '../release-server';
import { openBrowser } from './browser';
import { DesktopHost } from './desktop-host';
import { InstalledStation, replaceStation } from './installed-station';

/**
 * Rejects when the program ends with another code than 0, so a failing tar or announcement ends
 * the test at once.
 */
const run = promisify(execFile);
const canTry = isMovableNode() && process.platform !== 'win32';

test.runIf(canTry)(
  'an installed station updates itself, and the open page with it',
  async () => {
    const installed = new InstalledStation();
    const host = new DesktopHost([installed.startFile]);
    const makers = new ReleaseServer();
    const browser = await openBrowser();
    onTestFinished(async () => {
      await browser.close();
      expect(await host.stop()).toBe(0);
      await makers.stop();
      installed.remove();
    });
    await Promise.all([makers.start(), installed.unpack(), host.configure({ callsign: 'N0CALL' })]);
    const settings = { EXPO_PUBLIC_API_BASE_URL: makers.url, EXPO_PUBLIC_RELEASE_KEY: makers.key };
    await host.start({ ...installed.environment, ...settings });

    const page = await browser.newPage();
    await host.open(page, '/about');
    const press = (name: string) => page.getByRole('button', { name }).click();
    // A text may stand in several places, and Playwright refuses to wait for more than one match,
    // hence first(). The minute leaves room for a download or a restart in between.
    const see = (text: string) => page.getByText(text).first().waitFor({ timeout: 60_000 });
    const restart = async () => {
      await press('RESTART TO APPLY NOW');
      await press('CONFIRM — RESTART NOW');
    };

    // Another runtime needs the whole archive, which breaks off in the middle.
    await publish(installed, makers, { version: '1.0.0', runtime: 'newer' }, startSlowly);
    const announced = makers.announcement as { readonly manifest: string };
    // Only the manifest's text changes, from 1.0.0 to 1.0.1, while the rest of the announcement
    // still belongs to the old text. The station must refuse such a pair, and take the untouched
    // one afterwards.
    makers.announcement = { ...announced, manifest: announced.manifest.replace('1.0.0', '1.0.1') };
    await press('CHECK FOR UPDATES');
    await see('Could not check for updates');
    makers.announcement = announced;
    makers.breaks.push(20_000_000);
    await press('CHECK FOR UPDATES');
    await see('Version 1.0.0 is ready');
    // Two requests reached the server: one from the very start and, after the break, one from
    // further on. A station that threw away its half archive would give [0, 0].
    expect(makers.begins).toEqual([0, expect.toSatisfy((place: number) => place > 0)]);
    await restart();
    await see('The station is starting its new version');
    await see('Desktop app 1.0.0');

    // With the same runtime, the scripts are enough. These fail.
    await publish(installed, makers, { version: '1.1.0' }, (folder) => replaceStation(folder, 'throw new Error()'));
    await press('CHECK FOR UPDATES');
    await see('An update is ready');
    await restart();
    const isBack = { version: '1.1.0', isNews: false };
    // The station first has to try the new version and come back from it, so this asks again until
    // the failure is on record.
    await expect.poll(() => failedRelease(installed), { timeout: 60_000 }).toMatchObject(isBack);
    await see('Version 1.1.0 did not work on this computer');
    await press('CHECK FOR UPDATES');
    // 1.1.0 is still what the server announces, but a release that has failed here is not offered
    // a second time.
    await see('Up to date');

    await publish(installed, makers, { version: '1.1.1' });
    await press('CHECK FOR UPDATES');
    await see('An update is ready');
    await restart();
    await see('Desktop app 1.1.1');
    // Neither 1.0.0 nor the failed 1.1.0 may stay behind once 1.1.1 runs.
    expect(readdirSync(join(installed.folder, 'releases'))).toEqual(['1.1.1']);
  },
  300_000,
);

/** A quick computer would have the station back before the page tells that it is away. */
function startSlowly(folder: string): void {
  const start = join(folder, 'host/start.mjs');
  // The wait goes in front as a top-level await, which an .mjs file may have. Static imports still
  // load first; the rest of the script is held up for 2000 ms.
  writeFileSync(start, `await new Promise((go) => setTimeout(go, 2000));\n${readFileSync(start, 'utf8')}`);
}

/** Makes a release out of the one that is installed, and announces it as the makers do. */
async function publish(
  installed: InstalledStation,
  makers: ReleaseServer,
  release: Partial<Release> & Pick<Release, 'version'>,
  change: (folder: string) => void = () => {},
): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'quilvane-release-'));
  const inside = `Quilvane/releases/${release.version}`;
  installed.copyRelease(join(folder, inside), release);
  // Comes after the copy and before tar, so the change is in the archive while the installed
  // release stays as it is.
  change(join(folder, inside));
  // Nobody fetches it with the same runtime, and to pack it takes long.
  if (release.runtime === undefined) rmSync(join(folder, inside, 'node'));
  const archive = join(folder, `quilvane-${release.version}-any.tar.gz`);
  await run('tar', ['--format=ustar', '-czf', archive, '-C', folder, inside]);
  const key = join(folder, 'key.pem');
  writeFileSync(key, makers.privateKey);
  await run(process.execPath, [
    'scripts/announce-release.mjs',
    ...['--key', key, '--below', `${makers.url}/archives`, '--notes', 'Hears more.'],
    archive,
  ]);
  // Lists the folder only after the script has run, so that any archive it has added is served
  // too.
  for (const name of readdirSync(folder).filter((file) => file.endsWith('.tar.gz'))) {
    makers.hold(readFileSync(join(folder, name)), name);
  }
  makers.announcement = JSON.parse(readFileSync(join(folder, 'desktop-release.json'), 'utf8'));
  rmSync(folder, { recursive: true });
}

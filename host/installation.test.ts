/*
 * Runs a copy of the start file on installations in temporary folders and checks what it prints,
 * its exit code and the files it leaves. The functions under test change such a folder from this
 * process as a station would, and `start` then runs it to its end. The two sides share nothing but
 * files, above all `current` and the trial file, so the order of tryRelease, start and
 * confirmRelease decides the result.
 */
import { spawnSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from 'esbuild';
import { expect, onTestFinished, test } from 'vitest';
import {
  confirmRelease,
  failedRelease,
  type Installation,
  releaseFolder,
  renewStartFile,
  START_AGAIN,
  tryRelease,
} from './installation';
import { holdRelease } from './release-in-use';

/** Windows has another start file, and runs no shell scripts. */
const testOnUnix = test.skipIf(process.platform === 'win32');

/** An installation whose releases are each a shell script in place of Node.js. */
function installationWith(releases: Readonly<Record<string, string>>): Installation {
  // The blanks in the folder's name also try whether its path is quoted where a shell uses it.
  const folder = mkdtempSync(join(tmpdir(), 'quilvane installed '));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  copyFileSync('scripts/package/quilvane', join(folder, 'quilvane'));
  for (const [version, script] of Object.entries(releases)) {
    mkdirSync(join(folder, 'releases', version, 'host'), { recursive: true });
    // The first argument isn't one of the options given to `start`, so `shift` drops it, and `$1`
    // and `$@` hold the options alone.
    writeFileSync(join(folder, 'releases', version, 'node'), `#!/bin/sh\nshift\n${script}\n`, { mode: 0o755 });
  }
  const [version = ''] = Object.keys(releases);
  writeFileSync(join(folder, 'current'), `${version}\n`);
  return { folder, release: { version, system: 'linux-x64', runtime: '' } };
}

function start(
  { folder }: Installation,
  ...options: string[]
): { readonly said: string; readonly code: number | null } {
  // As on a full disk, it can't write a single byte.
  const command = ['-c', 'ulimit -f 0; exec "$0" "$@"', join(folder, 'quilvane'), ...options];
  // `sh -c` takes the start file's path as `$0`, and `exec` puts it in the shell's place, so the
  // limit holds for it and the status is its own. Output goes through a pipe, which the limit
  // doesn't touch.
  const { stdout, status } = spawnSync('sh', command, { encoding: 'utf8' });
  return { said: stdout, code: status };
}

function running(installed: Installation, version: string): Installation {
  return { ...installed, release: { ...installed.release, version } };
}

testOnUnix.each([
  ['asks for it', `exit ${START_AGAIN}`, ' --no-open'],
  ['fails while it makes way', 'kill -9 $$', ''],
])('runs the release that became current when the one before it %s, and keeps the options', (_, end, more) => {
  const installed = installationWith({
    '0.1.0': `echo "old $@"; mv "\${0%/releases/*}/next" "\${0%/releases/*}/current"; ${end}`,
    '0.2.0': 'echo "new $@"',
  });
  // Written before the start, since under that limit the script can only move a finished file into
  // place.
  writeFileSync(join(installed.folder, 'next'), '0.2.0\n');
  expect(start(installed, '--data=/a b')).toEqual({ said: `old --data=/a b\nnew --data=/a b${more}\n`, code: 0 });
});

testOnUnix.each([
  ['fails at its start', 'exit 1'],
  ['is killed because it hangs', 'kill -9 $$'],
  ['lacks its Node.js', 'rm "$0"; exec "$0"'],
])('a release that %s is taken back', (_, script) => {
  const installed = installationWith({ '0.1.0': 'echo "old $@"', '0.2.0': script });
  tryRelease(installed, '0.2.0');
  expect(start(installed, '--port=0')).toEqual({ said: 'old --port=0\n', code: 0 });
  // The trial file read `0.1.0 300000 0.2.0` and has become `current`: its first word is what runs
  // now, its third what failed.
  expect(failedRelease(installed)).toMatchObject({ version: '0.2.0', isNews: true });
  rmSync(releaseFolder(installed, '0.2.0'), { recursive: true });
  expect(failedRelease(installed)).toMatchObject({ version: '0.2.0', isNews: false });
});

testOnUnix('nothing is taken back when the power failed before the new release became current', () => {
  const installed = installationWith({ '0.1.0': 'exit 1', '0.2.0': '' });
  tryRelease(installed, '0.2.0');
  // tryRelease writes the trial file before `current`. Putting the old version back leaves the
  // state between these two steps, so the exit code 1 is the old release's own.
  writeFileSync(join(installed.folder, 'current'), '0.1.0\n');
  expect(start(installed).code).toBe(1);
  expect(failedRelease(installed)).toBeNull();
});

testOnUnix('a release on trial may be stopped, or find that it cannot start here', () => {
  const installed = installationWith({ '0.1.0': 'echo old', '0.2.0': 'exit $1' });
  tryRelease(installed, '0.2.0');
  // Had the first start ended the trial, the second would run `echo old` and answer 0 instead of
  // 2.
  expect([start(installed, '0').code, start(installed, '2').code]).toEqual([0, 2]);

  confirmRelease(running(installed, '0.2.0'));
  expect(existsSync(releaseFolder(installed, '0.1.0'))).toBe(false);
  expect(start(installed, '1').code).toBe(1);
  expect(readFileSync(join(installed.folder, 'current'), 'utf8')).toBe('0.2.0\n');
});

testOnUnix('a release goes when no station runs it any more', () => {
  const installed = installationWith({ '0.1.0': '', '0.2.0': '', '0.3.0': '' });
  holdRelease(releaseFolder(installed, '0.1.0'));
  tryRelease(installed, '0.3.0');
  confirmRelease(running(installed, '0.3.0'));
  expect(readdirSync(join(installed.folder, 'releases'))).toEqual(['0.1.0', '0.3.0']);

  // The next start finds what a power cut has spared, and a newer one that waits.
  for (const version of ['0.2.0', '0.4.0']) mkdirSync(releaseFolder(installed, version));
  // No trial file is left, hence false, yet the folders are gone through again: 0.2.0 is older and
  // goes, 0.4.0 is newer and stays, 0.1.0 is still held.
  expect(confirmRelease(running(installed, '0.3.0'))).toBe(false);
  expect(readdirSync(join(installed.folder, 'releases'))).toEqual(['0.1.0', '0.3.0', '0.4.0']);
});

testOnUnix('a release that works brings its start file', () => {
  const installed = installationWith({ '0.1.0': '', '0.2.0': '' });
  const next = running(installed, '0.2.0');
  writeFileSync(join(releaseFolder(next), 'host/quilvane'), '#!/bin/sh\necho newer');
  tryRelease(installed, '0.2.0');
  // Changes nothing yet, because the trial file exists; the copied start file then runs the empty
  // script, which prints nothing.
  renewStartFile(next);
  expect(start(installed).said).toBe('');
  confirmRelease(next);
  renewStartFile(next);
  expect(start(installed).said).toBe('newer\n');
});

testOnUnix.each([
  [
    'that hangs is taken back, but not while it shows that it is alive',
    `setInterval(showLife, 100);
    setTimeout(() => {
      console.log('starts slowly');
      while (true);
    }, 2000);`,
    'starts slowly\nold\n',
  ],
  [
    'that another station has confirmed meanwhile goes on',
    `rmSync(own.folder + '/trial-0.2.0');
    confirmRelease(own);
    setTimeout(() => console.log('goes on'), 2000);`,
    'goes on\n',
  ],
])('a release %s', async (_, script, said) => {
  const installed = installationWith({
    '0.1.0': 'echo old',
    '0.2.0': `exec "${process.execPath}" "\${0%/node}/host/start.mjs"`,
  });
  const release = releaseFolder(installed, '0.2.0');
  writeFileSync(join(release, 'release.json'), JSON.stringify({ ...installed.release, version: '0.2.0' }));
  symlinkSync(resolve('node_modules'), join(release, 'node_modules'));
  const contents = `
    import { rmSync } from 'node:fs';
    import { confirmRelease, ownInstallation, showLife, watchTrial } from './host/installation';
    const own = ownInstallation();
    watchTrial(own);
    ${script}`;
  // Bundled into the release's own folder, the code finds release.json from there by
  // import.meta.url. Packages stay outside the bundle and are found through the link to
  // node_modules.
  await build({
    stdin: { contents, resolveDir: process.cwd() },
    outfile: join(release, 'host/start.mjs'),
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
  });
  // One second of silence is allowed. The first script shows life for two, then spins and is
  // killed about a second later. The other would be killed before its two seconds are up if
  // confirmRelease didn't end the watching thread.
  tryRelease(installed, '0.2.0', 1000);
  expect(start(installed)).toEqual({ said, code: 0 });
});

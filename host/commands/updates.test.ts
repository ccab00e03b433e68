/*
 * Runs the update commands end to end against a release server of the tests' own and an
 * installation laid out in a temporary folder. A test puts up a release with announce(), lets
 * host() build a command table around the shared folder, and judges by the commands' answers, the
 * folder's contents and the count of restarts. What a host must remember lies on disk, so a second
 * host() on the same folder stands for a station that was started again. A check has to come
 * before its download, because it leaves the offer that the download takes.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { ReleaseServer } from '../../test/release-server';
import { type TarEntry, tarArchive } from '../../test/tar-archive';
import { CommandTable } from '../command-table';
import type { Release } from '../installation';
import { updateCommands } from './updates';

/**
 * One server serves all tests, and only its begins are emptied between them, so a test announces
 * its own release before a host looks.
 */
const makers = new ReleaseServer();
let folder: string;
let restarts: number;

beforeAll(() => makers.start());
afterAll(() => makers.stop());
beforeEach(() => {
  // The blank in the name puts one into every path that the commands work with.
  folder = mkdtempSync(join(tmpdir(), 'quilvane installed '));
  restarts = 0;
  makers.begins.length = 0;
  put('current', '0.1.0\n');
  // Stands for what a release of scripts alone doesn't bring and has to take over from the one
  // before.
  put('releases/0.1.0/node_modules/sqlite/sqlite.node', 'native');
  put('releases/0.1.0/host/start.mjs', 'old');
  // Vitest calls a function returned from beforeEach once the test is over.
  return () => rmSync(folder, { recursive: true });
});

function put(path: string, content: string | Buffer): void {
  mkdirSync(dirname(join(folder, path)), { recursive: true });
  writeFileSync(join(folder, path), content);
}
const read = (path: string) => readFileSync(join(folder, path), 'utf8');
const releases = () => readdirSync(join(folder, 'releases'));

/** The host of a release that has just started. */
function host(version = '0.1.0', runtime = 'r1') {
  // The running release is what the caller says, not what "current" holds, so after an install the
  // test has to name the new one itself.
  const installation = { folder, release: { version, runtime, system: 'linux-x64' } };
  // A restart is only counted: the old host lives on and can still be asked afterwards.
  const options = { installation, key: makers.key, downloads: join(folder, 'data'), startAgain: () => restarts++ };
  const table = new CommandTable();
  table.add(updateCommands(table.emit, options));
  return {
    invoke: (command: string) => table.forStation.invoke(command, { baseUrl: makers.url }),
    listen: table.forStation.listen,
    stop: () => table.stop(),
  };
}

/**
 * Random digits shrink to no less than about 100,000 bytes, so even a compressed archive is long
 * enough to break off midway.
 */
const SCRIPTS = randomBytes(100_000).toString('hex');

/**
 * By default the release is newer than the host's and has another runtime, which makes it an
 * "update"; with runtime 'r1' it becomes a "bundle".
 */
function announce(change: Partial<Release> = {}, extra: readonly TarEntry[] = [], unpackedBytes?: number) {
  const release = { version: '0.2.0', system: 'linux-x64', runtime: 'r2', ...change };
  const { version, system, runtime } = release;
  const archive = (files: Readonly<Record<string, string>>) => {
    const entries = Object.entries(files).map(([name, content]) => ({
      name: `Quilvane/releases/${version}/${name}`,
      content,
    }));
    // The extra entries come last, so the ordinary ones have been read by the time a bad one turns
    // up.
    return makers.hold(tarArchive([...entries, ...extra]));
  };
  const scripts = { 'host/start.mjs': SCRIPTS };
  const whole = archive({ ...scripts, 'release.json': JSON.stringify(release), node: 'new runtime' });
  makers.announce({
    version,
    notes: 'Faster.',
    scripts: archive(scripts),
    systems: [{ system, runtime, ...whole, ...(unpackedBytes && { unpackedBytes }) }],
  });
  return whole;
}

test('a newer release is fetched across a lost connection and a restart, tried, and kept once it works', async () => {
  const { url, bytes, sha256 } = announce();
  const [quarter, half] = [Math.round(bytes / 4), Math.round(bytes / 2)];
  // What an earlier run had fetched lies under the archive's checksum, so the first request begins
  // at a quarter. The server then breaks off at half, where the second request has to begin.
  put(`data/${sha256}`, makers.files.get(url)!.subarray(0, quarter));
  makers.breaks.push(half);
  put('releases/0.2.0/left over', 'when it was withdrawn, and the power failed');

  const old = host();
  const shares: unknown[] = [];
  await old.listen('update-progress', (share) => shares.push(share));
  // The leftover folder bears the right version, yet must not pass for a release that is ready.
  expect(await old.invoke('update_held')).toBeNull();
  expect(await old.invoke('bundle_check')).toEqual({ enabled: true, download: false, waiting: null });
  const offer = { version: '0.2.0', notes: 'Faster.', currentVersion: '0.1.0', held: false };
  expect(await old.invoke('update_check')).toMatchObject(offer);
  await old.invoke('update_download');
  expect(makers.begins).toEqual([quarter, half]);
  // The first share already counts the quarter that was on disk.
  expect([shares[0], shares.at(-1)]).toEqual([quarter, bytes].map((received) => ({ received, total: bytes })));
  expect(await old.invoke('update_check')).toMatchObject({ ...offer, held: true });
  // A host that downloaded nothing itself finds the release too.
  expect(await host().invoke('update_held')).toMatchObject({ version: '0.2.0', notes: 'Faster.' });

  await old.invoke('update_install');
  expect([read('current'), restarts]).toEqual(['0.2.0\n', 1]);
  const next = host('0.2.0', 'r2');
  // The old release outlasts the start of the new one, as the way back until bundle_confirm.
  expect(releases()).toEqual(['0.1.0', '0.2.0']);
  await next.invoke('bundle_confirm');
  expect([releases(), readdirSync(join(folder, 'data'))]).toEqual([['0.2.0'], []]);
  expect(await next.invoke('update_journal_take')).toMatchObject([{ text: '0.2.0 works and stays' }]);
  expect(await next.invoke('update_journal_take')).toEqual([]);
  expect(await next.invoke('update_check')).toBeNull();
});

test.each<[NodeJS.Platform, string]>([
  ['linux', 'shares'],
  // It would delete none of the files under their older names while they are in use.
  ['win32', 'copies'],
])('a release with the same runtime brings its scripts alone, and on %s it %s the rest', async (platform, way) => {
  const { platform: own } = process;
  // Registered before the change, so that a failing test can't leave its platform to the next one.
  onTestFinished(() => void Object.defineProperty(process, 'platform', { value: own }));
  Object.defineProperty(process, 'platform', { value: platform });
  announce({ runtime: 'r1' });
  const { invoke, stop } = host();
  expect(await invoke('update_check')).toBeNull();
  expect(await invoke('bundle_check')).toEqual({ enabled: true, download: true, waiting: null });
  const waiting = { enabled: true, download: false, waiting: { id: '0.2.0', notes: 'Faster.' } };
  expect(await invoke('bundle_download')).toEqual(waiting);
  // The release is waiting as a bundle only; update_held passes over it because its runtime is the
  // same.
  expect([await host().invoke('bundle_state'), await invoke('update_held')]).toEqual([waiting, null]);
  expect(read('releases/0.2.0/host/start.mjs')).toBe(SCRIPTS);
  const [before, after] = ['0.1.0', '0.2.0'].map((version) =>
    statSync(join(folder, 'releases', version, 'node_modules/sqlite/sqlite.node')),
  );
  // Two names of one file have the same inode number, while a copy has its own.
  expect(after?.ino === before?.ino).toBe(way === 'shares');
  // It runs at the next start at the latest.
  await stop();
  expect([read('current'), restarts]).toEqual(['0.2.0\n', 0]);
  await invoke('bundle_apply');
  expect([read('current'), restarts]).toEqual(['0.2.0\n', 1]);
});

test('a release that was taken back is not offered again, the next one is', async () => {
  // The version in front runs, the last one is what was taken back.
  put('current', '0.1.0 300000 0.2.0\n');
  put('releases/0.2.0/node', 'that crashes');
  announce();
  const { invoke } = host();
  expect(await invoke('update_journal_take')).toMatchObject([{ text: '0.2.0 did not work here, 0.1.0 is back' }]);
  // The folder of the failed release went when the host was made, and the same version on the
  // server is passed over.
  expect([releases(), await invoke('update_held'), await invoke('update_check')]).toEqual([['0.1.0'], null, null]);
  announce({ version: '0.2.1' });
  expect(await host().invoke('update_check')).toMatchObject({ version: '0.2.1' });
});

test.each<[string, Partial<Release>]>([
  ['older', { version: '0.0.9' }],
  ['the one that runs', { version: '0.1.0' }],
  ['for another system', { system: 'darwin-arm64' }],
])('a release that is %s is not offered', async (_, change) => {
  announce(change);
  expect(await host().invoke('update_check')).toBeNull();
});

test('what the makers have not signed is not looked at', async () => {
  announce();
  // The signature belongs to the manifest's exact text, so changing one version number in it must
  // be enough to be refused.
  const { manifest, signature } = makers.announcement as { manifest: string; signature: string };
  const others = new ReleaseServer();
  for (const forged of [
    { manifest: manifest.replace('0.2.0', '0.3.0'), signature },
    { manifest, signature: '' },
    { manifest },
    others.signed(JSON.parse(manifest)),
  ]) {
    makers.announcement = forged;
    // It has to fail aloud: null would look like "nothing newer".
    await expect(host().invoke('update_check')).rejects.toThrow('not signed by the makers');
  }
});

// From Quilvane/releases/0.2.0, three steps up end beside Quilvane itself. The drive and the
// backslash are refused on every system, as no platform is set here.
test.each<[string, TarEntry, RegExp]>([
  ['a way up', { name: 'Quilvane/releases/0.2.0/../../../evil' }, /leads out/],
  ['an absolute path', { name: '/tmp/evil' }, /leads out/],
  ['a drive', { name: 'Quilvane/releases/0.2.0/C:evil' }, /leads out/],
  ['a path of Windows', { name: 'Quilvane/releases/0.2.0/..\\evil' }, /leads out/],
  ['a symbolic link', { name: 'Quilvane/releases/0.2.0/link', kind: '2' }, /neither file nor folder/],
])('an archive with %s leaves nothing', async (_, entry, reason) => {
  announce({}, [entry]);
  const { invoke } = host();
  // Without this the download would fail for want of an offer, not because of the entry.
  await invoke('update_check');
  await expect(invoke('update_download')).rejects.toThrow(reason);
  expect([releases(), await invoke('update_held')]).toEqual([['0.1.0'], null]);
});

test('a damaged archive is fetched anew, and one that the disk has no room for is not begun', async () => {
  const { url, bytes } = announce();
  const intact = makers.files.get(url)!;
  // The length stays right, so only the contents can give the damage away.
  makers.files.set(url, randomBytes(bytes));
  const { invoke } = host();
  await invoke('update_check');
  await expect(invoke('update_download')).rejects.toThrow('the file arrived damaged');
  makers.files.set(url, intact);
  await invoke('update_download');
  expect(releases()).toEqual(['0.1.0', '0.2.0']);

  announce({ version: '0.3.0' }, [], 1e15);
  await invoke('update_check');
  // The check alone has dropped 0.2.0, which was held but is no longer the newest.
  expect(releases()).toEqual(['0.1.0']);
  await expect(invoke('update_download')).rejects.toThrow(/the disk is too full: .+ are needed/);
  // Both downloads of 0.2.0 began at zero, so nothing damaged was built upon, and 0.3.0 was never
  // asked for.
  expect(makers.begins).toEqual([0, 0]);
});

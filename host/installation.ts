import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, join, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import type { DesktopHostInfo } from '../foundation/desktop';
import { deleteFile, deleteFolder } from '../native/files/delete-file';
import { takePlaceSync } from '../native/files/take-place';
import { isInUse } from './release-in-use';

/**
 * A station that came as one archive. Its folder may be moved, so nothing in it names a place outside:
 *
 *     quilvane          the start file: runs the current release, and again when that asks for it
 *     current           the version of that release
 *     trial-0.2.0       while that release has yet to show that it works: the version before it, for how many
 *                       milliseconds the new one may be silent, and the new one's version
 *     releases/0.1.0/   a release: release.json, its Node.js, native modules, host and page
 *
 * The start file ends a trial that fails. It has no Node.js to rely on then, and perhaps no room on the disk, so it makes
 * the file of the trial the new `current`, which thereby tells what has failed.
 */
export interface Installation {
  readonly folder: string;
  /** The release that this process runs. */
  readonly release: Release;
}

export interface Release {
  readonly version: string;
  /** What it was made for, such as "linux-x64". */
  readonly system: string;
  /** Releases that share it have the same Node.js and native modules: only their host and page differ. */
  readonly runtime: string;
  /** What is new in it. */
  readonly notes?: string | null;
}

/** With this exit code the host has the start file run the release that is current by then. */
export const START_AGAIN = 75;

/** A release on trial shows itself every 15 seconds while it starts, but a large database may keep it busy in between. */
const SILENT_FOR_MS = 5 * 60_000;

/** Null for a station that runs from a folder of source code. */
export function ownInstallation(): Installation | null {
  const folder = fileURLToPath(new URL('..', import.meta.url));
  return existsSync(join(folder, 'release.json'))
    ? { folder: resolve(folder, '../..'), release: readRelease(folder) }
    : null;
}

const START_FILE = new Map([
  ['win32', 'quilvane.cmd'],
  ['darwin', 'Quilvane.command'],
]);

export function startFile({ folder }: Installation): string {
  return join(folder, START_FILE.get(process.platform) ?? 'quilvane');
}

/** How people start and stop this station. */
export const TYPED: DesktopHostInfo['typed'] = typedHere();

function typedHere(): DesktopHostInfo['typed'] {
  const installation = ownInstallation();
  if (installation === null) return { start: 'npm start', stop: 'npm stop' };
  const start = `.${sep}${basename(startFile(installation))}`;
  return { start, stop: `${start} stop` };
}

/** What the folder of a release says about it. */
export function readRelease(folder: string): Release {
  return JSON.parse(readFileSync(join(folder, 'release.json'), 'utf8'));
}

/** That of the release that runs, unless another one is named. */
export function releaseFolder(installation: Installation, version = installation.release.version): string {
  return join(installation.folder, 'releases', version);
}

/** From the next start on another release runs. Unless it confirms itself, the present one then takes its place again. */
export function tryRelease({ folder }: Installation, version: string, silentForMs = SILENT_FOR_MS): void {
  const [before] = readWords(join(folder, 'current'));
  // Another station that runs from this folder has brought it already.
  if (before === version) return;
  replaceFile(trialFile(folder, version), `${before} ${silentForMs} ${version}\n`);
  replaceFile(join(folder, 'current'), `${version}\n`);
}

/** The release that runs works: it stays, and older ones that nobody runs go. Answers whether it was on trial. */
export function confirmRelease(installation: Installation): boolean {
  watch?.terminate();
  const { folder, release } = installation;
  const wasOnTrial = trialOf(installation) !== null;
  deleteFile(trialFile(folder, release.version));
  // Also when it was confirmed earlier: a power cut may have spared some of them, or a station that ran one.
  for (const version of readdirSync(join(folder, 'releases'))) {
    const other = releaseFolder(installation, version);
    if (isNewer(release.version, version) && !isInUse(other)) deleteFolder(other);
  }
  return wasOnTrial;
}

export function isNewer(version: string, other: string): boolean {
  return version.localeCompare(other, 'en', { numeric: true }) > 0;
}

/** The start file of a release that has shown that it works takes the place of an older one. */
export function renewStartFile(installation: Installation): void {
  if (trialOf(installation) !== null) return;
  const path = startFile(installation);
  try {
    const text = readFileSync(join(releaseFolder(installation), 'host', basename(path)), 'utf8');
    if (readFileSync(path, 'utf8') !== text) replaceFile(path, text, 0o755);
  } catch (error) {
    console.error(`${path} is still that of an older version: ${(error as Error).message}.`);
  }
}

let watch: Worker | null = null;

/** Ends this process when its release is on trial and hangs. */
export function watchTrial(installation: Installation): void {
  const silentForMs = trialOf(installation);
  if (silentForMs === null) return;
  watch = new Worker(WATCH, { eval: true, workerData: silentForMs });
  watch.unref();
}

/**
 * A thread of its own, since a process that hangs can't end itself. One that shows itself for an hour and still isn't up
 * waits for something that never comes.
 */
const WATCH = `
  const { parentPort, workerData } = require('node:worker_threads');
  const end = () => process.kill(process.pid, 'SIGKILL');
  const silence = setTimeout(end, workerData);
  parentPort.on('message', () => silence.refresh());
  setTimeout(end, 12 * workerData);
`;

/** A release on trial is still starting. */
export function showLife(): void {
  watch?.postMessage('alive');
}

/** For how many milliseconds the release that runs may be silent; null when it isn't on trial. */
function trialOf({ folder, release }: Installation): number | null {
  const trial = trialFile(folder, release.version);
  return existsSync(trial) ? Number(readWords(trial)[1]) : null;
}

function trialFile(folder: string, version: string): string {
  return join(folder, `trial-${version}`);
}

export interface FailedRelease {
  readonly version: string;
  readonly at: number;
  /** Its files are still here: nobody has been told of it yet. */
  readonly isNews: boolean;
}

/** The release that was tried last, when it was taken back. */
export function failedRelease(installation: Installation): FailedRelease | null {
  const current = join(installation.folder, 'current');
  const [, , version] = readWords(current);
  if (version === undefined) return null;
  return { version, at: statSync(current).ctimeMs, isNews: existsSync(releaseFolder(installation, version)) };
}

function readWords(path: string): readonly string[] {
  return readFileSync(path, 'utf8').trim().split(' ');
}

/** In one step: whoever reads it meanwhile finds the old text or the new one. */
function replaceFile(path: string, text: string, mode?: number): void {
  writeFileSync(`${path}.new`, text, { flush: true, mode });
  takePlaceSync(`${path}.new`, path);
}

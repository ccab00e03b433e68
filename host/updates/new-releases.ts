import { createHash } from 'node:crypto';
import { existsSync, readdirSync } from 'node:fs';
import { copyFile, link, mkdir, open, readdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';
import { formatBytes } from '../../foundation/file-kinds';
import { downloadInto, freeBytes } from '../../native/downloads/disk';
import { STORAGE_HEADROOM_BYTES } from '../../native/downloads/transfer';
import { deleteFolder } from '../../native/files/delete-file';
import { type Installation, isNewer, type Release, readRelease, releaseFolder, tryRelease } from '../installation';
import { isInUse } from '../release-in-use';
import { type Archive, newestRelease } from './manifest';
import { unpack } from './unpack';

export interface OfferedRelease extends Release {
  readonly archive: Archive;
}

interface NewReleasesDeps {
  readonly installation: Installation;
  /** The version that was tried last and taken back. */
  readonly failed: string | null;
  /** The makers' key. */
  readonly key: string;
  /** Where archives lie until they are unpacked. */
  readonly downloads: string;
}

/** Brings newer releases of the station beside the one that runs. */
export class NewReleases {
  private readonly deps: NewReleasesDeps;
  /** How the folders end in which it unpacks. Another station that runs from this folder has an ending of its own. */
  private readonly unfinished: string;

  constructor(deps: NewReleasesDeps) {
    this.deps = deps;
    this.unfinished = `.${createHash('sha256').update(deps.downloads).digest('hex').slice(0, 8)}`;
  }

  /** For the start: the release that failed goes, and what the power has left half unpacked. */
  removeLeftovers(): void {
    const { installation, failed } = this.deps;
    for (const name of readdirSync(join(installation.folder, 'releases'))) {
      const place = releaseFolder(installation, name);
      if ((name !== failed && !name.endsWith(this.unfinished)) || isInUse(place)) continue;
      try {
        deleteFolder(place);
      } catch (error) {
        // On Windows a virus scanner may still look at it. The station starts all the same.
        console.error(`${place} is still there: ${(error as Error).message}.`);
      }
    }
  }

  /** Whether a release needs no other Node.js and no other native modules than the one that runs. */
  isScriptsOnly({ runtime }: Release): boolean {
    return runtime === this.deps.installation.release.runtime;
  }

  /** The release that is whole and will run once somebody says so. */
  waiting(): Release | null {
    const { installation } = this.deps;
    const wanted = readdirSync(join(installation.folder, 'releases')).filter((name) => this.isWanted(name));
    const folders = wanted.map((version) => releaseFolder(installation, version));
    // Without it, the folder is what a power cut has left of one that was being deleted.
    const found = folders.find((folder) => existsSync(join(folder, 'release.json')));
    return found === undefined ? null : readRelease(found);
  }

  /** Asks the makers for a newer one. What waits goes when they have withdrawn or replaced it. */
  async look(baseUrl: string): Promise<OfferedRelease | null> {
    const { installation, key, downloads } = this.deps;
    const { version, notes, scripts, systems } = await newestRelease(baseUrl, key);
    const waiting = this.waiting();
    if (waiting && waiting.version !== version) {
      const place = releaseFolder(installation, waiting.version);
      if (!isInUse(place)) await removeRelease(place);
    }
    const archive = systems.find(({ system }) => system === installation.release.system);
    if (!archive || !this.isWanted(version)) {
      await remove(downloads);
      return null;
    }
    const { system, runtime } = archive;
    const release = { version, system, runtime, notes };
    return { ...release, archive: this.isScriptsOnly(release) ? scripts : archive };
  }

  /** Goes on where an earlier attempt broke off, also one before the last start. */
  async download(release: OfferedRelease, progress: (fraction: number) => void): Promise<void> {
    const { installation, downloads } = this.deps;
    const { version, archive } = release;
    await mkdir(downloads, { recursive: true, mode: 0o700 });
    for (const name of await readdir(downloads)) {
      if (name !== archive.sha256) await remove(join(downloads, name));
    }
    const path = join(downloads, archive.sha256);
    const file = await open(path, 'a+', 0o600);
    try {
      const missing = archive.bytes - (await file.stat()).size;
      await requireRoom(downloads, missing);
      // Both folders usually lie on the same disk.
      await requireRoom(installation.folder, missing + archive.unpackedBytes);
      const wanted = { ...archive, fileName: version };
      const failure = await downloadInto(file, wanted, { subject: 'desktop update', progress, signal: NEVER });
      if (failure) throw new Error(failure.detail ?? failure.reason);
    } finally {
      await file.close();
    }
    await this.unpack(path, release);
    await remove(path);
  }

  /** Makes the release that waits the current one. The host has to end for it. */
  install(): void {
    const next = this.waiting();
    if (!next) throw new Error('no newer version is there');
    tryRelease(this.deps.installation, next.version);
  }

  /** Whether it is newer than the release that runs, and hasn't failed here. */
  private isWanted(version: string): boolean {
    const { installation, failed } = this.deps;
    return VERSION.test(version) && isNewer(version, installation.release.version) && version !== failed;
  }

  private async unpack(path: string, { archive, ...release }: OfferedRelease): Promise<void> {
    const { installation } = this.deps;
    const place = releaseFolder(installation, release.version);
    const made = place + this.unfinished;
    try {
      await unpack(path, `Quilvane/releases/${release.version}/`, made);
      const isScriptsOnly = this.isScriptsOnly(release);
      if (!isScriptsOnly) requireSame(readRelease(made), release);
      await writeFile(join(made, 'release.json'), JSON.stringify(release), { flush: true });
      if (isScriptsOnly) await shareRest(releaseFolder(installation, installation.release.version), made);
      // Another station that runs from this folder may have been faster.
      if (this.waiting()?.version === release.version) return;
      await remove(place);
      await moveFolder(made, place);
    } finally {
      await remove(made);
    }
  }
}

const VERSION = /^\d+\.\d+\.\d+$/;
const NEVER = new AbortController().signal;

function requireSame(found: Release, wanted: Release): void {
  const isSame = (['version', 'system', 'runtime'] as const).every((fact) => found[fact] === wanted[fact]);
  if (!isSame) throw new Error(`the archive holds ${found.version} for ${found.system}`);
}

async function requireRoom(folder: string, bytes: number): Promise<void> {
  const free = await freeBytes(folder);
  const needed = bytes + STORAGE_HEADROOM_BYTES;
  if (free >= needed) return;
  const room = `${formatBytes(needed)} are needed in ${folder}, and ${formatBytes(free)} are free`;
  throw new Error(`the disk is too full: ${room}`);
}

/**
 * Gives a release what it lacks out of another one, without a second place on the disk where the system can do that.
 * Windows deletes no name of a program that runs, and the older release is to go while the newer one runs.
 */
async function shareRest(from: string, into: string): Promise<void> {
  const brought = new Set(await readdir(into));
  for (const entry of await readdir(from, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    const place = relative(from, path);
    if (!entry.isFile() || brought.has(place.split(sep)[0]!)) continue;
    await mkdir(dirname(join(into, place)), { recursive: true });
    if (process.platform === 'win32') await copyWhole(path, join(into, place));
    else await link(path, join(into, place)).catch(() => copyWhole(path, join(into, place)));
  }
}

async function copyWhole(from: string, to: string): Promise<void> {
  await requireRoom(dirname(to), (await stat(from)).size);
  await copyFile(from, to);
  const copy = await open(to, 'r+');
  await copy.sync().finally(() => copy.close());
}

/** Windows refuses it for as long as a virus scanner looks at one of the new files. */
async function moveFolder(from: string, to: string, tries = process.platform === 'win32' ? 60 : 1): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    if (tries === 1) throw error;
    await new Promise((retry) => setTimeout(retry, 1000));
    await moveFolder(from, to, tries - 1);
  }
}

/** What a power cut leaves of it must not pass for a whole one. */
async function removeRelease(folder: string): Promise<void> {
  await remove(join(folder, 'release.json'));
  await remove(folder);
}

function remove(path: string): Promise<void> {
  return rm(path, { recursive: true, force: true });
}

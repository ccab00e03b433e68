import { isRecord } from '../../../foundation/json';

const LATER_MS = 86_400_000;

/** Words of lower-case letters and digits, joined by points or hyphens. */
const FEED_WORD = /^[a-z0-9]+([.-][a-z0-9]+)*$/;
const VERSION_NAME = /^\d+(?:\.\d+)*(?:-(.+))?$/;
const SHA256 = /^[0-9a-f]{64}$/;

/** A build for installation without a store, as the back-end announces it. */
export interface SideloadRelease {
  /** Which line of builds it belongs to; empty for the public one. */
  readonly feed: string;
  readonly version: string;
  /** By which Android tells a newer build. */
  readonly versionCode: number;
  /** In bytes; 0 when nobody said. */
  readonly size: number;
  readonly sha256: string;
  readonly notes: string;
  /** Older builds can't go on without it. */
  readonly required: boolean;
  readonly url: string;
}

/** The line that a build belongs to, by the name of its version: "2.4.0-beta.1" is one of "beta.1". Null for none. */
export function feedOf(versionName: string | null): string | null {
  const match = VERSION_NAME.exec(versionName?.trim() ?? '');
  if (!match) return null;
  const [, word] = match;
  if (word === undefined) return '';
  return FEED_WORD.test(word) ? word : null;
}

export function parseRelease(value: unknown): SideloadRelease | null {
  if (!isRecord(value)) return null;
  const { feed, version, versionCode, size, sha256, notes, required, url } = value;
  if (typeof feed !== 'string' || (feed !== '' && !FEED_WORD.test(feed))) return null;
  if (typeof version !== 'string' || version.trim() === '') return null;
  if (typeof versionCode !== 'number' || !Number.isInteger(versionCode) || versionCode <= 0) return null;
  if (typeof sha256 !== 'string' || !SHA256.test(plainDigest(sha256))) return null;
  if (typeof url !== 'string' || !/^https?:\/\/\S+$/.test(url)) return null;
  return {
    feed,
    version: version.trim(),
    versionCode,
    size: typeof size === 'number' && Number.isFinite(size) && size > 0 ? Math.floor(size) : 0,
    sha256: plainDigest(sha256),
    notes: typeof notes === 'string' ? notes.trim() : '',
    required: required === true,
    url,
  };
}

/** The build that runs. */
export interface SideloadBuild {
  readonly feed: string;
  readonly installedCode: number;
}

/** The release, if it is a newer one of the build's own line. */
export function newerRelease({
  release,
  feed,
  installedCode,
}: SideloadBuild & { readonly release: SideloadRelease | null }): SideloadRelease | null {
  return release && release.feed === feed && release.versionCode > installedCode ? release : null;
}

export function hashMatches(expected: string, found: string): boolean {
  return SHA256.test(plainDigest(expected)) && plainDigest(found) === plainDigest(expected);
}

function plainDigest(digest: string): string {
  return digest.trim().toLowerCase();
}

/** The release that the user put off last, and when. */
export interface LaterMemory {
  readonly laterCode: number;
  readonly laterAt: number;
}

export function parseMemory(value: unknown): LaterMemory | null {
  if (!isRecord(value)) return null;
  const { laterCode, laterAt } = value;
  return typeof laterCode === 'number' && typeof laterAt === 'number' ? { laterCode, laterAt } : null;
}

/** Whoever puts a release off is asked again a day later. */
export function promptShown(release: SideloadRelease | null, memory: LaterMemory | null, now: number): boolean {
  if (!release) return false;
  if (memory?.laterCode !== release.versionCode) return true;
  const since = now - memory.laterAt;
  // The clock may have been put back.
  return since < 0 || since >= LATER_MS;
}

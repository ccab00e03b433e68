/*
 * Holds what is known of the stored map files, the running downloads and the last problem in three
 * published values, and wraps the file operations it is given with log lines and analytics events.
 * A finished download, an import and a deletion end in a fresh listing, so the stored list is read
 * from the files and not patched by hand. Downloads and imports share one route for their
 * outcomes, which logs, counts and publishes failures. A download then removes the other builds of
 * its region, through the same deletion that a user starts.
 */
import { isDesktop } from '../../foundation/desktop';
import { formatBytes } from '../../foundation/file-kinds';
import { noteApp } from '../../foundation/logs/app-log';
import { trackEvent } from '../../foundation/reports/analytics';
import { regionFiles } from '../../native/map-regions';
import type { OfflineRegion, RegionFailure, RegionFiles, RegionOutcome } from '../../native/map-regions/api';
import { Published, type Snapshot } from '../../seam/service';
import type { ManifestRegion } from './map-manifest';
import { catalogueFileId, catalogueFileName, isBuildOf } from './region-catalogue';

type Way = 'download' | 'import';

export interface RegionProblem {
  readonly way: Way;
  readonly failure: RegionFailure;
}

/** The map files of the station. Downloads go on when the window that began them has closed. */
export interface MapRegions {
  /** Null until they were first listed. */
  readonly stored: Snapshot<readonly OfflineRegion[] | null>;
  /** How much of each download has arrived, from 0 to 1, by the id of the region that is offered. */
  readonly downloads: Snapshot<Readonly<Record<string, number>>>;
  /** What went wrong last, until the next import or download begins. */
  readonly problem: Snapshot<RegionProblem | null>;
  listRegions(): Promise<void>;
  /** Resolves when it has ended, however it did. The other builds of the region make way for the new one. */
  downloadRegion(region: ManifestRegion): Promise<void>;
  cancelDownload(id: string): Promise<void>;
  deleteRegion(id: string): Promise<void>;
  forgetProblem(): Promise<void>;
  /** For the window in which the user has picked a file. */
  noteImport(outcome: RegionOutcome): Promise<void>;
}

export function regionStore(files: RegionFiles): MapRegions {
  const stored = new Published<readonly OfflineRegion[] | null>(null);
  const downloads = new Published<Readonly<Record<string, number>>>({});
  const problem = new Published<RegionProblem | null>(null);
  // Also the record of what is running: an id is in here from the start of its download until its
  // clean-up.
  const cancellers = new Map<string, AbortController>();

  async function listRegions(): Promise<void> {
    stored.set(await files.list());
  }

  async function downloadRegion(region: ManifestRegion): Promise<void> {
    const { id, url, bytes, sha256 } = region;
    // A second request for a running region ends at once and would otherwise replace the canceller
    // of the first. Nothing is awaited between this check and the entry below, so two calls can't
    // both pass.
    if (cancellers.has(id)) return;
    const fileName = catalogueFileName(region);
    const canceller = new AbortController();
    cancellers.set(id, canceller);
    problem.set(null);
    trackEvent('offlineMaps', 'downloadStarted');
    noteApp('app', `offline map: ${fileName}: download started, ${formatBytes(bytes)}`);

    const progress = (fraction: number) => downloads.update((running) => ({ ...running, [id]: fraction }));
    // Publishes an entry before the first byte has come, so that the download shows as running at
    // once.
    progress(0);
    const outcome = await files.download({ fileName, url, bytes, sha256 }, progress, canceller.signal);
    note('download', outcome, fileName);
    // The region counts as running until the new list is out. The clean-up also happens when
    // listing throws, as an id left in the cancellers would block every later download of that
    // region.
    try {
      if (outcome.ok) await dropOtherBuilds(region);
    } finally {
      cancellers.delete(id);
      downloads.update(({ [id]: _, ...others }) => others);
    }
  }

  // Takes the id of the offered region, not of a stored file. It only signals: the waiting
  // download does the clean-up once its call returns.
  async function cancelDownload(id: string): Promise<void> {
    const canceller = cancellers.get(id);
    if (!canceller) return;
    trackEvent('offlineMaps', 'downloadCanceled');
    canceller.abort();
  }

  // A failure is logged and not thrown, so one file that can't be deleted doesn't stop the loop
  // over other builds. The list is read again either way and shows what is really there.
  async function deleteRegion(id: string): Promise<void> {
    try {
      await files.delete(id);
      noteApp('app', `offline map: ${id} deleted`);
    } catch (error) {
      noteApp('app', `offline map: ${id}: delete failed (${error instanceof Error ? error.message : error})`);
    }
    await listRegions();
  }

  async function noteImport(outcome: RegionOutcome): Promise<void> {
    // For a failed import the detail is a message and not a file name, so the log falls back to "a
    // file".
    note('import', outcome, outcome.ok || outcome.reason === 'failed' ? null : outcome.detail);
    if (outcome.ok) await listRegions();
  }

  function note(way: Way, outcome: RegionOutcome, name: string | null): void {
    logOutcome(way, outcome, name ?? 'a file');
    if (outcome.ok) {
      trackEvent('offlineMaps', `${way}ed`);
    } else if (outcome.reason !== 'canceled') {
      trackEvent('offlineMaps', `${way}Failed`, outcome.reason);
      problem.set({ way, failure: outcome });
    }
  }

  async function dropOtherBuilds(region: ManifestRegion): Promise<void> {
    await listRegions();
    // With de-he-20260101 and de-he-20270101 stored and the latter offered, only the former is
    // dropped. A file without a day in its name, such as hawaii, is a build of nothing and stays.
    const others = (stored.get() ?? []).filter(({ id }) => isBuildOf(region, id) && id !== catalogueFileId(region));
    for (const { id } of others) await deleteRegion(id);
  }

  return {
    stored,
    downloads,
    problem,
    listRegions,
    downloadRegion,
    cancelDownload,
    deleteRegion,
    forgetProblem: async () => problem.set(null),
    noteImport,
  };
}

export const mapRegions = regionStore(regionFiles);

function logOutcome(way: Way, outcome: RegionOutcome, name: string): void {
  const line = outcomeLine(way, outcome, name);
  if (line) noteApp('app', `offline map: ${line}`);
}

/** Null for what isn't worth a line. */
function outcomeLine(way: Way, outcome: RegionOutcome, name: string): string | null {
  if (outcome.ok) return `${outcome.region.fileName} ${way}ed, ${formatBytes(outcome.region.bytes)}`;
  const { reason, detail } = outcome;
  if (reason === 'canceled') return way === 'download' ? `${name}: download canceled` : null;
  if (reason === 'space') {
    const room = `the ${isDesktop() ? 'disk' : 'browser'} has ${formatBytes(outcome.free)} left`;
    return `${name}: ${way} refused, needs ${formatBytes(outcome.needed)} and ${room}`;
  }
  return `${name}: ${way} failed (${detail === null ? reason : `${reason}: ${detail}`})`;
}

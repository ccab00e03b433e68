import { accessSync, constants } from 'node:fs';
import { join } from 'node:path';
import { HAS_BACK_END, RELEASE_KEY } from '../../foundation/build-settings';
import { timeOfDay } from '../../foundation/time/timing';
import { appFront } from '../../native/app-front/index.node';
import { type CommandGroup, type EmitEvent, forStation } from '../command';
import { confirmRelease, failedRelease, type Installation, type Release, showLife } from '../installation';
import { NewReleases, type OfferedRelease } from '../updates/new-releases';

interface UpdateOptions {
  readonly installation: Installation;
  /** The makers' key. */
  readonly key: string;
  /** Where archives lie until they are unpacked. */
  readonly downloads: string;
  /** Ends the host for the release that is current by now. */
  readonly startAgain: () => void;
}

/** Whether the station was made to update itself, and may. */
export function canUpdate(installation: Installation | null): installation is Installation {
  if (!installation || !HAS_BACK_END || RELEASE_KEY === '') return false;
  try {
    accessSync(join(installation.folder, 'releases'), constants.W_OK);
    return true;
  } catch {
    // It lies where only the administrator may write, and is the administrator's to update.
    return false;
  }
}

/**
 * Replaces the station by newer releases. One that brings another runtime is an "update" of the application, one that has
 * the same and differs in its scripts alone is a "bundle".
 */
export function updateCommands(emit: EmitEvent, options: UpdateOptions): CommandGroup {
  const { installation, startAgain } = options;
  const { version: currentVersion } = installation.release;
  const failed = failedRelease(installation);
  const releases = new NewReleases({ ...options, failed: failed?.version ?? null });
  const journal: { readonly text: string; readonly at: number }[] = [];
  if (failed?.isNews) {
    journal.push({ text: `${failed.version} did not work here, ${currentVersion} is back`, at: failed.at });
  }
  releases.removeLeftovers();

  function releasesThat(isOfKind: (release: Release) => boolean, event: string) {
    let offer: OfferedRelease | null = null;
    const ifOfKind = <R extends Release>(release: R | null) => (release && isOfKind(release) ? release : null);
    return {
      waiting: () => ifOfKind(releases.waiting()),
      async look(baseUrl: string): Promise<OfferedRelease | null> {
        offer = ifOfKind(await releases.look(baseUrl));
        return offer;
      },
      async download(): Promise<void> {
        if (!offer) throw new Error('no newer version was found');
        const { bytes: total } = offer.archive;
        await releases.download(offer, (fraction) => emit(event, { received: Math.round(fraction * total), total }));
      },
    };
  }
  const whole = releasesThat((release) => !releases.isScriptsOnly(release), 'update-progress');
  const scripts = releasesThat((release) => releases.isScriptsOnly(release), 'bundle-progress');

  const install = () => {
    try {
      releases.install();
    } catch (error) {
      journal.push({ text: `the newer version can't take over: ${(error as Error).message}`, at: timeOfDay() });
      throw error;
    }
    startAgain();
  };

  function bundleStatus(download = false) {
    const next = scripts.waiting();
    return { enabled: true, download, waiting: next && { id: next.version, notes: next.notes ?? null } };
  }

  return {
    commands: {
      update_journal_take: forStation(() => journal.splice(0)),
      update_held: forStation(() => whole.waiting()),
      update_check: forStation(async (args) => {
        const offer = await whole.look(args.text('baseUrl'));
        return offer && { ...offer, currentVersion, held: whole.waiting() !== null };
      }),
      update_download: forStation(() => whole.download()),
      update_install: forStation(install),

      bundle_alive: forStation(showLife),
      bundle_confirm: forStation(() => {
        if (confirmRelease(installation)) journal.push({ text: `${currentVersion} works and stays`, at: timeOfDay() });
      }),
      bundle_state: forStation(() => bundleStatus()),
      bundle_check: forStation(async (args) => {
        const offer = await scripts.look(args.text('baseUrl'));
        return bundleStatus(offer !== null && scripts.waiting() === null);
      }),
      bundle_download: forStation(async () => {
        await scripts.download();
        return bundleStatus();
      }),
      bundle_window_hidden: forStation(() => !appFront.isInFront()),
      bundle_apply: forStation(install),
    },
    // Whoever stops the station without asking for the newer one has it at the next start.
    stop() {
      if (releases.waiting()) releases.install();
    },
  };
}

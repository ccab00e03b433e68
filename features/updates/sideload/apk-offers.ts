/*
 * Keeps one published record of what the back-end offers this build, and asks again by timers and
 * when the app comes to the front. Requests go through checkForApk, where callers at the same time
 * share one; the answer is parsed, held against the installed build and merged into the record. A
 * failed request changes only the outcome, so an offer made earlier stands. What the user put off
 * is read from a state file at construction and written by putOff. Nothing is asked until
 * startApkChecks or checkForApk is called.
 */
import { asError } from '../../../foundation/as-error';
import { detached } from '../../../foundation/detached';
import { noteApp } from '../../../foundation/logs/app-log';
import { askBackEnd } from '../../../foundation/remote/back-end';
import { loadState, saveState } from '../../../foundation/state/state-file';
import type { TimerHandle, Timing } from '../../../foundation/time/timing';
import type { AppFront } from '../../../native/app-front/api';
import { Published, type Snapshot } from '../../../seam/service';
import {
  feedOf,
  type LaterMemory,
  newerRelease,
  parseMemory,
  parseRelease,
  type SideloadBuild,
  type SideloadRelease,
} from './release';

const LAUNCH_DELAY_MS = 15_000;
const CHECK_INTERVAL_MS = 21_600_000;
const FOREGROUND_CHECK_MS = 3_600_000;
const STATE_FILE = 'sideload-update.json';
const SIDELOAD_UPDATE_PATH = '/api/sideload/update';
const NOTHING_NEWER = 204;

/** What the back-end offers this build. */
export interface ApkOffer {
  readonly release: SideloadRelease | null;
  /** How the last question ended. An offer holds until an answer takes it back. */
  readonly outcome: 'never' | 'offered' | 'current' | 'failed';
  /** When an answer came last. */
  readonly checkedAt: number | null;
  readonly later: LaterMemory | null;
}

interface ApkOffersDeps {
  readonly timing: Timing;
  readonly front: Pick<AppFront, 'watch'>;
  readonly build: { readonly versionName: string | null; readonly versionCode: string | null };
}

/** Asks the back-end for newer builds: soon after the start, every six hours, and when somebody comes back after one. */
export class ApkOffers {
  readonly offer: Snapshot<ApkOffer>;
  private readonly published: Published<ApkOffer>;
  private readonly deps: ApkOffersDeps;
  /** Null for a build that no line leads on from. */
  private readonly build: SideloadBuild | null;
  /**
   * Counted in uptime and set when a request begins, so failed ones count as well.
   */
  private lastAskAt: number | null = null;
  private asking: Promise<boolean> | null = null;

  constructor(deps: ApkOffersDeps) {
    this.deps = deps;
    const feed = feedOf(deps.build.versionName);
    const installedCode = Number.parseInt(deps.build.versionCode ?? '', 10);
    // A code that is missing or no number parses to NaN, which fails the comparison and leaves no
    // build. "2.4.0-beta.1" with code "57" gives feed "beta.1" and 57.
    this.build = feed !== null && installedCode > 0 ? { feed, installedCode } : null;
    const later = loadState(STATE_FILE, parseMemory);
    this.published = new Published<ApkOffer>({ release: null, outcome: 'never', checkedAt: null, later });
    this.offer = this.published;
  }

  /** Answers how to end it. */
  startApkChecks(): () => void {
    if (!this.build) return () => {};
    const { timing, front } = this.deps;
    let next: TimerHandle = null;
    // Sets the next timer before asking, so that `next` holds the one still pending and the
    // function returned below can end the chain.
    const askAgainLater = () => {
      next = timing.setTimeout(() => {
        askAgainLater();
        this.askAlone();
      }, CHECK_INTERVAL_MS);
    };
    askAgainLater();
    const first = timing.setTimeout(() => {
      if (this.lastAskAt === null) this.askAlone();
    }, LAUNCH_DELAY_MS);
    const endWatching = front.watch((inFront) => {
      // Before any request the gap is infinite, so coming to the front asks at once. After one at
      // uptime 1,000,000, a return asks again from 4,600,000 on.
      if (inFront && timing.uptime() - (this.lastAskAt ?? Number.NEGATIVE_INFINITY) >= FOREGROUND_CHECK_MS)
        this.askAlone();
    });
    return () => {
      timing.clearTimeout(first);
      timing.clearTimeout(next);
      endWatching();
    };
  }

  /** True when an answer came. Never fails. */
  checkForApk(): Promise<boolean> {
    this.asking ??= this.askBackEnd().finally(() => {
      this.asking = null;
    });
    return this.asking;
  }

  putOff({ version, versionCode }: SideloadRelease): void {
    // Clock time, unlike lastAskAt, because it is read back after a restart.
    const later: LaterMemory = { laterCode: versionCode, laterAt: this.deps.timing.now() };
    // Where that can't be written, the question comes back with the next start.
    saveState(STATE_FILE, later);
    noteApp('update', `Later on ${version} (${versionCode})`);
    this.published.update((offer) => ({ ...offer, later }));
  }

  private askAlone(): void {
    detached('update.ask', this.checkForApk());
  }

  private async askBackEnd(): Promise<boolean> {
    const { build, published } = this;
    const { timing } = this.deps;
    if (!build) return false;
    this.lastAskAt = timing.uptime();
    try {
      const release = await newestFor(build);
      // Has to come before the update, since it compares the answer with the release still
      // published.
      this.noteChange(release, build);
      const outcome = release ? 'offered' : 'current';
      published.update((offer) => ({ ...offer, release, outcome, checkedAt: timing.now() }));
      return true;
    } catch (error) {
      // Only the first failure in a row is logged.
      if (published.get().outcome !== 'failed') noteApp('update', `check failed: ${asError(error).message}`);
      published.update((offer) => ({ ...offer, outcome: 'failed' }));
      return false;
    }
  }

  private noteChange(release: SideloadRelease | null, build: SideloadBuild): void {
    const { release: before } = this.published.get();
    // With no release before and none now, both sides are undefined, so a first answer of nothing
    // newer isn't logged either.
    if (before?.versionCode === release?.versionCode && before?.required === release?.required) return;
    const feed = `feed ${build.feed || 'public'}`;
    if (!release) noteApp('update', `nothing newer on ${feed} than ${build.installedCode}`);
    else
      noteApp(
        'update',
        `${feed} offers ${release.version} (${release.versionCode})${release.required ? ', required' : ''}`,
      );
  }
}

async function newestFor(build: SideloadBuild): Promise<SideloadRelease | null> {
  const query = `feed=${encodeURIComponent(build.feed)}&versionCode=${build.installedCode}`;
  const { status, body } = await askBackEnd(`${SIDELOAD_UPDATE_PATH}?${query}`, {
    headers: { accept: 'application/json' },
  });
  if (status === NOTHING_NEWER) return null;
  if (status !== 200) throw new Error(`HTTP ${status}`);
  // A release of another feed, or with a code not above the installed one, throws just as an
  // unusable body does. The check then ends as 'failed' and leaves the earlier offer, which a 204
  // would have cleared.
  const release = newerRelease({ release: parseRelease(body), ...build });
  if (!release) throw new Error('an answer this build cannot use');
  return release;
}

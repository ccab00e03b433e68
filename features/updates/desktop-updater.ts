/*
 * Leads the desktop application from looking for a newer version to installing it, and publishes
 * each stage as one state. Work runs through `CheckRounds`, so a planned check and one the user
 * asks for share a single run, including the download that may follow. The host does the checking,
 * downloading and installing by command; its answers are read strictly here, and its failures
 * become states and log notes. Installing happens only on request and waits for a running check
 * first.
 */
import { asError } from '../../foundation/as-error';
import { isRecord } from '../../foundation/json';
import { Published, type Snapshot } from '../../seam/service';
import { CheckRounds } from './check-rounds';
import {
  CHECK_EVERY_MS,
  FIRST_CHECK_MS,
  type HostUpdateDeps,
  textOrNull,
  UpdateNotes,
  withProgress,
} from './host-updates';

/** How the installed desktop application stands to the newest one. */
export type DesktopUpdateState =
  | { readonly stage: 'idle' | 'checking' }
  | { readonly stage: 'current'; readonly checkedAt: number }
  | { readonly stage: 'downloading'; readonly version: string; readonly fraction: number | null }
  | { readonly stage: 'ready'; readonly version: string; readonly notes: string | null }
  | { readonly stage: 'failed'; readonly checkedAt: number; readonly message: string };

/**
 * What `readOffer` makes of the host's answer to a check; null in its place means there is nothing
 * newer.
 */
interface HostUpdateOffer {
  readonly version: string;
  readonly notes: string | null;
  readonly currentVersion: string;
  /** The host has it already. */
  readonly held: boolean;
}

/**
 * Keeps the desktop application current: the host looks for a newer one and downloads it, and it is installed when the user
 * says so.
 */
export class DesktopUpdater {
  readonly state: Snapshot<DesktopUpdateState>;
  private readonly published = new Published<DesktopUpdateState>({ stage: 'idle' });
  private readonly deps: HostUpdateDeps;
  private readonly notes: UpdateNotes;
  private readonly rounds: CheckRounds;

  constructor(deps: HostUpdateDeps) {
    this.deps = deps;
    this.state = this.published;
    this.notes = new UpdateNotes(deps.note);
    this.rounds = new CheckRounds({
      timing: deps.timing,
      check: () => this.check(),
      // A fixed pause, so the rounds go on after failures too.
      pauseMs: () => CHECK_EVERY_MS,
    });
  }

  /** Called once. */
  async start(): Promise<void> {
    const { host } = this.deps;
    await this.notes.takeHostJournal(host);
    // A host that can't answer is treated as holding nothing.
    const held = await host.invoke('update_held', {}).catch(() => null);
    // The user may have asked for a check meanwhile, which knows better.
    if (isRecord(held) && typeof held.version === 'string' && this.published.get().stage === 'idle') {
      // Offers a version downloaded in an earlier run straight away, before the first check.
      this.published.set({ stage: 'ready', version: held.version, notes: textOrNull(held.notes) });
    }
    // Does nothing if the user's own check is under way or has already planned the next one.
    this.rounds.begin(FIRST_CHECK_MS);
  }

  checkNow(): Promise<void> {
    return this.rounds.now();
  }

  /** Installs the version that is ready, which starts the application anew. */
  async install(): Promise<void> {
    // A download in progress belongs to the check, so this waits for its end. The state must be
    // read only afterwards, or it would still say 'downloading'.
    await this.rounds.settled();
    const state = this.published.get();
    if (state.stage !== 'ready') throw new Error('No update has been downloaded.');
    const { host, makeWay } = this.deps;
    this.notes.note(`restart to install ${state.version} chosen in About`);
    // The install is handed over as a function, so that `makeWay` determines when it runs.
    await makeWay(() => host.invoke('update_install', {}));
  }

  private async check(): Promise<void> {
    // Host failures are dealt with inside `look`, so the journal is fetched after a failed check
    // as well.
    await this.look();
    await this.notes.takeHostJournal(this.deps.host);
  }

  private async look(): Promise<void> {
    const { published, notes } = this;
    const { host, timing, baseUrl } = this.deps;
    const before = published.get();
    // While a version is ready it stays on show: neither 'checking' nor a failed check takes its
    // place. Otherwise the user would lose an update that can be installed offline.
    const waiting = before.stage === 'ready' ? before.version : null;
    if (waiting === null) published.set({ stage: 'checking' });

    let offer: HostUpdateOffer | null;
    try {
      // Reading the answer belongs inside the `try`, as an answer without a version has to end as
      // a failed check too.
      offer = readOffer(await host.invoke('update_check', { baseUrl }));
    } catch (error) {
      const { message } = asError(error);
      notes.failure(`check failed${waiting === null ? '' : `, ${waiting} is still waiting`}: ${message}`);
      if (waiting === null) published.set({ stage: 'failed', checkedAt: timing.now(), message });
      return;
    }
    notes.succeeded();
    // With no offer, even a version that was ready gives way to 'current'. An offer the host
    // doesn't hold is downloaded, and one it holds becomes ready. If it holds the very version
    // already shown, the state stays untouched, along with the notes it has.
    if (!offer) published.set({ stage: 'current', checkedAt: timing.now() });
    else if (!offer.held) await this.download(offer, waiting);
    else if (offer.version !== waiting) published.set(readyWith(offer));
  }

  private async download(offer: HostUpdateOffer, waiting: string | null): Promise<void> {
    const { published, notes } = this;
    const { host, timing } = this.deps;
    const { version } = offer;
    notes.note(
      `${version} found ${waiting === null ? `(running ${offer.currentVersion})` : `in place of ${waiting}`}, downloading`,
    );
    published.set({ stage: 'downloading', version, fraction: null });
    // Each report replaces the whole state, so the version has to be repeated.
    const follow = (fraction: number | null) => published.set({ stage: 'downloading', version, fraction });
    try {
      await withProgress(host, 'update-progress', follow, () => host.invoke('update_download', {}));
      // Only now can `install` succeed; its notes come from the offer, since the download's answer
      // isn't used.
      published.set(readyWith(offer));
    } catch (error) {
      const { message } = asError(error);
      notes.failure(`download of ${version} failed: ${message}`);
      published.set({ stage: 'failed', checkedAt: timing.now(), message });
    }
  }
}

function readyWith({ version, notes }: HostUpdateOffer): DesktopUpdateState {
  return { stage: 'ready', version, notes };
}

function readOffer(answer: unknown): HostUpdateOffer | null {
  // Undefined counts as null: the host has nothing newer.
  if ((answer ?? null) === null) return null;
  if (!isRecord(answer) || typeof answer.version !== 'string') throw new Error('the host named no version');
  const { version, currentVersion, notes, held } = answer;
  // Anything but a plain `true` means not held, which at worst leads to a download.
  return { version, currentVersion: String(currentVersion), notes: textOrNull(notes), held: held === true };
}

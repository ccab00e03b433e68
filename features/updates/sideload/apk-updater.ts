/*
 * Takes a release from download to installer and publishes each step as a stage. `run` fetches the
 * file unless the same build is ready, and installs only when `fetch` answers true, which takes a
 * matching SHA-256. Errors of the native module are caught and become a stage or a plain value.
 * The stage also guards the order: while it is busy, `run` returns at once, and progress counts
 * only during 'downloading'.
 */
import { asError } from '../../../foundation/as-error';
import type { SideloadApk } from '../../../native/sideload-apk/api';
import { Published, type Snapshot } from '../../../seam/service';
import { hashMatches, type SideloadRelease } from './release';

/** How far the next build is on its way into the phone. */
export type ApkUpdateState =
  | { readonly stage: 'idle' | 'checking' }
  | { readonly stage: 'downloading'; readonly received: number; readonly total: number }
  /** Downloaded and checked, and with Android's installer. */
  | { readonly stage: 'ready' | 'installing'; readonly versionCode: number }
  | { readonly stage: 'failed'; readonly reason: 'download' | 'damaged' | 'install' };

/** Downloads a build, hands nothing to Android's installer but what has the announced digest, and tells how far it is. */
export class ApkUpdater {
  readonly state: Snapshot<ApkUpdateState>;
  private readonly published = new Published<ApkUpdateState>({ stage: 'idle' });
  private readonly apk: SideloadApk;
  private readonly note: (text: string) => void;

  constructor(apk: SideloadApk, note: (text: string) => void) {
    this.apk = apk;
    this.note = note;
    this.state = this.published;
  }

  /** Never fails: whatever comes of it is a state. */
  async run(release: SideloadRelease): Promise<void> {
    const state = this.published.get();
    // Both fetch and install publish a busy stage before their first await, so a second call made
    // meanwhile ends here.
    if (apkBusy(state)) return;
    const isHere = state.stage === 'ready' && state.versionCode === release.versionCode;
    if (isHere || (await this.fetch(release))) await this.install(release);
  }

  private async fetch(release: SideloadRelease): Promise<boolean> {
    const { apk, note, published } = this;
    const { size, url, versionCode } = release;
    const name = nameOf(release);
    // A size of 0 means unknown, so such a release is downloaded anew. Otherwise the length is
    // compared first, and only a file that could be the right one is hashed.
    if (size > 0 && this.existingBytes() === size && (await this.isWhole(release))) {
      note(`${name} already downloaded and checked`);
      published.set({ stage: 'ready', versionCode });
      return true;
    }
    note(`downloading ${name}, ${size} bytes`);
    // Has to be published before the download starts, since progressed drops reports in other
    // stages.
    published.set({ stage: 'downloading', received: 0, total: size });
    try {
      await apk.download(url, (received, total) => this.progressed(received, total));
    } catch (error) {
      note(`download failed: ${asError(error).message}`);
      return this.fail('download');
    }
    if (!(await this.isWhole(release))) {
      note(`${name} downloaded, SHA-256 does not match; deleted`);
      return this.fail('damaged');
    }
    note(`${name} downloaded, SHA-256 matches`);
    published.set({ stage: 'ready', versionCode });
    return true;
  }

  private async install(release: SideloadRelease): Promise<void> {
    const { apk, note, published } = this;
    const { versionCode } = release;
    note(`handing ${nameOf(release)} to Android's installer`);
    published.set({ stage: 'installing', versionCode });
    try {
      await apk.install();
      note("Android's installer closed without replacing the app");
      // Back to 'ready', so the next run for this versionCode opens the installer without another
      // download.
      published.set({ stage: 'ready', versionCode });
    } catch (error) {
      note(`Android's installer would not open: ${asError(error).message}`);
      published.set({ stage: 'failed', reason: 'install' });
    }
  }

  private async isWhole({ sha256 }: SideloadRelease): Promise<boolean> {
    this.published.set({ stage: 'checking' });
    // A hash that can't be computed counts as a mismatch.
    return hashMatches(sha256, await this.apk.hash().catch(() => ''));
  }

  private existingBytes(): number | null {
    try {
      return this.apk.existingBytes();
    } catch {
      // No size equals null, so fetch goes on to download.
      return null;
    }
  }

  /** Reports may come out of order, and after the end. */
  private progressed(received: number, total: number): void {
    // After 300 of 1000 bytes, a late report of 200 leaves 300. A total of 0 or less keeps the one
    // known before.
    this.published.update((state) =>
      state.stage === 'downloading'
        ? { ...state, received: Math.max(state.received, received), total: total > 0 ? total : state.total }
        : state,
    );
  }

  private fail(reason: 'download' | 'damaged'): false {
    try {
      this.apk.discard();
    } catch {
      // The next download replaces it.
    }
    this.published.set({ stage: 'failed', reason });
    return false;
  }
}

export function apkBusy({ stage }: ApkUpdateState): boolean {
  return stage === 'downloading' || stage === 'checking' || stage === 'installing';
}

/** How much of a download has come, from 0 to 1; null while nobody can tell. */
export function apkProgress(state: ApkUpdateState, size: number): number | null {
  if (state.stage !== 'downloading') return null;
  // Where the state's total is 0, the given size steps in: 25 received with size 100 gives 0.25.
  // The cap covers more bytes than announced.
  const total = state.total || size;
  return total > 0 ? Math.min(1, state.received / total) : null;
}

function nameOf({ version, versionCode }: SideloadRelease): string {
  return `${version} (${versionCode})`;
}

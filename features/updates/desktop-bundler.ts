import { asError } from '../../foundation/as-error';
import type { HostBridge } from '../../foundation/desktop';
import { isRecord } from '../../foundation/json';
import type { TimerHandle, Timing } from '../../foundation/time/timing';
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

const RELOAD_RETRY_MS = 300_000;
const ALIVE_EVERY_MS = 15_000;

/** The bundle of scripts that the desktop application would run after a restart of its window. */
export type DesktopBundleState =
  /** `missed` when there is a newer one that could not be fetched. */
  | { readonly stage: 'idle'; readonly missed?: true }
  | { readonly stage: 'downloading'; readonly fraction: number | null }
  /** `builtIn` when it is the one that the application came with. */
  | { readonly stage: 'ready'; readonly notes: string | null; readonly builtIn: boolean };

/** While one of these holds, nothing is restarted unasked. */
export interface ReloadGuards {
  readonly radioConnected: () => boolean;
  readonly busy: () => boolean;
}

interface DesktopBundlerDeps extends HostUpdateDeps {
  readonly guards: ReloadGuards;
}

interface HostBundleStatus {
  readonly enabled: boolean;
  readonly download: boolean;
  readonly waiting: { readonly id: string | null; readonly notes: string | null } | null;
}

/**
 * Brings newer scripts into the desktop application without a new application. They are taken into use at a quiet moment, or
 * when the user says so.
 */
export class DesktopBundler {
  readonly state: Snapshot<DesktopBundleState>;
  private readonly published = new Published<DesktopBundleState>({ stage: 'idle' });
  private readonly deps: DesktopBundlerDeps;
  private readonly notes: UpdateNotes;
  private readonly rounds: CheckRounds;
  private reloadTimer: TimerHandle = null;
  private enabled = true;
  private reloading = false;

  constructor(deps: DesktopBundlerDeps) {
    this.deps = deps;
    this.state = this.published;
    this.notes = new UpdateNotes(deps.note);
    this.rounds = new CheckRounds({
      timing: deps.timing,
      check: () => this.check(),
      pauseMs: () => (this.enabled ? CHECK_EVERY_MS : null),
    });
  }

  /** Called once, when the station is up: the bundle that runs has proved itself. */
  async start(): Promise<void> {
    const { host } = this.deps;
    await host.invoke('bundle_confirm', {}).catch(() => undefined);
    try {
      const status = readStatus(await host.invoke('bundle_state', {}));
      this.enabled = status.enabled;
      this.show(status);
    } catch {
      this.enabled = false;
    }
    await this.notes.takeHostJournal(host);
    if (!this.enabled) return;
    this.rounds.begin(FIRST_CHECK_MS);
    if (this.isReady) this.scheduleReload();
  }

  checkNow(): Promise<void> {
    return this.rounds.now();
  }

  /** Takes the waiting bundle into use, whatever the station is doing. */
  async reload(): Promise<void> {
    await this.rounds.settled();
    if (!this.isReady) throw new Error('No update is waiting.');
    await this.reloadNow('operator');
  }

  private get isReady(): boolean {
    return this.published.get().stage === 'ready';
  }

  private async check(): Promise<void> {
    await this.look();
    await this.notes.takeHostJournal(this.deps.host);
  }

  private async look(): Promise<void> {
    const { notes, published } = this;
    const { host, baseUrl } = this.deps;
    let status: HostBundleStatus;
    try {
      status = readStatus(await host.invoke('bundle_check', { baseUrl }));
    } catch (error) {
      notes.failure(`bundle check failed: ${asError(error).message}`);
      return;
    }
    notes.succeeded();
    this.enabled = status.enabled;
    if (!status.enabled) return;
    if (status.download) {
      const before = published.get();
      const follow = (fraction: number | null) => published.set({ stage: 'downloading', fraction });
      follow(null);
      try {
        status = readStatus(
          await withProgress(host, 'bundle-progress', follow, () => host.invoke('bundle_download', {})),
        );
      } catch (error) {
        notes.failure(`bundle download failed: ${asError(error).message}`);
        published.set(before.stage === 'ready' ? before : { stage: 'idle', missed: true });
        return;
      }
    }
    this.show(status);
    await this.reloadIfIdle();
  }

  private show({ waiting }: HostBundleStatus): void {
    this.published.set(
      waiting ? { stage: 'ready', notes: waiting.notes, builtIn: waiting.id === null } : { stage: 'idle' },
    );
  }

  private async reloadIfIdle(): Promise<void> {
    if (!this.isReady || this.reloading) return;
    if (!(await this.isQuiet())) {
      this.scheduleReload();
      return;
    }
    try {
      await this.reloadNow('idle');
    } catch (error) {
      this.notes.failure(`reload onto the waiting bundle failed: ${asError(error).message}`);
      this.scheduleReload();
    }
  }

  private async isQuiet(): Promise<boolean> {
    const { host, guards } = this.deps;
    const isFree = () => !guards.radioConnected() && !guards.busy();
    const isHidden = async () => (await host.invoke('bundle_window_hidden', {}).catch(() => false)) === true;
    // The station may have begun something while the host was asked.
    return isFree() && (await isHidden()) && isFree() && this.isReady;
  }

  private async reloadNow(by: 'idle' | 'operator'): Promise<void> {
    if (this.reloading) return;
    const { host, makeWay } = this.deps;
    this.reloading = true;
    try {
      await makeWay(() => host.invoke('bundle_apply', { by }));
    } finally {
      this.reloading = false;
    }
  }

  private scheduleReload(): void {
    const { timing } = this.deps;
    timing.clearTimeout(this.reloadTimer);
    this.reloadTimer = timing.setTimeout(() => void this.reloadIfIdle(), RELOAD_RETRY_MS);
  }
}

/** Tells the host again and again that the bundle it has started is alive, until the answered function is called. */
export function pulseWhileStarting(host: HostBridge, timing: Timing): () => void {
  let timer: TimerHandle = null;
  const pulse = () => {
    host.invoke('bundle_alive', {}).catch(() => undefined);
    timer = timing.setTimeout(pulse, ALIVE_EVERY_MS);
  };
  pulse();
  return () => timing.clearTimeout(timer);
}

function readStatus(answer: unknown): HostBundleStatus {
  if (!isRecord(answer)) throw new Error('the host told nothing of its bundles');
  const { enabled, download, waiting } = answer;
  return {
    enabled: enabled === true,
    download: download === true,
    waiting: isRecord(waiting) ? { id: textOrNull(waiting.id), notes: textOrNull(waiting.notes) } : null,
  };
}

import { isRecord, parseJson } from '../../foundation/json';
import { logStamp } from '../../foundation/logs/persistent-log';
import { isYoungerThan } from '../../foundation/time/stored-time';
import type { TimerHandle, Timing } from '../../foundation/time/timing';
import { Published, type Snapshot } from '../../seam/service';
import type { ReloadGuards } from './desktop-bundler';
import { bundlesOf, counterpart, type NewerBundle, newerBundle, pageBundles, pageOf, shortHash } from './script-names';

const FIRST_CHECK_MS = 180_000;
const CHECK_EVERY_MS = 21_600_000;
const FORWARD_CHECK_AFTER_MS = 3_600_000;
const RELOAD_RETRY_MS = 600_000;
const RELOAD_AGAIN_AFTER_MS = 900_000;

/** Whether the site has a newer build than the page runs. */
export type WebUpdateState = { readonly stage: 'idle' } | ({ readonly stage: 'ready' } & NewerBundle);

export interface WebUpdaterDeps {
  readonly timing: Timing;
  /** The addresses of the page's scripts. */
  readonly scripts: () => readonly string[];
  readonly fetchPage: (address: string) => Promise<string>;
  readonly hidden: () => boolean;
  readonly guards: ReloadGuards;
  /** Reloads the page when nothing is open any more. */
  readonly reload: () => Promise<void>;
  /** One text that the tab keeps over reloads. */
  readonly memory: { read(): string | null; write(text: string): boolean };
  readonly note: (text: string) => void;
}

/** What a page leaves to the one that follows it. */
interface WebReloadRecord extends NewerBundle {
  readonly at: number;
  readonly noted?: true;
}

/**
 * Notices that the site has a newer build. The page reloads onto it by itself while nobody looks at it and the station has
 * nothing to do; otherwise it only says that there is one. A site may go on naming a build that it doesn't serve, so no page
 * reloads twice for the same one.
 */
export class WebUpdater {
  readonly state: Snapshot<WebUpdateState>;
  private readonly published = new Published<WebUpdateState>({ stage: 'idle' });
  private readonly deps: WebUpdaterDeps;
  private timer: TimerHandle = null;
  private current: Promise<void> | null = null;
  private lastCheckAt: number | null = null;
  private leaving = false;
  private hasNotedHold = false;

  constructor(deps: WebUpdaterDeps) {
    this.deps = deps;
    this.state = this.published;
  }

  /** Called once. A page that the bundler serves while developing names no builds, and never checks. */
  start(): void {
    const { timing, scripts } = this.deps;
    this.noteReload();
    if (bundlesOf(scripts()).length === 0) return;
    this.lastCheckAt = timing.uptime();
    this.plan(FIRST_CHECK_MS);
  }

  async checkNow(): Promise<void> {
    if (this.published.get().stage === 'ready') return;
    this.current ??= this.check().finally(() => {
      this.current = null;
    });
    await this.current;
  }

  visibilityChanged(): void {
    if (this.lastCheckAt === null) return;
    if (this.published.get().stage === 'ready') this.settle();
    else if (!this.deps.hidden() && this.deps.timing.uptime() - this.lastCheckAt >= FORWARD_CHECK_AFTER_MS) {
      void this.checkNow();
    }
  }

  /** The user's own wish: nothing holds it back. */
  async reload(): Promise<void> {
    if (this.leaving) return;
    this.leaving = true;
    await this.deps.reload();
  }

  private async check(): Promise<void> {
    const { timing, note } = this.deps;
    this.lastCheckAt = timing.uptime();
    const newer = await this.look().catch(() => null);
    if (!newer) return this.plan(CHECK_EVERY_MS);
    note(`a newer bundle is on the site (running ${shortHash(newer.running)}, site ${shortHash(newer.found)})`);
    this.published.set({ stage: 'ready', ...newer });
    this.settle();
  }

  private async look(): Promise<NewerBundle | null> {
    const scripts = this.deps.scripts();
    const page = scripts.map(pageOf).find((address) => address !== null);
    return page === undefined ? null : newerBundle(bundlesOf(scripts), pageBundles(await this.deps.fetchPage(page)));
  }

  private plan(delayMs: number): void {
    const { timing } = this.deps;
    timing.clearTimeout(this.timer);
    this.timer = timing.setTimeout(() => {
      if (this.published.get().stage === 'ready') this.settle();
      else void this.checkNow();
    }, delayMs);
  }

  private settle(): void {
    const state = this.published.get();
    if (state.stage === 'ready' && !this.leaving && !this.reloadIfQuiet(state)) this.plan(RELOAD_RETRY_MS);
  }

  /** Reloads the page, or leaves that to the user for good. Answers false when it is to be decided later. */
  private reloadIfQuiet({ running, found }: NewerBundle): boolean {
    const { timing, hidden, guards, memory } = this.deps;
    if (!hidden() || guards.radioConnected() || guards.busy()) return false;
    const last = readRecord(memory.read());
    if (last?.found === found) {
      this.noteHold(
        `not reloading on its own again, this page reloaded for ${shortHash(found)} at ${logStamp(last.at)} ` +
          `and still runs ${shortHash(running)}`,
      );
      return true;
    }
    const at = timing.now();
    if (last && isYoungerThan(RELOAD_AGAIN_AFTER_MS, last.at, at)) {
      this.noteHold(`not reloading on its own yet, this page reloaded for an update at ${logStamp(last.at)}`);
      return false;
    }
    if (!memory.write(JSON.stringify({ at, running, found } satisfies WebReloadRecord))) {
      this.noteHold('not reloading on its own, no session storage to do it safely');
      return true;
    }
    void this.reload();
    return true;
  }

  private noteHold(text: string): void {
    if (!this.hasNotedHold) this.deps.note(`${text}; About offers Reload`);
    this.hasNotedHold = true;
  }

  /** Tells once that this page stands where an older one stood. */
  private noteReload(): void {
    const { memory, note, scripts } = this.deps;
    const last = readRecord(memory.read());
    if (!last || last.noted) return;
    const names = bundlesOf(scripts());
    const current = counterpart(names, last.found) ?? names[0];
    note(
      `reloaded on its own at ${logStamp(last.at)} (was ${shortHash(last.running)}, the site named ` +
        `${shortHash(last.found)}, now running ${current === undefined ? 'no hashed bundle' : shortHash(current)})`,
    );
    memory.write(JSON.stringify({ ...last, noted: true } satisfies WebReloadRecord));
  }
}

function readRecord(text: string | null): WebReloadRecord | null {
  const record = text === null ? null : parseJson(text);
  if (!isRecord(record)) return null;
  const { at, running, found, noted } = record;
  if (typeof at !== 'number' || typeof running !== 'string' || typeof found !== 'string') return null;
  return { at, running, found, ...(noted === true && { noted }) };
}

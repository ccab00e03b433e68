/*
 * Restarts the running app onto downloaded scripts at a quiet moment, and fetches newer ones when
 * the user returns. Decisions come from a timer that renews itself and from a return out of the
 * background; touches and the keyboard only leave times and flags that the next decision reads. A
 * decision that favours a restart raises the cover, and after a short delay the facts are gathered
 * again before the app really restarts. The `restarting` flag spans that whole stretch and keeps
 * out further decisions and checks.
 */
import { detached } from '../../foundation/detached';
import { noteApp } from '../../foundation/logs/app-log';
import { trackEvent, trackFailure } from '../../foundation/reports/analytics';
import type { TimerHandle, Timing } from '../../foundation/time/timing';
import type { AppFront } from '../../native/app-front/api';
import type { ScriptUpdateState, ScriptUpdates } from '../../native/script-updates/api';
import { Published, type Snapshot } from '../../seam/service';
import { autoRestartUpdatesAllowed } from './auto-restart-switch';
import { quietMoment, type RestartFacts, restartDecision, shouldCheckForUpdate, updateWaiting } from './restart-policy';

/**
 * An idle phone is noticed up to this much late. A return can't wait that long, so `frontChanged`
 * decides at once.
 */
const DECIDE_EVERY_MS = 15_000;
/** The cover shows before the screen freezes. */
const RELOAD_DELAY_MS = 800;

/**
 * The four facts left out are the ones that `facts` adds by itself.
 */
type StationFacts = Omit<RestartFacts, 'updatePending' | 'serverAllows' | 'foreground' | 'moment'>;

export interface AutoUpdaterDeps {
  readonly timing: Timing;
  /**
   * The two questions aren't opposites: an app can be out of front without being behind.
   */
  readonly front: Pick<AppFront, 'isInFront' | 'isBehind' | 'watch'>;
  readonly scripts: Pick<ScriptUpdates, 'running' | 'check' | 'fetch'>;
  /** The newest states, whenever they are asked for. */
  readonly updateState: () => ScriptUpdateState;
  readonly station: () => Promise<StationFacts>;
  /** Starts the app anew, with the scripts that are downloaded. */
  readonly restart: () => Promise<void>;
}

/**
 * Looks for newer scripts whenever a phone's user comes back to the app, and restarts onto them at a moment when nobody
 * minds. At the app's start the phone's service does both by itself.
 */
export class AutoUpdater {
  /** Whether the cover lies over the app. */
  readonly covers: Snapshot<boolean>;
  private readonly covering = new Published(false);
  private readonly deps: AutoUpdaterDeps;
  private timer: TimerHandle = null;
  private endWatching = () => {};
  /**
   * Uptime at which the app last came to the front, also after a mere glance away.
   */
  private activeSince: number;
  /**
   * Whether the app has been behind at some time since it was last in front.
   */
  private wasBehind: boolean;
  private returnedAt: number | null = null;
  private lastTouchAt: number | null = null;
  private keyboardVisible = false;
  /**
   * Taken from `now()`, so it can be compared with the `checkedAt` of the update state; the other
   * times here are uptimes.
   */
  private lastCheckAt: number | null = null;
  private checking = false;
  /** Stays so after a restart that failed: the update is then taken up at the next start. */
  private restarting = false;

  constructor(deps: AutoUpdaterDeps) {
    this.deps = deps;
    this.covers = this.covering;
    this.activeSince = deps.timing.uptime();
    this.wasBehind = deps.front.isBehind();
  }

  start(): void {
    this.endWatching = this.deps.front.watch((inFront) => this.frontChanged(inFront));
    this.decideLater();
  }

  stop(): void {
    this.endWatching();
    this.deps.timing.clearTimeout(this.timer);
  }

  touched(): void {
    this.lastTouchAt = this.deps.timing.uptime();
  }

  keyboardChanged(visible: boolean): void {
    this.keyboardVisible = visible;
    // Showing and hiding the keyboard both count as handling the phone, so the idle time starts
    // over.
    this.touched();
  }

  private frontChanged(inFront: boolean): void {
    const { timing, front } = this.deps;
    if (!inFront) {
      // Once true it has to stay so until the app is in front again, whatever later reports say.
      this.wasBehind ||= front.isBehind();
      return;
    }
    // Set even after a glance away, which puts off the idle moment but brings neither a decision
    // nor a check.
    this.activeSince = timing.uptime();
    if (!this.wasBehind) return;
    this.wasBehind = false;
    this.returnedAt = timing.uptime();
    detached('updates.decide', this.decide());
    detached('updates.check', this.checkIfDue());
  }

  private decideLater(): void {
    this.timer = this.deps.timing.setTimeout(() => {
      // Plans the next round first, so a decision that fails or takes long doesn't end the rounds.
      this.decideLater();
      detached('updates.decide', this.decide());
    }, DECIDE_EVERY_MS);
  }

  private async decide(): Promise<void> {
    // Without a waiting update the station isn't even asked.
    if (this.restarting || !this.isWaiting) return;
    const decision = restartDecision(await this.facts());
    // The timer and a return can both be waiting for their facts at once. Whichever gets here
    // second finds the flag set and leaves.
    if (this.restarting || !decision.restart) return;
    this.restarting = true;
    this.covering.set(true);
    const { timing, scripts, updateState } = this.deps;
    trackEvent('update', 'auto-applied', decision.moment);
    noteApp(
      'app',
      `restarting onto update ${updateState().downloadedId ?? 'a rollback'} from ` +
        `${scripts.running.id ?? 'the built-in bundle'} ` +
        `(${decision.moment === 'return' ? 'just back in front' : 'on screen, untouched'})`,
    );
    timing.setTimeout(() => detached('updates.restart', this.restart()), RELOAD_DELAY_MS);
  }

  private async restart(): Promise<void> {
    try {
      // Somebody may have left the app meanwhile, or something may have gone on the air.
      const still = restartDecision({ ...(await this.facts()), moment: 'idle' });
      // With the moment fixed as 'idle', a touch during the delay doesn't call the restart off. A
      // blocker such as typing, a connected car or the app leaving the front still does.
      if (!still.restart) {
        // Lets a later decision try again, unlike the failure below, which leaves the flag set.
        this.restarting = false;
        this.covering.set(false);
        return;
      }
      await this.deps.restart();
    } catch {
      this.covering.set(false);
      trackFailure('update', 'auto-reload');
      noteApp('app', 'restart onto the update failed; it applies at the next start');
    }
  }

  private async checkIfDue(): Promise<void> {
    const { timing, scripts, updateState } = this.deps;
    const { isChecking, isDownloading, checkedAt } = updateState();
    // Both this updater's checks and those in the update state count, and the later one decides.
    // If neither has a time, null is passed on, since `Math.max` of nothing would be -Infinity.
    const checks = [this.lastCheckAt, checkedAt].filter((time) => time !== null);
    const due = shouldCheckForUpdate({
      now: timing.now(),
      lastCheckedAt: checks.length > 0 ? Math.max(...checks) : null,
      busy: this.checking || isChecking || isDownloading || this.isWaiting,
    });
    if (this.restarting || !due) return;
    // Set before anything is awaited, so that a second return finds the updater busy.
    this.checking = true;
    // Noted before the outcome is known, so a failed check also waits its turn before the next.
    this.lastCheckAt = timing.now();
    try {
      if (!(await scripts.check())) return;
      await scripts.fetch();
      trackEvent('update', 'downloaded', 'foreground');
    } catch {
      trackFailure('update', 'auto-check');
    } finally {
      this.checking = false;
    }
  }

  private get isWaiting(): boolean {
    const { scripts, updateState } = this.deps;
    const { isPending, downloadedId } = updateState();
    return updateWaiting({ isUpdatePending: isPending, downloadedId, runningId: scripts.running.id });
  }

  private async facts(): Promise<RestartFacts> {
    // The only wait in here comes first. Everything below is then read in one go, and describes
    // the phone as it is when the decision falls.
    const station = await this.deps.station();
    const { timing, front } = this.deps;
    const { returnedAt, activeSince, lastTouchAt, keyboardVisible } = this;
    return {
      ...station,
      updatePending: this.isWaiting,
      serverAllows: autoRestartUpdatesAllowed(),
      foreground: front.isInFront(),
      moment: quietMoment({ now: timing.uptime(), returnedAt, activeSince, lastTouchAt, keyboardVisible }),
    };
  }
}

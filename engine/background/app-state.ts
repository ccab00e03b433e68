import { noteApp } from '../../foundation/logs/app-log';
import { reportListening } from '../cloud/listening';
import type { Holdings } from '../holdings';
import type { AppStateModule } from '../modules';
import type { ServiceState } from './api';
import { Heartbeat } from './heartbeat';
import { keepServiceInFront } from './keep-in-front';

/** Somebody who only glances at the app doesn't make the phone's service stop and start again. */
const GLANCE_MS = 10_000;

/**
 * Follows the app to the front and behind. A phone stops an app behind the screen, so there the service has to know why
 * the station must go on; back in front, the station catches up on whatever may have waited.
 */
export class AppState implements AppStateModule {
  private readonly engine: Holdings;
  private readonly heartbeat: Heartbeat;
  private noted: 'in front' | 'behind' | null = null;
  /** A return to the front that may turn out to be a glance. */
  private glance: { readonly since: number; readonly end: () => void } | null = null;

  constructor(engine: Holdings) {
    this.engine = engine;
    this.heartbeat = new Heartbeat(engine);
  }

  start(): void {
    const { engine } = this;
    const { front } = engine;
    engine.whileRunning(front.watch(() => this.follow()));
    this.heartbeat.start();
    if (front.isInFront()) this.noteInFront();
    else if (engine.windowless) this.goBehind();
    else if (front.isBehind()) this.noteBehind();
  }

  async serviceReasonsInFront(): Promise<void> {
    this.stateReasons(true);
  }

  private follow(): void {
    const { front, store, features } = this.engine;
    if (front.isInFront()) {
      this.comeForward();
      return;
    }
    features.meter.persistMeter();
    // What can't be written now waits for the next time.
    store.statistics.flush().catch(() => undefined);
    if (front.isBehind()) this.goBehind();
  }

  private comeForward(): void {
    const { engine } = this;
    const { modules, background, config, beacons, lease, liveSync } = engine;
    this.noteInFront();
    this.glance ??= { since: engine.uptime(), end: engine.after(GLANCE_MS, () => this.stay()) };
    if (!engine.windowless && keepServiceInFront(background, config)) this.stateReasons(true);
    beacons.noteGpsBlocked(false);
    // The user may come from the phone's settings, where the location is allowed and switched on.
    modules.beaconing.resume();
    modules.receiveHealth.check();
    engine.detach('feedback.flush', () => modules.installAccount.flushFeedback());
    engine.detach('appMail.sync', () => modules.threads.syncAppMail('foreground'));
    modules.cloudWiring.syncNow();
    engine.detach('lease.refresh', () => lease?.refresh());
    engine.detach('missedMessages.catchUp', async () => {
      await modules.cloudWiring.registerMissedMessages().catch(() => undefined);
      await engine.missedMessages?.catchUp();
    });
    liveSync?.start();
    modules.views.refresh();
  }

  private goBehind(): void {
    const { engine } = this;
    const { modules, front, background, liveSync } = engine;
    this.noteBehind();
    const { glance } = this;
    if (glance) {
      glance.end();
      this.glance = null;
      const ms = engine.uptime() - glance.since;
      if (background.isBackgroundLinkAvailable) noteApp('app', behindAgainText(ms, background.currentServiceState()));
    }
    if (front.workBehind !== 'runs') modules.receiveHealth.noteBehind();
    engine.detach('missedMessages.listening', () => reportListening(engine, true));
    if (front.workBehind !== 'stops') return;
    liveSync?.stop();
    this.stateReasons(false);
  }

  /** Somebody uses the app: it needs no service to keep it running, unless the beacons do. */
  private stay(): void {
    const { background, config } = this.engine;
    this.glance = null;
    if (keepServiceInFront(background, config)) return;
    this.engine.detach('background.clear', () =>
      Promise.all([background.clearServiceReasons(), background.stopBackgroundBeaconing()]),
    );
  }

  private noteInFront(): void {
    const { background } = this.engine;
    this.heartbeat.cameForward();
    const text =
      this.noted === 'behind'
        ? returnText(background.currentServiceState(), background.backgroundLinkStartError())
        : null;
    if (text !== null) noteApp('app', text);
    this.note('in front');
    this.engine.detach('location.iosAccess', () => this.readIosLocation());
  }

  /** It changes in the phone's settings, so while the app is not in front. */
  private async readIosLocation(): Promise<void> {
    const iosLocation = await this.engine.features.location.iosAccess();
    if (iosLocation !== this.engine.state.get().iosLocation) this.engine.publish({ iosLocation });
  }

  private noteBehind(): void {
    if (this.note('behind')) this.heartbeat.wentBehind();
  }

  /** False when that was known. */
  private note(state: 'in front' | 'behind'): boolean {
    if (state === this.noted) return false;
    this.noted = state;
    noteApp('app', state);
    return true;
  }

  /** All of them are stated in one turn, so the service starts once with everything that it needs. */
  private stateReasons(inFront: boolean): void {
    const { engine } = this;
    const { background, config, features, hub, beacons } = engine;
    const { backgroundRunning, beaconing, emergencyActive, channels } = config;
    const receives = backgroundRunning && hub.list().length > 0;
    const sstv = features.listening.sstvListening();
    const cw = features.listening.cwListening();

    if (receives || sstv || cw) {
      const usesMicrophone = sstv || cw || channels.some(({ enabled, type }) => enabled && type === 'audio');
      engine.detach('engine.serviceUsesMicrophone', () => background.setServiceUsesMicrophone(usesMicrophone));
    }
    if (sstv) engine.detach('engine.serviceForSstv', () => this.listenFor('sstv'));
    if (cw) engine.detach('engine.serviceForCw', () => this.listenFor('cw'));
    if (receives) engine.detach('engine.serviceToReceive', () => this.receive());
    if (emergencyActive || (backgroundRunning && beaconing)) {
      engine.detach('engine.startBackgroundBeaconing', () => this.startBeacons(inFront));
    } else if (beaconing && !inFront) {
      noteApp('beacon', 'behind with Run in the background off: nothing holds the GPS');
      beacons.noteGpsBlocked(true);
    }
  }

  private async listenFor(reason: 'sstv' | 'cw'): Promise<void> {
    const refusal = await this.engine.background.setServiceReason(reason, true);
    if (refusal !== null) noteApp(reason, `background service refused: ${refusal}`);
  }

  private async receive(): Promise<void> {
    const { background, features } = this.engine;
    const backgroundLinkError = await background.setServiceReason('receive', true);
    this.engine.publish({ backgroundLinkError });
    if (backgroundLinkError === null) return;
    noteApp('app', `background service refused: ${backgroundLinkError}`);
    features.reports.trackFailure('background-link', 'start-refused');
  }

  private async startBeacons(inFront: boolean): Promise<void> {
    const { background, beacons, front } = this.engine;
    const { ok } = await background.startBackgroundBeaconing();
    // The app may have come back meanwhile, and has the GPS to itself.
    if (inFront || front.isInFront()) return;
    if (ok) beacons.adoptBackgroundFeed();
    else beacons.noteGpsBlocked(true);
  }
}

function behindAgainText(ms: number, state: ServiceState | null): string {
  const service =
    state === 'down'
      ? 'was not running, starting it again'
      : state === 'no-gps'
        ? 'was running without the GPS, asking again'
        : 'kept running';
  return `behind again ${ms} ms after coming forward: the background service ${service}`;
}

function returnText(state: ServiceState | null, lastError: string | null): string | null {
  if (state !== 'down' && state !== 'no-gps') return null;
  const detail = lastError === null ? '' : ` (${lastError})`;
  return `back in front: the background service was ${state === 'down' ? 'not running' : 'running without the GPS'}${detail}`;
}

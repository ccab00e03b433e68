import { dequal } from 'dequal';
import { t } from '../../foundation/locale/language';
import { noteApp } from '../../foundation/logs/app-log';
import type { MessageKey } from '../../i18n/catalog';
import type { ServiceReason, ServiceState } from './api';
import type { BackgroundLinkOptions, ServiceBridge } from './service-bridge';
import { START_TRIES, startAndConfirm } from './start-and-confirm';

const LOCATION_INTERVAL_MS = 15_000;
const SERVICE_HEAL_GAP_MS = 60_000;

/** The first row whose reasons are all in force says what the service is there for. */
const NOTICES: readonly {
  readonly reasons: readonly ServiceReason[];
  readonly title: MessageKey;
  readonly body: MessageKey;
}[] = [
  {
    reasons: ['receive', 'beacon'],
    title: 'serviceNotice.receiveAndBeacon.title',
    body: 'serviceNotice.receiveAndBeacon.body',
  },
  { reasons: ['beacon'], title: 'serviceNotice.beacon.title', body: 'serviceNotice.beacon.body' },
  { reasons: ['receive'], title: 'serviceNotice.receive.title', body: 'serviceNotice.receive.body' },
  { reasons: ['sstv'], title: 'serviceNotice.sstv.title', body: 'serviceNotice.sstv.body' },
  { reasons: ['cw'], title: 'serviceNotice.cw.title', body: 'serviceNotice.cw.body' },
];

/** Runs the service while there is a reason to, with what the reasons need. */
export class ServiceReasons {
  /** Why the service runs without the GPS that it should hold. */
  gpsRefusal: string | null = null;

  private readonly bridge: ServiceBridge;
  private readonly reasons = new Set<ServiceReason>();
  private usesMicrophone = false;
  private forceNext = false;
  /** Null unless the last start has succeeded. */
  private applied: BackgroundLinkOptions | null = null;
  private logged: string | null = null;
  private healedAt = Number.NEGATIVE_INFINITY;
  private readonly apply = coalesceTurn(() => this.applyReasons());

  constructor(bridge: ServiceBridge) {
    this.bridge = bridge;
  }

  get active(): ReadonlySet<ServiceReason> {
    return new Set(this.reasons);
  }

  get canHoldGps(): boolean {
    return this.bridge.canHoldGps;
  }

  set(reason: ServiceReason, on: boolean): Promise<string | null> {
    if (on) this.reasons.add(reason);
    else this.reasons.delete(reason);
    return this.apply();
  }

  async setUsesMicrophone(on: boolean): Promise<string | null> {
    if (on === this.usesMicrophone) return null;
    this.usesMicrophone = on;
    return this.apply();
  }

  async clear(): Promise<void> {
    this.reasons.clear();
    this.usesMicrophone = false;
    await this.apply();
  }

  /** A service that is down is started again by the next change; this one only lacks the GPS. */
  async heal(now: number): Promise<void> {
    if (this.state() !== 'no-gps' || now - this.healedAt < SERVICE_HEAL_GAP_MS) return;
    this.healedAt = now;
    this.forceNext = true;
    await this.apply();
  }

  state(): ServiceState | null {
    if (this.reasons.size === 0) return null;
    if (!this.bridge.isRunning()) return 'down';
    return this.wantsGps && !this.bridge.isLocating() ? 'no-gps' : 'running';
  }

  private get wantsGps(): boolean {
    return this.reasons.has('beacon') && this.canHoldGps;
  }

  private async applyReasons(): Promise<string | null> {
    const { bridge } = this;
    const isForced = this.forceNext;
    this.forceNext = false;
    const options = this.options();
    if (!options) {
      this.applied = null;
      this.gpsRefusal = null;
      await bridge.stop();
      return null;
    }
    if (!isForced && dequal(options, this.applied) && this.state() === 'running') return null;

    const { problem, gpsRefused } = await startAndConfirm(
      {
        start: () => bridge.start(options),
        confirms: bridge.confirms,
        isRunning: () => bridge.isRunning(),
        isLocating: () => bridge.isLocating(),
        lastError: () => bridge.lastError(),
      },
      options.location,
      (line) => this.log(line),
      isForced ? 1 : START_TRIES,
    );
    if (problem === null && gpsRefused === null) this.logged = null;
    this.gpsRefusal = gpsRefused;
    this.applied = problem === null ? options : null;
    return problem;
  }

  private options(): BackgroundLinkOptions | null {
    const notice = notificationFor(this.reasons);
    if (!notice) return null;
    const hears = (['receive', 'sstv', 'cw'] as const).some((reason) => this.reasons.has(reason));
    return {
      ...notice,
      location: this.wantsGps,
      locationIntervalMs: LOCATION_INTERVAL_MS,
      locationMinDistanceM: 0,
      microphone: this.usesMicrophone && hears,
    };
  }

  /** A service that is refused again and again says so once. */
  private log(line: string): void {
    if (line === this.logged) return;
    this.logged = line;
    noteApp('app', line);
  }
}

/** What the service's notice says; null when there is no reason for the service. */
export function notificationFor(
  active: ReadonlySet<ServiceReason>,
): { readonly title: string; readonly body: string } | null {
  const notice = NOTICES.find(({ reasons }) => reasons.every((reason) => active.has(reason)));
  return notice ? { title: t(notice.title), body: t(notice.body) } : null;
}

/** All calls of one turn of the script are answered by one run of the task, which begins when the turn is over. */
export function coalesceTurn<Result>(task: () => Promise<Result>): () => Promise<Result> {
  let pending: Promise<Result> | null = null;
  return () => {
    pending ??= Promise.resolve().then(() => {
      pending = null;
      return task();
    });
    return pending;
  };
}

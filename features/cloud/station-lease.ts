import type { LeaseStatus, StationLeaseDeps, StationReport } from '../../engine/features/cloud';
import { isRecord } from '../../foundation/json';
import { noteApp } from '../../foundation/logs/app-log';
import { isFiniteNumber, oneOf } from '../../foundation/state/stored-values';
import { fetchAsInstall, type InstallCalls } from './install-request';
import { parseStationReport, reportBody } from './station-report';

/** For so long another device counts as the holder after the back-end was last heard to say so. */
const LEASE_TTL_MS = 600_000;
export const LEASE_CHECK_MS = 120_000;
const TIMEOUT_MS = 10_000;
/** Two devices that both call for help would take the station from each other as fast as they hear of it. */
const TAKE_AGAIN_MS = 10_000;
/** Lost links are mostly back by then, and whoever takes the station meanwhile keeps it. */
const LINKS_AWAY_MS = 60_000;
/** The numbers of messages are shared out among as many devices. */
const SLOTS = [0, 1, 2, 3] as const;

const FREE: LeaseStatus = { kind: 'free' };

type LeaseAction = 'hold' | 'take' | 'beacon' | 'report' | 'release';

export type LeaseAnswer =
  { readonly status: 'error' } | { readonly status: 'signed-out' } | { readonly status: 'bad-station' } | LeaseNews;

interface LeaseNews {
  readonly status: 'ok';
  readonly holder: 'you' | 'other' | 'none';
  readonly holderName: string | null;
  /** This device's share of the message numbers; null for all of them. */
  readonly slot: number | null;
  readonly beaconRequested: boolean;
  readonly holderHasRf: boolean;
  readonly holderSeenAt: number | null;
  readonly report: StationReport | null;
}

/** The back-end's word on who is on the air as the station. No call fails otherwise than by its answer. */
export interface LeaseApi {
  get(station: string): Promise<LeaseAnswer>;
  post(station: string, action: LeaseAction, rf?: boolean, report?: StationReport | null): Promise<LeaseAnswer>;
}

interface LeaseApiOptions extends InstallCalls {
  readonly onAnswer?: StationLeaseDeps['onAnswer'];
}

export function createLeaseApi({ timeoutMs = TIMEOUT_MS, onAnswer, ...install }: LeaseApiOptions): LeaseApi {
  const ask = async (action: 'get' | LeaseAction, query: string, json?: object) => {
    const answer = parseAnswer(await fetchAsInstall({ ...install, timeoutMs }, `/api/sync/lease${query}`, { json }));
    onAnswer?.(action, answer.status);
    return answer;
  };
  return {
    get: (station) => ask('get', `?station=${encodeURIComponent(station)}`),
    post: (station, action, rf, report) =>
      ask(action, '', { station, action, rf, ...(report && { report: reportBody(report) }) }),
  };
}

export function parseAnswer(value: unknown): LeaseAnswer {
  const answer = isRecord(value) ? value : {};
  const status = oneOf(answer.status, ['ok', 'signed-out', 'bad-station'], 'error');
  const holder = oneOf(answer.holder, ['you', 'other', 'none'], null);
  if (status !== 'ok') return { status };
  if (holder === null) return { status: 'error' };
  const { holderName, slot, beaconRequested, holderHasRf, holderSeenAt, report } = answer;
  return {
    status,
    holder,
    holderName: typeof holderName === 'string' ? holderName : null,
    slot: oneOf(slot, SLOTS, null),
    beaconRequested: beaconRequested === true,
    holderHasRf: holderHasRf === true,
    holderSeenAt: isFiniteNumber(holderSeenAt) ? holderSeenAt : null,
    report: parseStationReport(report),
  };
}

/** The name of the device that is on the air as the station, when that is another one of the user's. */
export function leaseHolderName(status: LeaseStatus, fallback: string): string | null {
  return status.kind === 'elsewhere' ? status.holderName || fallback : null;
}

type LeaseDeps = Omit<StationLeaseDeps, 'baseUrl' | 'auth' | 'onAnswer'> & { readonly api: LeaseApi };

/**
 * Which of the user's devices is on the air as the station, as the back-end has it. A device that can transmit asks for
 * the station at every check, and gives it up when it no longer can.
 */
export class StationLease {
  private readonly deps: LeaseDeps;
  private status = FREE;
  /** Ends with the check or take-over under way, however that ends. */
  private running: Promise<void> | null = null;
  /** Both by the uptime: the last check, and the last time that another device was known to be on the air. */
  private checkedAt = Number.NEGATIVE_INFINITY;
  private confirmedAt = Number.NEGATIVE_INFINITY;
  /** The last check that took it for an emergency, by the uptime. */
  private takenAt = Number.NEGATIVE_INFINITY;
  private keptInEmergency = false;
  /** Since which check this device can't transmit, by the uptime; null while it can. */
  private unableSince: number | null = null;

  constructor(deps: LeaseDeps) {
    this.deps = deps;
  }

  get current(): LeaseStatus {
    return this.status;
  }

  /** Waits for the check or take-over under way instead, if there is one. */
  async refresh(): Promise<void> {
    await (this.running ?? this.alone(() => this.check()));
  }

  async refreshIfDue(): Promise<void> {
    if (this.deps.timing.uptime() - this.checkedAt >= LEASE_CHECK_MS) await this.refresh();
  }

  async takeOver(): Promise<boolean> {
    while (this.running) await this.running;
    return this.alone(() => this.take());
  }

  /** False only when another device keeps the station. Out of the back-end's reach, this one is on its own. */
  async take(): Promise<boolean> {
    const station = this.deps.station();
    if (station === null) return this.status.kind !== 'elsewhere';
    const answer = await this.deps.api.post(station, 'take', this.deps.hasRf(), this.ownReport());
    if (answer.status === 'ok') await this.deps.setSlot(answer.slot);
    this.become(answer.status === 'ok' && answer.holder === 'you' ? { kind: 'here', station } : FREE);
    return true;
  }

  async requestBeacon(): Promise<'asked' | 'holder-no-radio' | 'nobody'> {
    const station = this.deps.station();
    if (station === null) return 'nobody';
    const answer = await this.deps.api.post(station, 'beacon');
    if (answer.status !== 'ok' || answer.holder !== 'other') return 'nobody';
    this.become(this.elsewhere(station, answer));
    return answer.holderHasRf ? 'asked' : 'holder-no-radio';
  }

  /** Tells the other devices how this one is doing. */
  async report(): Promise<void> {
    const report = this.ownReport();
    const { status } = this;
    if (!report || status.kind !== 'here' || status.station !== this.deps.station()) return;
    await this.deps.api.post(status.station, 'report', undefined, report);
  }

  /** In an emergency this device is the station at once, and stays it whatever the back-end says. */
  emergency(): void {
    const station = this.deps.station();
    this.become(station === null ? FREE : { kind: 'here', station });
    if (station !== null) void this.deps.api.post(station, 'take', this.deps.hasRf());
  }

  async release(station: string): Promise<void> {
    if (this.status.kind === 'here' && this.status.station === station) this.become(FREE);
    await this.deps.api.post(station, 'release');
  }

  private alone<T>(work: () => Promise<T>): Promise<T> {
    const run = (async () => {
      try {
        return await work();
      } finally {
        this.running = null;
      }
    })();
    this.running = run.then(
      () => {},
      () => {},
    );
    return run;
  }

  private async check(): Promise<void> {
    const { api, station: stationNow, canTransmit, emergency, hasRf, timing } = this.deps;
    this.checkedAt = timing.uptime();
    const station = stationNow();
    if (station === null) return this.become(FREE);
    if (this.status.kind !== 'free' && this.status.station !== station) this.become(FREE);
    const isAble = canTransmit();
    this.unableSince = isAble ? null : (this.unableSince ?? this.checkedAt);
    const isAway = this.unableSince !== null && this.checkedAt - this.unableSince >= LINKS_AWAY_MS;
    if (this.status.kind === 'here' && isAway && !emergency()) await this.release(station);

    const competes = isAble || this.status.kind === 'here' || emergency();
    const takes = emergency() && this.checkedAt - this.takenAt >= TAKE_AGAIN_MS;
    if (takes) this.takenAt = this.checkedAt;
    const answer = competes
      ? await api.post(station, takes ? 'take' : 'hold', hasRf(), this.ownReport())
      : await api.get(station);
    // The user has given the station another callsign meanwhile.
    if (stationNow() !== station) return this.check();
    await this.follow(answer, station);
  }

  private async follow(answer: LeaseAnswer, station: string): Promise<void> {
    const { setSlot, onBeaconRequested, emergency, timing } = this.deps;
    if (answer.status === 'error') {
      const isOver = timing.uptime() - this.confirmedAt >= LEASE_TTL_MS;
      if (this.status.kind === 'elsewhere' && isOver) this.become(FREE);
      return;
    }
    await setSlot(answer.status === 'ok' ? answer.slot : null);
    if (answer.status !== 'ok' || answer.holder === 'none') return this.become(FREE);

    const isKept = answer.holder === 'other' && emergency();
    if (isKept && !this.keptInEmergency) {
      noteApp('lease', 'emergency: the server named another device as the holder; the station stays here');
    }
    this.keptInEmergency = isKept;
    this.become(answer.holder === 'you' || isKept ? { kind: 'here', station } : this.elsewhere(station, answer));
    if (answer.holder === 'you' && answer.beaconRequested) onBeaconRequested();
  }

  private elsewhere(station: string, { holderName, holderSeenAt, holderHasRf, report }: LeaseNews): LeaseStatus {
    const { timing } = this.deps;
    this.confirmedAt = timing.uptime();
    return {
      kind: 'elsewhere',
      station,
      holderName: holderName ?? '',
      confirmedAt: timing.now(),
      seenAt: holderSeenAt,
      holderHasRf,
      report,
    };
  }

  /** The lease matters more than what is told beside it. */
  private ownReport(): StationReport | null {
    try {
      return this.deps.report();
    } catch {
      return null;
    }
  }

  private become(status: LeaseStatus): void {
    const isNew = JSON.stringify(status) !== JSON.stringify(this.status);
    this.status = status;
    if (isNew) this.deps.onStatus(status);
  }
}

import { maySignAs } from '../../config/identities';
import { type Callsign, formatCallsign, parseCallsign } from '../../core';
import { asError } from '../../foundation/as-error';
import { t } from '../../foundation/locale/language';
import { noteApp } from '../../foundation/logs/app-log';
import type { SendOutcome } from '../../links/transport-hub';
import type { Station } from '../../storage';
import { ambiguityCentre, reachOf } from './ambiguity';
import type { BeaconControllerDeps } from './beacon-controller';
import { allClearFrame, type EmergencySender, emergencyFrame } from './beacon-frames';
import { type BeaconGps, type BeaconPoint, standingAt } from './beacon-gps';
import { stationPath } from './beacon-profile';
import { type BeaconSendOutcome, describeFailure, describeMissed, sendVia } from './beacon-sending';
import { InFlight } from './in-flight';

interface EmergencyBeaconDeps extends Pick<BeaconControllerDeps, 'hub' | 'config' | 'timing' | 'reportOf'> {
  readonly gps: BeaconGps;
  readonly onSent: (sender: EmergencySender, point: BeaconPoint, outcome: BeaconSendOutcome) => void;
}

export interface EmergencyBeaconState {
  readonly lastBeaconAt: number | null;
  readonly count: number;
  readonly error: string | null;
  /** Which links failed to take the last one, though others did. */
  readonly missed: string | null;
  /** How far off the place of the last one may be, where it was guessed. */
  readonly withinMetres: number | null;
}

const EMERGENCY_MIN_SECONDS = 60;
const NOTHING_SENT: EmergencyBeaconState = {
  lastBeaconAt: null,
  count: 0,
  error: null,
  missed: null,
  withinMetres: null,
};

/** The call for help: sent on every link, again each minute until the operator stands down, then taken back once. */
export class EmergencyBeacon {
  state = NOTHING_SENT;
  private readonly deps: EmergencyBeaconDeps;
  private readonly emergencySending = new InFlight();
  /** When the emergency began that is being stood down. It identifies it: a newer one goes on. */
  private stoodDownFrom: number | null = null;
  private standingDown: Promise<void> | null = null;
  /** When the last one went out, by the uptime. */
  private sentAt = Number.NEGATIVE_INFINITY;
  /** As whom it was called: others show each of these stations in an emergency until that one takes it back. */
  private readonly calledAs = new Map<string, Callsign>();
  /** From where it was called before the station was started again; undefined until somebody has looked. */
  private calledFrom: BeaconPoint | null | undefined;

  constructor(deps: EmergencyBeaconDeps) {
    this.deps = deps;
  }

  get isSending(): boolean {
    return this.emergencySending.isBusy;
  }

  get emergencyOn(): boolean {
    const { emergencyActive, emergencyStartedAt } = this.deps.config();
    return emergencyActive && (this.stoodDownFrom === null || this.stoodDownFrom !== emergencyStartedAt);
  }

  /** Sends one that is due; a forced one always is, unless another just goes out. Answers whether it went out. */
  async evaluateEmergency(forced = false): Promise<boolean> {
    if (this.emergencySending.isBusy && !forced) return false;
    const { count } = this.state;
    while (this.emergencySending.isBusy) await this.emergencySending.ended('beacon');
    if (this.state.count > count) return true;
    const sender = this.sender();
    if (!sender) return this.fail(t('beacon.error.setCallsignFirst'));
    const { timing } = this.deps;
    const isTooSoon = timing.uptime() - this.sentAt < EMERGENCY_MIN_SECONDS * 1000;
    if (isTooSoon && !forced) return false;
    let wasSent = false;
    await this.emergencySending.run('beacon', async () => {
      wasSent = await this.transmitEmergency(sender, forced).catch((error) => this.fail(asError(error).message));
    });
    return wasSent;
  }

  /** Whoever asks for it twice, since finding a position takes a while, takes the call back once. */
  standDown(): Promise<void> {
    const { emergencyStartedAt } = this.deps.config();
    if (this.standingDown && this.stoodDownFrom === emergencyStartedAt) return this.standingDown;
    this.stoodDownFrom = emergencyStartedAt;
    this.standingDown = this.transmitAllClear(emergencyStartedAt).catch((error) => {
      this.stoodDownFrom = null;
      this.standingDown = null;
      throw error;
    });
    return this.standingDown;
  }

  clear(): void {
    this.state = NOTHING_SENT;
    this.sentAt = Number.NEGATIVE_INFINITY;
    this.stoodDownFrom = null;
    this.standingDown = null;
    this.calledAs.clear();
    this.calledFrom = null;
  }

  private async transmitEmergency(sender: EmergencySender, forced: boolean): Promise<boolean> {
    const { gps, hub, config, timing, onSent } = this.deps;
    const now = timing.now();
    const sentAt = timing.uptime();
    const point = await this.place(sender, forced);
    if (!this.emergencyOn) {
      noteApp('beacon', 'emergency beacon not sent: the emergency ended while it waited for a position');
      return false;
    }
    if (!point) {
      return this.fail(t((await gps.isAllowed(false)) ? 'beacon.error.noGpsFix' : 'beacon.error.locationPermission'));
    }
    const frame = emergencyFrame(sender, point, config().emergencyText);
    if (!frame) return this.fail(t('beacon.error.encodeFailed'));
    const outcome = await sendVia(hub, frame, 'all');
    if (outcome.accepted === 0) return this.fail(describeFailure(hub, frame, 'all', outcome));
    this.state = {
      lastBeaconAt: now,
      count: this.state.count + 1,
      error: null,
      missed: describeMissed(hub, outcome),
      withinMetres: point.withinMetres ?? null,
    };
    this.sentAt = sentAt;
    this.calledAs.set(formatCallsign(sender.station), sender.station);
    onSent(sender, point, outcome);
    return true;
  }

  private async transmitAllClear(startedAt: number | null): Promise<void> {
    const { hub, config } = this.deps;
    const sender = this.sender();
    if (!sender) return noteNoAllClear('no callsign to send it under');
    const point = await this.place(sender, true);
    while (this.emergencySending.isBusy) await this.emergencySending.ended('beacon');
    if (config().emergencyStartedAt !== startedAt) {
      return noteNoAllClear('another emergency was started while it waited');
    }
    if (!point) return noteNoAllClear('no position to send it from');
    for (const [name, station] of this.calledAs) {
      if (name === formatCallsign(sender.station) || !maySignAs(config(), name)) continue;
      await sendVia(hub, allClearFrame({ ...sender, station }, point), 'all').catch(() => null);
    }
    const frame = allClearFrame(sender, point);
    const onSettled = ({ accepted: { length } }: SendOutcome) => {
      if (length > 0) noteApp('beacon', `all-clear sent on ${length} ${length === 1 ? 'link' : 'links'}`);
    };
    // Once others know, the emergency is over: a station that ends while its radio is busy must not call again later.
    const outcome = await sendVia(hub, frame, 'all', [], { until: 'first', onSettled }).catch(() => null);
    if (!outcome) return noteNoAllClear('the send failed');
    if (outcome.accepted === 0) noteNoAllClear('no link took it');
  }

  private async place({ station }: EmergencySender, forced: boolean): Promise<BeaconPoint | null> {
    const { gps, config, reportOf } = this.deps;
    if (this.calledFrom === undefined) {
      // Whoever calls for help doesn't fall silent with the database.
      const own = await reportOf(formatCallsign(station)).catch(() => undefined);
      const isOfCall = (own?.lastPositionAt ?? 0) >= config().emergencyStartedAt;
      this.calledFrom = own && isOfCall ? placeOf(own) : null;
    }
    return gps.emergencyFix(forced, this.calledFrom);
  }

  private sender(): EmergencySender | null {
    const config = this.deps.config();
    const station = parseCallsign(config.callsign);
    return station && { station, path: stationPath(config), beacon: config.beacons[0] };
  }

  private fail(error: string): false {
    this.state = { ...this.state, error };
    return false;
  }
}

function placeOf(report: Station): BeaconPoint | null {
  const { latitude, longitude, ambiguity } = ambiguityCentre(report);
  if (latitude === null || longitude === null) return null;
  return { ...standingAt({ latitude, longitude }), ...(ambiguity && { withinMetres: reachOf(ambiguity) }) };
}

function noteNoAllClear(reason: string): void {
  noteApp('beacon', `all-clear not sent: ${reason}`);
}

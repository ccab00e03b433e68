import type { AppConfig } from '../../config/app-config';
import { maySignAs } from '../../config/identities';
import { type Frame, formatCallsign, parseCallsign } from '../../core';
import { asError } from '../../foundation/as-error';
import { t } from '../../foundation/locale/language';
import { noteApp } from '../../foundation/logs/app-log';
import { soon } from '../../foundation/time/soon';
import { AprsIsTransport } from '../../links/aprs-is/aprs-is-transport';
import type { Transport } from '../../links/transport';
import { type SendOutcome, sendUntilTaken } from '../../links/transport-hub';
import type { Station } from '../../storage';
import { ambiguityCentre, reachOf } from './ambiguity';
import type { BeaconControllerDeps } from './beacon-controller';
import { allClearFrame, type EmergencySender, emergencyFrame } from './beacon-frames';
import { type BeaconGps, type BeaconPoint, standingAt } from './beacon-gps';
import { stationPath } from './beacon-profile';
import { type BeaconSendOutcome, beaconOutcome, describeFailure, describeMissed } from './beacon-sending';
import { InFlight } from './in-flight';

interface EmergencyBeaconDeps
  extends Pick<BeaconControllerDeps, 'hub' | 'config' | 'timing' | 'reportOf' | 'saveCallsigns'> {
  readonly gps: BeaconGps;
  readonly onSent: (sender: EmergencySender, point: BeaconPoint, outcome: BeaconSendOutcome) => void;
  readonly onAllClear: () => void;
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

/** Nearly a minute: the timers of a hidden page run once in one, and now and then a moment early. */
const EMERGENCY_MIN_MS = 59_000;
/** Neither a beacon nor an all-clear waits longer for a disk that hangs. */
export const LONGEST_READ_MS = 3000;
/** How often what no link has taken yet looks for new ones. */
const NEW_LINK_MS = 5000;
const CALL = 'call';
const ALL_CLEAR = 'all-clear';
const NOTHING_SENT: EmergencyBeaconState = {
  lastBeaconAt: null,
  count: 0,
  error: null,
  missed: null,
  withinMetres: null,
};

const NOT_TAKEN: SendOutcome = { accepted: [], failed: [] };

/** As whom the station still has to take back its call for help, though the operator has stood down. */
export function owedAllClears(config: AppConfig): readonly string[] {
  return config.emergencyActive ? [] : config.emergencyCallsigns.filter((name) => maySignAs(config, name));
}

/** The call for help: sent on every link, again each minute until the operator stands down, then taken back once. */
export class EmergencyBeacon {
  state = NOTHING_SENT;
  private readonly deps: EmergencyBeaconDeps;
  private readonly sending = new InFlight();
  /** When the last one went out, by the uptime. */
  private sentAt = Number.NEGATIVE_INFINITY;
  /** From where it was called before the station was started again. Looked up at once, since the disk may hang later. */
  private calledFrom: Promise<BeaconPoint | null>;
  /** Nobody had found the station yet when it first called. */
  private calledUnfound = false;
  /** Why the all-clear still waits, as the log has it. */
  private waitsFor: string | null = null;

  constructor(deps: EmergencyBeaconDeps) {
    this.deps = deps;
    this.calledFrom = deps.config().emergencyActive ? this.lastPlace() : Promise.resolve(null);
  }

  get isSending(): boolean {
    return this.sending.isBusy;
  }

  /** Whether the station was found since its first call: whoever searches for it has to hear at once where it is. */
  get isFoundSince(): boolean {
    return this.calledUnfound && this.deps.gps.isFound;
  }

  /** Sends one that is due; a forced one always is, unless another just goes out. Answers whether it went out. */
  async evaluateEmergency(forced = false): Promise<boolean> {
    if (this.sending.has(CALL) && !forced) return false;
    const { count } = this.state;
    while (this.sending.has(CALL)) await this.sending.ended(CALL);
    if (this.state.count > count) return true;
    const sender = this.sender();
    if (!sender) return this.fail(t('beacon.error.setCallsignFirst'));
    const isTooSoon = !this.isFoundSince && this.deps.timing.uptime() - this.sentAt < EMERGENCY_MIN_MS;
    if (isTooSoon && !forced) return false;
    return this.sending.run(CALL, () =>
      this.transmitEmergency(sender, forced).catch((error) => this.fail(asError(error).message)),
    );
  }

  /** Takes the call back once the emergency is over and a link can carry that. Answers whether it just went out. */
  async sendAllClear(): Promise<boolean> {
    const { config, hub } = this.deps;
    const isOwed = () => owedAllClears(config()).length > 0;
    if (!isOwed()) return false;
    if (!hub.canTransmit()) {
      this.noteNoAllClear(this.sender() ? 'no link took it' : 'no callsign to send it under');
      return false;
    }
    if (this.sending.has(ALL_CLEAR)) await this.sending.ended(ALL_CLEAR);
    else await this.sending.run(ALL_CLEAR, () => this.transmitAllClears());
    return !isOwed();
  }

  clear(): void {
    this.state = NOTHING_SENT;
    this.sentAt = Number.NEGATIVE_INFINITY;
    this.calledFrom = Promise.resolve(null);
    this.waitsFor = null;
  }

  private async transmitEmergency(sender: EmergencySender, forced: boolean): Promise<boolean> {
    const { gps, hub, config, timing, onSent } = this.deps;
    const now = timing.now();
    const sentAt = timing.uptime();
    const point = await gps.emergencyFix(forced, () => soon(this.calledFrom, LONGEST_READ_MS, timing));
    this.calledUnfound = this.state.count === 0 && !gps.isFound;
    if (!config().emergencyActive) {
      noteApp('beacon', 'emergency beacon not sent: the emergency ended while it waited for a position');
      return false;
    }
    if (!point) return this.fail(await gps.whyNowhere());
    const frame = emergencyFrame(sender, point, config().emergencyText);
    if (!frame) return this.fail(t('beacon.error.encodeFailed'));
    // Noted before it is known what became of it: a link may send what it never confirms.
    if (hub.canTransmit()) this.noteCalled(formatCallsign(sender.station));
    if (hub.transmitHeld !== null) return this.fail(hub.transmitHeld);
    // A radio that waits for its turn keeps nobody from reading that others know by now, or from taking the call back.
    const { emergencyStartedAt } = config();
    const { first, settled } = await this.sendUntilTaken(frame, () => {
      this.fail(t('beaconSend.allEmpty'));
      return config().emergencyActive && config().emergencyStartedAt === emergencyStartedAt;
    });
    if (first.accepted.length === 0) return this.fail(describeFailure(hub, frame, 'all', beaconOutcome(hub, first)));
    const { withinMetres = null } = point;
    this.state = { ...this.state, lastBeaconAt: now, count: this.state.count + 1, error: null, withinMetres };
    this.sentAt = sentAt;
    void settled.then((everywhere) => {
      const outcome = beaconOutcome(hub, everywhere);
      if (this.sentAt === sentAt) this.state = { ...this.state, missed: describeMissed(hub, outcome) };
      onSent(sender, point, outcome);
    });
    return true;
  }

  /**
   * A radio that hangs keeps neither a call nor its end from links that come up meanwhile. `goesOn` is asked whether they
   * are still to have it.
   */
  private async sendUntilTaken(frame: Frame, goesOn: () => boolean): ReturnType<typeof sendUntilTaken> {
    const { hub, timing } = this.deps;
    const given = new Set<Transport>();
    const send = () =>
      sendUntilTaken(hub, frame, 'all', [], (link) => {
        const isNew = !given.has(link);
        given.add(link);
        return isNew;
      });
    let taken = send();
    for (;;) {
      const sent = await soon(taken, NEW_LINK_MS, timing);
      if (sent) return sent;
      if (!goesOn()) return { first: NOT_TAKEN, settled: Promise.resolve(NOT_TAKEN) };
      const before = taken;
      const later = send().then((sent) => (sent.first.accepted.length > 0 ? sent : before));
      taken = Promise.race([before, later]);
    }
  }

  private noteCalled(name: string): void {
    const { config, saveCallsigns } = this.deps;
    const { emergencyCallsigns } = config();
    if (!emergencyCallsigns.includes(name)) saveCallsigns([...emergencyCallsigns, name]);
  }

  private async transmitAllClears(): Promise<void> {
    const { gps, hub, config } = this.deps;
    const sender = this.sender();
    const calledFrom = () => hub.inTime(this.lastPlace(), LONGEST_READ_MS).catch(() => null);
    const point = await gps.emergencyFix(true, calledFrom);
    while (this.sending.has(CALL)) await this.sending.ended(CALL);
    if (config().emergencyActive) return this.noteNoAllClear('another emergency was started while it waited');
    if (!sender || !point) return this.noteNoAllClear('no position to send it from');
    for (const name of owedAllClears(config())) {
      // Somebody may have called for help again meanwhile.
      if (!config().emergencyActive) await this.transmitAllClear(name, sender, point);
    }
  }

  private async transmitAllClear(name: string, sender: EmergencySender, point: BeaconPoint): Promise<void> {
    const { config, timing, saveCallsigns, onAllClear } = this.deps;
    const { emergencyStartedAt } = config();
    const station = parseCallsign(name) ?? sender.station;
    const sentAt = timing.uptime();
    // Another device of the operator may be on the air by now, but only this one knows whom others search for. Once they
    // know, the emergency is over: a station that ends while its radio is busy needn't tell them again.
    const frame = allClearFrame({ ...sender, station }, point);
    // Whoever calls again must not be taken back.
    const { first, settled } = await this.sendUntilTaken(frame, () => !config().emergencyActive);
    void settled.then(({ accepted }) => this.noteAllClear(accepted, name, sentAt));
    if (first.accepted.length === 0) return this.noteNoAllClear('no link took it');
    if (config().emergencyStartedAt !== emergencyStartedAt) return;
    saveCallsigns(config().emergencyCallsigns.filter((other) => other !== name));
    onAllClear();
  }

  private noteAllClear(accepted: readonly string[], name: string, sentAt: number): void {
    const { length } = accepted;
    if (length === 0) return;
    noteApp('beacon', `all-clear sent on ${length} ${length === 1 ? 'link' : 'links'}`);
    const lines = accepted.map((id) => this.deps.hub.get(id)).filter((link) => link instanceof AprsIsTransport);
    if (lines.length === length) this.owesAgainAfter(lines[0]!, name, sentAt);
  }

  /** It is tried again and again, and the log tells once why that was in vain. */
  private noteNoAllClear(reason: string): void {
    if (reason !== this.waitsFor) noteApp('beacon', `all-clear not sent: ${reason}`);
    this.waitsFor = reason;
  }

  /** Where a mobile network is gone, the line to a server takes what it is given for two minutes more, and loses it. */
  private owesAgainAfter(line: AprsIsTransport, name: string, sentAt: number): void {
    const unsubscribe = line.onStateChange((state) => {
      if (state === 'connected') return;
      unsubscribe();
      const silence = line.linkSilenceMs() ?? Number.POSITIVE_INFINITY;
      if (silence >= this.deps.timing.uptime() - sentAt) this.noteCalled(name);
    });
  }

  /** From where the station has last called for help in this emergency, which no receiver may tell any more. */
  private async lastPlace(): Promise<BeaconPoint | null> {
    const { config, reportOf, timing } = this.deps;
    const { emergencyCallsigns, emergencyStartedAt } = config();
    // Whoever calls for help doesn't fall silent with the database.
    const own = await reportOf(emergencyCallsigns.at(-1) ?? '').catch(() => undefined);
    // A clock that was ahead has dated the call later than all that was sent since.
    const isOfCall = (own?.lastPositionAt ?? 0) >= emergencyStartedAt || emergencyStartedAt > timing.now();
    return own && isOfCall ? placeOf(own) : null;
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

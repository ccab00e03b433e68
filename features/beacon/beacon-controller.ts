import type { AppConfig } from '../../config/app-config';
import { type Callsign, formatCallsign, parseCallsign } from '../../core';
import { asError } from '../../foundation/as-error';
import { detached } from '../../foundation/detached';
import { t } from '../../foundation/locale/language';
import { noteApp } from '../../foundation/logs/app-log';
import { isYoungerThan } from '../../foundation/time/stored-time';
import type { TimerHandle, Timing } from '../../foundation/time/timing';
import { namesChannel } from '../../links/channels/channel-ids';
import type { GuardedHub } from '../../links/guarded-hub';
import type { LocationFix } from '../../native/location/api';
import type { Station } from '../../storage';
import { beaconFrame, courseAt } from './beacon-frames';
import { BeaconGps, type BeaconLocation, type BeaconPoint, standingAt } from './beacon-gps';
import type { BeaconRoute } from './beacon-profile';
import { activeBeaconProfiles, type BeaconProfile, beaconIdentityKey } from './beacon-profile';
import { describeFailure, describeMissed, sendVia } from './beacon-sending';
import type { BeaconStatus, GpsTrouble, RunningBeacon } from './beacon-status';
import { type BeaconRunState, intervalInForce, profileTrouble, runningStatus, UNSENT } from './beacon-status';
import { EmergencyBeacon, LONGEST_READ_MS } from './emergency-beacon';
import { InFlight } from './in-flight';
import { shouldBeacon } from './smart-beaconing';

/** A beacon that at least one link has taken. */
export interface BeaconSent {
  readonly callsign: string;
  readonly latitude: number;
  readonly longitude: number;
  readonly atMs: number;
  readonly gps: boolean;
  readonly overRf: boolean;
  readonly overInternet: boolean;
  /** Set for objects, which say nothing about where the station is. */
  readonly object?: boolean;
}

export interface BeaconNowOptions {
  /** Instead of the links that each beacon names. */
  readonly route?: BeaconRoute;
  /** The id of the only channel to send on. */
  readonly channel?: string;
  /** Answers also when some link failed to take a beacon that others took. */
  readonly everywhere?: boolean;
  /** The operator is here and asks for it, and no other station or device. */
  readonly byOperator?: boolean;
}

export interface BeaconControllerDeps {
  readonly hub: Pick<
    GuardedHub,
    'transmitHeld' | 'transmitBlockedReason' | 'canTransmit' | 'send' | 'inTime' | 'get' | 'list' | 'nameOf'
  >;
  readonly timing: Timing;
  readonly config: () => AppConfig;
  /** What a station, or this one itself, has last said of where it is. */
  readonly reportOf: (callsign: string) => Promise<Station | undefined>;
  readonly onStatus: (status: BeaconStatus) => void;
  /** Keeps as whom the station has yet to take back its call for help. */
  readonly saveCallsigns: (emergencyCallsigns: readonly string[]) => void;
  readonly onBeaconSent?: (sent: BeaconSent) => void;
}

const BEACON_SCHEDULE_MS = 15_000;
/** Whoever called for help and is heard no more may still need it. */
const CALL_LASTS_MS = 3_600_000;
/** Settings that were restored or written by hand may ask for a beacon with every fix. */
const SHORTEST_GAP_MS = 5_000;

/** Beaconing for the engine, by what is known of the station's location. */
export function beaconsAt(location: BeaconLocation): (deps: BeaconControllerDeps) => Beacons {
  return (deps) => new BeaconController(deps, location);
}

export type Beacons = Pick<BeaconController, keyof BeaconController>;

/** Sends the beacons of the configuration when they are due, and whatever beacon somebody asks for. */
export class BeaconController {
  private readonly deps: BeaconControllerDeps;
  private readonly gps: BeaconGps;
  private readonly emergency: EmergencyBeacon;
  private readonly sending = new InFlight();
  private readonly states = new Map<string, BeaconRunState>();
  private fixedTimer: TimerHandle | null = null;
  private running = false;
  /** Counts the stops, so that a start that was waiting for the user finds out that it came too late. */
  private stops = 0;
  private lastError: string | null = null;
  private lastSent: BeaconPoint | null = null;
  private gpsLaterNote: string | null = null;
  private gpsTrouble: GpsTrouble | null = null;
  /** Whether anybody was asked for their location since a beacon began to follow it. */
  private hasAsked = false;
  /** Ends when they have answered, and the receiver is open or refused. */
  private asking: Promise<unknown> | null = null;

  constructor(deps: BeaconControllerDeps, location: BeaconLocation) {
    this.deps = deps;
    this.gps = new BeaconGps(location, deps.timing);
    this.emergency = new EmergencyBeacon({
      ...deps,
      gps: this.gps,
      onSent: ({ station }, point, { overRf, overInternet }) => {
        this.lastSent = point;
        this.noteStationSent();
        this.reportSent(station, point, { gps: true, overRf, overInternet });
        if (this.running) this.emitFromLastFix();
      },
      onAllClear: () => this.noteStationSent(),
    });
  }

  get isRunning(): boolean {
    return this.running;
  }

  get lacksGps(): boolean {
    return this.running && this.needsGps() && !this.gps.isWatching && !this.gps.backgroundFeeding;
  }

  get isSending(): boolean {
    return this.sending.isBusy || this.emergency.isSending;
  }

  async start({ prompt = true }: { readonly prompt?: boolean } = {}): Promise<boolean> {
    const { emergencyActive } = this.deps.config();
    const wasRunning = this.running && this.fixedTimer !== null;
    const needsGps = this.needsGps();
    // Whoever edits a beacon isn't asked at each change: browsers refuse for good what is closed three times.
    const asks = prompt && (emergencyActive || !this.hasAsked);
    this.hasAsked = this.followsGps() && (prompt || this.hasAsked);
    if (this.running && (this.gps.isWatching || (wasRunning && !needsGps))) {
      // A computer also watches browsers that nobody has allowed yet to tell where it is.
      if (asks && needsGps && !this.gps.lastFix) detached('beacon.ask', this.gps.isAllowed(true));
      this.emitFromLastFix();
      return true;
    }
    if (!this.station()) {
      this.lastError = t('beacon.error.setCallsign');
      this.deps.onStatus({ ...this.status(), speedKnots: 0, intervalSeconds: 0, secondsUntilDue: 0 });
      return false;
    }
    const { stops } = this;
    // What needs no receiver waits neither for one nor for a user who is asked whether they may be located. Nor does a call
    // for help, which goes out from wherever the station is known to be.
    const hasPlace = emergencyActive || this.scheduledProfiles().some(({ source }) => source === 'fixed');
    const goesWithout = wasRunning || !needsGps || hasPlace;
    if (goesWithout) this.run();
    if (!needsGps) return true;
    // Whoever is still being asked has denied nothing yet.
    if (prompt && !asks) await this.asking;
    if (stops !== this.stops) return false;
    const opening = this.openGps(asks, goesWithout);
    if (asks) this.asking = opening;
    const trouble = await opening;
    if (stops !== this.stops) return false;
    this.gpsTrouble = trouble;
    if (trouble !== null && !goesWithout) {
      this.deps.onStatus({ kind: trouble });
      return false;
    }
    this.run();
    return true;
  }

  private run(): void {
    this.running = true;
    this.fixedTimer ??= this.deps.timing.setTimeout(this.onSchedule, BEACON_SCHEDULE_MS);
    this.emitFromLastFix();
    // A station that starts has its beacons ready before its links: those are there by the next step.
    const links = this.deps.hub.list();
    const areOpen = links.length > 0 && links.every(({ state }) => state !== 'connecting');
    if (areOpen) detached('beacon.firstStep', this.tick());
  }

  stop(): void {
    this.stops += 1;
    this.running = false;
    this.hasAsked = false;
    if (this.fixedTimer !== null) this.deps.timing.clearTimeout(this.fixedTimer);
    this.fixedTimer = null;
    this.states.clear();
    this.gpsLaterNote = null;
    this.gpsTrouble = null;
    this.gps.close();
    this.deps.onStatus({ kind: 'off' });
  }

  async processFix(fix: LocationFix): Promise<void> {
    this.gps.publish(fix);
    if (!this.running || !this.station()) return;
    const point = this.gps.take(fix);
    if (!point) return;
    if (this.deps.config().emergencyActive && this.emergency.isFoundSince) await this.emergency.evaluateEmergency();
    for (const profile of this.scheduledProfiles()) {
      if (profile.source === 'gps') await this.evaluate(profile, point);
    }
    if (this.running) this.emitFromLastFix();
  }

  /** One step of the schedule. */
  async tick(): Promise<void> {
    if (!this.running || !this.station()) return;
    if (this.deps.config().emergencyActive) await this.emergency.evaluateEmergency();
    for (const profile of this.scheduledProfiles()) {
      const point = await this.duePoint(profile);
      if (point) await this.evaluate(profile, point);
    }
    if (this.running) this.emitFromLastFix();
  }

  async beaconNow(options: BeaconNowOptions = {}): Promise<string | null> {
    const { channel, everywhere } = options;
    if (!this.station()) return t('beacon.error.setCallsign');
    const enabled = this.enabledProfiles();
    if (enabled.length === 0) return t('beacon.error.noneEnabled');
    const profiles = enabled.filter(({ sendVia: ids }) => !channel || namesChannel(ids, channel));
    if (profiles.length === 0) return t('beacon.error.channelNotUsed');
    const problem = await this.sendByHand(profiles, options);
    if (problem !== null || !everywhere) return problem;
    return profiles.map(({ id }) => this.stateFor(id).missed).find((missed) => missed !== null) ?? null;
  }

  async beaconProfileNow(profileId: string, { route }: Pick<BeaconNowOptions, 'route'> = {}): Promise<string | null> {
    if (!this.station()) return t('beacon.error.setCallsign');
    const profile = this.deps.config().beacons.find(({ id }) => id === profileId);
    return profile ? this.sendByHand([profile], { route }) : t('beacon.error.nothingTransmitted');
  }

  async emergencyNow(): Promise<string | null> {
    const wasSent = await this.emergency.evaluateEmergency(true);
    if (this.running) this.emitFromLastFix();
    return wasSent ? null : (this.emergency.state.error ?? t('beacon.error.nothingTransmitted'));
  }

  sendAllClear(): Promise<boolean> {
    return this.emergency.sendAllClear();
  }

  clearEmergency(): void {
    this.emergency.clear();
  }

  adoptBackgroundFeed(): void {
    if (!this.station()) return;
    this.running = true;
    this.gps.feedFromBehind(true);
    this.emitFromLastFix();
  }

  releaseBackground(): void {
    this.gps.feedFromBehind(false);
  }

  noteGpsBlocked(blocked: boolean): void {
    this.gps.block(blocked);
  }

  private readonly onSchedule = () => {
    this.fixedTimer = this.deps.timing.setTimeout(this.onSchedule, BEACON_SCHEDULE_MS);
    detached('beacon.step', this.tick());
  };

  private station(): Callsign | null {
    return parseCallsign(this.deps.config().callsign);
  }

  private enabledProfiles(): readonly BeaconProfile[] {
    return activeBeaconProfiles(this.deps.config().beacons);
  }

  /** Whether it tells where the station itself is, rather than an object or another of its callsigns. */
  private isStation(profile: BeaconProfile): boolean {
    const { callsign, beacons } = this.deps.config();
    const [own] = beacons;
    return own !== undefined && beaconIdentityKey(profile, callsign) === beaconIdentityKey(own, callsign);
  }

  /** What else has just told where the station is takes the place of its next beacon. */
  private noteStationSent(): void {
    const sentAt = this.deps.timing.uptime();
    for (const { id } of this.enabledProfiles().filter(this.isStation, this)) this.remember(id, { sentAt });
  }

  /** An emergency keeps a station running whose beaconing is switched off. */
  private scheduledProfiles(): readonly BeaconProfile[] {
    return this.deps.config().beaconing ? this.enabledProfiles() : [];
  }

  private needsGps(): boolean {
    return this.deps.config().emergencyActive || this.followsGps();
  }

  private followsGps(): boolean {
    return this.enabledProfiles().some(({ source }) => source === 'gps');
  }

  /** Answers what keeps it closed, which the beacons that need it say as well. */
  private async openGps(mayAsk: boolean, goesWithout: boolean): Promise<GpsTrouble | null> {
    const { gps, deps, stops } = this;
    const isWanted = () => stops === this.stops;
    const isAllowed = await gps.isAllowed(mayAsk);
    if (!isWanted()) return null;
    if (!isAllowed) {
      if (goesWithout) this.noteGpsLater('location permission not granted', t('beacon.error.locationPermission'));
      return 'no-permission';
    }
    const canOpen = mayAsk || (await gps.isSwitchedOn());
    if (!isWanted()) return null;
    // Fixes count from now on, also the first one.
    this.running = true;
    if (canOpen && !gps.lastFix && !goesWithout) deps.onStatus({ kind: 'no-fix' });
    const isOpen = canOpen && (await gps.open((fix) => detached('beacon.fix', this.processFix(fix)), isWanted));
    if (!isWanted()) return null;
    if (isOpen) {
      if (goesWithout) this.noteGpsLater('position watching started', null);
      return null;
    }
    if (goesWithout) this.noteGpsLater('the device would not start location', t('engine.locationOff'));
    if (gps.backgroundFeeding) return null;
    this.running = goesWithout;
    return 'location-off';
  }

  private noteGpsLater(note: string, problem: string | null): void {
    if (note !== this.gpsLaterNote) noteApp('beacon', `GPS wanted by a station already beaconing: ${note}`);
    this.gpsLaterNote = note;
    for (const { id, source } of this.enabledProfiles()) if (source === 'gps') this.remember(id, { error: problem });
  }

  /** Where a beacon of the schedule goes out from; null when it isn't due, or nobody knows. */
  private async duePoint(profile: BeaconProfile): Promise<BeaconPoint | null> {
    if (profile.source === 'fixed') return fixedPoint(profile);
    const last = this.gps.lastPoint();
    if (!last || !this.isDue(profile, last)) return null;
    return this.gps.pointFor({
      lowSpeedKnots: profile.smart.lowSpeedKnots,
      intervalSeconds: intervalInForce(profile, last.speedKnots),
    });
  }

  private isDue(profile: BeaconProfile, point: BeaconPoint): boolean {
    const { sentAt, lastCourse } = this.stateFor(profile.id);
    if (sentAt === null) return true;
    const now = this.deps.timing.uptime();
    if (now - sentAt < SHORTEST_GAP_MS) return false;
    if (profile.rateMode === 'fixed') return now - sentAt >= profile.intervalSeconds * 1000;
    const observed = { speedKnots: point.speedKnots, course: courseAt(point, profile), now };
    return shouldBeacon({ lastBeaconAt: sentAt, lastCourse }, observed, profile.smart).shouldBeacon;
  }

  private async sendByHand(profiles: readonly BeaconProfile[], options: BeaconNowOptions): Promise<string | null> {
    const needsGps = profiles.some(({ source }) => source === 'gps');
    const manual = needsGps ? await this.gps.manualFix() : null;
    this.lastError = null;
    let sent = 0;
    for (const profile of profiles) {
      const point = profile.source === 'fixed' ? fixedPoint(profile) : manual?.ok ? manual.at : null;
      if (point && (await this.evaluate(profile, point, options))) sent += 1;
    }
    if (this.running) this.emitFromLastFix();
    if (sent > 0) return null;
    return this.lastError ?? (manual?.ok === false ? manual.problem : t('beacon.error.nothingTransmitted'));
  }

  /** Sends a profile's beacon if it is due, or because somebody asked for it. Answers whether it went out. */
  private async evaluate(profile: BeaconProfile, point: BeaconPoint, byHand?: BeaconNowOptions): Promise<boolean> {
    const { id } = profile;
    if (this.sending.has(id) && !byHand) return false;
    while (this.sending.has(id)) await this.sending.ended(id);
    const station = this.station();
    if (!station || profileTrouble(profile, this.deps.config()) !== null) return false;
    // Everybody shows a station as its newest report has it, so an ordinary one would take the call for help back.
    if (this.deps.config().emergencyActive && this.isStation(profile)) return byHand ? this.callForHelp() : false;
    // Beaconing may have been switched off while the position was being found.
    if (!byHand && !(this.running && this.isDue(profile, point))) return false;
    return this.sending.run(id, async () => {
      if (this.isStation(profile)) {
        // Whoever searches for the station hears first that it is safe, which says as well where it is.
        if (await this.emergency.sendAllClear()) return true;
        const isElsewhere = !byHand?.byOperator && (await this.isCallingElsewhere(station));
        if (isElsewhere) return this.fail(id, t('emergency.active'));
        // The operator may have called for help meanwhile.
        if (this.deps.config().emergencyActive) return false;
      }
      return this.transmit(profile, station, point, byHand).catch((thrown) => this.fail(id, asError(thrown).message));
    });
  }

  /**
   * Another device may call for help as this station, far from the back-end that would keep this one off the air. So may a
   * stranger, whom the operator contradicts by hand.
   */
  private async isCallingElsewhere(station: Callsign): Promise<boolean> {
    const { hub, reportOf, timing } = this.deps;
    // Without a link, this one takes back nothing.
    if (!hub.canTransmit()) return false;
    const own = await hub.inTime(reportOf(formatCallsign(station)), LONGEST_READ_MS).catch(() => undefined);
    return own?.micEStatus === 'Emergency' && isYoungerThan(CALL_LASTS_MS, own.lastPositionAt, timing.now());
  }

  private async callForHelp(): Promise<boolean> {
    const wasSent = await this.emergency.evaluateEmergency(true);
    if (!wasSent) this.lastError = this.emergency.state.error;
    return wasSent;
  }

  private async transmit(
    profile: BeaconProfile,
    station: Callsign,
    point: BeaconPoint,
    byHand: BeaconNowOptions = {},
  ): Promise<boolean> {
    const { hub, timing } = this.deps;
    const { id, kind, source } = profile;
    const now = timing.now();
    const sentAt = timing.uptime();
    const frame = beaconFrame(profile, station, point, now);
    const { route, channelIds } = linksFor(profile, byHand);
    const outcome = await sendVia(hub, frame, route, channelIds);
    if (outcome.accepted === 0) return this.fail(id, describeFailure(hub, frame, route, outcome));
    const { count, lastCourse } = this.stateFor(id);
    this.remember(id, {
      error: null,
      missed: describeMissed(hub, outcome),
      count: count + 1,
      lastBeaconAt: now,
      sentAt,
      lastCourse: courseAt(point, profile) ?? lastCourse,
    });
    this.lastError = null;
    // An object, or another callsign with a place of its own, is not where it is sent from.
    if (source === 'gps' || this.isStation(profile)) this.lastSent = point;
    const { overRf, overInternet } = outcome;
    const isObject = kind === 'object';
    this.reportSent(frame.source, point, {
      gps: source === 'gps' && !isObject,
      overRf,
      overInternet,
      ...(isObject && { object: true }),
    });
    return true;
  }

  private fail(id: string, error: string): false {
    this.remember(id, { error, missed: null });
    this.lastError = error;
    return false;
  }

  private reportSent(
    source: Callsign,
    { latitude, longitude }: BeaconPoint,
    sent: Pick<BeaconSent, 'gps' | 'overRf' | 'overInternet' | 'object'>,
  ): void {
    const atMs = this.deps.timing.now();
    this.deps.onBeaconSent?.({ callsign: formatCallsign(source), latitude, longitude, atMs, ...sent });
  }

  private emitFromLastFix(): void {
    this.deps.onStatus(this.status());
  }

  private status(): RunningBeacon {
    const { gps, emergency } = this;
    return runningStatus({
      uptime: this.deps.timing.uptime(),
      config: this.deps.config(),
      stateFor: (id) => this.stateFor(id),
      emergency: emergency.state,
      gpsTrouble: this.gpsTrouble,
      at: gps.lastPoint(),
      speedKnots: gps.lastSpeedKnots,
      lastSent: this.lastSent,
      error: this.lastError,
    });
  }

  private stateFor(id: string): BeaconRunState {
    return this.states.get(id) ?? UNSENT;
  }

  private remember(id: string, change: Partial<BeaconRunState>): void {
    this.states.set(id, { ...this.stateFor(id), ...change });
  }
}

/** Whoever asks for a beacon may say where it goes, instead of the profile. */
function linksFor(profile: BeaconProfile, { route, channel }: BeaconNowOptions) {
  if (channel) return { route: profile.route, channelIds: [channel] };
  return route ? { route, channelIds: [] } : { route: profile.route, channelIds: profile.sendVia };
}

function fixedPoint({ fixedLatitude: latitude, fixedLongitude: longitude }: BeaconProfile): BeaconPoint | null {
  return latitude === null || longitude === null ? null : standingAt({ latitude, longitude });
}

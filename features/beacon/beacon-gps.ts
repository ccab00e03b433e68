import { isDesktop } from '../../foundation/desktop';
import { distanceKm, type LatLon } from '../../foundation/great-circle';
import { t } from '../../foundation/locale/language';
import { noteApp } from '../../foundation/logs/app-log';
import { soon } from '../../foundation/time/soon';
import { ageOf } from '../../foundation/time/stored-time';
import type { Timing } from '../../foundation/time/timing';
import type { LocationFix, LocationPermission, LocationWatch } from '../../native/location/api';
import { isGuess } from '../location/guessed-fix';
import type { Locator } from '../location/locator';
import { timedPoint } from '../location/own-position';
import { knotsFromMetresPerSecond, speedKnotsBetween } from './smart-beaconing';

/** Whom the beacons ask where the station is, and tell what they find out. */
export interface BeaconLocation {
  readonly locator: Pick<
    Locator,
    | 'getForegroundPermissionsAsync'
    | 'hasServicesEnabledAsync'
    | 'requestForegroundPermissionsAsync'
    | 'getCurrentPositionAsync'
    | 'watchPositionAsync'
  >;
  setBeaconFixSource(feeds: boolean): void;
  publishBeaconFix(fix: LocationFix): void;
  /** Where a computer stands, if its operator has said so; null for whatever may be carried about. */
  standsAt(): LatLon | null;
}

/** From where one beacon is sent. */
export interface BeaconPoint extends LatLon {
  readonly speedKnots: number;
  readonly heading: number | null;
  /** Metres. */
  readonly altitude: number | null;
  /** How far off it may be, in metres, where it is no more than a guess. */
  readonly withinMetres?: number;
}

export type ManualFixResult =
  { readonly ok: true; readonly at: BeaconPoint } | { readonly ok: false; readonly problem: string };

const FIX_STALE_AFTER_MS = 60_000;
const FIX_REQUEST_TIMEOUT_MS = 10_000;
const ANSWER_MS = 5000;
/** A call for help that can go out from where the station is set up waits no longer for a better place. */
const SETTLE_MS = 3000;
/** Whoever asks for a beacon wants to see where they are, not where they were. */
const MANUAL_FIX_FRESH_MS = 15_000;
const STALE_HOLD_MIN_MS = 30_000;
/** What a browser guesses from its network is further off than this. */
const CLOSE_METRES = 100;
/** Who seems to be this far from home, and by no guess, has taken the computer along. */
const ELSEWHERE_METRES = 10_000;
/** For one that was surely away from home before. */
const STILL_AWAY_METRES = 1000;

/** Knows from where the next beacon goes out, and copes with a receiver that has gone quiet. */
export class BeaconGps {
  lastFix: LocationFix | null = null;
  lastSpeedKnots = 0;
  /** When the last fix was found, by the uptime. */
  private lastFixAt = 0;
  /** Whether the last close fix was away from where the computer is set up. */
  private wasAway = false;
  /** The newest fix that is too rough for a beacon. A call for help is better sent from there than not at all. */
  private guess: LocationFix | null = null;
  private readonly location: BeaconLocation;
  private readonly timing: Timing;
  private watch: LocationWatch | null = null;
  /** Whether the user lets the station know where it is, once they have said so. */
  private answer: Promise<boolean> | null = null;
  /** The service that runs behind the screen brings the fixes. */
  backgroundFeeding = false;
  private gpsBlocked = false;
  private quietGps: 'hold' | 'blind' | null = null;

  constructor(location: BeaconLocation, timing: Timing) {
    this.location = location;
    this.timing = timing;
  }

  get isWatching(): boolean {
    return this.watch !== null;
  }

  /** Whether anything tells better than its operator where the station is. */
  get isFound(): boolean {
    const stands = this.location.standsAt();
    return this.lastFix !== null && (stands === null || knowsBetter(this.lastFix, stands, this.wasAway));
  }

  async isAllowed(mayAsk: boolean): Promise<boolean> {
    const { locator } = this.location;
    if (!mayAsk) return isGranted(locator.getForegroundPermissionsAsync());
    this.answer = isGranted(locator.requestForegroundPermissionsAsync());
    return this.answer;
  }

  /** While it is off, phones answer every request for a position with a question to the user. */
  async isSwitchedOn(): Promise<boolean> {
    return this.location.locator.hasServicesEnabledAsync().catch(() => true);
  }

  /** Why a call for help has no position. */
  async whyNowhere(): Promise<string> {
    if (!(await this.isAllowed(false))) return t('engine.locationPermissionNeeded');
    if (await this.isSwitchedOn()) return t('beacon.error.noGpsFix');
    return t(isDesktop() ? 'engine.locationOff.desktop' : 'engine.locationOff');
  }

  /** False when the device doesn't let anybody watch its position. */
  async open(onFix: (fix: LocationFix) => void, isWanted: () => boolean): Promise<boolean> {
    try {
      const watch = await this.location.locator.watchPositionAsync(
        { accuracy: 'bestForNavigation', timeInterval: 5000, distanceInterval: 10 },
        onFix,
      );
      // Another start was faster, or nobody wants it any more.
      if (this.watch || !isWanted()) watch.remove();
      else this.watch = watch;
      this.syncFixSource();
      return true;
    } catch {
      return false;
    }
  }

  close(): void {
    this.watch?.remove();
    this.watch = null;
    this.lastFix = null;
    this.guess = null;
    this.lastSpeedKnots = 0;
    this.wasAway = false;
    this.backgroundFeeding = false;
    this.gpsBlocked = false;
    this.quietGps = null;
    this.syncFixSource();
  }

  feedFromBehind(feeds: boolean): void {
    this.backgroundFeeding = feeds;
    this.syncFixSource();
  }

  /** Nothing holds the receiver, so asking it would be in vain. */
  block(blocked: boolean): void {
    this.gpsBlocked = blocked;
  }

  publish(fix: LocationFix): void {
    this.location.publishBeaconFix(fix);
  }

  /** Null for a guess, which is no place to send a beacon from. */
  take(fix: LocationFix): BeaconPoint | null {
    if (isGuess(fix.coords.accuracy)) {
      this.guess = fix;
      return null;
    }
    this.noteQuietGps(null);
    this.lastSpeedKnots = speedFor(this.lastFix, fix);
    this.keep(fix);
    return pointOf(fix, this.lastSpeedKnots);
  }

  /** The newest point, however old it is. */
  lastPoint(): BeaconPoint | null {
    return this.lastFix && pointOf(this.lastFix, this.lastSpeedKnots);
  }

  /** For a beacon that is due: as fresh a point as can be had, or null while a moving station can't be placed. */
  async pointFor(rate: { readonly lowSpeedKnots: number; readonly intervalSeconds: number }) {
    if (!this.lastFix) return null;
    if (this.lastFixAge() <= FIX_STALE_AFTER_MS) return this.lastPoint();
    const fresh = this.gpsBlocked ? null : await this.refreshFix();
    if (fresh || !this.lastFix) return fresh;
    const verdict = staleFixVerdict({
      ageMs: this.lastFixAge(),
      lastSpeedKnots: this.lastSpeedKnots,
      staleAfterMs: FIX_STALE_AFTER_MS,
      ...rate,
    });
    if (verdict === 'fresh') return this.lastPoint();
    this.noteQuietGps(verdict, this.lastFixAge());
    return verdict === 'hold' ? asStopped(this.lastFix) : null;
  }

  /** For a beacon that somebody asks for. */
  async manualFix(): Promise<ManualFixResult> {
    const { lastFix } = this;
    if (lastFix && this.lastFixAge() <= MANUAL_FIX_FRESH_MS) return { ok: true, at: pointOf(lastFix) };
    const allowed = await this.isAllowed(false);
    const fix = allowed ? await this.request() : null;
    if (fix && !isGuess(fix.coords.accuracy)) this.keep(fix);
    if (this.lastFix) return { ok: true, at: pointOf(this.lastFix) };
    return { ok: false, problem: t(allowed ? 'beacon.error.noFix' : 'beacon.error.locationPermission') };
  }

  /**
   * `calledFrom` looks up where the call went out before the station was started again, which no receiver tells any more.
   * Whoever has a receiver doesn't wait for that: the disk may hang.
   */
  async emergencyFix(forced: boolean, calledFrom: () => Promise<BeaconPoint | null>): Promise<BeaconPoint | null> {
    const found = await this.emergencyPoint(forced);
    const stands = this.location.standsAt();
    // A laptop may be far from the place that it was set up for.
    if (stands && !this.isFound) {
      const before = await calledFrom();
      return before && !before.withinMetres ? before : standingAt(stands);
    }
    return found ?? (this.guess && guessedAt(this.guess)) ?? calledFrom();
  }

  private async emergencyPoint(forced: boolean): Promise<BeaconPoint | null> {
    const freshMs = forced ? MANUAL_FIX_FRESH_MS : FIX_STALE_AFTER_MS;
    if (this.lastFix && this.lastFixAge() <= freshMs) return this.lastPoint();
    const canSettle = this.lastFix === null && this.location.standsAt() !== null;
    const search = this.gpsBlocked ? null : this.refreshFix();
    const fresh = await (search && canSettle ? soon(search, SETTLE_MS, this.timing) : search);
    return fresh ?? (this.lastFix && asStopped(this.lastFix));
  }

  private async refreshFix(): Promise<BeaconPoint | null> {
    const canAsk = ((await this.isAllowed(false)) || (await this.hearAnswer())) && (await this.isSwitchedOn());
    const fix = canAsk ? await this.request() : null;
    return fix && this.take(fix);
  }

  /** Whoever calls for help is asked at that moment, and may not be able to answer. */
  private async hearAnswer(): Promise<boolean> {
    const { answer } = this;
    this.answer = null;
    return answer !== null && (await soon(answer, ANSWER_MS, this.timing)) === true;
  }

  private async request(): Promise<LocationFix | null> {
    const position = this.location.locator.getCurrentPositionAsync({ accuracy: 'high' }).catch(() => null);
    const fix = await soon(position, FIX_REQUEST_TIMEOUT_MS, this.timing);
    if (fix) this.publish(fix);
    return fix;
  }

  private keep(fix: LocationFix): void {
    this.lastFix = fix;
    this.lastFixAt = this.timing.uptime() - ageOf(fix.timestamp, this.timing.now());
    const stands = this.location.standsAt();
    if (stands && isClose(fix)) this.wasAway = distanceKm(stands, fix.coords) * 1000 > STILL_AWAY_METRES;
  }

  private lastFixAge(): number {
    return this.timing.uptime() - this.lastFixAt;
  }

  private syncFixSource(): void {
    this.location.setBeaconFixSource(this.isWatching || this.backgroundFeeding);
  }

  private noteQuietGps(verdict: 'hold' | 'blind' | null, ageMs = 0): void {
    if (verdict === this.quietGps) return;
    this.quietGps = verdict;
    if (verdict === null) {
      noteApp('beacon', 'fresh position again');
      return;
    }
    const reason = this.gpsBlocked ? 'the GPS is not held in the background' : 'the fix request failed';
    const outcome =
      verdict === 'hold' ? 'sending the last one, as stopped' : 'last seen moving, nothing sent until a fix arrives';
    noteApp('beacon', `no fresh position (last fix ${Math.round(ageMs / 1000)} s old, ${reason}): ${outcome}`);
  }
}

async function isGranted(permission: Promise<LocationPermission>): Promise<boolean> {
  return permission.then(
    ({ granted }) => granted,
    () => false,
  );
}

interface StaleFix {
  readonly ageMs: number;
  readonly lastSpeedKnots: number;
  /** Up to this speed the station counts as parked. */
  readonly lowSpeedKnots: number;
  readonly intervalSeconds: number;
  readonly staleAfterMs: number;
}

/**
 * What to do with a fix that is no longer followed by newer ones. A parked station is still there. One that was moving
 * is sent as stopped for one more interval; after that it would mislead whoever looks for it.
 */
export function staleFixVerdict(stale: StaleFix): 'fresh' | 'hold' | 'blind' {
  const { ageMs } = stale;
  if (ageMs <= stale.staleAfterMs) return 'fresh';
  if (stale.lastSpeedKnots <= stale.lowSpeedKnots) return 'hold';
  const graceMs = Math.max(STALE_HOLD_MIN_MS, stale.intervalSeconds * 1000);
  return ageMs <= stale.staleAfterMs + graceMs ? 'hold' : 'blind';
}

/** Than the operator, where a computer is. By few satellites, one that stands at home may seem to be streets away. */
function knowsBetter(fix: LocationFix, stands: LatLon, wasAway: boolean): boolean {
  const errorMetres = fix.jumpMetres ?? (wasAway ? STILL_AWAY_METRES : ELSEWHERE_METRES);
  return isClose(fix) || distanceKm(stands, fix.coords) * 1000 > errorMetres;
}

function isClose({ coords }: LocationFix): boolean {
  return (coords.accuracy ?? Number.POSITIVE_INFINITY) <= CLOSE_METRES;
}

export function standingAt({ latitude, longitude }: LatLon): BeaconPoint {
  return { latitude, longitude, speedKnots: 0, heading: null, altitude: null };
}

function guessedAt({ coords }: LocationFix): BeaconPoint {
  return { ...standingAt(coords), withinMetres: coords.accuracy ?? 0 };
}

function asStopped(fix: LocationFix): BeaconPoint {
  return { ...pointOf(fix, 0), heading: null };
}

function pointOf(fix: LocationFix, speedKnots = ownSpeed(fix)): BeaconPoint {
  const { latitude, longitude, heading, altitude } = fix.coords;
  // Some phones say -1 for a heading that they don't know.
  return { latitude, longitude, speedKnots, heading: heading !== null && heading >= 0 ? heading : null, altitude };
}

function speedFor(previous: LocationFix | null, next: LocationFix): number {
  const moved = previous && speedKnotsBetween(timedPoint(previous), timedPoint(next));
  return Math.max(ownSpeed(next), moved ?? 0);
}

function ownSpeed({ coords }: LocationFix): number {
  return knotsFromMetresPerSecond(Math.max(0, coords.speed ?? 0));
}

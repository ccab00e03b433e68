import type { AppConfig } from '../../config/app-config';
import type { LatLon } from '../../foundation/great-circle';
import { t } from '../../foundation/locale/language';
import {
  activeBeaconProfiles,
  type BeaconProfile,
  beaconConflict,
  beaconName,
  beaconProfileProblem,
} from './beacon-profile';
import type { EmergencyBeaconState } from './emergency-beacon';
import { type BeaconDecision, beaconInterval } from './smart-beaconing';

export type GpsTrouble = 'no-permission' | 'location-off';

/** What the beacon controller reports, and all that screens know of beaconing. */
export type BeaconStatus =
  { readonly kind: 'off' } | { readonly kind: 'no-fix' } | { readonly kind: GpsTrouble } | RunningBeacon;

export interface RunningBeacon {
  readonly kind: 'running';
  readonly emergency: {
    readonly lastBeaconAt: number | null;
    readonly beaconCount: number;
    readonly error: string | null;
    /** Which links failed to take the last one, though others did. */
    readonly missed: string | null;
    /** How far off the place of the last one may be, in metres; null where it was measured or typed. */
    readonly withinMetres: number | null;
  } | null;
  readonly cornerPegging: boolean;
  /** What keeps the receiver closed. */
  readonly gpsTrouble: GpsTrouble | null;
  readonly lastBeaconAt: number | null;
  readonly lastLatitude: number | null;
  readonly lastLongitude: number | null;
  readonly lastSentLatitude: number | null;
  readonly lastSentLongitude: number | null;
  readonly speedKnots: number;
  /** Of the enabled beacon that goes out next. */
  readonly intervalSeconds: number;
  readonly secondsUntilDue: number;
  readonly beaconCount: number;
  readonly error: string | null;
  readonly profiles: readonly BeaconProfileStatus[];
}

interface BeaconProfileStatus {
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
  readonly lastBeaconAt: number | null;
  readonly beaconCount: number;
  readonly problem: string | null;
}

/** What is remembered of a profile while the station beacons. */
export interface BeaconRunState extends BeaconDecision {
  /** When the last one went out, by the uptime. */
  readonly sentAt: number | null;
  readonly count: number;
  /** Why the last one didn't go out. */
  readonly error: string | null;
  /** Which links failed to take the last one, though others did. */
  readonly missed: string | null;
}

export const UNSENT: BeaconRunState = {
  lastBeaconAt: null,
  sentAt: null,
  lastCourse: null,
  count: 0,
  error: null,
  missed: null,
};

interface BeaconHistory {
  readonly uptime: number;
  readonly config: AppConfig;
  readonly stateFor: (profileId: string) => BeaconRunState;
  readonly emergency: EmergencyBeaconState;
  readonly gpsTrouble: GpsTrouble | null;
  /** Where the station is. */
  readonly at: LatLon | null;
  readonly speedKnots: number;
  readonly lastSent: LatLon | null;
  readonly error: string | null;
}

export function runningStatus(history: BeaconHistory): RunningBeacon {
  const { uptime, config, stateFor, emergency, gpsTrouble, at, speedKnots, lastSent, error } = history;
  const { beacons, emergencyActive } = config;
  const { count: beaconCount, ...called } = emergency;
  const enabled = activeBeaconProfiles(beacons);
  const profiles = beacons.map((profile) => {
    const { lastBeaconAt, count, error, missed } = stateFor(profile.id);
    const { id, name, enabled } = profile;
    const problem = profileTrouble(profile, config) ?? error ?? missed;
    return { id, name, enabled, lastBeaconAt, beaconCount: count, problem };
  });
  const sentAt = profiles.flatMap(({ lastBeaconAt }) => lastBeaconAt ?? []);
  // One that can't go out as it is set up, or for want of a place, would be due forever.
  const canGoOut = (profile: BeaconProfile) =>
    profileTrouble(profile, config) === null && (profile.source === 'fixed' || at !== null);
  const [next = { intervalSeconds: 0, secondsUntilDue: 0 }] = enabled
    .filter(canGoOut)
    .map((profile) => dueIn(profile, stateFor(profile.id), speedKnots, uptime))
    .sort((one, other) => one.secondsUntilDue - other.secondsUntilDue);
  return {
    kind: 'running',
    emergency: emergencyActive ? { ...called, beaconCount } : null,
    cornerPegging: enabled.some(({ rateMode, source }) => rateMode === 'smart' && source === 'gps'),
    gpsTrouble,
    lastBeaconAt: sentAt.length > 0 ? Math.max(...sentAt) : null,
    lastLatitude: at?.latitude ?? null,
    lastLongitude: at?.longitude ?? null,
    lastSentLatitude: lastSent?.latitude ?? null,
    lastSentLongitude: lastSent?.longitude ?? null,
    speedKnots,
    ...next,
    beaconCount: profiles.reduce((sum, { beaconCount }) => sum + beaconCount, 0),
    error,
    profiles,
  };
}

/** What keeps a beacon from being sent, as it is set up now. Of several with one identity only the first goes out. */
export function profileTrouble(profile: BeaconProfile, { beacons, callsign }: AppConfig): string | null {
  const problem = beaconProfileProblem(profile);
  const other = problem === null && beaconConflict(profile, beacons, callsign);
  if (!other || beacons.indexOf(other) > beacons.findIndex(({ id }) => id === profile.id)) return problem;
  return t('beacon.error.conflict', { name: beaconName(other) });
}

/** Seconds between two beacons of a profile at a speed. */
export function intervalInForce({ rateMode, intervalSeconds, smart }: BeaconProfile, speedKnots: number): number {
  return rateMode === 'fixed' ? intervalSeconds : beaconInterval(speedKnots, smart);
}

function dueIn(profile: BeaconProfile, { sentAt }: BeaconRunState, speedKnots: number, uptime: number) {
  const intervalSeconds = intervalInForce(profile, speedKnots);
  const passed = sentAt === null ? intervalSeconds : (uptime - sentAt) / 1000;
  return { intervalSeconds, secondsUntilDue: Math.max(0, intervalSeconds - passed) };
}

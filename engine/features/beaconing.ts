import type { AppConfig } from '../../config/app-config';
import type { BeaconRoute } from '../../features/beacon/beacon-profile';
import { t } from '../../foundation/language';
import type { Timing } from '../../foundation/timing';
import type { GuardedHub } from '../../links/guarded-hub';
import type { LocationFix } from './location';

/** What the beacon controller reports, and all that screens know of beaconing. */
export type BeaconStatus =
  | { readonly kind: 'off' }
  | { readonly kind: 'no-permission' }
  | { readonly kind: 'no-fix' }
  | { readonly kind: 'location-off' }
  | RunningBeacon;

export interface RunningBeacon {
  readonly kind: 'running';
  readonly emergency: {
    readonly lastBeaconAt: number | null;
    readonly beaconCount: number;
    readonly error: string | null;
    /** How far off the place of the last one may be, in metres; null where it was measured or typed. */
    readonly withinMetres: number | null;
  } | null;
  readonly cornerPegging: boolean;
  readonly lastBeaconAt: number | null;
  readonly lastLatitude: number | null;
  readonly lastLongitude: number | null;
  readonly lastSentLatitude: number | null;
  readonly lastSentLongitude: number | null;
  readonly speedKnots: number;
  /** Of the enabled beacon that is due next. */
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
}

export interface BeaconControllerDeps {
  readonly hub: Pick<GuardedHub, 'transmitHeld' | 'transmitBlockedReason' | 'send' | 'list' | 'nameOf'>;
  readonly timing: Timing;
  readonly config: () => AppConfig;
  readonly onStatus: (status: BeaconStatus) => void;
  readonly onBeaconSent?: (sent: BeaconSent) => void;
}

/** Sends the station's beacons when they are due. Whoever asks for one gets null, or why nothing went out. */
export interface BeaconController {
  readonly isRunning: boolean;
  /** Whether some of its beacons wait for a position that the device wouldn't tell. */
  readonly lacksGps: boolean;
  readonly isSending: boolean;
  /** False when it could not start. It asks for the location permission unless `prompt` is false. */
  start(options?: { readonly prompt?: boolean }): Promise<boolean>;
  stop(): void;
  tick(): Promise<void>;
  beaconNow(options?: BeaconNowOptions): Promise<string | null>;
  beaconProfileNow(profileId: string, options?: Pick<BeaconNowOptions, 'route'>): Promise<string | null>;
  processFix(fix: LocationFix): Promise<void>;
  /** From now on fixes come from the service that runs behind the screen. */
  adoptBackgroundFeed(): void;
  releaseBackground(): void;
  noteGpsBlocked(blocked: boolean): void;
  emergencyNow(): Promise<string | null>;
  emergencyStandDown(): Promise<void>;
  clearEmergency(): void;
}

export type BeaconFeature = (deps: BeaconControllerDeps) => BeaconController;

export const noBeacons: BeaconFeature = () => ({
  isRunning: false,
  lacksGps: false,
  isSending: false,
  start: async () => false,
  stop() {},
  async tick() {},
  beaconNow: async () => t('engine.notReady'),
  beaconProfileNow: async () => t('engine.notReady'),
  async processFix() {},
  adoptBackgroundFeed() {},
  releaseBackground() {},
  noteGpsBlocked() {},
  emergencyNow: async () => t('engine.notReady'),
  async emergencyStandDown() {},
  clearEmergency() {},
});

import type { Unsubscribe } from '../../links/listener-set';
import type { LocationFix } from '../features/location';

/** Why a phone has to keep the station running behind the screen. */
export type ServiceReason = 'receive' | 'beacon' | 'sstv' | 'cw';

/** "no-gps" runs, but couldn't get the GPS that the beacons need. */
export type ServiceState = 'running' | 'down' | 'no-gps';

/** The phone's service that keeps the station running behind the screen. Elsewhere the station runs on by itself. */
export interface BackgroundLink {
  readonly isBackgroundLinkAvailable: boolean;
  /** It can hold the GPS and report fixes. */
  readonly canHoldGps: boolean;
  /** Answers why it couldn't start, or null. */
  setServiceReason(reason: ServiceReason, on: boolean): Promise<string | null>;
  setServiceUsesMicrophone(on: boolean): Promise<string | null>;
  clearServiceReasons(): Promise<void>;
  /** Asks again for the GPS that the service was refused. */
  healServiceReasons(now: number): Promise<void>;
  activeServiceReasons(): ReadonlySet<ServiceReason>;
  serviceGpsRefusal(): string | null;
  /** Null while there is no reason for it to run. */
  currentServiceState(): ServiceState | null;
  /** What its last start failed to get. */
  backgroundLinkStartError(): string | null;
  /** Keeps the engine's timers alive while a holder needs them. */
  holdEngineTimers(hold: boolean, holder: string): void;
  /** Calls at every heartbeat of the service. */
  onBackgroundLinkTick(handler: () => void): Unsubscribe;

  startBackgroundBeaconing(): Promise<{ readonly ok: true } | { readonly ok: false; readonly reason: string }>;
  stopBackgroundBeaconing(): Promise<void>;
  readonly isBackgroundBeaconArmed: boolean;
  /** Takes the fixes that come in behind the screen; null takes none. */
  setFixHandler(handler: ((fix: LocationFix) => Promise<void>) | null): void;
  retireLegacyBackgroundTask(): Promise<void>;

  /** Tells the service that this app can run its station without a window. */
  setEngineHostAvailable(available: boolean): void;
  isEngineHostRunning(): boolean;
  stopEngineHost(): Promise<void>;

  /** Null where no system cuts off apps to save its battery, or this build can't tell. */
  isIgnoringBatteryOptimizations(): boolean | null;
  requestIgnoreBatteryOptimizations(): Promise<void>;
}

export const NO_BACKGROUND_BEACONS = {
  ok: false,
  reason: 'This build does not include background beaconing yet — it needs a rebuilt APK.',
} as const;

export const NO_BACKGROUND_LINK: BackgroundLink = {
  isBackgroundLinkAvailable: false,
  canHoldGps: false,
  setServiceReason: async () => null,
  setServiceUsesMicrophone: async () => null,
  async clearServiceReasons() {},
  async healServiceReasons() {},
  activeServiceReasons: () => new Set(),
  serviceGpsRefusal: () => null,
  currentServiceState: () => null,
  backgroundLinkStartError: () => null,
  holdEngineTimers() {},
  onBackgroundLinkTick: () => () => {},
  startBackgroundBeaconing: async () => NO_BACKGROUND_BEACONS,
  async stopBackgroundBeaconing() {},
  isBackgroundBeaconArmed: false,
  setFixHandler() {},
  async retireLegacyBackgroundTask() {},
  setEngineHostAvailable() {},
  isEngineHostRunning: () => false,
  async stopEngineHost() {},
  isIgnoringBatteryOptimizations: () => null,
  async requestIgnoreBatteryOptimizations() {},
};

import { t } from '../../foundation/language';
import type { LocationFix } from '../features/location';

/** Why a phone has to keep the station running behind the screen. */
export type ServiceReason = 'receive' | 'beacon' | 'sstv' | 'cw';

type Unsubscribe = () => void;

/** The phone's service that keeps the station running behind the screen. Elsewhere the station runs on by itself. */
export interface BackgroundLink {
  readonly available: boolean;
  /** It can hold the GPS and report fixes. */
  readonly canHoldGps: boolean;
  /** Answers why it couldn't start, or null. */
  setServiceReason(reason: ServiceReason, on: boolean): Promise<string | null>;
  clearServiceReasons(): Promise<void>;
  healServiceReasons(now: number): Promise<void>;
  activeServiceReasons(): ReadonlySet<ServiceReason>;
  serviceGpsRefusal(): string | null;
  state(): 'running' | 'down' | 'no-gps' | null;
  /** Keeps the engine's timers alive while a holder needs them. */
  holdEngineTimers(hold: boolean, holder: string): void;
  /** Calls at every heartbeat while the app is behind. */
  onTick(handler: () => void): Unsubscribe;

  startBeaconing(): Promise<{ readonly ok: true } | { readonly ok: false; readonly reason: string }>;
  stopBeaconing(): Promise<void>;
  readonly beaconArmed: boolean;
  /** Takes the fixes that come in behind the screen; null takes none. */
  setFixHandler(handler: ((fix: LocationFix) => Promise<void>) | null): void;
  retireLegacyTask(): Promise<void>;
}

export const NO_BACKGROUND_LINK: BackgroundLink = {
  available: false,
  canHoldGps: false,
  setServiceReason: async () => null,
  async clearServiceReasons() {},
  async healServiceReasons() {},
  activeServiceReasons: () => new Set(),
  serviceGpsRefusal: () => null,
  state: () => null,
  holdEngineTimers() {},
  onTick: () => () => {},
  startBeaconing: async () => ({ ok: false, reason: t('background.unavailable') }),
  async stopBeaconing() {},
  beaconArmed: false,
  setFixHandler() {},
  async retireLegacyTask() {},
};

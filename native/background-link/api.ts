import type { ModuleEvents } from '../link-modules/api';

/** What Android offers an app that goes on behind the screen. No other platform has such a service, or needs one. */
export interface BackgroundPlatform {
  /** Null in a build without it. */
  readonly service: BackgroundLinkModule | null;
  /** Ends the location updates that were registered for a task; versions before the service had such a task. */
  stopLocationTask(name: string): Promise<void>;
}

/**
 * The service that keeps the process alive, with a notice on show for as long as it runs. Older builds lack the functions
 * marked with "?".
 */
export interface BackgroundLinkModule extends ModuleEvents<BackgroundLinkEvents> {
  isRunning(): boolean;
  /** Also changes what a running service shows and holds. */
  start(
    title: string,
    body: string,
    location: boolean,
    locationIntervalMs: number,
    locationMinDistanceM: number,
    microphone: boolean,
  ): Promise<void>;
  stop(): Promise<void>;
  isLocating?(): boolean;
  /** What the last start failed to get; null when it got everything. */
  lastStartError?(): string | null;

  /** The app can run its station without a window. */
  setEngineHostAvailable?(available: boolean): void;
  isEngineHostRunning?(): boolean;
  stopEngineHost?(): Promise<void>;
  /** Keeps the script's timers going, which otherwise stop with the last window. */
  holdEngineTimers?(hold: boolean): void;

  isIgnoringBatteryOptimizations(): boolean;
  /** The system asks the user. */
  requestIgnoreBatteryOptimizations(): Promise<void>;
}

export interface BackgroundLinkEvents {
  /** The service's heartbeat. */
  readonly onTick: unknown;
  readonly onLocation: BackgroundFix;
}

export interface BackgroundFix {
  readonly coords: {
    readonly latitude: number;
    readonly longitude: number;
    readonly altitude: number | null;
    /** In metres. */
    readonly accuracy: number | null;
    /** In degrees. */
    readonly heading: number | null;
    /** In metres per second. */
    readonly speed: number | null;
  };
  readonly timestamp: number;
}

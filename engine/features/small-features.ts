import type { GeoPoint } from './location';

/** Counts today's traffic for usage statistics. */
export interface TrafficMeter {
  meterRx(isLocalRF: boolean): void;
  meterTx(isLocalRF: boolean): void;
  meterMessageReceived(): void;
  meterMessageSent(): void;
  meterGap(): void;
  meterBeaconPosition(latitude: number, longitude: number, at: number): void;
  /** In metres, like the direct distance. */
  meterRfGeometry(legs: readonly number[], direct: number | null): void;
  meterTick(connected: boolean): void;
  meterGated(): void;
  meterDigipeat(): void;
  /** Keeps what has been counted, for when the app may be about to end. */
  persistMeter(): void;
  /** The distances between the known points that follow each other. */
  rfHopLegs(points: readonly (GeoPoint | null)[]): readonly number[];
}

export const NO_METER: TrafficMeter = {
  meterRx() {},
  meterTx() {},
  meterMessageReceived() {},
  meterMessageSent() {},
  meterGap() {},
  meterBeaconPosition() {},
  meterRfGeometry() {},
  meterTick() {},
  meterGated() {},
  meterDigipeat() {},
  persistMeter() {},
  rfHopLegs: () => [],
};

/** Picture and Morse reception keep the station running behind the screen. */
export interface AudioListening {
  sstvListening(): boolean;
  cwListening(): boolean;
  /** A picture is on the air. */
  sstvSending(): boolean;
  cwSending(): boolean;
}

export const NOT_LISTENING: AudioListening = {
  sstvListening: () => false,
  cwListening: () => false,
  sstvSending: () => false,
  cwSending: () => false,
};

/** What the station has to do with updates of its program. */
export interface UpdateDeps {
  readonly baseUrl: string;
  /** Closes the database before the program makes way for its successor. */
  readonly closeForReload: () => Promise<void>;
  /** Starts the station again, after a reload that didn't come. */
  readonly startAgain: () => Promise<void>;
  /** While one of these holds, nothing is reloaded unasked. */
  readonly guards: { readonly radioConnected: () => boolean; readonly busy: () => boolean };
}

export interface UpdatesFeature {
  /** Tells the desktop host that the new bundle lives, until the function that it answers is called. */
  pulseDesktopBundle(): () => void;
  applyAutoRestartSwitch(on: boolean): void;
  /** Called by every station that has started; the updaters themselves start once. */
  startUpdaters(deps: UpdateDeps): void;
  checkForUpdatesNow(): void;
}

export const NO_UPDATES: UpdatesFeature = {
  pulseDesktopBundle: () => () => {},
  applyAutoRestartSwitch() {},
  startUpdaters() {},
  checkForUpdatesNow() {},
};

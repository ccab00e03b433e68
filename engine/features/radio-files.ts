import type { TransportHub } from '../../links/transport-hub';

/** What the engine gives the feature that carries files by radio. Everything else is between it and its screens. */
export interface RadioFilesDeps {
  readonly hub: TransportHub;
  readonly callsign: () => string;
  readonly note: (text: string) => void;
  readonly noteLink: (channelId: string, direction: 'rx' | 'tx', text: string) => void;
  /** Keeps the engine's timers alive behind the screen. */
  readonly holdTimers: (hold: boolean) => void;
}

/** Carries files between stations. It listens to the hub and posts its notifications by itself. */
export interface RadioFilesRuntime {
  tick(): void;
  /** Removes the notifications of offers that are no longer open. */
  sweepOffers(now: number): void;
  stop(): void;
}

/** Starts it with the transfers that were left unfinished. Null while the build has none. */
export type RadioFilesFeature = ((deps: RadioFilesDeps) => Promise<RadioFilesRuntime>) | null;

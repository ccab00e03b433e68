export const MESSAGE_ROUTES = ['all', 'rf-first', 'internet-first', 'rf', 'internet'] as const;
export type MessageRoute = (typeof MESSAGE_ROUTES)[number];

export const LONG_MESSAGE_MODES = ['off', 'auto', 'always'] as const;
export type LongMessageMode = (typeof LONG_MESSAGE_MODES)[number];

/** By callsign, what the user decided for one station. */
export type LongMessageStations = Readonly<Record<string, 'on' | 'off'>>;

/** A name that many stations listen for. Channels are named by id, and none named means all. */
export interface MessageGroup {
  readonly name: string;
  /** Whether the station listens for it. */
  readonly enabled: boolean;
  readonly receiveVia: readonly string[];
  readonly sendVia: readonly string[];
  /** When it was switched off, where known. */
  readonly offAt: number | null;
}

/** When a numbered message is sent again, and how often before it counts as not delivered. */
export interface RetryPolicy {
  readonly initialDelayMs: number;
  /** Added to the wait after each further copy. */
  readonly stepMs: number;
  readonly maxDelayMs: number;
  /** Copies per stage, the first one included. */
  readonly maxAttempts: number;
  /** The most that chance adds to a wait, so that two stations don't keep colliding. */
  readonly jitterMs?: number;
}

export const DEFAULT_RETRY_POLICY = {
  initialDelayMs: 30_000,
  stepMs: 30_000,
  maxDelayMs: 300_000,
  maxAttempts: 6,
  jitterMs: 5_000,
} as const satisfies RetryPolicy;

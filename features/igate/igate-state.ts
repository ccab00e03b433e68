export interface IgateState {
  readonly counters: IgateCounters;
  readonly events: readonly IgateEvent[];
}

/** What the gate did since it started. */
export interface IgateCounters {
  readonly toInternet: number;
  readonly toRf: number;
  readonly messagesToRf: number;
  /** Packets that were kept off the radio to leave its channel free for others. */
  readonly limited: number;
  /** Stations heard directly in the last half hour. */
  readonly heard: number;
  /** 0 while it doesn't run. */
  readonly startedAt: number;
  readonly last: IgateEvent | null;
}

export interface IgateEvent {
  readonly at: number;
  /** "up" to APRS-IS, "down" to a radio. */
  readonly direction: 'up' | 'down';
  /** The packet as it was passed on, in its text form. */
  readonly summary: string;
  readonly packetId: number | null;
}

export const EMPTY_COUNTERS: IgateCounters = {
  toInternet: 0,
  toRf: 0,
  messagesToRf: 0,
  limited: 0,
  heard: 0,
  startedAt: 0,
  last: null,
};

export const IDLE_IGATE: IgateState = { counters: EMPTY_COUNTERS, events: [] };

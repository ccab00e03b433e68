export interface DigipeaterState {
  readonly counters: DigiCounters;
  readonly events: readonly DigipeaterEvent[];
}

/** What the digipeater did since it started. */
export interface DigiCounters {
  readonly repeated: number;
  /** Held packets that another digipeater repeated first. */
  readonly covered: number;
  /** Packets that were left out to keep the channel free for others. */
  readonly limited: number;
  /** Packets held now. */
  readonly holding: number;
  /** 0 while it doesn't run. */
  readonly startedAt: number;
  readonly last: DigipeaterEvent | null;
}

export interface DigipeaterEvent {
  readonly at: number;
  readonly kind: 'repeated' | 'covered';
  /** The repeated packet in its text form, by whomever it was repeated. */
  readonly summary: string;
  readonly channelId: string;
  readonly packetId: number | null;
}

export const EMPTY_DIGI_COUNTERS: DigiCounters = {
  repeated: 0,
  covered: 0,
  limited: 0,
  holding: 0,
  startedAt: 0,
  last: null,
};

export const IDLE_DIGIPEATER: DigipeaterState = { counters: EMPTY_DIGI_COUNTERS, events: [] };

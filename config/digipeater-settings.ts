export interface DigipeaterSettings {
  readonly enabled: boolean;
  /** Where the rules came from; the digipeater goes by the rules alone. */
  readonly preset: DigiPreset;
  readonly rules: readonly DigiRule[];
  /** Repeat only for the stations of `sources`. */
  readonly sourcesOnly: boolean;
  readonly sources: readonly string[];
}

export type DigiPreset = 'fill-in' | 'wide-area' | 'custom';

export interface DigiRule {
  readonly id: string;
  readonly enabled: boolean;
  /** The lowest is tried first. */
  readonly priority: number;
  /** The radio channels it listens on; none means any. */
  readonly fromChannelIds: readonly string[];
  /** The radio channels it repeats on; none means the one that heard the packet. */
  readonly toChannelIds: readonly string[];
  readonly alias: string;
  /** "widen" answers to the alias with a digit and a count of hops, as WIDE2-2; "exact" to that address and no other. */
  readonly aliasType: 'widen' | 'exact';
  readonly maxHops: number;
  readonly action: 'repeat' | 'drop';
  /** How long a packet is held: when another digipeater repeats it meanwhile, this one stays silent. */
  readonly viscousMs: number;
}

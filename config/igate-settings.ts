export interface IgateSettings {
  /** Pass what radios hear to APRS-IS. The gate runs only while this is on. */
  readonly toInternet: boolean;
  /** Transmit traffic of APRS-IS for stations nearby. */
  readonly toRf: boolean;
  /** Pass on only what came without a digipeater. */
  readonly directOnly: boolean;
  /** Ids of the channels to work through; empty to choose by itself. */
  readonly isChannelId: string;
  readonly rfChannelId: string;
  readonly txPath: readonly string[];
  readonly messages: boolean;
  readonly positions: boolean;
  /** The stations whose positions are transmitted: "N0CALL-9", or "N0CALL-*" for every SSID. */
  readonly roster: readonly string[];
}

/** Another callsign that this station listens for, often an SSID of its own call that a digipeater or an IGate uses. */
export interface ExtraIdentity {
  /** "N0CALL-10", or "N0CALL-*" for every SSID. */
  readonly callsign: string;
  /** Acknowledge what is addressed to it. */
  readonly ack: boolean;
  /** Its messages go into the station's own conversations. Left out rather than false. */
  readonly mergeThreads?: true;
}

export interface IdentityPattern {
  readonly call: string;
  /** Null for every SSID. */
  readonly ssid: number | null;
  readonly mergeThreads?: true;
}

/** The server that lends the station to other programs as their TNC. */
export interface KissServerSettings {
  readonly enabled: boolean;
  readonly port: number;
  /** Whether only programs on this computer may connect, or those of its network too. */
  readonly reach: 'device' | 'network';
  /** Ids of the channels that programs hear and send on; none means all. */
  readonly channels: readonly string[];
  /** Off, programs only listen. */
  readonly transmit: boolean;
}

import type { TransportKind } from '../../../links/transport';
import type { IncomingSnapshot } from '../pacsat/pacsat-receiving';
import type { OutgoingSnapshot } from '../pacsat/pacsat-sending';
import type { PacsatStation } from '../pacsat/pacsat-station';
import type { RadioTransfer } from '../pacsat/radio-transfer';

/** A file on its way, and the radio channel that it takes. */
export interface ChannelTransfer {
  readonly transfer: RadioTransfer;
  readonly channelId: string;
  /** The stations whose traffic paused it, in the order in which they were heard. */
  readonly busyWith?: readonly string[];
  /** Why the station paused it by itself. */
  readonly pausedFor?: PauseReason;
}

/** Others use the frequency, the radio has gone, or another device transmits for this station. */
type PauseReason = 'traffic' | 'radio' | 'held';

/** A connected radio that carries files. */
export interface FileChannel {
  readonly id: string;
  readonly kind: TransportKind;
}

export interface ChannelLink {
  readonly bps: number;
  /** Otherwise it is a guess. */
  readonly measured: boolean;
}

export const ASSUMED_LINK: ChannelLink = { bps: 1200, measured: false };

/** Why a file isn't sent. */
export type SendRefusal = 'callsign' | 'held' | 'too-big' | 'channel';

export type SendResult = { readonly id: string } | { readonly refused: SendRefusal };

/** What the operator is told of a file that was being sent. */
export type SendOutcome = 'done' | 'declined' | 'no-answer' | 'paused-traffic' | 'paused-radio';

/** A transfer that an earlier run left unfinished. */
export interface KeptTransfer {
  readonly channelId: string;
  readonly snapshot: TransferSnapshot;
}

export type TransferSnapshot = OutgoingSnapshot | IncomingSnapshot;

/** What speaks the protocol, and the channel that it speaks on. */
export interface StationOnChannel {
  readonly station: PacsatStation;
  readonly channelId: string;
}

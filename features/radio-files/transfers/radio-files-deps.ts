import type { Timing } from '../../../foundation/time/timing';
import type { TransportHub } from '../../../links/transport-hub';
import type { ReceivedPacsatFile } from '../pacsat/pacsat-receiving';
import type { RadioCodec } from '../pacsat/radio-body';
import type { ChannelTransfer, SendOutcome, TransferSnapshot } from './channel-transfer';

/** What carries files by radio asks of the station, and tells it. */
export interface RadioFilesDeps {
  readonly hub: TransportHub;
  readonly callsign: () => string;
  readonly timing?: Timing;
  /** Whether this station's files come in without a question. */
  readonly alwaysAccept: (callsign: string) => boolean;
  /** Whether the file of a transfer is stored here. */
  readonly isReceived?: (transferId: string) => boolean;
  readonly codec?: RadioCodec;
  /** Takes a sentence for the log. */
  readonly note: (text: string) => void;
  readonly noteLink?: (channelId: string, direction: 'rx' | 'tx', text: string) => void;
  /** A file was offered that waits for an answer. */
  readonly onOffer: (offer: ChannelTransfer) => void;
  readonly onAutoAccepted?: (offer: ChannelTransfer) => void;
  readonly onReceived: (file: ReceivedPacsatFile, channelId: string) => void;
  readonly onSendOutcome?: (row: ChannelTransfer, outcome: SendOutcome) => void;
  readonly onChange: () => void;
  /** The speed that was measured on a channel before. */
  readonly linkBaud?: (channelId: string) => number | null;
  readonly onLinkMeasured?: (channelId: string, baud: number) => void;
  readonly keepPartial?: (channelId: string, snapshot: TransferSnapshot, withBytes: boolean) => void;
  readonly dropPartial?: (id: string) => void;
  /** The device's clock has to go on behind the screen. */
  readonly holdTimers?: (hold: boolean) => void;
}

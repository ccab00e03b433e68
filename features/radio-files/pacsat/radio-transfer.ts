import type { Callsign } from '../../../core';
import { PACSAT_TIMING } from './pacsat-timing';

/** One file on its way, as screens and the runtime see it. */
export type RadioTransfer = OutgoingRadioTransfer | IncomingRadioTransfer;

export type OutgoingState = 'offering' | 'sending' | 'paused' | 'done' | 'declined' | 'no-answer' | 'cancelled';
export type IncomingState = 'offered' | 'receiving' | 'stalled' | 'done' | 'declined' | 'failed';

export type TransferTarget = { readonly kind: 'all' } | { readonly kind: 'one'; readonly to: Callsign };

/** Why a file waits: another one is ahead of it, another station is sending one, or the radio takes nothing now. */
export type HoldReason =
  | { readonly why: 'queue'; readonly name: string }
  | { readonly why: 'frequency'; readonly call: string }
  | { readonly why: 'radio' };

/** Nobody took the offer, the receivers fell silent, or the last report never came. */
export type NoAnswerReason = 'offer' | 'midway' | 'unconfirmed';

interface TransferFacts {
  readonly id: string;
  readonly fileId: number;
  readonly name: string;
  readonly mimeType: string;
  /** Of the content, before compression. */
  readonly size: number;
  /** Of what goes on the air, header included. */
  readonly totalBytes: number;
  readonly compressed: boolean;
  readonly finishedAt: number | null;
  readonly linkBps: number;
  readonly linkMeasured: boolean;
  /** Null while it is too early to tell. */
  readonly bytesPerSecond: number | null;
}

export interface OutgoingRadioTransfer extends TransferFacts {
  readonly direction: 'out';
  readonly target: TransferTarget;
  readonly state: OutgoingState;
  readonly sentBytes: number;
  /** Bytes that wait to be sent once more. */
  readonly resendBytes: number;
  readonly confirmedBytes: number;
  /** Callsigns of the stations that asked for the file. */
  readonly accepted: readonly string[];
  /** Callsigns of those that have all of it. */
  readonly completed: readonly string[];
  readonly createdAt: number;
  readonly held: HoldReason | null;
  readonly noAnswer: NoAnswerReason | null;
  /** Until when a late answer starts a finished transfer again. */
  readonly answerableUntil: number;
  /** Kept across a restart and not resumed since. */
  readonly restored: boolean;
}

export interface IncomingRadioTransfer extends TransferFacts {
  readonly direction: 'in';
  readonly from: string;
  readonly toAll: boolean;
  readonly state: IncomingState;
  readonly receivedBytes: number;
  readonly offeredAt: number;
  readonly problem: string | null;
  /** It goes on where an earlier copy of the same file stopped. */
  readonly resumed: boolean;
  readonly offerHeardAt: number;
  /** How often a whole copy proved damaged. */
  readonly restarts: number;
}

/** Whether an offer has waited so long that it can't be accepted any more. */
export function offerLapsed(transfer: RadioTransfer, now: number): boolean {
  return (
    transfer.direction === 'in' &&
    transfer.state === 'offered' &&
    now - transfer.offerHeardAt > PACSAT_TIMING.offerLapseMs
  );
}

import type { Callsign } from '../core';
import type { SendOutcome, SendTarget } from '../links/transport-hub';
import type { DeliveryState, DeliveryVia, Message } from '../storage';
import type { HeldTo, TrackedMessage } from './delivery-tracker';

/** What the messaging service asks of the settings. It asks anew at every step, so that a change holds at once. */
export interface MessagingConfig {
  /** The station's own callsign. */
  readonly identity: Callsign;
  /** The digipeaters asked for, as texts. */
  readonly path: readonly string[];
  /** The destination call; the app's own unless given. */
  readonly tocall?: string;
  /** Holds a message of an earlier run to one kind of link. */
  readonly heldTo?: (messageId: string) => HeldTo | null;
  /** Whether numbered messages offer to take acknowledgements inside messages; false unless given. */
  readonly replyAckCapable?: boolean | ((addressee: Callsign) => boolean);
  /** Whether messages are numbered, and so repeated and answered; true unless given. */
  readonly numberMessages?: boolean | ((addressee: Callsign) => boolean);
  /** Where each copy of a message goes; everywhere unless given. */
  readonly sendPolicy?: SendTarget | ((message: TrackedMessage) => SendTarget);
  /** Where acknowledgements and other unrepeated frames go; unless given, as messages where those have one target. */
  readonly ackPolicy?: SendTarget | (() => SendTarget);
  /** The ids of the links that may be used, for one addressee or in general; none means all. */
  readonly sendVia?: readonly string[] | ((addressee?: Callsign) => readonly string[]);
  /** Whether messages to this callsign of the station are acknowledged; true unless given. */
  readonly acknowledgeAs?: (own: Callsign) => boolean;
}

export type MessagingEvent =
  /** One of the station's messages got further, or a further copy of it went out. */
  | {
      readonly type: 'delivery';
      readonly messageId: string;
      readonly state: DeliveryState;
      readonly attempts: number;
      readonly transmittedVia: DeliveryVia | null;
    }
  /** A message that another of the user's devices sent was heard repeated or answered. */
  | {
      readonly type: 'witnessed';
      readonly messageId: string;
      readonly state: 'digipeated' | 'acked' | 'rejected';
      readonly via: DeliveryVia | null;
    }
  /** Every link has answered for a copy of a message. */
  | { readonly type: 'tried'; readonly messageId: string; readonly outcome: SendOutcome }
  /** A message was stopped, here or on another device. */
  | { readonly type: 'stopped'; readonly messageId: string }
  /** A message that still waited is no longer sent. */
  | { readonly type: 'dropped'; readonly messageId: string; readonly to: string; readonly reason: DropReason }
  | {
      readonly type: 'error';
      /** What failed, in English. */
      readonly context: string;
      readonly error: Error;
      readonly messageId?: string;
      /** Nothing was sent, because of the links or the path; the message waits. */
      readonly blocked?: true;
    }
  | {
      readonly type: 'inbound';
      readonly message: Message;
      /** It is new, and not imported from a capture. */
      readonly notify: boolean;
      /** Null for a recorded message: nothing may answer it, and the station has not received it just now. */
      readonly receivedVia: 'rf' | 'is' | 'server' | null;
      /** Whoever asked for the missed messages wants them announced. */
      readonly announce?: true;
    }
  | { readonly type: 'emergency'; readonly callsign: string; readonly receivedAt: number };

/** Gone from the store, app mail, or finished there. */
export type DropReason = 'deleted' | 'app-mail' | 'ended';

/** A question that another station asks this one. */
export interface DirectedQuery {
  readonly text: string;
  readonly from: Callsign;
  /** Which of the station's callsigns it was addressed to. */
  readonly own: string;
  /** The addresses of the packet as received, which tell the way that it took. */
  readonly route: string;
}

export interface SendMessageOptions {
  /** The longest part in bytes, 67 to 200; 67 unless given. */
  readonly maxText?: number;
  /** False sends the message without its number. */
  readonly requestAck?: boolean;
  /** The identity to send as. */
  readonly from?: Callsign;
  /** It belongs into the room of a group, also where that is no longer in the operator's list. */
  readonly toGroup?: boolean;
  /** The request of another device that the message carries out, and replaces in the store. */
  readonly request?: { readonly id: string; readonly writtenAt: number };
  readonly heldTo?: HeldTo;
}

export interface BulletinOptions {
  readonly text: string;
  readonly group?: string;
  /** The number of the first line, 0 to 9; 1 unless given. */
  readonly startSlot?: number;
}

export interface SendResult {
  readonly groupId: string;
  /** Of all parts, in order. */
  readonly messageIds: readonly string[];
  /** Those that no link has taken yet. */
  readonly queued: readonly string[];
}

export type TransmitOutcome = { readonly ok: true } | { readonly ok: false; readonly problem: string };
export type TransientOutcome =
  { readonly ok: true; readonly id: string } | { readonly ok: false; readonly problem: string };

/** Why this device can't carry a message now. */
export type CarryProblem =
  /** The addressee is no callsign. */
  | 'address'
  | 'no-link'
  /** The station has no callsign to transmit with. */
  | 'held'
  /** The channels that the settings name are down, others are up. */
  | 'send-via'
  | 'no-radio'
  /** The path keeps packets off the internet, and no radio is connected. */
  | 'path'
  | 'no-internet';

/** A message that the back-end kept while the station was away. */
export interface MissedMessage {
  /** The packet as a TNC2 line. */
  readonly line: string;
  readonly receivedAt: number;
  readonly acked: boolean;
}

export interface HistoryEntry extends MissedMessage {
  readonly ackedAt?: number;
}

/** A message that has been sent and not answered. Callsigns are texts. */
export interface AwaitingAck {
  readonly id: string;
  readonly from: string;
  readonly to: string;
  readonly messageId: string;
  readonly createdAt: number;
}

/** What the back-end heard in answer to a message. */
export interface ServerAck {
  /** Who answered. */
  readonly source: string;
  /** The identity that the message was sent as. */
  readonly addressee: string;
  readonly messageId: string;
  readonly rejected: boolean;
  readonly at: number | null;
}

export interface TickResult {
  /** Messages that were due again. */
  readonly retried: number;
  /** Copies that a link has taken. */
  readonly sent: number;
}

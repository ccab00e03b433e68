import type { Message } from '../../storage';
import type { OtaContact, OtaSession, OtaSessionBlast } from './session';
import { unbuilt } from './unbuilt';

/** An op that the user hosted or chased. */
export type OtaHistoryOp = OtaHostedOp | OtaChasedOp;

interface OpCommon {
  /** Stored in `archivedOtaOps`, so its form stays. */
  readonly key: string;
  readonly startedAt: number;
  readonly endedAt: number | null;
  readonly lastAt: number;
  readonly blasts: readonly OtaSessionBlast[];
  readonly events: readonly OtaHistoryEvent[];
  readonly unread: number;
  readonly url: string | null;
}

export interface OtaHostedOp extends OpCommon {
  readonly role: 'hosted';
  readonly comment: string;
  readonly status: OtaSession['status'];
  readonly adopted: boolean;
  readonly contacts: readonly OtaContact[];
  readonly station: string | null;
  /** The place that the bot named. */
  readonly from: string | null;
  readonly confirmed: number;
  readonly score: OtaHostedScore | null;
}

export interface OtaChasedOp extends OpCommon {
  readonly role: 'chased';
  readonly host: string;
  readonly grid: string | null;
  readonly message: string;
  readonly outcome: 'worked' | 'unconfirmed' | 'position-needed' | 'called';
  readonly call: Message;
  readonly qslMessage: string | null;
}

export interface OtaHostedScore {
  readonly qsos: number | null;
  readonly points: number | null;
  readonly unanswered: number | null;
  /** From the bot's summary at the end. */
  readonly final: boolean;
  readonly at: number;
}

export type OtaHistoryEventKind =
  | 'call'
  | 'host'
  | 'done'
  | 'qsl'
  | 'blast'
  | 'command'
  | 'on-air'
  | 'complete'
  | 'now-chasing'
  | 'position-request'
  | 'contact'
  | 'worked'
  | 'status'
  | 'host-refused'
  | 'qsl-refused'
  | 'other';

export interface OtaHistoryEvent {
  readonly id: string;
  readonly at: number;
  readonly direction: 'in' | 'out';
  readonly text: string;
  readonly unread: boolean;
  readonly kind: OtaHistoryEventKind;
  readonly callsign: string | null;
  readonly grid: string | null;
}

export interface HistoryOptions {
  readonly ownCall?: string | null;
}

/** Newest first. */
export const deriveOtaHistory: (messages: readonly Message[], options: HistoryOptions) => readonly OtaHistoryOp[] =
  unbuilt;
export const findOtaOp: (messages: readonly Message[], key: string, options: HistoryOptions) => OtaHistoryOp | null =
  unbuilt;
/** One line about an op. */
export const describeOtaOp: (op: OtaHistoryOp) => string = unbuilt;

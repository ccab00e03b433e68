import type { Message } from '../../storage';
import { unbuilt } from './unbuilt';

/** An op that the user hosts, as the conversation with the bot tells it. */
export interface OtaSession {
  readonly status: 'live' | 'pending' | 'position-needed' | 'rejected' | 'ended';
  /** Picked up from the bot's replies, with no HOST command behind it. */
  readonly adopted: boolean;
  /** The bot's words where it refused. */
  readonly rejection: string | null;
  readonly startedAt: number;
  readonly comment: string;
  readonly host: Message | null;
  readonly endedAt: number | null;
  readonly endedBy: 'done' | 'bot' | null;
  /** What came later has nothing to do with it. */
  readonly closedAt: number;
  readonly contacts: readonly OtaContact[];
  readonly statedMinutesLeft: number | null;
  readonly statedAt: number | null;
  /** The op has run for as long as an op may. */
  readonly atMax: boolean;
  readonly atMaxReply: string | null;
  readonly unreadBotLines: readonly Message[];
  readonly blasts: readonly OtaSessionBlast[];
}

/** One call of a chaser to the op. */
export interface OtaContact {
  readonly id: string;
  readonly callsign: string;
  readonly message: string;
  readonly grid: string | null;
  readonly at: number;
  /** The QSL command that answers the call. */
  readonly qsl: Message | null;
  readonly qslMessage: string | null;
  readonly qslRefusal: string | null;
  readonly qslRefusalId: string | null;
  readonly qslRefusalAt: number | null;
  /** The bot refused a QSL that it had logged already. */
  readonly qslRepeat: boolean;
  /** The station's next call, where that stands in the place of this one. */
  readonly supersededBy: string | null;
  readonly supersededAt: number | null;
}

export interface OtaSessionBlast {
  readonly id: string;
  readonly at: number;
  readonly sender: string;
  readonly message: string;
}

export interface OtaSessionExpiry {
  readonly expiresAt: number;
  /** The bot has said so. */
  readonly stated: boolean;
}

/** How long an op runs by itself, how long each contact keeps it up, and how long it may run at all. */
export interface OtaSessionLimits {
  readonly sessionMs: number;
  readonly qsoWindowMs: number;
  readonly maxSessionMs: number;
}

export type OtaHostingCheck =
  | { readonly kind: 'hosting' | 'not-hosting'; readonly at: number }
  | { readonly kind: 'waiting'; readonly askedAt: number };

export interface OtaOnAir {
  readonly station: string;
  readonly from: string | null;
  readonly url: string | null;
}

export interface SessionOptions {
  /** The station's callsign without SSID. */
  readonly ownCall?: string | null;
  /** The whole conversation, where the messages are a part of it. */
  readonly thread?: readonly Message[];
}

export const deriveOtaSession: (messages: readonly Message[], options: SessionOptions) => OtaSession | null = unbuilt;
/** The session that the hosting screen shows: that of the last HOST, or an op that has been running since. */
export const deriveCurrentOtaSession: (messages: readonly Message[], options: SessionOptions) => OtaSession | null =
  unbuilt;
export const sessionExpiry: (session: OtaSession, limits: OtaSessionLimits) => OtaSessionExpiry = unbuilt;
/** What the bot said when the user last asked it whether they are hosting. */
export const deriveHostingCheck: (
  messages: readonly Message[],
  ownCall: string | null | undefined,
) => OtaHostingCheck | null = unbuilt;
export const parseOnTheAir: (text: string) => OtaOnAir | null = unbuilt;
export const countedContacts: (contacts: readonly OtaContact[]) => readonly OtaContact[] = unbuilt;
export const qslGaveUp: (contact: OtaContact) => boolean = unbuilt;
export const qslOutstanding: (contact: OtaContact) => boolean = unbuilt;

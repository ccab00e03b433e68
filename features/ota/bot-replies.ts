import { unbuilt } from './unbuilt';

// The replies of the programme's bot. A reader answers null to a text that is something else, and never throws.

/** One page of the list of ops on the air. */
export interface OtaMachineCq {
  readonly page: number;
  readonly pages: number;
  /** How many ops are on the air on all pages together. */
  readonly count: number;
  readonly ops: readonly {
    readonly station: string;
    readonly grid: string | null;
    readonly minutesLeft: number | null;
  }[];
}

export interface OtaMachineInfo {
  readonly station: string;
  readonly notHosting: boolean;
  readonly grid: string | null;
  readonly minutesLeft: number | null;
  readonly qsos: number | null;
  readonly incomplete: number | null;
  readonly points: number | null;
  readonly latitude: number | null;
  readonly longitude: number | null;
}

export interface OtaMachineTime {
  readonly minutesLeft: number;
  /** Until the op has run for as long as an op may. */
  readonly minutesToCap: number;
}

export interface OtaChaseRefusal {
  readonly callsign: string;
  readonly kind: 'not-on-air' | 'no-beacon';
}

export interface OtaNowChasing {
  readonly callsign: string;
  /** The op's page on the programme's site. */
  readonly url: string | null;
}

export interface OtaPositionRequest {
  readonly withinMinutes: number | null;
  /** The host whom the station wants to chase. */
  readonly chasing: string | null;
}

/** What the bot passes on from another station. */
export interface OtaRelay {
  readonly callsign: string;
  readonly grid: string | null;
  readonly message: string;
  readonly isQsl: boolean;
}

export interface OtaOwnCall {
  readonly callsign: string;
  readonly message: string;
}

export interface OtaHostInfo {
  readonly callsign: string;
  readonly notHosting: boolean;
  readonly grid: string | null;
  readonly qsos: number | null;
  readonly minutesLeft: number | null;
}

export interface OtaOwnOpInfo {
  readonly chasing: number | null;
  readonly qsos: number | null;
  readonly points: number | null;
  readonly minutesLeft: number | null;
}

export interface OtaOpComplete {
  readonly qsos: number | null;
  readonly points: number | null;
  readonly unanswered: number | null;
  readonly url: string | null;
}

export const parseMachineCq: (text: string) => OtaMachineCq | null = unbuilt;
export const parseMachineInfo: (text: string) => OtaMachineInfo | null = unbuilt;
export const parseMachineTime: (text: string) => OtaMachineTime | null = unbuilt;
export const isMachineReply: (text: string) => boolean = unbuilt;

export const parseHostInfo: (text: string) => OtaHostInfo | null = unbuilt;
export const isNotHostingReply: (text: string) => boolean = unbuilt;
export const parseOwnOpInfo: (text: string) => OtaOwnOpInfo | null = unbuilt;
export const parseOpComplete: (text: string) => OtaOpComplete | null = unbuilt;

/** Reads what the station itself sent: a call to a host. */
export const parseOwnCall: (text: string) => OtaOwnCall | null = unbuilt;
export const parseNowChasing: (text: string) => OtaNowChasing | null = unbuilt;
/** The host whom the station chases already. */
export const parseAlreadyChasing: (text: string) => string | null = unbuilt;
export const parseChaseRefusal: (text: string) => OtaChaseRefusal | null = unbuilt;
export const parsePositionRequest: (text: string) => OtaPositionRequest | null = unbuilt;
export const parseRelay: (text: string) => OtaRelay | null = unbuilt;

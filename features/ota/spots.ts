import type { Message } from '../../storage';
import type { SpotProgramId, SpotService } from './spotting';
import { unbuilt } from './unbuilt';

/** The gateway takes one spot a minute. */
export const SPOT_SPACING_MS = 60_000;
/** A spot without an answer waits for so long. */
export const SPOT_REPLY_GRACE_MS = 120_000;
export const ACTIVATION_MAX_MS = 10_800_000;
/** POTA's site shows a spot for so long. */
export const POTA_SPOT_LIFE_MS = 1_800_000;

/** A sent spot as its message tells it. */
export interface ParsedSpot {
  readonly program: SpotProgramId;
  readonly reference: string;
  readonly frequency: string;
  readonly mode: string;
  readonly comment: string;
  readonly spotAs: string | null;
  readonly qrt: boolean;
  readonly test: boolean;
}

export interface SpotProblem {
  readonly kind: 'not-registered' | 'unknown-reference' | 'gateway' | 'rejected';
  /** The code of the site that the gateway names. */
  readonly site: string | null;
  readonly raw: string;
}

export interface SpotEntry extends ParsedSpot {
  readonly id: string;
  readonly at: number;
  readonly message: Message;
  readonly service: SpotService;
  readonly outcome: 'posted' | 'tested' | 'duplicate' | 'refused' | 'waiting' | 'unanswered';
  readonly sites: readonly string[];
  readonly problems: readonly SpotProblem[];
  readonly replies: readonly string[];
}

/** The spots that tell of one and the same stay at a place. */
export interface SpotActivation {
  readonly program: SpotProgramId;
  readonly reference: string;
  readonly spots: readonly SpotEntry[];
  readonly latest: SpotEntry;
}

/** A question who else is on the air, with what came back. */
export interface SpotList {
  readonly id: string;
  readonly askedAt: number;
  readonly query: Message;
  readonly service: SpotService;
  readonly asked: string;
  readonly program: SpotProgramId | null;
  readonly spots: readonly SpotListRow[];
  readonly notes: readonly string[];
}

export interface SpotListRow {
  readonly callsign: string;
  readonly reference: string;
  readonly frequency: string;
  readonly mode: string;
  readonly raw: string;
}

/** The spots of one gateway's conversation, oldest first. */
export const deriveSpots: (messages: readonly Message[], service: SpotService, now: number) => readonly SpotEntry[] =
  unbuilt;
export const mergeSpots: (...lists: readonly (readonly SpotEntry[])[]) => readonly SpotEntry[] = unbuilt;
export const currentActivation: (spots: readonly SpotEntry[], now: number) => SpotActivation | null = unbuilt;
export const deriveSpotLists: (messages: readonly Message[], service: SpotService) => readonly SpotList[] = unbuilt;
export const latestListFor: (lists: readonly SpotList[], program: SpotProgramId) => SpotList | null = unbuilt;

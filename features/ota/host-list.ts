import type { UnitSet } from '../../foundation/format-measure';
import type { LatLon } from '../../foundation/great-circle';
import type { Message, Station } from '../../storage';
import type { OtaOp } from './site-pages';
import { unbuilt } from './unbuilt';

/** What the derivations read of a message with a bot. */
export type BotMessage = Pick<Message, 'id' | 'direction' | 'text' | 'createdAt'>;

/** A station that is on the air now, as the bot or the programme's site tells it. */
export interface OtaHostRow {
  readonly callsign: string;
  /** The host's own words. */
  readonly location: string | null;
  readonly announcedAt: number;
  /** How far away it is and in which direction, in words. */
  readonly range: string | null;
  /** Where the station was heard. */
  readonly station: Station | null;
  readonly grid: string | null;
  readonly minutesLeft: number | null;
  /** Told by the site alone. */
  readonly op: OtaOp | null;
}

export interface OtaHostList {
  readonly hosts: readonly OtaHostRow[];
  /** How many more are on the air than the bot has named. */
  readonly unlisted: number | null;
  readonly updatedAt: number | null;
}

/** How it went with the last request for the list. */
export type OtaHostListStatus =
  | { readonly kind: 'never-asked' }
  | { readonly kind: 'waiting'; readonly askedAt: number }
  | { readonly kind: 'listed' | 'none-on-air'; readonly at: number }
  | { readonly kind: 'unrecognised'; readonly at: number; readonly text: string };

export interface HostListFacts {
  readonly now: number;
  readonly stations: readonly Station[];
  readonly home?: Partial<Positioned> | null;
  readonly ownCall: string;
  readonly units: UnitSet;
}

export type Positioned = { readonly [Axis in keyof LatLon]: number | null };

export const extractHostList: (messages: readonly BotMessage[], facts: HostListFacts) => OtaHostList = unbuilt;
export const hostListStatus: (
  messages: readonly BotMessage[],
  shown: { readonly hostCount: number },
) => OtaHostListStatus = unbuilt;
export const isHostListReply: (text: string) => boolean = unbuilt;

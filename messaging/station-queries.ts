import {
  type Callsign,
  encodeMessage,
  formatCallsign,
  MAX_MESSAGE_TEXT,
  truncateUtf8,
  utf8Encode,
  utf8Length,
} from '../core';
import { isRecord } from '../foundation/json';
import { t } from '../foundation/locale/language';
import { isFiniteNumber, oneOf } from '../foundation/state/stored-values';

// What other stations can ask this one by a message whose whole text is one word.

export type QueryKind = 'position' | 'status' | 'route' | 'igate';

export const POSITION_QUERY = '?APRSP';

const QUERY_KINDS: ReadonlyMap<string, QueryKind> = new Map([
  [POSITION_QUERY, 'position'],
  ['?APRSS', 'status'],
  ['?APRST', 'route'],
  ['?PING?', 'route'],
  ['?IGATE', 'igate'],
  ['?IGATE?', 'igate'],
]);

export function normalizeQueryText(text: string): string {
  return text.trim().toUpperCase();
}

export function stationQueryKind(text: string): QueryKind | null {
  return QUERY_KINDS.get(normalizeQueryText(text)) ?? null;
}

// ---- Whether to answer.

type QueryDecline = 'other-callsign' | 'off' | 'no-comment' | 'igate-off';

interface AskedQuery {
  readonly kind: QueryKind;
  /** It was sent to the station's callsign, not to one of its other identities. */
  readonly toStation: boolean;
  /** The operator lets the station answer this kind. */
  readonly answering: boolean;
  /** What `statusReport` made of the beacon's comment. */
  readonly status: string | null;
  readonly igateRunning: boolean;
}

/** Why the station doesn't answer; null when it may. */
export function declineQuery({ kind, toStation, answering, status, igateRunning }: AskedQuery): QueryDecline | null {
  if (!toStation) return 'other-callsign';
  if (!answering) return 'off';
  if (kind === 'status' && status === null) return 'no-comment';
  return kind === 'igate' && !igateRunning ? 'igate-off' : null;
}

const ANSWER_EVERY_MS = 30_000;
const SAME_ANSWER_EVERY_MS = 300_000;

/** Keeps the station from filling a shared channel with answers. */
export class StationQueryGate {
  private lastResponseAt = Number.NEGATIVE_INFINITY;
  /** When each sender was last answered each kind of query. */
  private readonly lastBySender = new Map<string, number>();

  /** Asking counts as answering, whatever becomes of the answer. */
  shouldRespond(kind: QueryKind, sender: string, now: number): boolean {
    for (const [key, at] of this.lastBySender) {
      if (now - at >= SAME_ANSWER_EVERY_MS) this.lastBySender.delete(key);
    }
    const key = `${kind} ${sender}`;
    if (now - this.lastResponseAt < ANSWER_EVERY_MS || this.lastBySender.has(key)) return false;
    this.lastBySender.set(key, now);
    this.lastResponseAt = now;
    return true;
  }
}

// ---- The answers, as payloads.

const MAX_STATUS_TEXT = 62;

/** The station's status out of its beacon's comment; null when nothing of it can be sent. */
export function statusReport(comment: string): string | null {
  const text = comment
    .replace(/[\r\n]+/g, ' ')
    .replace(/[|~\x00-\x1f\x7f]/g, '')
    .trim();
  return text === '' ? null : `>${utf8Encode(truncateUtf8(text, MAX_STATUS_TEXT).trimEnd())}`;
}

/** Tells a station the way that its query took, as far as it fits into one message. */
export function routeReply(addressee: Callsign, header: string): string {
  let text = header;
  while (utf8Length(text) > MAX_MESSAGE_TEXT && text.includes(',')) text = text.slice(0, text.lastIndexOf(','));
  return encodeMessage({ addressee: formatCallsign(addressee), text });
}

/** How many messages the IGate sent by radio and how many stations it hears there. */
export function igateCapabilities({ messages, local }: { readonly messages: number; readonly local: number }): string {
  return `<IGATE,MSG_CNT=${messages},LOC_CNT=${local}`;
}

// ---- The log that the user reads.

const OUTCOMES = ['answered', 'rate-limited', 'failed', 'other-callsign', 'off', 'no-comment', 'igate-off'] as const;
const QUERY_LOG_CAP = 50;

export interface QueryRecord {
  readonly from: string;
  /** The callsign that it was addressed to. */
  readonly own: string;
  readonly query: string;
  readonly at: number;
  readonly outcome: (typeof OUTCOMES)[number];
  /** Why an answer failed. */
  readonly detail?: string;
}

/** The newest record stands first. */
export function appendQueryRecord(log: readonly QueryRecord[], record: QueryRecord): readonly QueryRecord[] {
  return [record, ...log].slice(0, QUERY_LOG_CAP);
}

/** The stored log without what is no record. */
export function sanitizeQueryLog(stored: unknown): readonly QueryRecord[] {
  if (!Array.isArray(stored)) return [];
  return stored.flatMap((entry) => storedRecord(entry) ?? []).slice(0, QUERY_LOG_CAP);
}

/** What became of a query, for the user; null for an outcome that only a newer station knows. */
export function queryOutcomeLabel({ outcome, query, own, detail }: QueryRecord): string | null {
  switch (outcome) {
    case 'answered':
      return t(stationQueryKind(query) === 'position' ? 'queries.outcome.answered' : 'queries.outcome.answeredReply');
    case 'off':
      return t('queries.outcome.off');
    case 'rate-limited':
      return t('queries.outcome.rateLimited');
    case 'other-callsign':
      return t('queries.outcome.otherCallsign', { callsign: own });
    case 'no-comment':
      return t('queries.outcome.noComment');
    case 'igate-off':
      return t('queries.outcome.igateOff');
    case 'failed':
      return detail ? t('queries.outcome.failedWhy', { reason: detail }) : t('queries.outcome.failed');
    default:
      return null;
  }
}

function storedRecord(entry: unknown): QueryRecord | null {
  if (!isRecord(entry)) return null;
  // At first there were only queries for the position, and the log didn't say so.
  const { from, own, at, query = POSITION_QUERY, detail } = entry;
  const outcome = oneOf(entry.outcome, OUTCOMES, null);
  if (typeof from !== 'string' || from === '' || typeof own !== 'string') return null;
  if (typeof query !== 'string' || stationQueryKind(query) === null || !isFiniteNumber(at) || !outcome) return null;
  return { from, own, query: normalizeQueryText(query), at, outcome, ...(typeof detail === 'string' && { detail }) };
}

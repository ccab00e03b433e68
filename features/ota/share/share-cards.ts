/*
 * Turns an op into the plain data of a share card: a headline, an upper-case callsign, a shortened
 * comment and a list of figures. A card for a running op has no figures. A finished op goes
 * through completeCardForOp, which flattens its score and counts its contacts, and then through
 * completeCard, which leaves out what is unknown.
 */
import type { OtaHostedOp } from '../bot/history';
import { countedContacts, type OtaSession } from '../bot/session';

/** What a card about an op says. */
export interface OtaCardContent {
  readonly kind: 'on-air' | 'complete';
  readonly headline: string;
  readonly callsign: string;
  readonly comment: string | null;
  readonly place: string | null;
  readonly figures: readonly OtaCardFigure[];
}

interface OtaCardFigure {
  readonly label: string;
  readonly value: string;
}

export interface OtaCardLabels {
  readonly onAir: string;
  readonly complete: string;
  readonly qsos: string;
  readonly points: string;
  readonly unanswered: string;
  readonly chasers: string;
}

export interface OtaCardFacts {
  readonly callsign: string;
  readonly comment: string | null;
  readonly place: string | null;
  readonly qsos: number | null;
  readonly points: number | null;
  readonly unanswered: number | null;
  /**
   * Zero means nothing to show here: completeCard turns it into null, so the chasers figure is
   * left out.
   */
  readonly contacts: number;
  readonly distance: OtaCardFigure | null;
}

/** Invites chasers while the op is on the air. */
export function onAirCard(
  { comment }: Pick<OtaSession, 'comment'>,
  callsign: string,
  labels: OtaCardLabels,
  place: string | null = null,
): OtaCardContent {
  const said = { callsign: callsign.toUpperCase(), comment: shortComment(comment), place };
  return { kind: 'on-air', headline: labels.onAir, ...said, figures: [] };
}

/** Tells how the op went. */
export function completeCard(facts: OtaCardFacts, labels: OtaCardLabels): OtaCardContent {
  const { callsign, comment, place, qsos, points, unanswered, contacts, distance } = facts;
  // Gives a list of one or none, so that spreading it drops an unknown figure without a gap. Only
  // null is unknown: 0 qsos still show as "0".
  const figure = (label: string, value: number | null) => (value === null ? [] : [{ label, value: String(value) }]);
  return {
    kind: 'complete',
    headline: labels.complete,
    callsign: callsign.toUpperCase(),
    comment: shortComment(comment ?? ''),
    place,
    figures: [
      ...figure(labels.qsos, qsos),
      ...figure(labels.points, points),
      ...figure(labels.unanswered, unanswered),
      ...figure(labels.chasers, contacts || null),
      ...(distance ? [distance] : []),
    ],
  };
}

export function completeCardForOp(
  { station, comment, from, score, contacts }: OtaHostedOp,
  callsign: string,
  labels: OtaCardLabels,
  distance: OtaCardFigure | null = null,
): OtaCardContent {
  const facts = {
    callsign: station ?? callsign,
    comment,
    place: from,
    qsos: score?.qsos ?? null,
    points: score?.points ?? null,
    unanswered: score?.unanswered ?? null,
    contacts: countedContacts(contacts).length,
    distance,
  };
  return completeCard(facts, labels);
}

const COMMENT_LENGTH = 120;

/**
 * Trims first, so a comment of blanks becomes null. One of 121 characters is cut to 119 plus the
 * ellipsis, which keeps it within 120.
 */
function shortComment(comment: string): string | null {
  const text = comment.trim();
  if (text.length <= COMMENT_LENGTH) return text || null;
  return `${text.slice(0, COMMENT_LENGTH - 1).trimEnd()}…`;
}

export function otaCardFileName({ callsign }: Pick<OtaCardContent, 'callsign'>, time: number): string {
  // A slash is dropped too: "AB1C/P" gives "AB1CP".
  const name = callsign.replace(/[^A-Z0-9-]/gi, '') || 'STATION';
  // The day is the UTC one, which can differ from the local day around midnight.
  return `${name}-ota-${new Date(time).toISOString().slice(0, 'yyyy-mm-dd'.length)}.png`;
}

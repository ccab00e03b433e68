/*
 * Describes what a share card says as ready-made strings, so the drawing code needs no knowledge
 * of ops, sessions or languages. Labels come in from the caller, and an OtaCardContent goes on to
 * the picture and its file name.
 */
import type { OtaHostedOp } from './history';
import type { OtaSession } from './session';
import { unbuilt } from './unbuilt';

/** What a card about an op says. */
export interface OtaCardContent {
  readonly kind: 'on-air' | 'complete';
  readonly headline: string;
  readonly callsign: string;
  /**
   * Null leaves the comment out; an empty string still puts a text with its margin there.
   */
  readonly comment: string | null;
  /**
   * Left out of the headline row when null or empty.
   */
  readonly place: string | null;
  readonly figures: readonly OtaCardFigure[];
}

export interface OtaCardFigure {
  /**
   * Doubles as the React key in OtaShareCard, so it has to be unique within a card.
   */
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
  readonly contacts: number;
  readonly distance: OtaCardFigure | null;
}

export const onAirCard: (
  session: Pick<OtaSession, 'comment'>,
  callsign: string,
  labels: OtaCardLabels,
  place?: string | null,
) => OtaCardContent = unbuilt;
export const completeCard: (facts: OtaCardFacts, labels: OtaCardLabels) => OtaCardContent = unbuilt;
export const completeCardForOp: (
  op: OtaHostedOp,
  callsign: string,
  labels: OtaCardLabels,
  distance?: OtaCardFigure | null,
) => OtaCardContent = unbuilt;
export const otaCardFileName: (card: OtaCardContent, time: number) => string = unbuilt;

/*
 * Sets down the limits, row types and call signatures for the record figures. Each function
 * constant is bound to the one imported `unbuilt`, so the explicit type on each is what callers
 * are checked against.
 */
import type { OtaOpPoints, OtaPointsLog, OtaProfile, OtaRecentQso, OtaScore } from './site-pages';
import { unbuilt } from './unbuilt';

export const RECORD_CHART_DAYS = 30;
export const RECORD_RECENT_MAX = 12;
export const RECORD_COUNTRIES_NAMED = 4;

export interface OtaRecordTotal {
  readonly key: 'points' | 'qsos' | 'opsHosted' | 'hostsChased' | 'stations' | 'countries';
  readonly value: number;
}

/**
 * Everything here is text, ranks included, so rows can't be sorted by rank without going back to
 * the scores.
 */
export interface OtaStandingRow {
  readonly key: string;
  readonly measure: string;
  /** Ranks as texts. */
  readonly month: string;
  readonly year: string;
  readonly allTime: string;
}

export interface OtaDayPoints {
  readonly day: string;
  readonly host: number;
  readonly chase: number;
  readonly total: number;
}

/**
 * The counts are always present, but `bestOp` may be null and needs a check before use.
 */
export interface OtaMonthFirsts {
  readonly newCountries: number;
  readonly countryNames: readonly string[];
  readonly moreCountries: number;
  readonly newStations: number;
  readonly bestOp: OtaOpPoints | null;
}

/**
 * Passed in by the caller, which leaves the choice of time zone outside these signatures.
 */
type DayOf = (time: number) => string;

/**
 * `unbuilt` has to be assignable to every signature from here on, or the constants don't compile.
 */
export const thousands: (value: number | null) => string = unbuilt;
export const rankText: (rank: number | null) => string = unbuilt;
export const recordTotals: (profile: OtaProfile | null, log: OtaPointsLog | null) => readonly OtaRecordTotal[] =
  unbuilt;
export const standingRows: (scoreboard: readonly OtaScore[]) => readonly OtaStandingRow[] = unbuilt;
export const lastDays: (today: string, count?: number) => readonly string[] = unbuilt;
/**
 * The null in the result has to be handled before it is compared with a day.
 */
export const coveredFrom: (log: OtaPointsLog, dayOf: DayOf) => string | null = unbuilt;
export const pointsByDay: (log: OtaPointsLog | null, days: readonly string[], dayOf: DayOf) => readonly OtaDayPoints[] =
  unbuilt;
export const bestDay: (rows: readonly OtaDayPoints[]) => OtaDayPoints | null = unbuilt;
export const pointsTotal: (rows: readonly OtaDayPoints[]) => number = unbuilt;
export const recentQsos: (rows: readonly OtaRecentQso[], max?: number) => readonly OtaRecentQso[] = unbuilt;
export const safeLink: (url: string | null) => string | null = unbuilt;
export const monthOf: (day: string) => string = unbuilt;
/**
 * `month` is a text and `monthStart` a time; both have to describe the same month.
 */
export const firstsThisMonth: (
  log: OtaPointsLog | null,
  month: string,
  monthStart: number,
  dayOf: DayOf,
) => OtaMonthFirsts | null = unbuilt;
export const hasFirsts: (firsts: OtaMonthFirsts | null) => boolean = unbuilt;

/*
 * Turns the profile, the points log and the recent contacts into rows and texts that a screen can
 * show. The functions are pure: "today", the start of the month and the mapping from time to day
 * come from the caller, who must use the same local days for all of them. Null stands for "not
 * known" throughout and is kept apart from zero. For the chart, `lastDays` gives the days,
 * `pointsByDay` fills them, and `bestDay` and `pointsTotal` read the rows.
 */
import { groupedNumber } from '../../../foundation/locale/format-measure';
import { addDays } from '../../../storage/statistics/local-days';
import type { OtaOpPoints, OtaPointsLog, OtaProfile, OtaRecentQso, OtaScore } from '../site/site-pages';

/**
 * The hook that fetches the log counts back by this number too, so a longer chart also asks for an
 * older log.
 */
export const RECORD_CHART_DAYS = 30;
const RECORD_RECENT_MAX = 12;
const RECORD_COUNTRIES_NAMED = 4;

export interface OtaRecordTotal {
  readonly key: 'points' | 'qsos' | 'opsHosted' | 'hostsChased' | 'stations' | 'countries';
  readonly value: number;
}

export interface OtaStandingRow {
  /**
   * Holds the place in the scoreboard as well as the measure, so two rows with the same measure
   * still differ.
   */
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

export interface OtaMonthFirsts {
  readonly newCountries: number;
  /**
   * Distinct names in the order in which they first came up, at most `RECORD_COUNTRIES_NAMED` of
   * them.
   */
  readonly countryNames: readonly string[];
  readonly moreCountries: number;
  readonly newStations: number;
  readonly bestOp: OtaOpPoints | null;
}

/** Tells the local day of a time. */
type DayOf = (time: number) => string;

const NO_FIGURE = '–';

export function thousands(value: number | null): string {
  return value === null ? NO_FIGURE : groupedNumber(value, 0);
}

/**
 * An unknown rank is the bare dash, without the number sign: 12345 gives "#12,345", null gives
 * "–".
 */
export function rankText(rank: number | null): string {
  return rank === null ? NO_FIGURE : `#${thousands(rank)}`;
}

export function recordTotals(profile: OtaProfile | null, log: OtaPointsLog | null): readonly OtaRecordTotal[] {
  // The order of these entries is the order of the totals. The profile goes first and the log
  // fills in; `??` lets a profile's 0 stand, where `||` would pass on to the log.
  const figures: Readonly<Record<OtaRecordTotal['key'], number | null | undefined>> = {
    points: profile?.points ?? log?.points,
    qsos: profile?.qsos ?? log?.qsos,
    opsHosted: profile?.hostedOps ?? log?.opsHosted,
    hostsChased: log?.allTime?.hostsChased,
    stations: log?.allTime?.stations,
    countries: log?.allTime?.countries,
  };
  const keys = Object.keys(figures) as OtaRecordTotal['key'][];
  return keys.flatMap((key) => {
    const value = figures[key] ?? null;
    return value === null ? [] : [{ key, value }];
  });
}

export function standingRows(scoreboard: readonly OtaScore[]): readonly OtaStandingRow[] {
  return scoreboard.map(({ measure, month, year, allTime }, place) => ({
    key: `${place}:${measure}`,
    measure,
    month: rankText(month.rank),
    year: rankText(year.rank),
    allTime: rankText(allTime.rank),
  }));
}

/** The days up to today, oldest first. */
export function lastDays(today: string, count = RECORD_CHART_DAYS): readonly string[] {
  // With a count of 5 the offsets run from -4 to 0, so today is included and comes last.
  return Array.from({ length: count }, (_, index) => addDays(today, index + 1 - count));
}

/** Before its first day a log says nothing, which isn't the same as no points. */
function coveredFrom({ complete, since, log }: OtaPointsLog, dayOf: DayOf): string | null {
  // A complete log vouches for every day since its start, even when it holds no contacts.
  if (complete) return dayOf(since);
  // Otherwise only the earliest contact shows how far back the log goes, whatever its order. The
  // check for an empty log keeps Infinity from reaching `dayOf`.
  return log.length === 0 ? null : dayOf(log.reduce((first, { at }) => Math.min(first, at), Number.POSITIVE_INFINITY));
}

export function pointsByDay(log: OtaPointsLog | null, days: readonly string[], dayOf: DayOf): readonly OtaDayPoints[] {
  const from = log && coveredFrom(log, dayOf);
  if (!log || from === null) return [];
  // Days are compared as texts, which works because yyyy-mm-dd sorts by date. Each covered day
  // starts at zero, so quiet days keep their row, and the Map keeps the order of `days`.
  const sums = new Map(days.filter((day) => day >= from).map((day) => [day, { host: 0, chase: 0 }]));
  for (const { at, role, points } of log.log) {
    // Contacts on days that aren't charted find no sum and are skipped.
    const sum = sums.get(dayOf(at));
    if (sum) sum[role === 'host' ? 'host' : 'chase'] += points;
  }
  return [...sums].map(([day, { host, chase }]) => ({ day, host, chase, total: host + chase }));
}

/**
 * Null when no day has more than 0 points; on a tie the earlier row wins.
 */
export function bestDay(rows: readonly OtaDayPoints[]): OtaDayPoints | null {
  return mostOf(rows, ({ total }) => total);
}

export function pointsTotal(rows: readonly OtaDayPoints[]): number {
  return rows.reduce((sum, { total }) => sum + total, 0);
}

/** Newest first; those without a time last. */
export function recentQsos(rows: readonly OtaRecentQso[], max = RECORD_RECENT_MAX): readonly OtaRecentQso[] {
  // `filter` has made a new array, so sorting in place leaves the caller's rows alone. It also
  // makes the `!` hold.
  const dated = rows.filter(({ at }) => at !== null).sort((a, b) => b.at! - a.at!);
  // The cut comes after joining, so undated rows only get the places that dated ones leave.
  return [...dated, ...rows.filter(({ at }) => at === null)].slice(0, max);
}

/** Addresses come from the site; only those that can be opened safely are tapped. */
export function safeLink(url: string | null): string | null {
  // The whole text must be https and free of whitespace; the scheme may be in capitals, and the
  // address is returned unchanged.
  return url !== null && /^https:\/\/\S+$/i.test(url) ? url : null;
}

export function monthOf(day: string): string {
  return day.slice(0, 'yyyy-mm'.length);
}

/** What was new this month; null where the log doesn't reach back to its first day. */
export function firstsThisMonth(
  log: OtaPointsLog | null,
  month: string,
  monthStart: number,
  dayOf: DayOf,
): OtaMonthFirsts | null {
  // A log that starts exactly at the start of the month still covers it.
  if (!log?.complete || log.since > monthStart) return null;
  // Oldest first matters below: it decides which countries are named and which op wins a tie.
  const ofMonth = <Entry extends { readonly at: number }>(entries: readonly Entry[]) =>
    entries.filter(({ at }) => monthOf(dayOf(at)) === month).sort((a, b) => a.at - b.at);
  const contacts = ofMonth(log.log);
  const fresh = contacts.filter(({ newCountry }) => newCountry);
  const countries = new Set(fresh.flatMap(({ country }) => country ?? []));
  const countryNames = [...countries].slice(0, RECORD_COUNTRIES_NAMED);
  // An op without contacts and points can't be the best, so a month of such ops has none.
  const ops = ofMonth(log.ops).filter(({ qsos, points }) => qsos > 0 || points > 0);
  // `bestOp` is sought from negative infinity, since an op with contacts but 0 points may still
  // win; the default bound of 0 would rule it out.
  return {
    newCountries: fresh.length,
    countryNames,
    moreCountries: fresh.length - countryNames.length,
    newStations: contacts.filter(({ newStation }) => newStation).length,
    bestOp: mostOf(ops, ({ points }) => points, Number.NEGATIVE_INFINITY),
  };
}

export function hasFirsts(firsts: OtaMonthFirsts | null): boolean {
  return firsts !== null && (firsts.newCountries > 0 || firsts.newStations > 0 || firsts.bestOp !== null);
}

/** The first of those with the most, if that is more than `above`. */
function mostOf<Row>(rows: readonly Row[], count: (row: Row) => number, above = 0): Row | null {
  let most = above;
  let best: Row | null = null;
  for (const row of rows) {
    // `<=` keeps the earlier row when a later one only equals it.
    if (count(row) <= most) continue;
    most = count(row);
    best = row;
  }
  return best;
}

/*
 * Turns a station's points log into the figures that dashboards show. Contacts and ops are picked
 * by local day and go through one counting function, so totals and daily bars follow the same
 * rules; for all time, figures that the site counted itself replace those counted here. A log that
 * is null gives zeros. Nothing here fetches or keeps a log: the code only works out the callsign
 * and the start time to ask with.
 */
import { addDays, dayStart, localDay } from '../../../storage/statistics/local-days';
import type { DayValue } from '../../dashboard/periods';
import type { OtaMetric } from '../../dashboard/tile-specs';
import { baseOf } from '../bot/calls';
import type { OtaContactPoints, OtaOpPoints, OtaPointsLog } from './site-pages';

/** The points log as screens hold it; `useOtaPoints` keeps it new. */
export type OtaPointsFeed =
  | { readonly state: 'ready'; readonly log: OtaPointsLog }
  /** With what was fetched before, if anything was. */
  | { readonly state: 'unreachable'; readonly log: OtaPointsLog | null }
  /** "no-call" while the station has no callsign that the site could know. */
  | { readonly state: 'waiting' | 'no-call' | 'not-found'; readonly log: null };

export const OTA_FEED_WAITING: OtaPointsFeed = { state: 'waiting', log: null };
export const OTA_POINTS_MAX_AGE_MS = 600_000;

const LEAST_DAYS = 30;

/** The callsign by which the site knows a station, or null. */
export function otaCall(callsign: string): string | null {
  // The pattern turns away what baseOf leaves in: "K0" is too short and "K0ABC/P" has a slash, so
  // both give null, while "k0abc-7" gives "K0ABC".
  const call = baseOf(callsign);
  return /^[A-Z0-9]{3,9}$/.test(call) && call !== 'N0CALL' ? call : null;
}

/** From when on the log is needed for bars that begin on that day. */
export function otaPointsSince(firstBarDay: string, today: string): number {
  // Day texts sort by date, so the first is the earlier day. For today 2031-03-29, bars from
  // 2031-03-23 still give 2031-02-28, 29 days back; bars from before that day win. The default
  // only satisfies the type, as the list has two entries.
  const [first = today] = [firstBarDay, addDays(today, 1 - LEAST_DAYS)].sort();
  return dayStart(first);
}

type OtaFigures = Readonly<Record<OtaMetric, number>>;

/** The figures of some days, or of all time, for which the site has counted what the log may no longer hold. */
export function otaTotals(log: OtaPointsLog | null, from: string | undefined, to: string): OtaFigures {
  if (!log) return tally([], []);
  const isIn = ({ at }: { readonly at: number }) => {
    const day = localDay(at);
    return (from === undefined || day >= from) && day <= to;
  };
  const figures = tally(log.log.filter(isIn), log.ops.filter(isIn));
  // The site's own totals cover all time, so they must not get into a range of days.
  if (from !== undefined) return figures;
  // Null means that the site gave no such figure, and the count from the log stands. New stations
  // and new countries are counted from the log in either case.
  const { points, qsos, opsHosted, allTime } = log;
  return {
    ...figures,
    otaPoints: points ?? figures.otaPoints,
    otaQsos: qsos ?? figures.otaQsos,
    otaOps: opsHosted ?? figures.otaOps,
    ...(allTime && {
      otaPointsHost: allTime.pointsHost,
      otaPointsChase: allTime.pointsChase,
      otaChases: allTime.chases,
      otaHostsChased: allTime.hostsChased,
      otaOpQsos: allTime.hosted,
      otaHosted: allTime.hosted,
      otaChasers: allTime.chasers,
      otaStations: allTime.stations,
      otaCountries: allTime.countries,
    }),
  };
}

/**
 * Tallies each day once; the function it returns only picks a metric, so asking for several needs
 * no new count.
 */
export function otaDaySeries(
  log: OtaPointsLog | null,
  from: string,
  to: string,
): (metric: OtaMetric) => readonly DayValue[] {
  const contacts = byDay(log?.log ?? []);
  const ops = byDay(log?.ops ?? []);
  const days: { readonly day: string; readonly figures: OtaFigures }[] = [];
  // Days without entries are pushed too, with zeros, so the bars have no gaps. A `from` after `to`
  // gives an empty series.
  for (let day = from; day <= to; day = addDays(day, 1)) {
    days.push({ day, figures: tally(contacts.get(day) ?? [], ops.get(day) ?? []) });
  }
  return (metric) => days.map(({ day, figures }) => ({ day, value: figures[metric] }));
}

function byDay<Entry extends { readonly at: number }>(
  entries: readonly Entry[],
): ReadonlyMap<string, readonly Entry[]> {
  const days = new Map<string, Entry[]>();
  for (const entry of entries) {
    const day = localDay(entry.at);
    const known = days.get(day);
    if (known) known.push(entry);
    else days.set(day, [entry]);
  }
  return days;
}

/**
 * A station met in both roles counts once in otaStations, but also once each in otaHostsChased and
 * otaChasers.
 */
function tally(contacts: readonly OtaContactPoints[], ops: readonly OtaOpPoints[]): OtaFigures {
  const hosted = contacts.filter(({ role }) => role === 'host');
  const chased = contacts.filter(({ role }) => role === 'chaser');
  return {
    otaPoints: sum(contacts, ({ points }) => points),
    otaQsos: contacts.length,
    otaPointsHost: sum(hosted, ({ points }) => points),
    otaPointsChase: sum(chased, ({ points }) => points),
    otaChases: chased.length,
    otaHostsChased: different(chased, ({ other }) => other),
    otaOps: ops.length,
    otaOpQsos: sum(ops, ({ qsos }) => qsos),
    otaHosted: hosted.length,
    otaChasers: different(hosted, ({ other }) => other),
    otaStations: different(contacts, ({ other }) => other),
    otaNewStations: contacts.filter(({ newStation }) => newStation).length,
    otaCountries: different(contacts, ({ country }) => country),
    otaNewCountries: contacts.filter(({ newCountry }) => newCountry).length,
  };
}

function sum<Entry>(entries: readonly Entry[], value: (entry: Entry) => number): number {
  return entries.reduce((total, entry) => total + value(entry), 0);
}

/**
 * Null names are dropped, so a contact without a country adds none.
 */
function different(entries: readonly OtaContactPoints[], name: (entry: OtaContactPoints) => string | null): number {
  return new Set(entries.map(name).filter((value) => value !== null)).size;
}

import type { DayValue } from '../dashboard/periods';
import type { OtaMetric } from '../dashboard/tile-specs';
import type { OtaPointsLog } from './site-pages';
import { unbuilt } from './unbuilt';

/** The points log as screens hold it; `useOtaPoints` keeps it new. */
export interface OtaPointsFeed {
  /** "no-call" while the station has no callsign that the site could know. */
  readonly state: 'waiting' | 'no-call' | 'ready' | 'not-found' | 'unreachable';
  readonly log: OtaPointsLog | null;
}

export const OTA_FEED_WAITING: OtaPointsFeed = { state: 'waiting', log: null };
export const OTA_POINTS_MAX_AGE_MS = 600_000;

/** The callsign by which the site knows a station, or null. */
export const otaCall: (callsign: string) => string | null = unbuilt;
/** From when on the log is needed for bars that begin on that day. */
export const otaPointsSince: (firstBarDay: string, today: string) => number = unbuilt;
export const otaTotals: (
  log: OtaPointsLog | null,
  from: string | undefined,
  to: string,
) => Readonly<Record<OtaMetric, number>> = unbuilt;
export const otaDaySeries: (
  log: OtaPointsLog | null,
  from: string,
  to: string,
) => Readonly<Record<OtaMetric, readonly DayValue[]>> = unbuilt;

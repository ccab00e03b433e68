import { must, type Of, record, whole } from '../../../foundation/shape';
import { loadState, saveState } from '../../../foundation/state/state-file';
import { TaskQueue } from '../../../foundation/task-queue';
import { isYoungerThan } from '../../../foundation/time/stored-time';
import { timeOfDay } from '../../../foundation/time/timing';
import { addDays, dayStart, localDay } from '../../../storage/statistics/local-days';
import { OTA_FEED_WAITING, OTA_POINTS_MAX_AGE_MS, type OtaPointsFeed, otaCall } from './points-log';
import { fetchOtaPoints } from './site-client';
import { keptPointsLog, type OtaPointsLog } from './site-pages';

/** The station's own copy of the points log, so that only the newest days have to be fetched. */
export type OtaKeptPoints = Of<typeof keptPoints>;
const keptPoints = record({
  /** When it was last brought up to date. */
  readAt: must(whole),
  /** When it was last fetched whole. */
  fullAt: must(whole),
  log: must(keptPointsLog),
});

export type OtaPointsPlan =
  { readonly kind: 'keep' } | { readonly kind: 'fetch'; readonly since: number; readonly full: boolean };

const STATE_FILE = 'dashboard-ota-points.json';
const OTA_POINTS_FULL_EVERY_MS = 86_400_000;
/** Contacts are confirmed, and counted, a while after they were made. */
const OTA_POINTS_OVERLAP_DAYS = 2;

/** What is there without asking anybody. */
export function keptOtaPoints(callsign: string): OtaPointsFeed {
  const call = otaCall(callsign);
  if (call === null) return { state: 'no-call', log: null };
  const kept = keptFor(call);
  return kept ? { state: 'ready', log: kept.log } : OTA_FEED_WAITING;
}

const refreshes = new TaskQueue();

/** The log from a time on. Windows that ask at the same time get what was fetched for the first of them. */
export function refreshOtaPoints(callsign: string, since: number): Promise<OtaPointsFeed> {
  return refreshes.run(() => bringUpToDate(callsign, since, timeOfDay()));
}

async function bringUpToDate(callsign: string, since: number, now: number): Promise<OtaPointsFeed> {
  const call = otaCall(callsign);
  if (call === null) return { state: 'no-call', log: null };
  const kept = keptFor(call);
  const plan = planOtaPoints(kept, since, now);
  if (kept && plan.kind === 'keep') return { state: 'ready', log: kept.log };
  const answer = await fetchOtaPoints(call, plan.kind === 'fetch' ? plan.since : since);
  if (answer.kind === 'not-found') return { state: 'not-found', log: null };
  if (answer.kind === 'failed') return { state: 'unreachable', log: kept?.log ?? null };
  const isTopUp = plan.kind === 'fetch' && !plan.full;
  const merged = mergeOtaPoints(isTopUp ? kept : null, answer.page.page, now);
  saveState(STATE_FILE, merged);
  return { state: 'ready', log: merged.log };
}

function keptFor(call: string): OtaKeptPoints | null {
  const kept = loadState(STATE_FILE, keptPoints);
  return kept?.log.call === call ? kept : null;
}

export function planOtaPoints(kept: OtaKeptPoints | null, since: number, now: number): OtaPointsPlan {
  const isWhole = kept?.log.complete && kept.log.countriesComplete && kept.log.since <= since;
  if (!kept || !isWhole || !isYoungerThan(OTA_POINTS_FULL_EVERY_MS, kept.fullAt, now))
    return { kind: 'fetch', since, full: true };
  if (isYoungerThan(OTA_POINTS_MAX_AGE_MS, kept.readAt, now)) return { kind: 'keep' };
  const newest = dayStart(addDays(localDay(kept.readAt), -OTA_POINTS_OVERLAP_DAYS));
  return { kind: 'fetch', since: Math.max(since, newest), full: false };
}

/** Puts the newest days in the place of those that were kept. Without a kept copy, the log stands for itself. */
export function mergeOtaPoints(kept: OtaKeptPoints | null, fetched: OtaPointsLog, now: number): OtaKeptPoints {
  if (kept?.log.call !== fetched.call) return { readAt: now, fullAt: now, log: fetched };
  const isOlder = ({ at }: { readonly at: number }) => at < fetched.since;
  const log = {
    ...fetched,
    since: Math.min(fetched.since, kept.log.since),
    complete: fetched.complete && kept.log.complete,
    log: [...fetched.log, ...kept.log.log.filter(isOlder)],
    ops: [...fetched.ops, ...kept.log.ops.filter(isOlder)],
  };
  return { readAt: now, fullAt: kept.fullAt, log };
}

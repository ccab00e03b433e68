import { isFiniteNumber } from '../../../foundation/state/stored-values';
import type { IssPass } from './iss-pass';

/** Which passes the operator wants to be told of. */
export interface IssAlertSettings {
  readonly enabled: boolean;
  /** Degrees that the peak has to reach. */
  readonly minElevation: number;
  /** The daily window in minutes of the local day; equal ends stand for the whole day. */
  readonly fromMinute: number;
  readonly untilMinute: number;
  /** Rise times of single passes that were picked: they are told of whatever the rest says. */
  readonly picks: readonly number[];
}

/** Orbit elements get better by the day, so a picked pass rises a little earlier or later than it was picked. */
export const PICK_TOLERANCE_MS = 180_000;
const PICK_KEPT_MS = 3_600_000;

export const ISS_ALERT_ELEVATIONS: readonly number[] = [10, 20, 30, 45];
/** Minutes before the rise. */
export const ISS_ALERT_LEADS: readonly number[] = [2, 5, 10, 15, 30];
const ISS_ALERT_LEAD_MAX = 180;
export const ISS_ALERT_DEFAULT_LEADS: readonly number[] = [5];

export function passesToAlert(passes: readonly IssPass[], settings: IssAlertSettings, now: number): readonly IssPass[] {
  const picks = prunePicks(settings.picks, now);
  const { enabled, minElevation, fromMinute, untilMinute } = settings;
  const isWanted = (pass: IssPass) =>
    enabled && pass.maxElevation >= minElevation && withinWindow(minuteOfDay(pass.riseAt), fromMinute, untilMinute);
  return passes.filter((pass) => pass.riseAt > now && (isPicked(picks, pass) || isWanted(pass)));
}

export function prunePicks(picks: readonly number[], now: number): readonly number[] {
  return picks.filter((pick) => pick + PICK_KEPT_MS > now);
}

export function isPicked(picks: readonly number[], pass: IssPass): boolean {
  return picks.some((pick) => isPickOf(pick, pass));
}

export function togglePick(picks: readonly number[], pass: IssPass, now: number): readonly number[] {
  const kept = prunePicks(picks, now);
  if (isPicked(kept, pass)) return kept.filter((pick) => !isPickOf(pick, pass));
  return [...kept, pass.riseAt].sort((a, b) => a - b);
}

function isPickOf(pick: number, pass: IssPass): boolean {
  return Math.abs(pick - pass.riseAt) <= PICK_TOLERANCE_MS;
}

export interface PassDay {
  /** Local midnight. */
  readonly dayStart: number;
  readonly passes: readonly IssPass[];
}

/** Passes in the order of time, by the local day on which they rise. */
export function groupPassesByDay(passes: readonly IssPass[]): readonly PassDay[] {
  const days = new Map<number, IssPass[]>();
  for (const pass of passes) {
    const dayStart = new Date(pass.riseAt).setHours(0, 0, 0, 0);
    const day = days.get(dayStart);
    if (day) day.push(pass);
    else days.set(dayStart, [pass]);
  }
  return [...days].map(([dayStart, risen]) => ({ dayStart, passes: risen }));
}

/** The minutes before a pass at which the operator is told, largest first and never none. Older versions kept one. */
export function normalizeAlertLeads(stored: unknown, olderLead?: unknown): readonly number[] {
  const leads: readonly unknown[] = Array.isArray(stored) ? stored : [olderLead];
  const minutes = leads
    .filter(isFiniteNumber)
    .map((lead) => Math.min(ISS_ALERT_LEAD_MAX, Math.max(1, Math.round(lead))));
  return minutes.length === 0 ? [...ISS_ALERT_DEFAULT_LEADS] : [...new Set(minutes)].sort((a, b) => b - a);
}

/** The last lead can't be taken away. */
export function toggleAlertLead(leads: readonly number[], lead: number): readonly number[] {
  if (!leads.includes(lead)) return normalizeAlertLeads([...leads, lead]);
  return leads.length === 1 ? [...leads] : leads.filter((other) => other !== lead);
}

export function minuteOfDay(time: number): number {
  const local = new Date(time);
  return local.getHours() * 60 + local.getMinutes();
}

/** Whether a minute lies in a daily window, which may run across midnight. */
export function withinWindow(minute: number, fromMinute: number, untilMinute: number): boolean {
  if (fromMinute === untilMinute) return true;
  const isAfterStart = minute >= fromMinute;
  const isBeforeEnd = minute < untilMinute;
  return fromMinute < untilMinute ? isAfterStart && isBeforeEnd : isAfterStart || isBeforeEnd;
}

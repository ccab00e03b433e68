import { HOUR_MS } from '../../../foundation/time/durations';
import { splitCallsign } from '../../../storage';
import type { MobileAlertPrefs, MobileApproach } from './mobile-approach';
import { assessApproach, type MobileCandidate, type OwnReference } from './mobile-approach';

/** A station has to have been away for this long before it is announced again. */
const ENCOUNTER_GAP_MS = 1_200_000;
const ENCOUNTER_KEPT_MS = 4_800_000;
const MAX_ALERTS_PER_HOUR = 6;

/** A station that came near, so that nobody is told of it twice. */
export interface MobileEncounter {
  readonly callsign: string;
  /** 0 for one that came when enough others had been announced. */
  readonly alertedAt: number;
  readonly lastQualifiedAt: number;
}

interface MobileSweep {
  /** Those within range first, then those that will be, each the nearest first. */
  readonly approaching: readonly MobileApproach[];
  /** Those to announce. */
  readonly alerts: readonly MobileApproach[];
  readonly encounters: readonly MobileEncounter[];
}

interface SweepInput {
  readonly own: OwnReference;
  readonly candidates: readonly MobileCandidate[];
  readonly prefs: MobileAlertPrefs;
  readonly encounters: readonly MobileEncounter[];
  readonly now: number;
  /** Calls, with or without an SSID, in capitals. */
  readonly excluded: ReadonlySet<string>;
}

export function sweepMobiles({ own, candidates, prefs, encounters, now, excluded }: SweepInput): MobileSweep {
  const approaching = candidates
    .filter(({ callsign }) => !excluded.has(callsign.toUpperCase()) && !excluded.has(splitCallsign(callsign).call))
    .flatMap((candidate) => assessApproach(own, candidate, prefs, now) ?? [])
    .sort(bySoonest);

  // A time that is still to come was left by a clock that was ahead: the further off it is, the less it says.
  const msFromNow = (at: number) => Math.abs(now - at);
  // Whoever never left is no new visitor, however long ago that one was announced.
  const isKnown = ({ alertedAt, lastQualifiedAt }: MobileEncounter) =>
    msFromNow(alertedAt) <= ENCOUNTER_KEPT_MS || (alertedAt > 0 && msFromNow(lastQualifiedAt) < ENCOUNTER_GAP_MS);
  const known = new Map(encounters.filter(isKnown).map((one) => [one.callsign, one]));
  let alertsThisHour = [...known.values()].filter(({ alertedAt }) => msFromNow(alertedAt) <= HOUR_MS).length;
  const alerts = approaching.filter((approach) => {
    const callsign = approach.callsign.toUpperCase();
    const before = known.get(callsign);
    const isStillHere = before !== undefined && msFromNow(before.lastQualifiedAt) < ENCOUNTER_GAP_MS;
    const isAnnounced = !isStillHere && alertsThisHour < MAX_ALERTS_PER_HOUR;
    if (isAnnounced) alertsThisHour++;
    known.set(callsign, { callsign, alertedAt: isAnnounced ? now : (before?.alertedAt ?? 0), lastQualifiedAt: now });
    return isAnnounced;
  });
  return { approaching, alerts, encounters: [...known.values()] };
}

function bySoonest(a: MobileApproach, b: MobileApproach): number {
  if (a.kind !== b.kind) return a.kind === 'inRange' ? -1 : 1;
  return a.kind === 'inRange' ? a.distanceKm - b.distanceKm : (a.enteringInMs ?? 0) - (b.enteringInMs ?? 0);
}

/** The encounters in a stored value, whatever that is. */
export function sanitizeEncounters(stored: unknown): readonly MobileEncounter[] {
  if (!Array.isArray(stored)) return [];
  return stored.flatMap((entry: unknown) => {
    if (typeof entry !== 'object' || entry === null) return [];
    const { callsign, alertedAt, lastQualifiedAt } = entry as Partial<Record<keyof MobileEncounter, unknown>>;
    if (typeof callsign !== 'string' || callsign.trim() === '') return [];
    if (!isTime(alertedAt) || !isTime(lastQualifiedAt)) return [];
    return [{ callsign: callsign.trim().toUpperCase(), alertedAt, lastQualifiedAt }];
  });
}

function isTime(value: unknown): value is number {
  return Number.isFinite(value);
}

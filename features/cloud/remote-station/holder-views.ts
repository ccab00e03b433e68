import type { LeaseStatus, ReportLink, StationReport } from '../../../engine/features/cloud';
import { RELAY_MAX_AGE_MS } from '../../../messaging/relay-ids';

// While another of the user's devices is on the air as the station, this one knows only what the back-end passes on:
// when that device last checked in, and what it said of itself then.

/** Devices check in every two minutes. */
const HOLDER_QUIET_MS = 300_000;
/** For so long a request to beacon may go unanswered. */
const ASK_ANSWER_MS = 45_000;
/** The clocks of two devices differ. */
const ASK_SKEW_MS = 10_000;

type ReportedBeacon = NonNullable<StationReport['beacon']>;

export type HolderRadio =
  | { readonly kind: 'up'; readonly name: string | null }
  | { readonly kind: 'down'; readonly name: string }
  | { readonly kind: 'none' };

/** Null while no other device holds the station. */
export function holderRadio(lease: LeaseStatus): HolderRadio | null {
  if (lease.kind !== 'elsewhere') return null;
  if (!lease.report) return lease.holderHasRf ? { kind: 'up', name: null } : { kind: 'none' };
  const radios = lease.report.links.filter(({ rf }) => rf);
  const radio: ReportLink | undefined = radios.find(({ up }) => up) ?? radios[0];
  return radio ? { kind: radio.up ? 'up' : 'down', name: radio.name } : { kind: 'none' };
}

/** When the device that holds the station last checked in, if that is long ago. */
export function holderQuietSince(lease: LeaseStatus, now: number): number | null {
  const seenAt = lease.kind === 'elsewhere' ? lease.seenAt : null;
  return seenAt !== null && now - seenAt >= HOLDER_QUIET_MS ? seenAt : null;
}

/** The last beacon of the device that holds the station. */
export function holderBeacon(lease: LeaseStatus): ReportedBeacon | null {
  return (lease.kind === 'elsewhere' && lease.report?.beacon) || null;
}

/** What becomes of a message that this device has left to the one that holds the station. */
export type RelayView =
  /** Too old: nobody sends it any more. */
  | { readonly kind: 'expired' }
  /** No other device holds the station, so this one sends it. */
  | { readonly kind: 'here' }
  | { readonly kind: 'uploading' }
  /** The reason is the holder's own, or that it takes no messages. */
  | { readonly kind: 'held'; readonly reason: string }
  | { readonly kind: 'waiting'; readonly quietSince: number | null };

export interface RelayFacts {
  readonly id: string;
  readonly createdAt: number;
  readonly now: number;
  /** It has not reached the account yet. */
  readonly pending: boolean;
  readonly lease: LeaseStatus;
}

export function relayView({ id, createdAt, now, pending, lease }: RelayFacts): RelayView {
  if (now - createdAt > RELAY_MAX_AGE_MS) return { kind: 'expired' };
  if (lease.kind !== 'elsewhere') return { kind: 'here' };
  if (pending) return { kind: 'uploading' };
  const { report } = lease;
  const reason = report?.takesRequests === false ? 'not-taking' : report?.held.find((held) => held.id === id)?.reason;
  return reason === undefined
    ? { kind: 'waiting', quietSince: holderQuietSince(lease, now) }
    : { kind: 'held', reason };
}

/** What has come of asking the device that holds the station to beacon. */
export type BeaconAskView =
  | { readonly kind: 'asked' }
  /** Without a beacon it only says that one went out. */
  | { readonly kind: 'sent'; readonly beacon: ReportedBeacon | null; readonly at: number }
  | { readonly kind: 'failed'; readonly problem: string }
  | { readonly kind: 'silent' }
  /** That device doesn't tell what it does. */
  | { readonly kind: 'unknown' };

export function beaconAskView(askedAt: number, lease: LeaseStatus, now: number): BeaconAskView {
  const isLate = now - askedAt > ASK_ANSWER_MS;
  const report = lease.kind === 'elsewhere' ? lease.report : null;
  if (!report) return { kind: isLate ? 'unknown' : 'asked' };

  const isSince = ({ at }: { readonly at: number }) => at >= askedAt - ASK_SKEW_MS;
  const beacon = report.beacon && isSince(report.beacon) ? report.beacon : null;
  const answer = report.asked && isSince(report.asked) ? report.asked : null;
  if (answer && answer.problem !== null) return { kind: 'failed', problem: answer.problem };
  const at = beacon?.at ?? answer?.at;
  if (at !== undefined) return { kind: 'sent', beacon, at };
  return { kind: isLate ? 'silent' : 'asked' };
}

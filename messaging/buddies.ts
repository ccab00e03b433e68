import { isRecord } from '../foundation/json';
import { isFiniteNumber, oneOf } from '../foundation/state/stored-values';
import { waitUntil } from '../foundation/time/stored-time';
import { splitCallsign } from '../storage';
import { WATCH_TTL_MS } from './watches';

const KINDS = ['host', 'chaser', 'net', 'query', 'pending'] as const;

/**
 * Why a station is listened for: it hosts an activity that the user called, it chases the user's own, it takes part in
 * a net, it was asked for its position, or a message waits for it.
 */
export type BuddyKind = (typeof KINDS)[number];

/** A station whose packets the APRS-IS servers are asked for, for a while. */
export interface Buddy {
  readonly callsign: string;
  readonly expiresAt: number;
  readonly kind: BuddyKind;
  /** The group or net that brought it in. */
  readonly group?: string;
}

/** Servers take only so many callsigns in a filter. */
const MAX_BUDDIES = 20;
const BUDDY_TTL_MS = 7_200_000;
const MAX_NET_PARTICIPANTS = 15;

/** Adds stations, or gives those that are listed already a new reason and a new end. */
export function addBuddies(
  buddies: readonly Buddy[],
  callsigns: readonly string[],
  kind: BuddyKind,
  now: number,
  group?: string,
  lifetimeMs = BUDDY_TTL_MS,
): readonly Buddy[] {
  const listed = new Map(pruneBuddies(buddies, now).map((buddy) => [buddy.callsign, buddy]));
  for (const text of callsigns) {
    const callsign = text.trim().toUpperCase();
    if (callsign === '') continue;
    listed.delete(callsign);
    listed.set(callsign, { callsign, expiresAt: now + lifetimeMs, kind, ...(group && { group }) });
  }
  const all = [...listed.values()];
  return all.length <= MAX_BUDDIES ? all : all.sort((a, b) => a.expiresAt - b.expiresAt).slice(-MAX_BUDDIES);
}

export function pruneBuddies(buddies: readonly Buddy[], now: number): readonly Buddy[] {
  return buddies
    .filter(({ expiresAt }) => expiresAt > now)
    .map((buddy) => {
      const expiresAt = waitUntil(buddy.expiresAt, WATCH_TTL_MS, now);
      return expiresAt === buddy.expiresAt ? buddy : { ...buddy, expiresAt };
    });
}

/** The stored list without what is no buddy. */
export function sanitizeBuddies(stored: unknown): readonly Buddy[] {
  if (!Array.isArray(stored)) return [];
  return stored.flatMap((entry) => storedBuddy(entry) ?? []).slice(0, MAX_BUDDIES);
}

/** The stations of a net that are likely to answer: heard lately, and not the user's own. */
export function recentNetParticipants(
  participants: readonly { readonly callsign: string; readonly last: number }[],
  ownCallsign: string,
  now: number,
): readonly string[] {
  const own = splitCallsign(ownCallsign.trim()).call;
  return participants
    .filter(({ last }) => last > now - BUDDY_TTL_MS)
    .map(({ callsign }) => callsign.trim().toUpperCase())
    .filter((callsign) => own === '' || splitCallsign(callsign).call !== own)
    .slice(0, MAX_NET_PARTICIPANTS);
}

function storedBuddy(entry: unknown): Buddy | null {
  if (!isRecord(entry) || typeof entry.callsign !== 'string' || !isFiniteNumber(entry.expiresAt)) return null;
  const callsign = entry.callsign.trim().toUpperCase();
  const kind = oneOf(entry.kind, KINDS, null);
  if (callsign === '' || kind === null) return null;
  const group = typeof entry.group === 'string' && entry.group !== '' ? { group: entry.group } : {};
  return { callsign, expiresAt: entry.expiresAt, kind, ...group };
}

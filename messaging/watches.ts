import { isRecord } from '../foundation/json';
import { isFiniteNumber } from '../foundation/state/stored-values';
import { waitUntil } from '../foundation/time/stored-time';
import { isRestoredUnsent, type Message, splitCallsign } from '../storage';

/** A failed message that is sent again when its addressee is heard. */
export interface HeardWatch {
  readonly messageId: string;
  readonly threadId: string;
  /** With its SSID: another station of the same operator doesn't answer for this one. */
  readonly peer: string;
  /** The message may only go by radio, so only hearing the peer by radio counts. */
  readonly rfOnly: boolean;
  readonly armedAt: number;
  readonly expiresAt: number;
  /** How many retry cycles ended without an answer. */
  readonly cyclesDone: number;
  /** Null while no cycle is running. */
  readonly cycleStartedAt: number | null;
  readonly holdOffUntil: number;
}

export const WATCH_TTL_MS = 1_209_600_000;
const MAX_CYCLES = 3;
/** The pause before the next cycle, by how many are done. */
const HOLD_OFF_MS: readonly number[] = [0, 3_600_000, 28_800_000];

/** Only a message that this device numbered and sent can be sent again by itself. */
export function canWatch(message: Message): boolean {
  const { direction, origin, state, wireId, kind, threadId } = message;
  return (
    direction === 'out' &&
    origin === null &&
    state === 'failed' &&
    !isRestoredUnsent(message) &&
    wireId !== null &&
    kind !== 'bulletin' &&
    kind !== 'announcement' &&
    !threadId.startsWith('app:') &&
    !threadId.startsWith('email:')
  );
}

/** Whether the QRX service says that it holds messages for this station since then. */
export function caughtByQrx(
  catches: readonly { readonly callsign: string; readonly at: number }[],
  peer: string,
  since: number,
): boolean {
  const { call } = splitCallsign(peer.trim());
  return catches.some(({ callsign, at }) => at >= since && splitCallsign(callsign.trim()).call === call);
}

export function armWatch(
  watches: readonly HeardWatch[],
  message: Pick<HeardWatch, 'messageId' | 'threadId' | 'peer' | 'rfOnly'>,
  now: number,
): readonly HeardWatch[] {
  const watch: HeardWatch = {
    messageId: message.messageId,
    threadId: message.threadId,
    peer: message.peer.trim().toUpperCase(),
    rfOnly: message.rfOnly,
    armedAt: now,
    expiresAt: now + WATCH_TTL_MS,
    cyclesDone: 0,
    cycleStartedAt: null,
    holdOffUntil: now,
  };
  return [...dropWatch(watches, watch.messageId), watch];
}

export function dropWatch(watches: readonly HeardWatch[], messageId: string): readonly HeardWatch[] {
  return watches.filter((watch) => watch.messageId !== messageId);
}

export function watchFor(watches: readonly HeardWatch[], messageId: string): HeardWatch | null {
  return watches.find((watch) => watch.messageId === messageId) ?? null;
}

/** The watches whose message is to be sent now that this station was heard. */
export function readyWatches(
  watches: readonly HeardWatch[],
  heard: { readonly callsign: string; readonly isLocalRF: boolean },
  now: number,
): readonly HeardWatch[] {
  const callsign = heard.callsign.toUpperCase();
  return watches.filter(
    ({ peer, expiresAt, cycleStartedAt, holdOffUntil, rfOnly }) =>
      peer === callsign &&
      expiresAt > now &&
      cycleStartedAt === null &&
      holdOffUntil <= now &&
      (!rfOnly || heard.isLocalRF),
  );
}

export function beginCycle(watches: readonly HeardWatch[], messageId: string, now: number): readonly HeardWatch[] {
  return watches.map((watch) => (watch.messageId === messageId ? { ...watch, cycleStartedAt: now } : watch));
}

interface CycleEnd {
  readonly list: readonly HeardWatch[];
  /** "exhausted" was the last cycle; "unknown" means that nothing waits for this message. */
  readonly verdict: 'resolved' | 'exhausted' | 'waiting' | 'unknown';
}

export function endCycle(
  watches: readonly HeardWatch[],
  messageId: string,
  outcome: 'resolved' | 'failed',
  now: number,
): CycleEnd {
  const watch = watchFor(watches, messageId);
  if (!watch) return { list: watches, verdict: 'unknown' };
  if (outcome === 'resolved') return { list: dropWatch(watches, messageId), verdict: 'resolved' };
  const cyclesDone = watch.cyclesDone + 1;
  const holdOff = HOLD_OFF_MS[cyclesDone];
  if (holdOff === undefined) return { list: dropWatch(watches, messageId), verdict: 'exhausted' };
  const waiting = { ...watch, cyclesDone, cycleStartedAt: null, holdOffUntil: now + holdOff };
  return { list: watches.map((other) => (other === watch ? waiting : other)), verdict: 'waiting' };
}

export function pruneWatches(
  watches: readonly HeardWatch[],
  now: number,
): { readonly list: readonly HeardWatch[]; readonly expired: readonly HeardWatch[] } {
  const expired = watches.filter(({ expiresAt }) => expiresAt <= now);
  return { list: watches.filter(({ expiresAt }) => expiresAt > now).map((watch) => meantNow(watch, now)), expired };
}

function meantNow(watch: HeardWatch, now: number): HeardWatch {
  const expiresAt = waitUntil(watch.expiresAt, WATCH_TTL_MS, now);
  const holdOffUntil = waitUntil(watch.holdOffUntil, Math.max(...HOLD_OFF_MS), now);
  const isMeant = expiresAt === watch.expiresAt && holdOffUntil === watch.holdOffUntil;
  return isMeant ? watch : { ...watch, expiresAt, holdOffUntil };
}

/** What the user is told about a waiting message. */
interface WatchDescription {
  readonly peer: string;
  readonly trying: boolean;
  readonly triesLeft: number;
  /** When the next try may begin; null when it may begin now. */
  readonly holdingUntil: number | null;
  readonly expiresAt: number;
}

export function describeWatch(watch: HeardWatch, now: number): WatchDescription {
  const { peer, expiresAt, cyclesDone, cycleStartedAt, holdOffUntil } = watch;
  const trying = cycleStartedAt !== null;
  return {
    peer,
    trying,
    triesLeft: MAX_CYCLES - cyclesDone,
    holdingUntil: !trying && holdOffUntil > now ? holdOffUntil : null,
    expiresAt,
  };
}

/** The stored list without what is no watch; the first one of a message counts. */
export function sanitizeWatches(stored: unknown): readonly HeardWatch[] {
  if (!Array.isArray(stored)) return [];
  const watches = new Map<string, HeardWatch>();
  for (const entry of stored) {
    const watch = storedWatch(entry);
    if (watch && !watches.has(watch.messageId)) watches.set(watch.messageId, watch);
  }
  return [...watches.values()];
}

function storedWatch(entry: unknown): HeardWatch | null {
  // Earlier versions wrote watches with a "via", which don't hold any more.
  if (!isRecord(entry) || 'via' in entry) return null;
  const { messageId, threadId, peer, rfOnly, armedAt, expiresAt, cyclesDone, holdOffUntil } = entry;
  const cycleStartedAt = entry.cycleStartedAt ?? null;
  if (typeof messageId !== 'string' || messageId === '' || typeof threadId !== 'string' || threadId === '') return null;
  if (typeof peer !== 'string' || peer.trim() === '') return null;
  if (!isFiniteNumber(armedAt) || !isFiniteNumber(expiresAt) || !isFiniteNumber(holdOffUntil)) return null;
  if (!isFiniteNumber(cyclesDone) || cyclesDone < 0) return null;
  if (cycleStartedAt !== null && !isFiniteNumber(cycleStartedAt)) return null;
  return {
    messageId,
    threadId,
    peer: peer.trim().toUpperCase(),
    rfOnly: rfOnly === true,
    armedAt,
    expiresAt,
    cyclesDone: Math.trunc(cyclesDone),
    cycleStartedAt,
    holdOffUntil,
  };
}

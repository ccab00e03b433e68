// Stored times may come from a clock that was wrong, and lie in the future.

/** How long ago that was; what is still to come counts as just now. */
export function ageOf(storedAt: number, now: number): number {
  return Math.max(0, now - storedAt);
}

/**
 * Whether what was fetched or checked then still holds. A time that lies further ahead than that is no reason to wait
 * for it.
 */
export function isYoungerThan(ageMs: number, storedAt: number | null, now: number): boolean {
  return storedAt !== null && Math.abs(now - storedAt) < ageMs;
}

/** Until when to wait, at most for as long as was ever meant: a clock that was ahead has set a later time. */
export function waitUntil(storedUntil: number, longestMs: number, now: number): number {
  return Math.min(storedUntil, now + longestMs);
}

/** How what happens now is dated: after all that is stored beside it, also when a clock that was ahead has dated that. */
export function timeOfNews(now: number, newestStored: number): number {
  return Math.max(now, newestStored + 1);
}

/**
 * How long ago a stored time was. One that is still to come was stored while the clock was wrong, and counts as just
 * now.
 */
export function ageOf(storedAt: number, now: number): number {
  return Math.max(0, now - storedAt);
}

// How stored settings are read: whatever an older version or a damaged file left behind becomes a valid value.

export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

export function numberOr<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  return isFiniteNumber(value) ? value : fallback;
}

export function oneOf<const Kept, const Fallback>(
  value: unknown,
  kept: readonly Kept[],
  fallback: Fallback,
): Kept | Fallback {
  return kept.find((choice) => choice === value) ?? fallback;
}

export function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' ? value : fallback;
}

/** Null for an empty text and for anything else. */
export function filledText(value: unknown): string | null {
  return typeof value === 'string' && value !== '' ? value : null;
}

/** Without the blanks around it; null when nothing is left, or more than may be. */
export function trimmedText(value: unknown, longest: number): string | null {
  const text = typeof value === 'string' ? value.trim() : '';
  return text !== '' && text.length <= longest ? text : null;
}

/** The texts of a list, in order; none out of anything else. */
export function textsOf(value: unknown): readonly string[] {
  return Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];
}

/** The offered value that comes nearest to a number; between two, the first. */
export function nearestOf<Offered extends number>(
  value: unknown,
  offered: readonly Offered[],
  fallback: Offered,
): Offered {
  if (!isFiniteNumber(value)) return fallback;
  return offered.reduce((held, next) => (Math.abs(next - value) < Math.abs(held - value) ? next : held));
}

/** A number rounded and held between two limits. */
export function integerWithin(value: unknown, lowest: number, highest: number, fallback: number): number {
  return isFiniteNumber(value) ? Math.min(highest, Math.max(lowest, Math.round(value))) : fallback;
}

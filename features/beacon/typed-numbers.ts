// Numbers as people type them: a comma or a point, a typographic minus, a letter for the hemisphere.

const DECIMAL = /^[+-]?(?:\d+[.,]?\d*|[.,]\d+)$/;

/** The number that a typed text stands for, or null. */
export function parseDecimal(text: string): number | null {
  const plain = withPlainMinus(text);
  if (!DECIMAL.test(plain)) return null;
  const value = Number(plain.replace(',', '.'));
  return Number.isFinite(value) ? value : null;
}

/** What is kept of a text after typing: tidied where it reads as a number. */
export function normalizeDecimalText(text: string): string {
  const plain = withPlainMinus(text);
  return DECIMAL.test(plain) ? plain.replace(',', '.') : text.trim();
}

/** The number at the head of a stored text ("146.52 MHz"), or NaN. */
export function readStoredDecimal(text: string): number {
  return Number.parseFloat(withPlainMinus(text).replace(',', '.'));
}

export type CoordinateReading =
  | { readonly kind: 'empty' }
  | { readonly kind: 'invalid' }
  /** Degrees, north and east positive. */
  | { readonly kind: 'value'; readonly value: number };

const AXES = {
  latitude: { positive: 'N', negative: 'S', limit: 90 },
  longitude: { positive: 'E', negative: 'W', limit: 180 },
} as const;

export function readCoordinate(text: string, axis: 'latitude' | 'longitude'): CoordinateReading {
  const typed = text.trim().toUpperCase();
  if (typed === '') return { kind: 'empty' };
  const { positive, negative, limit } = AXES[axis];
  const isHemisphere = (letter: string | undefined) => letter === positive || letter === negative;

  let hemisphere = '';
  let size = typed;
  if (isHemisphere(typed.at(-1))) {
    hemisphere = typed.slice(-1);
    size = typed.slice(0, -1).trimEnd();
  } else if (isHemisphere(typed[0])) {
    hemisphere = typed.slice(0, 1);
    size = typed.slice(1).trimStart();
  }

  const degrees = parseDecimal(size);
  const isSignedTwice = hemisphere !== '' && /^[+\-\u2212]/.test(size);
  if (degrees === null || isSignedTwice || Math.abs(degrees) > limit) return { kind: 'invalid' };
  const value = hemisphere === negative ? -degrees : degrees;
  return { kind: 'value', value: value === 0 ? 0 : value };
}

function withPlainMinus(text: string): string {
  return text.trim().replace('\u2212', '-');
}

import { FREQUENCY_BAND_LETTERS } from '../../beacon/beacon-profile';

/**
 * Some write the decimals after a comma. What follows them is a part of the number, never a frequency of its own, and nor
 * is the offset of a repeater, as in "1286.625 -12 MHz". Above 1 GHz, a letter before two digits stands for the hundreds.
 */
const FREQUENCY = /(?<!\d|\d\.|[.,]\d+\s+[+-]\.?)(?:\b([A-O])(?=\d\d[.,]))?(\d{2,4}(?:[.,]\d+)?)\s*MHZ/g;
const HUNDREDS = new Map([...FREQUENCY_BAND_LETTERS].map(([hundreds, letter]) => [letter, hundreds]));
const TONE = /\b[TC]\d{3}\b/;

export interface ParsedFrequency {
  readonly mhz: number;
  readonly label: string;
  readonly tone: string | null;
}

/** The voice frequency that a station gives in what it says, and the tone that opens it. */
export function parseFrequency(...texts: readonly (string | null)[]): ParsedFrequency | null {
  for (const text of texts) {
    const capitals = text?.toUpperCase() ?? '';
    for (const match of capitals.matchAll(FREQUENCY)) {
      const [, letter = '', digits = ''] = match;
      const mhz = 100 * (HUNDREDS.get(letter) ?? 0) + Number(digits.replace(',', '.'));
      if (mhz === 0) continue;
      const [tone = null] = TONE.exec(capitals.slice(match.index + match[0].length)) ?? [];
      return { mhz, tone, label: formatFrequency(mhz) };
    }
  }
  return null;
}

export function formatFrequency(mhz: number): string {
  return `${mhz.toFixed(3)} MHz`;
}

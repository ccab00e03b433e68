import type { ParsedFrequency } from '../../engine/features/stations';

/** Some write the decimals after a comma. What follows them is a part of the number, never a frequency of its own. */
const FREQUENCY = /(?<!\d|\d\.)(\d{2,4}(?:[.,]\d+)?)\s*MHZ/g;
const TONE = /\b[TC]\d{3}\b/;

/** The voice frequency that a station gives in what it says, and the tone that opens it. */
export function parseFrequency(...texts: readonly (string | null)[]): ParsedFrequency | null {
  for (const text of texts) {
    const capitals = text?.toUpperCase() ?? '';
    for (const match of capitals.matchAll(FREQUENCY)) {
      const mhz = Number(match[1]?.replace(',', '.'));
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

import type { ParsedFrequency } from '../../engine/features/stations';

const FREQUENCY = /(\d{2,4}(?:\.\d{1,4})?)\s*MHZ/g;
const TONE = /\b[TC]\d{3}\b/;

/** The voice frequency that a station gives in what it says, and the tone that opens it. */
export function parseFrequency(...texts: readonly (string | null)[]): ParsedFrequency | null {
  for (const text of texts) {
    const capitals = text?.toUpperCase() ?? '';
    for (const match of capitals.matchAll(FREQUENCY)) {
      const mhz = Number(match[1]);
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

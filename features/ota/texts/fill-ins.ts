import type { OtaMessageKind } from './saved-messages';

/** A word in braces that is replaced, when a message is sent, by what is known of the two stations. */
export type OtaFillIn = (typeof OTA_FILL_INS)[number];
export type OtaFillValues = { readonly [Word in OtaFillIn]?: string | null };

const OTA_FILL_INS = ['name', 'timeofday', 'distance', 'grid', 'town', 'country'] as const;

/** A host's words to everybody can't name one other station. */
export const OTA_FILL_INS_FOR: Readonly<Record<OtaMessageKind, readonly OtaFillIn[]>> = {
  chase: OTA_FILL_INS,
  qsl: OTA_FILL_INS,
  host: ['grid', 'town'],
  blast: ['grid', 'town'],
};

const BRACED_WORD = /\{([A-Za-z]+)\}/g;

function asFillIn(word: string): OtaFillIn | undefined {
  return OTA_FILL_INS.find((known) => known === word.toLowerCase());
}

export function fillInsUsed(text: string): readonly OtaFillIn[] {
  const words = [...text.matchAll(BRACED_WORD)].flatMap(([, word = '']) => asFillIn(word) ?? []);
  return [...new Set(words)];
}

export function fillInsMissing(text: string, values: OtaFillValues): readonly OtaFillIn[] {
  return fillInsUsed(text).filter((word) => !values[word]?.trim());
}

/** The text as it goes out: what isn't known leaves no hole behind. */
export function fillIn(text: string, values: OtaFillValues): string {
  return text
    .replace(BRACED_WORD, (braced, word: string) => {
      const known = asFillIn(word);
      return known === undefined ? braced : (values[known]?.trim() ?? '');
    })
    .replace(/\s+/g, ' ')
    .replace(/ (?=[,.;:!?])/g, '')
    .replace(/^[ ,.;:]+/, '')
    .trim();
}

/** Puts a fill-in where the cursor is, with the blanks that it needs around it. */
export function insertFillIn(
  text: string,
  selection: { readonly start: number; readonly end: number },
  word: OtaFillIn,
): { readonly text: string; readonly cursor: number } {
  const start = Math.min(text.length, Math.max(0, selection.start));
  const end = Math.min(text.length, Math.max(start, selection.end));
  const [before, after] = [text.slice(0, start), text.slice(end)];
  const blankBefore = before === '' || /\s$/.test(before) ? '' : ' ';
  const blankAfter = after === '' || /^[\s,.;:!?]/.test(after) ? '' : ' ';
  const written = `${before}${blankBefore}{${word}}${blankAfter}`;
  return { text: written + after, cursor: written.length };
}

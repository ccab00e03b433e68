import { TURNS_TEXT } from '../../foundation/plain-file-name';

// What a stranger writes may turn the words around it, or hide among them. None of that reaches a screen.

const UNSEEN =
  /\u034F|[\u200B\u2060\uFEFF\u00AD\u180E\u2061-\u2064\u206A-\u206F\uFFF9-\uFFFB\u{E0000}-\u{E007F}\p{Surrogate}]/gu;
/** Also the fillers, letters that look like blanks. */
const BLANK = /[\t\v\f \u00A0\u1680\u2000-\u200A\u202F\u205F\u3000\u115F\u1160\u3164\uFFA0\u2800]+/g;
const CONTROL = /[^\P{Control}\n]/gu;
/** They shape the letters of some scripts. Anywhere else nobody sees them. */
const STRAY_JOINER = /(?<![\p{L}\p{M}])[\u200C\u200D]|[\u200C\u200D](?![\p{L}\p{M}])/gu;
const JOINERS_AT_END = /[\u200C\u200D]+$/;

interface ShownTextOptions {
  /** Keeps line breaks, which are blanks otherwise. */
  readonly lines?: boolean;
}

/** A text from outside as it may be shown: at most so many characters, however many bytes each has. */
export function shownText(text: string, most: number, { lines = false }: ShownTextOptions = {}): string {
  const clean = text
    .replace(/\r\n?|[\u2028\u2029]/g, '\n')
    .replace(/\n/g, lines ? '\n' : ' ')
    .replace(TURNS_TEXT, '')
    .replace(UNSEEN, '')
    .replace(BLANK, ' ')
    .replace(CONTROL, '')
    .replace(STRAY_JOINER, '')
    .replace(/ +/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  return [...clean].slice(0, most).join('').replace(JOINERS_AT_END, '').trim();
}

import { MAX_MESSAGE_TEXT, utf8Length } from '../../core';

/** Where one of these begins a line it is a word, and not the end of one. */
const COMMON_WORDS: ReadonlySet<string> = new Set(
  `about after again also and another any are been before but can could did does for from had has have her here his how
  into its just may more must not now only our please should some than thanks that the their them then there these they
  this those very was were what when where which while who will with would you your`.split(/\s+/),
);

/**
 * Joins the next message of a long text. The bot breaks texts anywhere: in the middle of a word where the message was
 * full, else between two of them, and then whether there was a blank has to be guessed.
 */
export function joinWrapped(text: string, lastLine: string, next: string): string {
  const hasBlank = /\s$/.test(lastLine) || /^\s/.test(next) || (!isFullMessage(lastLine) && joinsWithSpace(text, next));
  return `${text.trimEnd()}${hasBlank ? ' ' : ''}${next.trim()}`;
}

export function isFullMessage(line: string): boolean {
  return utf8Length(line) >= MAX_MESSAGE_TEXT;
}

/** Whether two texts are the same but for blanks, which were guessed where each of them was broken. */
export function isSameWrapped(one: string, other: string): boolean {
  return withoutBlanks(one) === withoutBlanks(other);
}

export function withoutBlanks(text: string): string {
  return text.replace(/\s+/g, '');
}

export function joinsWithSpace(text: string, next: string): boolean {
  if (/^[./)\]},;:!?-]/.test(next) || /[-/(@]$/.test(text)) return false;
  if (/^\p{Lu}/u.test(next) || /[:,;!?)\]]$/.test(text)) return true;
  if (/^[0-9]/.test(next)) return !/[0-9]$/.test(text);
  if (!/^\p{Ll}/u.test(next) || !/[\p{L}0-9.]$/u.test(text)) return true;
  const before = text.slice(text.lastIndexOf(' ') + 1);
  const [word = ''] = next.split(' ');
  return /^\p{L}{2,}$/u.test(before) && COMMON_WORDS.has(word.replace(/[.,;:!?)]+$/, ''));
}

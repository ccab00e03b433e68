type MorseTable = readonly (readonly [sign: string, pattern: string])[];

export const LETTERS: MorseTable = [
  ['A', '.-'],
  ['B', '-...'],
  ['C', '-.-.'],
  ['D', '-..'],
  ['E', '.'],
  ['F', '..-.'],
  ['G', '--.'],
  ['H', '....'],
  ['I', '..'],
  ['J', '.---'],
  ['K', '-.-'],
  ['L', '.-..'],
  ['M', '--'],
  ['N', '-.'],
  ['O', '---'],
  ['P', '.--.'],
  ['Q', '--.-'],
  ['R', '.-.'],
  ['S', '...'],
  ['T', '-'],
  ['U', '..-'],
  ['V', '...-'],
  ['W', '.--'],
  ['X', '-..-'],
  ['Y', '-.--'],
  ['Z', '--..'],
];

export const FIGURES: MorseTable = [
  ['1', '.----'],
  ['2', '..---'],
  ['3', '...--'],
  ['4', '....-'],
  ['5', '.....'],
  ['6', '-....'],
  ['7', '--...'],
  ['8', '---..'],
  ['9', '----.'],
  ['0', '-----'],
];

/** The last five aren't in the international standard, yet in everyday use. */
export const PUNCTUATION: MorseTable = [
  ['.', '.-.-.-'],
  [',', '--..--'],
  [':', '---...'],
  ['?', '..--..'],
  ["'", '.----.'],
  ['-', '-....-'],
  ['/', '-..-.'],
  ['(', '-.--.'],
  [')', '-.--.-'],
  ['"', '.-..-.'],
  ['=', '-...-'],
  ['+', '.-.-.'],
  ['@', '.--.-.'],
  ['!', '-.-.--'],
  ['&', '.-...'],
  [';', '-.-.-.'],
  ['_', '..--.-'],
  ['$', '...-..-'],
];

/** For the chart: when sending, a prosign is formed of its letters without a gap between them. */
export const PROSIGNS: MorseTable = [
  ['<AR>', '.-.-.'],
  ['<SK>', '...-.-'],
  ['<BT>', '-...-'],
  ['<KN>', '-.--.'],
  ['<BK>', '-...-.-'],
  ['<AS>', '.-...'],
];

const PATTERNS = new Map([...LETTERS, ...FIGURES, ...PUNCTUATION]);

export function morseOf(character: string): string | undefined {
  return PATTERNS.get(character.toUpperCase());
}

/** A sign of a text with the characters that it covers, or a gap between words. */
export type MorseSign = { readonly from: number; readonly to: number; readonly pattern: string } | WordGap;
type WordGap = Readonly<Record<string, never>>;

const GAP: WordGap = {};

export function signsOf(text: string): readonly MorseSign[] {
  const signs: MorseSign[] = [];
  for (const piece of piecesOf(text)) {
    if (piece.kind === 'blank') {
      if (signs.length > 0 && signs.at(-1) !== GAP) signs.push(GAP);
    } else if (piece.pattern !== undefined) {
      signs.push({ from: piece.from, to: piece.to, pattern: piece.pattern });
    }
  }
  if (signs.at(-1) === GAP) signs.pop();
  return signs;
}

/** The characters of a text that Morse can't send, each once. */
export function unsendable(text: string): readonly string[] {
  const strangers = piecesOf(text).filter((piece) => piece.kind === 'sign' && piece.pattern === undefined);
  return [...new Set(strangers.map((piece) => piece.text))];
}

export function hasSendable(text: string): boolean {
  return [...text.toUpperCase()].some((character) => PATTERNS.has(character));
}

/** A pattern for the eye. */
export function drawn(pattern: string): string {
  return pattern.replaceAll('.', '\u00B7').replaceAll('-', '\u2212');
}

interface Piece {
  readonly kind: 'blank' | 'sign';
  readonly text: string;
  readonly from: number;
  readonly to: number;
  /** Missing where there is no sign for it. */
  readonly pattern?: string;
}

/** What a text consists of: blanks, single characters, and prosigns, which are letters between "<" and ">". */
function piecesOf(text: string): readonly Piece[] {
  const upper = text.toUpperCase();
  const pieces: Piece[] = [];
  for (let from = 0; from < upper.length; ) {
    const prosign = upper[from] === '<' ? prosignAt(upper, from) : undefined;
    const character = String.fromCodePoint(upper.codePointAt(from) ?? 0);
    const piece: Piece = prosign ?? {
      kind: /\s/.test(character) ? 'blank' : 'sign',
      text: character,
      from,
      to: from + character.length,
      pattern: morseOf(character),
    };
    pieces.push(piece);
    from = piece.to;
  }
  return pieces;
}

function prosignAt(upper: string, from: number): Piece | undefined {
  const end = upper.indexOf('>', from);
  const patterns = [...upper.slice(from + 1, Math.max(from + 1, end))].map((letter) => morseOf(letter));
  if (patterns.length === 0 || patterns.includes(undefined)) return undefined;
  return { kind: 'sign', text: upper.slice(from, end + 1), from, to: end + 1, pattern: patterns.join('') };
}

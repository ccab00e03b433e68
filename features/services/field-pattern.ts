import { MAX_MESSAGE_TEXT } from '../../core';

// Service directories come from anybody, and their patterns are tried with every key that is typed. A regular expression
// that can match one text in very many ways would freeze the form, so only those with few ways are used.

const MAX_PATTERN_LENGTH = 200;
/** Nothing longer fits into a message. */
const PATTERN_INPUT_LIMIT = MAX_MESSAGE_TEXT;
const MAX_PATTERN_PATHS = 1_000_000;
const PATTERN_CACHE_LIMIT = 200;

/** By mode and pattern; null for one that can't be used. */
const compiled = new Map<string, RegExp | null>();

/** Whether the whole value matches a field's pattern; null for a pattern that can't be used, which tests nothing. */
export function matchesPattern(
  pattern: string,
  value: string,
  { ignoreCase = false }: { readonly ignoreCase?: boolean } = {},
): boolean | null {
  const key = `${ignoreCase ? 'i' : '-'}${pattern}`;
  let matcher = compiled.get(key);
  if (matcher === undefined) {
    matcher = patternProblem(pattern) === null ? new RegExp(`^(?:${pattern})$`, ignoreCase ? 'i' : '') : null;
    if (compiled.size >= PATTERN_CACHE_LIMIT) compiled.clear();
    compiled.set(key, matcher);
  }
  return matcher && value.length <= PATTERN_INPUT_LIMIT && matcher.test(value);
}

/** Why a pattern can't be used, or null. */
export function patternProblem(pattern: string): string | null {
  if (pattern.length > MAX_PATTERN_LENGTH) {
    return `pattern is ${pattern.length} characters; the limit is ${MAX_PATTERN_LENGTH}`;
  }
  try {
    new RegExp(pattern);
  } catch {
    return `pattern is not a valid regular expression: ${pattern}`;
  }
  try {
    if (backtrackingPaths(pattern) <= MAX_PATTERN_PATHS) return null;
  } catch (error) {
    if (error instanceof Refused) return error.message;
    throw error;
  }
  return 'pattern can take too long to check and would freeze the form. Avoid repeating a group that can itself match in several ways, such as (a+)+ or (a|b)*; a character class like [ab]* says the same thing safely.';
}

/** In how many ways the matcher may go through a pattern. */
export function backtrackingPaths(pattern: string): number {
  const scanner = new Scanner(pattern);
  const paths = alternation(scanner);
  if (!scanner.atEnd) throw new Refused(`pattern could not be read past position ${scanner.position}`);
  return paths;
}

export class Refused extends Error {}

class Scanner {
  position = 0;
  private readonly text: string;

  constructor(text: string) {
    this.text = text;
  }

  get atEnd(): boolean {
    return this.position >= this.text.length;
  }

  get next(): string {
    return this.text.charAt(this.position);
  }

  take(): string {
    return this.text.charAt(this.position++);
  }

  /** Takes what the sticky pattern finds here. */
  takeMatch(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.position;
    const match = pattern.exec(this.text);
    if (match) this.position += match[0].length;
    return match;
  }
}

function alternation(scanner: Scanner): number {
  let paths = sequence(scanner);
  while (scanner.takeMatch(/\|/y)) paths += sequence(scanner);
  return paths;
}

function sequence(scanner: Scanner): number {
  let paths = 1;
  while (!scanner.atEnd && scanner.next !== '|' && scanner.next !== ')') paths *= repeated(scanner, atom(scanner));
  return paths;
}

function atom(scanner: Scanner): number {
  const first = scanner.take();
  switch (first) {
    case '(':
      return group(scanner);
    case '[':
      if (scanner.takeMatch(/(?:\\.|[^\]\\])*\]/sy)) return 1;
      throw new Refused('pattern has an unclosed character class');
    case '\\':
      if (scanner.takeMatch(/[1-9]|k</y)) {
        throw new Refused('pattern uses a backreference, which field patterns do not support');
      }
      if (!scanner.takeMatch(/c[A-Za-z]/y)) scanner.take();
      return 1;
    case '*':
    case '+':
    case '?':
      throw new Refused(`pattern has a "${first}" with nothing before it to repeat`);
    default:
      return 1;
  }
}

function group(scanner: Scanner): number {
  if (scanner.takeMatch(/\?<?[=!]/y)) {
    throw new Refused('pattern uses a lookahead or lookbehind, which field patterns do not support');
  }
  if (scanner.takeMatch(/\?</y)) {
    if (!scanner.takeMatch(/[^>]*>/y)) throw new Refused('pattern has an unfinished group name');
  } else if (!scanner.takeMatch(/\?:/y) && scanner.next === '?') {
    throw new Refused('pattern uses a group syntax field patterns do not support');
  }
  const paths = alternation(scanner);
  if (scanner.take() !== ')') throw new Refused('pattern has an unclosed group');
  return paths;
}

/** The paths of something that may be repeated, by the quantifier that follows it. */
function repeated(scanner: Scanner, paths: number): number {
  const quantifier = scanner.takeMatch(/(?:([*+?])|\{(\d+)(?:(,)(\d*))?\})\??/y);
  if (!quantifier) return paths;
  const [, sign, from, comma, to] = quantifier;
  const min = sign ? Number(sign === '+') : Number(from);
  const max = sign ? (sign === '?' ? 1 : Number.POSITIVE_INFINITY) : comma ? Number(to || 'Infinity') : min;
  const most = Math.min(max, min + PATTERN_INPUT_LIMIT);
  if (paths <= 1) return most - min + 1;
  let sum = 0;
  for (let times = min; times <= most; times++) {
    sum += paths ** times;
    if (sum > MAX_PATTERN_PATHS) return Number.POSITIVE_INFINITY;
  }
  return sum;
}

import { t } from '../../../foundation/locale/language';
import type { Message } from '../../../storage';
import { isGridSquare } from '../../grid/maidenhead';
import type { BotRequest } from './bot-requests';

/** Where the station talks with WHO-IS. */
export const WHOIS_THREAD = 'service:WHO-IS';

/** A question to WHO-IS for whoever holds a callsign. */
export interface WhoisLookupEntry extends BotRequest {
  /** As it was asked for, in capitals. */
  readonly callsign: string;
  /** Name and address were asked for too. */
  readonly full: boolean;
  readonly replies: readonly Message[];
  /** Null while nothing has come back. */
  readonly answer: string | null;
  readonly notFound: boolean;
}

/** A part of an answer. The label is in the language of the screens. */
export interface WhoisField {
  readonly label: string | null;
  readonly value: string;
}

const LOOKUP = /^(f\s+)?([a-z0-9]{1,6}(?:-\d{1,2})?)$/i;
const NOT_FOUND =
  /\b(?:not\s+found|no\s+record|no\s+match|no\s+result|no\s+data|unknown\s+callsign|no\s+such\s+call)\b/i;

interface Asked {
  readonly query: Message;
  readonly match: RegExpExecArray;
  readonly replies: Message[];
}

/**
 * Oldest first. A reply belongs to the lookup of the callsign that it begins with, as it may be late, and any other to
 * the one that was asked for or answered last.
 */
export function deriveWhoisLookups(messages: readonly Message[]): readonly WhoisLookupEntry[] {
  const asked: Asked[] = [];
  let current: Asked | undefined;
  for (const message of messages.toSorted((a, b) => a.createdAt - b.createdAt)) {
    const { direction, text } = message;
    if (direction !== 'out') {
      current = asked.findLast(({ match: [, , call = ''] }) => isNamed(text, call)) ?? current;
      current?.replies.push(message);
      continue;
    }
    const match = LOOKUP.exec(text.trim());
    if (!match) continue;
    current = { query: message, match, replies: [] };
    asked.push(current);
  }
  return asked.map(({ query, match: [, full, call = ''], replies }) => {
    const callsign = call.toUpperCase();
    // An answer begins with the callsign, also when its first line had to be repeated and came last.
    const first = replies.find(({ text }) => isNamed(text, callsign));
    const inOrder = first ? [first, ...replies.filter((reply) => reply !== first)] : replies;
    const lines = inOrder.map(({ text }) => withoutCallsign(text, callsign)).filter(Boolean);
    // The bot answers each copy of a question that it hears.
    const said = [...new Set(lines)].join('\n');
    return {
      id: query.id,
      askedAt: query.createdAt,
      query,
      callsign,
      full: full !== undefined,
      replies,
      answer: said === '' ? null : withoutCallsign(said, callsign),
      notFound: NOT_FOUND.test(said),
    };
  });
}

function isNamed(text: string, callsign: string): boolean {
  return withoutCallsign(text, callsign) !== text.trim();
}

/** The bot puts the callsign before its answer. */
function withoutCallsign(text: string, callsign: string): string {
  const trimmed = text.trim();
  const after = trimmed.slice(callsign.length);
  // A name may begin with the same letters.
  if (!trimmed.toUpperCase().startsWith(callsign.toUpperCase()) || /^[a-z0-9]/i.test(after)) return trimmed;
  return after.replace(/^\s*[:=,-]?\s*/, '') || trimmed;
}

export function lastLookupFor(lookups: readonly WhoisLookupEntry[], callsign: string): WhoisLookupEntry | null {
  const wanted = callsign.trim().toUpperCase();
  return lookups.findLast((lookup) => lookup.callsign === wanted) ?? null;
}

/** What the clipboard gets. */
export function lookupAsText({ callsign, full, answer }: WhoisLookupEntry): string {
  const asked = full ? t('whois.copy.full', { callsign }) : callsign;
  return answer === null ? t('bot.copy.noReply', { asked }) : `${asked}: ${answer}`;
}

// ---- What an answer says.

export function parseWhoisAnswer(answer: string): readonly WhoisField[] {
  const lines = answer
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .filter(Boolean);
  const [first, ...others] = lines;
  if (first === undefined) return [];
  const known = others.length === 0 ? parseLine(first) : parseLines(first, others);
  return known ?? parsePieces(answer);
}

type Field = 'name' | 'licence' | 'state' | 'country' | 'city' | 'address' | 'location' | 'callsign' | 'grid' | 'zip';

function field(name: Field, value: string): WhoisField {
  return { label: t(`whois.field.${name}`), value: value.trim() };
}

const LICENCE_CLASSES: ReadonlyMap<string, string> = new Map([
  ['T', 'Technician'],
  ['P', 'Technician Plus'],
  ['G', 'General'],
  ['A', 'Advanced'],
  ['E', 'Amateur Extra'],
  ['N', 'Novice'],
  ['C', 'Club'],
]);

function licence(code: string): WhoisField {
  const letter = code.toUpperCase();
  const name = LICENCE_CLASSES.get(letter);
  return field('licence', name === undefined ? code : `${name} (${letter})`);
}

function isStreetAddress(text: string): boolean {
  return /^\d+\s+\S/.test(text);
}

/** The plain answer: "E/Sample Name/CA/United States" in the USA, "Sample Name/Germany" elsewhere. */
function parseLine(line: string): readonly WhoisField[] | null {
  const [, code, name = '', state = '', country = ''] = /^([a-z]{1,2})\/([^/]+)\/([a-z]{2})\/(.+)$/i.exec(line) ?? [];
  if (code !== undefined) return [field('name', name), licence(code), field('state', state), field('country', country)];
  const [holder = '', where, ...more] = line.split('/').map((part) => part.trim());
  if (where === undefined || more.length > 0 || holder.length <= 2 || isStreetAddress(holder)) return null;
  // The full answer begins like this, and its other lines may take a while.
  const isLicence = LICENCE_CLASSES.has(where.toUpperCase());
  return [field('name', holder), isLicence ? licence(where) : field('country', where)];
}

/** The full answer: the name, and then line by line where its owner lives. */
function parseLines(first: string, others: readonly string[]): readonly WhoisField[] | null {
  const places = others.flatMap(parsePlace);
  const [, name = '', code] = /^([^/]+)\/([a-z]{1,2})$/i.exec(first) ?? [];
  if (code !== undefined) return [field('name', name), licence(code), ...places];
  if (first.includes('/') || isStreetAddress(first)) return null;
  return [field('name', first), ...places];
}

function parsePlace(line: string): readonly WhoisField[] {
  // Streets have words of two capitals as well: "100 MAIN ST APT 4".
  if (isStreetAddress(line)) return [field('address', line)];
  const [, city, state = '', country = ''] = /^(.+?)\s+([A-Z]{2})\s+(.+)$/.exec(line) ?? [];
  if (city !== undefined) return [field('city', city), field('state', state), field('country', country)];
  return [field('location', line)];
}

/** Anything else is taken apart where it can be, and labelled by what its pieces look like. */
function parsePieces(answer: string): readonly WhoisField[] {
  const pieces = answer.split(/[\r\n]+|,\s*|\s*\/\s*/).map((piece) => piece.trim());
  return pieces.filter(Boolean).flatMap((piece) => {
    const [, key, value = ''] = /^([a-z][a-z0-9 -]{0,20}?)\s*:\s*(\S.*)$/i.exec(piece) ?? [];
    if (key === undefined) return [{ label: labelFor(piece), value: piece }];
    if (isCallsign(key)) return [field('callsign', key), { label: null, value }];
    return [{ label: key.charAt(0).toUpperCase() + key.slice(1).toLowerCase(), value }];
  });
}

const BARE_CLASSES = new Set([...LICENCE_CLASSES.values(), 'Extra'].map((name) => name.toLowerCase()));

function labelFor(piece: string): string | null {
  const kinds: readonly (readonly [Field, boolean])[] = [
    ['grid', piece.length >= 4 && isGridSquare(piece)],
    ['callsign', isCallsign(piece)],
    ['zip', /^\d{5}(?:-\d{4})?$/.test(piece)],
    ['licence', BARE_CLASSES.has(piece.toLowerCase())],
  ];
  const [kind] = kinds.find(([, fits]) => fits) ?? [];
  return kind === undefined ? null : t(`whois.field.${kind}`);
}

function isCallsign(text: string): boolean {
  return /^[a-z]{1,2}\d[a-z]{1,4}(?:-\d{1,2})?$/i.test(text);
}

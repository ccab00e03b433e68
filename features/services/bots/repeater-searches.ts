/*
 * Turns the talk with REPEAT into searches, each with the repeaters that came back.
 * pairWithReplies uses parseRequest to tell questions from other texts. Each reply line then
 * becomes a row if it has the form of one, and stays a plain string, a note, if not. No line gets
 * lost that way, and the clipboard text can be put together from raw rows and notes.
 */
import { t } from '../../../foundation/locale/language';
import type { Message } from '../../../storage';
import { type BotSearch, pairWithReplies, saysNoLocation } from './bot-requests';

/** A question to REPEAT for the repeaters nearby, as it was written. */
interface RepeaterRequest {
  readonly count: string | null;
  readonly band: string | null;
  /** What the repeaters have to be capable of. */
  readonly filter: string | null;
}

export interface RepeaterSearch extends BotSearch, RepeaterRequest {
  readonly repeaters: readonly RepeaterRow[];
}

export interface RepeaterRow {
  readonly callsign: string | null;
  /**
   * Kept as text, so "146.940" does not lose its last zero.
   */
  readonly frequency: string;
  readonly offset: string;
  /** Null for a repeater that needs none. */
  readonly tone: string | null;
  /**
   * Without the space: "3.2 mi" becomes "3.2mi".
   */
  readonly distance: string;
  readonly direction: string;
  /**
   * The line as it came, for the clipboard.
   */
  readonly raw: string;
}

/** Oldest first. */
export function deriveRepeaterSearches(messages: readonly Message[]): readonly RepeaterSearch[] {
  return pairWithReplies(messages, parseRequest).map(({ request, lines, ...asked }) => {
    // A line that can't be read stays a string, and the type alone parts notes from repeaters
    // below.
    const rows = lines.map((line) => parseRepeater(line) ?? line);
    const notes = rows.filter((row) => typeof row === 'string');
    const repeaters = rows.filter((row) => typeof row !== 'string');
    return { ...asked, ...request, repeaters, notes, needsBeacon: saysNoLocation(notes) };
  });
}

/**
 * Joins what was given, as in "5 · 2m"; with all three null it falls back to a general text.
 */
export function describeSearch({ count, band, filter }: RepeaterRequest): string {
  return [count, band, filter].filter((word) => word !== null).join(' · ') || t('repeat.nearest');
}

/** What the clipboard gets. */
export function searchAsText(search: RepeaterSearch): string {
  const lines = [...search.repeaters.map(({ raw }) => raw), ...search.notes];
  return lines.join('\n') || t('bot.copy.noReply', { asked: `REPEAT ${describeSearch(search)}` });
}

/**
 * No word fits two of these forms: a count is digits alone, a filter begins with a plus and a band
 * ends in m.
 */
const WORDS: readonly (readonly [keyof RepeaterRequest, RegExp])[] = [
  ['count', /^\d{1,2}$/],
  ['filter', /^\+\w+$/],
  ['band', /^[\d.]+c?m$/i],
];

function parseRequest(text: string): RepeaterRequest | null {
  // The lookahead keeps "next" from being read as "n" with more behind it, while "n5" passes. A
  // bare "n" leaves an empty string, which is a valid request, unlike undefined.
  const [, words] = /^(?:nearest|n)(?![a-z])(.*)$/i.exec(text) ?? [];
  if (words === undefined) return null;
  const request: Record<keyof RepeaterRequest, string | null> = { count: null, band: null, filter: null };
  for (const word of words.split(/\s+/).filter(Boolean)) {
    // A kind that is already filled no longer matches, so "n 3 5" is refused as a whole, while "n
    // 5 2m" gives count "5" and band "2m".
    const [kind] = WORDS.find(([name, form]) => request[name] === null && form.test(word)) ?? [];
    if (!kind) return null;
    request[kind] = word;
  }
  return request;
}

/** As in "N0CALL 146.940 -0.600 T100.0 3.2 mi NE". */
const REPEATER =
  /^(?:([a-z0-9]{3,9}(?:-\d{1,2})?)\s+)?(\d{2,4}\.\d{2,5})\s+([+-][\d.]+)\s+(?:T([\d.]+)|Toff)\s+([\d.]+\s?(?:mi|km))\s+([NSEW]{1,3})$/i;

function parseRepeater(raw: string): RepeaterRow | null {
  const match = REPEATER.exec(raw);
  if (!match) return null;
  // "Toff" leaves the tone group undefined, which the default turns into null. "T100.0" gives
  // "100.0".
  const [, callsign, frequency = '', offset = '', tone = null, distance = '', direction = ''] = match;
  return {
    callsign: callsign?.toUpperCase() ?? null,
    frequency,
    offset,
    tone,
    distance: distance.replace(/\s/, ''),
    direction: direction.toUpperCase(),
    raw,
  };
}

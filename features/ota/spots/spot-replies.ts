/*
 * Reads one message at a time and keeps nothing between calls; deriveSpots and deriveSpotLists in
 * spots.ts put the messages in order and match answers to what was sent. Sent text goes through
 * parseSpot and isListRequest, which tell a spot from a question. Received text goes through
 * readReply, which leans on parseListLine to keep list rows apart from answers. The service picks
 * the patterns, since the two gateways word the same things differently.
 */
import type { ParsedSpot, SpotListRow, SpotProblem } from './spots';
import { asSpotProgram, DATA_MODES, listFrequency, type SpotService } from './spotting';

// What goes to the two spotting gateways and what they answer, line by line.

// ---- Sent spots.

const APSPOT_SPOT = /^!\s+(\S+)\s+(\S+)\s+(\d+(?:\.\d+)?)\s+(\S+)(?:\s+(.*))?$/s;
/**
 * There is no command word in front, so the strict shape of the reference is what keeps "/spots/3"
 * and plain chat from passing as a spot.
 */
const SOTA_SPOT = /^([A-Z0-9]{1,4}\/[A-Z]{2}-\d{3})\s+(\d+(?:\.\d+)?)\s+(\S+)(?:\s+(.*))?$/is;
/** A whole callsign. "10W", a common comment, is none. */
const SPOT_AS = /^(?:[A-Z0-9]{1,4}\/)?(?:[A-Z]{1,2}|[A-Z]\d|\d[A-Z]{1,2})\d{1,4}[A-Z]{1,6}(?:\/[A-Z0-9]{1,4})?$/i;
/** Written like one: the data modes, and "summit to summit". */
const NO_CALLSIGNS: readonly string[] = [...DATA_MODES, 'S2S'];

/** The spot that a sent message asks for; null for any other message. */
export function parseSpot(text: string, service: SpotService): ParsedSpot | null {
  return service === 'apspot' ? parseApspotSpot(text) : parseSotaSpot(text);
}

/**
 * Without a match the activity is empty and names no program, so the one null check covers both
 * foreign messages and unknown programs such as "! XYZ US-0050 14.285 SSB CQ".
 */
function parseApspotSpot(text: string): ParsedSpot | null {
  const [, activity = '', reference = '', frequency = '', mode = '', rest] = APSPOT_SPOT.exec(text) ?? [];
  const program = asSpotProgram(activity);
  if (!program) return null;
  const words = wordsOf(rest);
  const test = words.some(isTestMark);
  return { program, reference: reference.toUpperCase(), frequency, ...readWords(mode, words), spotAs: null, test };
}

function parseSotaSpot(text: string): ParsedSpot | null {
  const [, reference, frequency = '', mode = '', rest] = SOTA_SPOT.exec(text) ?? [];
  if (reference === undefined) return null;
  const words = wordsOf(rest);
  const [first = ''] = words;
  // "N1CALL/P" is taken as the callsign and "10W" stays in the comment. "S2S" does fit the
  // pattern, as S, 2, S, and is held back only by the list.
  const spotAs = SPOT_AS.test(first) && !NO_CALLSIGNS.includes(first.toUpperCase()) ? first.toUpperCase() : null;
  // The callsign has to be gone before the words are read, because a data mode is looked for at
  // the front: "DATA N1CALL FT8 CQ" gives FT8 and the comment "CQ".
  const told = readWords(mode, spotAs === null ? words : words.slice(1));
  return { program: 'SOTA', reference: reference.toUpperCase(), frequency, ...told, spotAs, test: false };
}

function readWords(sentMode: string, words: readonly string[]): Pick<ParsedSpot, 'mode' | 'comment' | 'qrt'> {
  // Test marks are dropped wherever they stand, so "FT8 APTEST" leaves an empty comment.
  const left = words.filter((word) => !isTestMark(word));
  const named = left[0]?.toUpperCase() ?? '';
  // A mode name counts only under DATA. After SSB, the word FT8 remains part of the comment.
  const isNamed = sentMode.toUpperCase() === 'DATA' && DATA_MODES.includes(named);
  const said = isNamed ? left.slice(1) : left;
  return {
    mode: isNamed ? named : sentMode.toUpperCase(),
    comment: said.join(' '),
    qrt: said.some((word) => word.toUpperCase() === 'QRT'),
  };
}

function wordsOf(text = ''): readonly string[] {
  return text.split(/\s+/).filter(Boolean);
}

function isTestMark(word: string): boolean {
  return word.toUpperCase() === 'APTEST';
}

// ---- Answers to a spot.

export type SpotReply =
  | { readonly kind: 'posted' | 'tested'; readonly site: string }
  | { readonly kind: 'duplicate' | 'list' | 'other' }
  | { readonly kind: 'problem'; readonly problem: SpotProblem };

export function readReply(text: string, service: SpotService, reference: string): SpotReply {
  return service === 'apspot' ? readApspotReply(text, reference) : readSotaReply(text);
}

const SPOTTED = /^SUCCESSFULLY (TEST )?SPOTTED FOR \S+ TO (\S+)/i;
const APSPOT_LIST = /^(?:SPOT \d+:|No current \S+ spots)/i;
const NOT_IN_DB = /^ERR([A-Z]+):\s*(\S+) NOT IN DB/i;
const NO_CONNECTION = /^ERROR CONNECTING TO APSPOT API/i;
const REJECTED = /^(?:ERROR:|ERR[A-Z]+:|Target not supported|SEND "USAGE")/i;

/**
 * The order matters: REJECTED also matches any "ERRPNP:" line, so NOT_IN_DB must have its turn
 * first or the site code would be lost.
 */
function readApspotReply(text: string, reference: string): SpotReply {
  const [, test, site] = SPOTTED.exec(text) ?? [];
  if (site !== undefined) return { kind: test === undefined ? 'posted' : 'tested', site };
  if (APSPOT_LIST.test(text) || parseListLine(text, 'apspot')) return { kind: 'list' };
  const [, code, unknown = ''] = NOT_IN_DB.exec(text) ?? [];
  if (code !== undefined) {
    // The gateway words both cases alike. "ERRPNP: N1CALL NOT IN DB" for US-0050 names something
    // other than the reference, so it becomes not-registered with site PNP.
    const isReference = unknown.toUpperCase() === reference.toUpperCase();
    return problem(isReference ? 'unknown-reference' : 'not-registered', text, code.toUpperCase());
  }
  if (NO_CONNECTION.test(text)) return problem('gateway', text);
  return REJECTED.test(text) ? problem('rejected', text) : { kind: 'other' };
}

function readSotaReply(text: string): SpotReply {
  if (/^Spotted:/i.test(text)) return { kind: 'posted', site: 'SOTAwatch' };
  if (/^Dupe:/i.test(text)) return { kind: 'duplicate' };
  if (/^Sorry:/i.test(text)) return problem('gateway', text);
  if (/^Error:/i.test(text)) return problem('rejected', text);
  return { kind: parseListLine(text, 'aprs2sota') ? 'list' : 'other' };
}

function problem(kind: SpotProblem['kind'], raw: string, site: string | null = null): SpotReply {
  return { kind: 'problem', problem: { kind, site, raw } };
}

// ---- Lists.

const LIST_REQUEST = { apspot: /^spots\b/i, aprs2sota: /^\/spots\b/i } as const;

export function isListRequest(text: string, service: SpotService): boolean {
  return LIST_REQUEST[service].test(text);
}

/**
 * The first pattern must reach the end of the line, while the second ignores what follows the
 * mode. In both the mode may be empty.
 */
const LIST_LINE = {
  // "SPOT 1: N1CALL | US-0050 | 14285 | SSB", also without its number
  apspot: /^(?:SPOT \d+:\s*)?(\S+?)\s*\|\s*(\S+?)\s*\|\s*([\d.]+)\s*\|\s*(\S*)$/i,
  // "26-Dec-26 10:15z N1CALL on W4G/HC-001 14.285MHz SSB"
  aprs2sota: /^\d\d-[A-Za-z]{3}-\d\d \d\d:\d\dz (\S+) on (\S+) ([\d.]+)(?:MHz)? ?(\S*)/,
} as const;

export function parseListLine(text: string, service: SpotService): SpotListRow | null {
  const [, callsign, reference = '', frequency = '', mode = ''] = LIST_LINE[service].exec(text) ?? [];
  if (callsign === undefined) return null;
  return {
    callsign: callsign.toUpperCase(),
    reference: reference.toUpperCase(),
    frequency: listFrequency(frequency),
    mode: mode.toUpperCase(),
    raw: text,
  };
}

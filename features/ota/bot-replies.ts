/*
 * Turns the text of the bot's replies into typed objects. Machine replies are split at white space
 * and checked field by field; replies in words are matched with patterns built by `phrase`.
 * `parseHostInfo` and `parseOwnOpInfo` try the machine form first and then the words, so a caller
 * gets one shape for both. Callsigns and grids come out in upper case, and a detail that is absent
 * or unreadable becomes null without spoiling the rest, unless the reply makes no sense without
 * it.
 */
import { CALL } from './calls';
import { opLink } from './programme-site';

// The replies of the programme's bot. A reader answers null to a text that is something else, and never throws.

/** One page of the list of ops on the air. */
export interface OtaMachineCq {
  readonly page: number;
  readonly pages: number;
  /** How many ops are on the air on all pages together. */
  readonly count: number;
  /**
   * The ops of this page, so there can be fewer than `count`.
   */
  readonly ops: readonly {
    readonly station: string;
    readonly grid: string | null;
    readonly minutesLeft: number | null;
  }[];
}

export interface OtaMachineInfo {
  readonly station: string;
  /**
   * When true, all the details after it are null.
   */
  readonly notHosting: boolean;
  readonly grid: string | null;
  readonly minutesLeft: number | null;
  readonly qsos: number | null;
  readonly incomplete: number | null;
  readonly points: number | null;
  readonly latitude: number | null;
  readonly longitude: number | null;
}

export interface OtaMachineTime {
  readonly minutesLeft: number;
  /** Until the op has run for as long as an op may. */
  readonly minutesToCap: number;
}

export interface OtaChaseRefusal {
  readonly callsign: string;
  readonly kind: 'not-on-air' | 'no-beacon';
}

export interface OtaNowChasing {
  readonly callsign: string;
  /** The op's page on the programme's site. */
  readonly url: string | null;
}

export interface OtaPositionRequest {
  readonly withinMinutes: number | null;
  /** The host whom the station wants to chase. */
  readonly chasing: string | null;
}

/** What the bot passes on from another station. */
export interface OtaRelay {
  readonly callsign: string;
  readonly grid: string | null;
  readonly message: string;
  /**
   * True when the message starts with the word QSL, which stays in `message`.
   */
  readonly isQsl: boolean;
}

export interface OtaOwnCall {
  readonly callsign: string;
  readonly message: string;
}

export interface OtaHostInfo {
  readonly callsign: string;
  readonly notHosting: boolean;
  readonly grid: string | null;
  readonly qsos: number | null;
  readonly minutesLeft: number | null;
}

export interface OtaOwnOpInfo {
  readonly chasing: number | null;
  readonly qsos: number | null;
  readonly points: number | null;
  readonly minutesLeft: number | null;
}

export interface OtaOpComplete {
  readonly qsos: number | null;
  readonly points: number | null;
  readonly unanswered: number | null;
  readonly url: string | null;
}

// ---- Machine replies: fields with blanks between them, "_" for an empty one.

export function parseMachineCq(text: string): OtaMachineCq | null {
  // The reply's name is skipped. For another kind of text the empty list leaves `paging` blank, so
  // `page` stays undefined and the answer is null.
  const [, paging = '', total, ...fields] = machineFields(text, 'CQ!') ?? [];
  const [, page, pages] = /^(\d{1,3})\/(\d{1,3})$/.exec(paging) ?? [];
  const count = integer(total);
  if (page === undefined || count === null) return null;
  const ops: OtaMachineCq['ops'][number][] = [];
  // Three fields make an op: station, grid, minutes left. One or two left over at the end are
  // dropped, so seven fields give two ops.
  for (let at = 0; at + 3 <= fields.length; at += 3) {
    const station = stationCall(fields[at]);
    // Stops instead of skipping, as the fields after an unreadable station may no longer line up
    // in threes. The ops read so far are kept.
    if (station === null) break;
    ops.push({ station, grid: gridSquare(fields[at + 1]), minutesLeft: integer(fields[at + 2]) });
  }
  return { page: Number(page), pages: Number(pages), count, ops };
}

export function parseMachineInfo(text: string): OtaMachineInfo | null {
  const [, call, ...fields] = machineFields(text, 'INFO!') ?? [];
  const station = stationCall(call);
  if (station === null) return null;
  const notHosting = fields[0]?.toUpperCase() === 'NIL';
  // Fields count by position, so an empty one must be sent as "_". "INFO! N1CALL FN42 _ 3" gives
  // no minutes left and 3 QSOs.
  const [grid, minutesLeft, qsos, incomplete, points, latitude, longitude] = notHosting ? [] : fields;
  return {
    station,
    notHosting,
    grid: gridSquare(grid),
    minutesLeft: integer(minutesLeft),
    qsos: integer(qsos),
    incomplete: integer(incomplete),
    points: integer(points),
    latitude: coordinate(latitude),
    longitude: coordinate(longitude),
  };
}

export function parseMachineTime(text: string): OtaMachineTime | null {
  const [, left, toCap] = machineFields(text, 'TIME!') ?? [];
  const [minutesLeft, minutesToCap] = [integer(left), integer(toCap)];
  // Both numbers are required: "TIME! 45 _" is answered with null.
  return minutesLeft === null || minutesToCap === null ? null : { minutesLeft, minutesToCap };
}

/**
 * Expects `name` in upper case, while the text may have any. The name stays in the list as its
 * first field, which is why callers skip one.
 */
function machineFields(text: string, name: string): readonly string[] | null {
  const fields = text.trim().split(/\s+/);
  return fields[0]?.toUpperCase() === name ? fields : null;
}

/**
 * A missing field counts as an empty one. "_", "4.5" and numbers of more than nine digits give
 * null; a minus sign is allowed.
 */
function integer(field = ''): number | null {
  return /^-?\d{1,9}$/.test(field) ? Number(field) : null;
}

function coordinate(field = ''): number | null {
  return /^-?\d{1,3}(?:\.\d*)?$/.test(field) ? Number(field) : null;
}

function stationCall(field = ''): string | null {
  return /^[A-Z0-9]{3,9}(?:-\d{1,2})?$/i.test(field) ? field.toUpperCase() : null;
}

/**
 * Four or six characters, such as FN42 or FN42AB. Stricter about letters than `GRID`, which serves
 * the replies in words.
 */
function gridSquare(field = ''): string | null {
  return /^[A-R]{2}\d{2}(?:[A-X]{2})?$/i.test(field) ? field.toUpperCase() : null;
}

// ---- Replies in words.

const GRID = '[A-Z]{2}\\d{2}[A-Z]{0,2}';

/** A pattern in any letter case, in which a blank stands for any white space between two words. */
export function phrase(pattern: string): RegExp {
  // The `s` flag lets `.*` run across line breaks, so a message of several lines is kept whole.
  // Without a `g` flag the shared patterns remember no position between calls. Blanks inside an
  // inserted part are widened too.
  return new RegExp(pattern.replaceAll(' ', '\\s+'), 'is');
}

/**
 * The word boundary and the limit of four digits work together: in "12345 QSOs, 3 QSOs" the first
 * number can't match, not even in part, and 3 is found.
 */
const QSOS = phrase('\\b(\\d{1,4})\\s*QSOs?\\b');
const MINUTES_LEFT = phrase('\\b(\\d{1,3})\\s*min(?:ute)?s? left');

const NOT_HOSTING = phrase(`^\\s*(${CALL}) (?:isn't|is not) (?:hosting|on the air)`);
const ON_AIR = phrase(`^\\s*(${CALL}) on air(?: from (${GRID}))?`);

export function parseHostInfo(text: string): OtaHostInfo | null {
  const machine = parseMachineInfo(text);
  if (machine) {
    const { station, notHosting, grid, qsos, minutesLeft } = machine;
    return { callsign: station, notHosting, grid, qsos, minutesLeft };
  }
  const absent = upperCase(NOT_HOSTING.exec(text)?.[1]);
  if (absent !== null) return { callsign: absent, notHosting: true, grid: null, qsos: null, minutesLeft: null };
  const [, call, grid] = ON_AIR.exec(text) ?? [];
  if (call === undefined) return null;
  return {
    callsign: call.toUpperCase(),
    notHosting: false,
    grid: upperCase(grid),
    qsos: numberIn(QSOS, text),
    minutesLeft: numberIn(MINUTES_LEFT, text),
  };
}

const YOU_ARE_NOT_HOSTING = phrase("\\byou (?:aren't|are not) hosting\\b");

export function isNotHostingReply(text: string): boolean {
  return YOU_ARE_NOT_HOSTING.test(text);
}

/**
 * Takes "Off the air in 12min" as well as "off in 12 min".
 */
const OFF_THE_AIR_IN = phrase('\\boff(?: the air)? in (\\d{1,3})\\s*min');
const CHASING = phrase('\\b(\\d{1,4}) chasing\\b');
const POINTS_SO_FAR = phrase('\\b(\\d{1,5}) (?:point|pt)s?\\b');

export function parseOwnOpInfo(text: string): OtaOwnOpInfo | null {
  const machine = parseMachineTime(text);
  // The machine reply tells the time and nothing else about the op.
  if (machine) return { chasing: null, qsos: null, points: null, minutesLeft: machine.minutesLeft };
  const minutesLeft = numberIn(OFF_THE_AIR_IN, text);
  // The time left is what marks this reply. Chasers, QSOs and points may each be missing.
  if (minutesLeft === null) return null;
  return {
    chasing: numberIn(CHASING, text),
    qsos: numberIn(QSOS, text),
    points: numberIn(POINTS_SO_FAR, text),
    minutesLeft,
  };
}

const OP_COMPLETE = phrase('\\bop complete\\b');
/**
 * Unlike `POINTS_SO_FAR`, also takes a number with no blank after it, as in "40pts".
 */
const FINAL_POINTS = phrase('\\b(\\d{1,5})\\s*(?:pts|points)');
const UNANSWERED = phrase('\\b(\\d{1,4})\\s*unanswered');

export function parseOpComplete(text: string): OtaOpComplete | null {
  if (!OP_COMPLETE.test(text)) return null;
  return {
    qsos: numberIn(QSOS, text),
    points: numberIn(FINAL_POINTS, text),
    unanswered: numberIn(UNANSWERED, text),
    url: opLink(text),
  };
}

const OWN_CALL = /^(?:@|chase\s+@?)(\S+)\s*(.*)$/is;

/** Reads what the station itself sent: a call to a host. */
export function parseOwnCall(text: string): OtaOwnCall | null {
  const [, call, message = ''] = OWN_CALL.exec(text.trim()) ?? [];
  return call === undefined ? null : { callsign: call.toUpperCase(), message };
}

const NOW_CHASING = phrase(`now chasing (${CALL})\\b(.*)`);

export function parseNowChasing(text: string): OtaNowChasing | null {
  const [, call, rest = ''] = NOW_CHASING.exec(text) ?? [];
  // The link is looked for after the callsign, not in the text before it.
  return call === undefined ? null : { callsign: call.toUpperCase(), url: opLink(rest) };
}

const ALREADY_CHASING = phrase(`^\\s*already chasing (${CALL})\\b`);

/** The host whom the station chases already. */
export function parseAlreadyChasing(text: string): string | null {
  return realCall(ALREADY_CHASING.exec(text)?.[1]);
}

const NOT_ON_AIR = phrase(`^\\s*(${CALL}) (?:isn't|is not) on the air\\b`);
const NO_BEACON = phrase(`^\\s*no beacon received\\.? send (?:@|CHASE )(${CALL})\\b`);

export function parseChaseRefusal(text: string): OtaChaseRefusal | null {
  const absent = realCall(NOT_ON_AIR.exec(text)?.[1]);
  // The first refusal is about the host; the second names the host to call again once a beacon has
  // been sent.
  if (absent !== null) return { callsign: absent, kind: 'not-on-air' };
  const unplaced = realCall(NO_BEACON.exec(text)?.[1]);
  return unplaced === null ? null : { callsign: unplaced, kind: 'no-beacon' };
}

const POSITION_REQUEST = phrase(
  `send(?: a)? position report(?: within (\\d{1,3})\\s*min(?:ute)?s?)?(?: to chase (${CALL}))?`,
);

export function parsePositionRequest(text: string): OtaPositionRequest | null {
  const found = POSITION_REQUEST.exec(text);
  // Tested apart from its groups, since both are optional: "send position report" is a request
  // with neither time nor host.
  if (!found) return null;
  const [, minutes, chasing] = found;
  return { withinMinutes: minutes === undefined ? null : Number(minutes), chasing: upperCase(chasing) };
}

/**
 * The grid must end at white space or at the end of the text. In "DE N1CALL FN42ABC hi" it
 * doesn't, so "FN42ABC hi" is all message.
 */
const RELAY = phrase(`^\\s*DE (${CALL}) (?:(${GRID})(?:\\s+|$))?(.*)`);

export function parseRelay(text: string): OtaRelay | null {
  const [, call, grid, rest = ''] = RELAY.exec(text) ?? [];
  const callsign = realCall(call);
  if (callsign === null) return null;
  const message = rest.trim();
  return { callsign, grid: upperCase(grid), message, isQsl: /^QSL\b/i.test(message) };
}

/** Where a pattern would also take a plain word for a callsign: every real one has a digit. */
export function realCall(found: string | undefined): string | null {
  return found !== undefined && /\d/.test(found) ? found.toUpperCase() : null;
}

function upperCase(found: string | undefined): string | null {
  return found?.toUpperCase() ?? null;
}

/**
 * Reads the first match alone, and the pattern's first group must be digits. No match gives null,
 * never NaN.
 */
function numberIn(pattern: RegExp, text: string): number | null {
  const found = pattern.exec(text)?.[1];
  return found === undefined ? null : Number(found);
}

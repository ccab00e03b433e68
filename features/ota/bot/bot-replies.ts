import { opLink, SITE_PATTERN } from '../site/programme-site';
import { CALL } from './calls';

/** What a line of the programme's bot tells. Null is what the line leaves out. */
export type BotLine =
  // Other stations have said it to the user, or to everybody on an op.
  | {
      readonly kind: 'relay';
      readonly callsign: string;
      readonly grid: string | null;
      readonly message: string;
      readonly isQsl: boolean;
    }
  | OtaBlast
  // Who is on the air.
  | OtaHostPage
  /** Everybody who is on the air, and nothing else about them. */
  | { readonly kind: 'hosts'; readonly callsigns: readonly string[] }
  /** A host whom the bot mentions, with their own words. */
  | { readonly kind: 'mentioned'; readonly callsign: string; readonly location: string | null }
  | {
      readonly kind: 'on-air';
      readonly callsign: string;
      readonly location: string | null;
      /** The place that the host's words begin with. */
      readonly from: string | null;
      /** The op's page on the programme's site; so with the others. */
      readonly url: string | null;
    }
  | { readonly kind: 'off-air'; readonly callsign: string }
  | OtaInfo
  // The user's own op.
  | { readonly kind: 'already-hosting'; readonly minutesLeft: number | null }
  | { readonly kind: 'host-refused' | 'qsl-refused' | 'blast-refused' }
  | { readonly kind: 'blast-sent'; readonly stations: number }
  /** Refuses a QSL: the bot knows of no call from that station. */
  | { readonly kind: 'no-chase'; readonly callsign: string }
  | {
      readonly kind: 'complete';
      /** Whose op it was, as far as the link tells. */
      readonly callsign: string | null;
      readonly qsos: number | null;
      readonly points: number | null;
      readonly unanswered: number | null;
      readonly url: string | null;
    }
  // The user's call to another host.
  | { readonly kind: 'now-chasing'; readonly callsign: string; readonly url: string | null }
  /** The last two refuse the call: the host isn't on the air, or the user's position hasn't come. */
  | { readonly kind: 'already-chasing' | 'not-on-air' | 'no-beacon'; readonly callsign: string }
  | {
      readonly kind: 'position-request';
      readonly withinMinutes: number | null;
      /** The host whom the user wants to chase. */
      readonly chasing: string | null;
      /** The user wants to go on the air. */
      readonly toHost: boolean;
    }
  | { readonly kind: 'other' };

/** What one station of an op tells all the others. */
export interface OtaBlast {
  readonly kind: 'blast';
  readonly sender: string;
  readonly op: string | null;
  readonly message: string;
}

/** One page of the list of ops on the air. */
export interface OtaHostPage {
  readonly kind: 'host-page';
  readonly page: number;
  readonly pages: number;
  /** How many ops are on the air on all pages together. */
  readonly count: number;
  readonly ops: readonly {
    readonly callsign: string;
    readonly grid: string | null;
    readonly minutesLeft: number | null;
  }[];
}

/** How an op goes, or that there is none. */
export interface OtaInfo {
  readonly kind: 'info';
  /** Null for the user's own. */
  readonly callsign: string | null;
  readonly notHosting: boolean;
  readonly grid: string | null;
  readonly qsos: number | null;
  readonly points: number | null;
  readonly minutesLeft: number | null;
}

export function readBotLine(text: string): BotLine {
  const line = text.trim();
  return readMachineReply(line) ?? readSentence(line) ?? readBareList(line) ?? { kind: 'other' };
}

const NO_INFO: OtaInfo = {
  kind: 'info',
  callsign: null,
  notHosting: false,
  grid: null,
  qsos: null,
  points: null,
  minutesLeft: null,
};

// ---- Machine replies: fields with blanks between them, "_" for an empty one.

function readMachineReply(line: string): BotLine | null {
  const [name = '', ...fields] = line.split(/\s+/);
  switch (name.toUpperCase()) {
    case 'CQ!':
      return readHostPage(fields);
    case 'INFO!':
      return readInfo(fields);
    case 'TIME!': {
      const [minutesLeft, minutesToLongest] = [integer(fields[0]), integer(fields[1])];
      return minutesLeft === null || minutesToLongest === null ? null : { ...NO_INFO, minutesLeft };
    }
    default:
      return null;
  }
}

function readHostPage([paging = '', total, ...fields]: readonly string[]): OtaHostPage | null {
  const [, page, pages] = /^(\d{1,3})\/(\d{1,3})$/.exec(paging) ?? [];
  const count = integer(total);
  if (page === undefined || count === null) return null;
  const ops: OtaHostPage['ops'][number][] = [];
  for (let at = 0; at + 3 <= fields.length; at += 3) {
    const callsign = stationCall(fields[at]);
    if (callsign === null) break;
    ops.push({ callsign, grid: gridSquare(fields[at + 1]), minutesLeft: integer(fields[at + 2]) });
  }
  return { kind: 'host-page', page: Number(page), pages: Number(pages), count, ops };
}

function readInfo([call, grid, minutesLeft, qsos]: readonly string[]): OtaInfo | null {
  const callsign = stationCall(call);
  if (callsign === null) return null;
  if (grid?.toUpperCase() === 'NIL') return { ...NO_INFO, callsign, notHosting: true };
  return { ...NO_INFO, callsign, grid: gridSquare(grid), minutesLeft: integer(minutesLeft), qsos: integer(qsos) };
}

function integer(field = ''): number | null {
  return /^-?\d{1,9}$/.test(field) ? Number(field) : null;
}

function stationCall(field = ''): string | null {
  return /^[A-Z0-9]{3,9}(?:-\d{1,2})?$/i.test(field) ? field.toUpperCase() : null;
}

function gridSquare(field = ''): string | null {
  return /^[A-R]{2}\d{2}(?:[A-X]{2})?$/i.test(field) ? field.toUpperCase() : null;
}

// ---- Replies in words.

const GRID = '[A-Z]{2}\\d{2}[A-Z]{0,2}';
const PLACE = phrase(`^(.*?)(?:\\. |\\.$|\\s*(?:https?://)?${SITE_PATTERN}|$)`);
const OP_OWNER = phrase(`${SITE_PATTERN}/(${CALL})`);
const QSOS = phrase('\\b(\\d{1,4})\\s*QSOs?\\b');
const UNANSWERED = phrase('\\b(\\d{1,4})\\s*unanswered');
const POINTS_SO_FAR = phrase('\\b(\\d{1,5}) (?:point|pt)s?\\b');
const FINAL_POINTS = phrase('\\b(\\d{1,5})\\s*(?:pts|points)');
const MINUTES_LEFT = phrase('\\b(\\d{1,3})\\s*min(?:ute)?s? left');
const OFF_THE_AIR_IN = phrase('\\boff(?: the air)? in (\\d{1,3})\\s*min');

const BLAST_REFUSALS = [
  'a blast needs some text',
  'send blast from it',
  'blast needs a host',
  'first to send a blast',
  'sent all your blasts',
  'taken all the blasts',
  'too many stations on this op to send a blast',
].join('|');
const QSL_REFUSALS = [
  'must transmit via RF to confirm',
  'your op is run by .*send QSL',
  'send QSL from',
  'QSL needs',
].join('|');

type Parts = readonly (string | undefined)[];

/** The first that fits decides. What other stations say comes first: it may sound like the bot's own words. */
const SENTENCES: readonly (readonly [form: RegExp, tells: (parts: Parts, line: string) => BotLine])[] = [
  [
    phrase(`^BLAST (${CALL})(?: on (${CALL}))?\\s*:\\s*(.*)`),
    ([sender, op, message = '']) => ({ kind: 'blast', sender: upper(sender), op: upper(op) || null, message }),
  ],
  [
    phrase(`^DE (${CALL}) (?:(${GRID})(?: |$))?(.*)`),
    ([callsign, grid, message = '']) => {
      const isQsl = /^QSL\b/i.test(message);
      return { kind: 'relay', callsign: upper(callsign), grid: upper(grid) || null, message, isQsl };
    },
  ],
  [
    phrase(`^(${CALL}) is on the air\\b(?: (?:from|at) (.*))?`),
    ([callsign, location = ''], line) => {
      const from = PLACE.exec(location)?.[1] || null;
      return { kind: 'on-air', callsign: upper(callsign), location: location || null, from, url: opLink(line) };
    },
  ],
  [
    phrase('\\bop complete\\b'),
    (_, line) => {
      const url = opLink(line);
      return {
        kind: 'complete',
        callsign: OP_OWNER.exec(url ?? '')?.[1] ?? null,
        qsos: numberIn(line, QSOS),
        points: numberIn(line, FINAL_POINTS),
        unanswered: numberIn(line, UNANSWERED),
        url,
      };
    },
  ],
  [
    phrase(`now chasing (${CALL})\\b(.*)`),
    ([callsign, rest = '']) => ({ kind: 'now-chasing', callsign: upper(callsign), url: opLink(rest) }),
  ],
  [phrase(`^already chasing (${CALL})\\b`), about('already-chasing')],
  [phrase(`^(${CALL}) (?:isn't|is not) on the air\\b`), about('not-on-air')],
  [phrase(`^no beacon received\\.? send (?:@|CHASE )(${CALL})\\b`), about('no-beacon')],
  [
    phrase(
      `send(?: a)? position report(?: within (\\d{1,3})\\s*min(?:ute)?s?)?(?: to chase (${CALL}))?(.*\\bto go on the air)?`,
    ),
    ([minutes, chasing, toHost]) => ({
      kind: 'position-request',
      withinMinutes: minutes === undefined ? null : Number(minutes),
      chasing: upper(chasing) || null,
      toHost: toHost !== undefined,
    }),
  ],
  [phrase('\\bblast sent to (\\d{1,4}) stations?\\b'), ([count]) => ({ kind: 'blast-sent', stations: Number(count) })],
  [phrase(`\\b(?:${BLAST_REFUSALS})\\b`), () => ({ kind: 'blast-refused' })],
  [
    phrase(`\\byou (?:aren't|are not) hosting\\b|^(${CALL}) (?:isn't|is not) hosting`),
    ([callsign]) => ({ ...NO_INFO, callsign: upper(callsign) || null, notHosting: true }),
  ],
  [phrase('you already have an op'), (_, line) => ({ kind: 'already-hosting', minutesLeft: minutesLeftIn(line) })],
  [
    phrase(`^(${CALL}) on air(?: from (${GRID}))?|\\boff the air in\\b|\\boff in \\d{1,3}\\s*min`),
    ([callsign, grid], line) => ({
      ...NO_INFO,
      callsign: upper(callsign) || null,
      grid: upper(grid) || null,
      qsos: numberIn(line, QSOS),
      points: numberIn(line, POINTS_SO_FAR),
      minutesLeft: minutesLeftIn(line),
    }),
  ],
  [phrase(`no chase from (${CALL})`), about('no-chase')],
  [phrase(QSL_REFUSALS), () => ({ kind: 'qsl-refused' })],
  [phrase('must transmit via RF|beacon has no usable|no beacon received'), () => ({ kind: 'host-refused' })],
  [phrase('^no ops? on the air'), () => ({ kind: 'hosts', callsigns: [] })],
  [phrase(`\\b(${CALL})\\b.*\\b(?:off the air|finished|ended|QRT)\\b`), about('off-air')],
  [phrase(`\\b(${CALL}) (?:QRV|is on the air(?: (?:from|at))?)\\b(.*)`), mentioned],
  [phrase(`\\b(?:hosting|new host:?) (${CALL})\\b\\s*[-–]?(.*)`), mentioned],
];

const AT_MAX = phrase('\\bat the 2[\\s-]*hour max');

/** The op can't be made longer. The bot says so beside something else. */
export function saysAtMax(text: string): boolean {
  return AT_MAX.test(text);
}

function readSentence(line: string): BotLine | null {
  for (const [form, tells] of SENTENCES) {
    const found = form.exec(line);
    if (found) return tells(found.slice(1), line);
  }
  return null;
}

/** A pattern in any letter case, in which a blank stands for any white space between two words. */
function phrase(pattern: string): RegExp {
  return new RegExp(pattern.replaceAll(' ', '\\s+'), 'is');
}

function upper(found = ''): string {
  return found.toUpperCase();
}

function about(kind: 'off-air' | 'no-chase' | 'already-chasing' | 'not-on-air' | 'no-beacon') {
  return ([callsign]: Parts): BotLine => ({ kind, callsign: upper(callsign) });
}

function mentioned([callsign, location = '']: Parts): BotLine {
  return { kind: 'mentioned', callsign: upper(callsign), location: location.trim() || null };
}

function minutesLeftIn(line: string): number | null {
  return numberIn(line, MINUTES_LEFT) ?? numberIn(line, OFF_THE_AIR_IN);
}

function numberIn(line: string, pattern: RegExp): number | null {
  const found = pattern.exec(line)?.[1];
  return found === undefined ? null : Number(found);
}

const AMATEUR_CALL = /^(?:[A-Z]{1,2}|\d[A-Z])(?:\d[A-Z]{1,4}|\d{2}[A-Z]{3,4})(?:-\d{1,2})?$/i;
const LONGEST_BARE_LIST = 10;

/** Calls and nothing else, which is how the bot answers people. */
function readBareList(line: string): BotLine | null {
  const calls = line.split(/[\s,;]+/).filter(Boolean);
  const isList =
    calls.length > 0 && calls.length <= LONGEST_BARE_LIST && calls.every((call) => AMATEUR_CALL.test(call));
  return isList ? { kind: 'hosts', callsigns: calls.map(upper) } : null;
}

import { NET_SLUG } from '../../config/net-slug';
import { formatCallsign, isAnswerText, MAX_MESSAGE_TEXT, parseCallsign } from '../../core';
import {
  like,
  list,
  listed,
  must,
  type Of,
  one,
  or,
  type Reader,
  record,
  refined,
  text,
  time,
  yes,
  yesOrNo,
} from '../../foundation/shape';
import { isRoomGroupName } from '../../messaging/groups/group-names';
import { linkSite } from './nets-site';
import { shownText } from './shown-text';

// The nets that stations meet in, as our back-end passes them on from the site that lists them. It is outside text: what
// makes no sense is left out entry by entry, and what is sent on the air from here has to look like a check-in.

/** As it may be shown: at most so many characters. */
function shown(most: number, options?: { readonly lines: boolean }): Reader<string | null> {
  return (value) => (typeof value === 'string' && shownText(value, most, options)) || null;
}

const label = shown(40);
const sentence = shown(400);
const callsign = refined(shown(16), (call) => call.toUpperCase());

/** Some of these numbers come as text. */
const count: Reader<number | null> = (value) => {
  if (typeof value === 'number') return Number.isFinite(value) ? Math.round(value) : null;
  return typeof value === 'string' && /^\d{1,9}$/.test(value.trim()) ? Number(value) : null;
};

// ---- When a net meets.

export type NetSession = Of<typeof session>;
const session = refined(
  record({
    key: must(label),
    start: must(time),
    date: label,
    day: label,
    /** Null for an open end. */
    end: time,
    /** Check-ins count from here on; null for the start. */
    countFrom: time,
  }),
  ({ date, day, ...told }) => ({ ...told, day: date ?? day }),
);

export type LastSession = Of<typeof lastSession>;
const lastSession = refined(
  record({ key: label, date: label, day: label, start: time, count: must(count) }),
  ({ date, day, ...told }) => (told.count > 0 ? { ...told, day: date ?? day } : null),
);

/** A net that the site runs itself: it stays open for as long as stations check in. */
const run = record({
  state: must(one('open', 'held', 'closing', 'closed')),
  closes: time,
  addsMinutes: count,
  each: one('day', 'session'),
  nextSession: time,
});

function byStart(a: { readonly start: number }, b: { readonly start: number }): number {
  return a.start - b.start;
}

// ---- How one checks in.

/** What is left of a message for the sender's own words. */
const WORDS_ROOM = 20;
const OPENING_MOST = MAX_MESSAGE_TEXT - 1 - WORDS_ROOM;
const ADDRESSEE_MOST = 9;

const addressee = refined(text, (to) => {
  const call = /^[A-Z0-9-]{1,9}$/i.test(to) ? parseCallsign(to.toUpperCase()) : null;
  const written = call && formatCallsign(call);
  return written && written.length <= ADDRESSEE_MOST ? written : null;
});

/** The beginning of a message that goes out as it stands, and that no station takes for an acknowledgement. */
function isOpening(words: string): boolean {
  return /^[A-Za-z0-9][ -z}]*$/.test(words) && words.length <= OPENING_MOST && !isAnswerText(words);
}

/**
 * A way to check in by message. It is taken whole or not at all: half understood, it would send something else than its
 * net asks for.
 */
export interface NetDoor {
  readonly id: string;
  readonly kind: 'group' | 'keyword';
  readonly to: string;
  readonly anySsid: boolean;
  readonly group: string | null;
  /** How the message begins. */
  readonly send: string;
  readonly wordsMayFollow: boolean;
  readonly note: string | null;
}

const door = refined(
  record({
    id: label,
    kind: must(one('group', 'keyword')),
    to: must(addressee),
    anySsid: yesOrNo,
    group: text,
    send: text,
    starts: list(text),
    wordsMayFollow: or(yesOrNo, true),
    note: shown(140),
  }),
  ({ starts, ...told }): NetDoor | null => {
    const { kind, to } = told;
    if (!starts.every(isOpening)) return null;
    const group = kind === 'group' ? (told.group?.toUpperCase() ?? '') : null;
    if (group !== null && !isRoomGroupName(group)) return null;
    const send = group === null ? (told.send ?? starts[0]) : `CQ ${group}`;
    if (send === undefined || !isOpening(send)) return null;
    if (group !== null && told.send !== null && told.send.toUpperCase() !== send) return null;
    return {
      ...told,
      id: told.id ?? `${kind}:${to}:${send}`,
      anySsid: told.anySsid ?? kind === 'group',
      group,
      send,
    };
  },
);

// ---- The directory.

const DOORS_MOST = 8;
const THROUGH_MOST = 16;
const UPCOMING_MOST = 64;

/** Which check-ins count. */
const counting = record({
  arrival: one('radio', 'internet'),
  through: list((value) => {
    const station = record({ iss: yes, callsign })(value);
    return station ? (station.iss ? 'ISS' : station.callsign) : callsign(value);
  }, THROUGH_MOST),
  sentFrom: record({ quilvane: yesOrNo }),
  whatCountsShort: sentence,
  whatCounts: (value) => sentence(value) ?? list(sentence, 1)(value)[0] ?? null,
});

export type DirectoryNet = Of<typeof net>;
const net = refined(
  record({
    slug: must(refined(text, (slug) => like(NET_SLUG)(slug.toLowerCase()))),
    name: must(shown(64)),
    /** Its page on the site. */
    page: refined(text, like(/^\/[A-Za-z0-9/_-]{0,127}$/)),
    summary: shown(200),
    runBy: shown(64),
    homepage: refined(text, like(/^(?=.{1,300}$)https?:\/\/\S+$/i)),
    about: shown(2000, { lines: true }),
    howToNote: shown(400),
    exampleText: shown(MAX_MESSAGE_TEXT),
    on: yes,
    /** How many have checked in to the current session. */
    count,
    session,
    next: session,
    /** The earliest first. */
    upcoming: (value) => [...list(session)(value)].sort(byStart).slice(0, UPCOMING_MOST),
    last: lastSession,
    run,
    doors: (value) => ({ known: list(door, DOORS_MOST)(value), all: Array.isArray(value) ? value.length : 0 }),
    counting,
  }),
  ({ doors, counting, ...told }) => ({
    ...told,
    page: told.page ?? `/${told.slug}`,
    doors: doors.known,
    /** Ways to check in that this app doesn't send by. */
    doorsLeftOut: doors.all - doors.known.length,
    /** By which way a check-in has to come in to count. */
    arrival: counting?.arrival ?? 'any',
    through: counting?.through ?? [],
    /** Whether check-ins from this app count. */
    quilvaneCounts: counting?.sentFrom?.quilvane ?? null,
    whatCounts: counting?.whatCountsShort ?? counting?.whatCounts ?? null,
  }),
);

// ---- The answers.

/** What every answer about nets is wrapped in. */
function answered<Data>(data: Reader<Data | null>) {
  return record({
    fetchedAt: must(time),
    cacheSeconds: or(count, 30),
    /** The back-end could not reach the site, and passes on what it read before. */
    stale: yes,
    /** The site that links lead to. */
    source: text,
    data: must(data),
  });
}

/** Reads what is in an answer, without what it is wrapped in. */
function dataOf<Data>(data: Reader<Data | null>): Reader<Data | null> {
  return refined(answered(data), (answer) => answer.data);
}

export type NetsDirectory = Of<typeof readNetsDirectory>;
export const readNetsDirectory = refined(
  answered(
    record({
      site: text,
      numbers: record({ operatorsDay: count, operatorsWeek: count }),
      nets: must(listed(net)),
    }),
  ),
  ({ data: { site, numbers, nets }, ...told }) => ({
    ...told,
    source: linkSite(site, told.source),
    operatorsDay: numbers?.operatorsDay ?? null,
    operatorsWeek: numbers?.operatorsWeek ?? null,
    nets,
  }),
);

const CHECK_LINES_MOST = 12;

/** What the site knows of one station's check-in. */
export type NetCheck = Of<typeof readNetCheck>;
export const readNetCheck = dataOf(
  refined(
    record({
      kind: must(one('yes', 'kept', 'nothing')),
      callsign: must(callsign),
      session,
      blocks: list(record({ summary: sentence, lines: list(sentence, CHECK_LINES_MOST) })),
      addedMinutes: count,
      canAddMinutes: count,
    }),
    ({ blocks, ...told }) => ({
      ...told,
      lines: blocks
        .flatMap(({ summary, lines }) => (summary === null ? lines : [summary, ...lines]))
        .slice(0, CHECK_LINES_MOST),
    }),
  ),
);

export type NetRoster = Of<typeof readNetRoster>;
export const readNetRoster = dataOf(
  refined(
    record({
      count,
      total: count,
      lines: must(listed(record({ callsign: must(callsign), at: time, words: shown(200) }))),
    }),
    (told) => ({ ...told, total: told.total ?? told.lines.length }),
  ),
);

export type NetSummary = Of<typeof readNetSummary>;
export const readNetSummary = dataOf(
  refined(
    record({
      numbers: must(record({ operators: count, checkins: count, operatorsByRadio: count, firstTimers: count })),
      countries: list(record({ name: must(shown(60)), operators: must(count) })),
    }),
    ({ numbers, countries }) => ({
      ...numbers,
      /** The one with most operators first. */
      countries: [...countries].sort((a, b) => b.operators - a.operators),
    }),
  ),
);

export type TrendPoint = Of<typeof trendPoint>;
const trendPoint = refined(
  record({
    session: must(session),
    numbers: must(record({ operators: must(count), checkins: count, operatorsByRadio: count })),
    countries: count,
  }),
  ({ session: { key, start }, numbers, countries }) => ({ key, start, ...numbers, countries }),
);

export type NetTrends = Of<typeof readNetTrends>;
export const readNetTrends = dataOf(
  refined(
    record({
      totals: record({ operators: count, sessions: count, checkins: count }),
      sessions: must(listed(trendPoint)),
    }),
    ({ totals, sessions }) => ({
      operators: totals?.operators ?? null,
      sessions: totals?.sessions ?? null,
      checkins: totals?.checkins ?? null,
      /** The oldest first. */
      points: [...sessions].sort(byStart),
    }),
  ),
);

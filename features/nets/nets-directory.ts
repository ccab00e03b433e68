import { formatCallsign, isAnswerText, MAX_MESSAGE_TEXT, parseCallsign } from '../../core';
import { isRecord } from '../../foundation/json';
import { oneOf } from '../../foundation/stored-values';
import { isRoomGroupName } from './group-names';
import { linkSite } from './nets-site';
import { shownText } from './shown-text';

// The nets that stations meet in, as our back-end passes them on from the site that lists them. It is outside text: what
// makes no sense is left out entry by entry, and what is sent on the air from here has to look like a check-in.

export interface NetsDirectory {
  readonly fetchedAt: number;
  readonly cacheSeconds: number;
  /** The back-end could not reach the site, and passes on what it read before. */
  readonly stale: boolean;
  /** The site that links lead to. */
  readonly source: string | null;
  readonly operatorsDay: number | null;
  readonly operatorsWeek: number | null;
  readonly nets: readonly DirectoryNet[];
}

export interface DirectoryNet {
  readonly slug: string;
  readonly name: string;
  /** Its page on the site. */
  readonly page: string;
  readonly summary: string | null;
  readonly runBy: string | null;
  readonly homepage: string | null;
  readonly about: string | null;
  readonly howToNote: string | null;
  readonly exampleText: string | null;
  readonly on: boolean;
  /** How many have checked in to the current session. */
  readonly count: number | null;
  readonly session: NetSession | null;
  readonly next: NetSession | null;
  /** The earliest first. */
  readonly upcoming: readonly NetSession[];
  readonly last: LastSession | null;
  readonly run: NetRun | null;
  readonly doors: readonly NetDoor[];
  /** Ways to check in that this app doesn't send by. */
  readonly doorsLeftOut: number;
  /** By which way a check-in has to come in to count. */
  readonly arrival: 'radio' | 'internet' | 'any';
  readonly through: readonly string[];
  /** Whether check-ins from this app count. */
  readonly quilvaneCounts: boolean | null;
  readonly whatCounts: string | null;
}

export interface NetSession {
  readonly key: string;
  readonly start: number;
  readonly day: string | null;
  /** Null for an open end. */
  readonly end: number | null;
  /** Check-ins count from here on; null for the start. */
  readonly countFrom: number | null;
}

export interface LastSession {
  readonly key: string | null;
  readonly day: string | null;
  readonly start: number | null;
  readonly count: number;
}

/** A net that the site runs itself: it stays open for as long as stations check in. */
export interface NetRun {
  readonly state: 'open' | 'held' | 'closing' | 'closed';
  readonly closes: number | null;
  readonly addsMinutes: number | null;
  readonly each: 'day' | 'session' | null;
  readonly nextSession: number | null;
}

/** A way to check in by message. */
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

/** What the site knows of one station's check-in. */
export interface NetCheck {
  readonly kind: 'yes' | 'kept' | 'nothing';
  readonly callsign: string;
  readonly session: NetSession | null;
  readonly lines: readonly string[];
  readonly addedMinutes: number | null;
  readonly canAddMinutes: number | null;
}

export interface NetRoster {
  readonly count: number | null;
  readonly total: number;
  readonly lines: readonly { readonly callsign: string; readonly at: number | null; readonly words: string | null }[];
}

export interface NetSummary {
  readonly operators: number | null;
  readonly checkins: number | null;
  readonly operatorsByRadio: number | null;
  readonly firstTimers: number | null;
  /** The one with most operators first. */
  readonly countries: readonly { readonly name: string; readonly operators: number }[];
}

export interface TrendPoint {
  readonly key: string;
  readonly start: number;
  readonly operators: number;
  readonly checkins: number | null;
  readonly operatorsByRadio: number | null;
  readonly countries: number | null;
}

export interface NetTrends {
  readonly operators: number | null;
  readonly sessions: number | null;
  readonly checkins: number | null;
  /** The oldest first. */
  readonly points: readonly TrendPoint[];
}

/** In characters. */
const NET_TEXT_MOST = {
  name: 64,
  summary: 200,
  runBy: 64,
  about: 2000,
  howToNote: 400,
  doorNote: 140,
  sentence: 400,
  words: 200,
  callsign: 16,
  label: 40,
  country: 60,
} as const;

const NET_DOORS_MOST = 8;
const NET_THROUGH_MOST = 16;
const NET_UPCOMING_MOST = 64;
const NET_CHECK_LINES_MOST = 12;
/** What is left of a message for the sender's own words. */
const NET_WORDS_ROOM = 20;
const NET_OPENING_MOST = MAX_MESSAGE_TEXT - 1 - NET_WORDS_ROOM;
const ADDRESSEE_MOST = 9;

export function readNetsDirectory(answer: unknown): NetsDirectory | null {
  const envelope = readEnvelope(answer);
  const data = envelope && asRecord(envelope.data);
  if (!data || !Array.isArray(data.nets)) return null;
  const numbers = asRecord(data.numbers);
  return {
    fetchedAt: envelope.fetchedAt,
    cacheSeconds: envelope.cacheSeconds,
    stale: envelope.stale,
    source: linkSite(data.site, envelope.source),
    operatorsDay: readInt(numbers?.operatorsDay),
    operatorsWeek: readInt(numbers?.operatorsWeek),
    nets: readList(data.nets, readNet),
  };
}

export function readNetCheck(answer: unknown): NetCheck | null {
  const data = asRecord(readEnvelope(answer)?.data);
  const callsign = readShown(data?.callsign, NET_TEXT_MOST.callsign);
  const kind = data && oneOf(data.kind, ['yes', 'kept', 'nothing'], null);
  if (!kind || callsign === null) return null;
  const lines = readList(data.blocks, asRecord).flatMap((block) => [
    ...readList([block.summary], readSentence),
    ...readList(block.lines, readSentence, NET_CHECK_LINES_MOST),
  ]);
  return {
    kind,
    callsign: callsign.toUpperCase(),
    session: readSession(data.session),
    lines: lines.slice(0, NET_CHECK_LINES_MOST),
    addedMinutes: readInt(data.addedMinutes),
    canAddMinutes: readInt(data.canAddMinutes),
  };
}

export function readNetRoster(answer: unknown): NetRoster | null {
  const data = asRecord(readEnvelope(answer)?.data);
  if (!data || !Array.isArray(data.lines)) return null;
  const lines = readList(data.lines, (value) => {
    const line = asRecord(value);
    const callsign = readShown(line?.callsign, NET_TEXT_MOST.callsign)?.toUpperCase();
    return line && callsign
      ? { callsign, at: readTime(line.at), words: readShown(line.words, NET_TEXT_MOST.words) }
      : null;
  });
  return { lines, count: readInt(data.count), total: readInt(data.total) ?? lines.length };
}

export function readNetSummary(answer: unknown): NetSummary | null {
  const data = asRecord(readEnvelope(answer)?.data);
  const numbers = asRecord(data?.numbers);
  if (!data || !numbers) return null;
  const countries = readList(data.countries, (value) => {
    const country = asRecord(value);
    const name = readShown(country?.name, NET_TEXT_MOST.country);
    const operators = readInt(country?.operators);
    return name !== null && operators !== null ? { name, operators } : null;
  });
  return {
    operators: readInt(numbers.operators),
    checkins: readInt(numbers.checkins),
    operatorsByRadio: readInt(numbers.operatorsByRadio),
    firstTimers: readInt(numbers.firstTimers),
    countries: [...countries].sort((a, b) => b.operators - a.operators),
  };
}

export function readNetTrends(answer: unknown): NetTrends | null {
  const data = asRecord(readEnvelope(answer)?.data);
  if (!data || !Array.isArray(data.sessions)) return null;
  const totals = asRecord(data.totals);
  const points = readList(data.sessions, (value): TrendPoint | null => {
    const entry = asRecord(value);
    const session = readSession(entry?.session);
    const numbers = asRecord(entry?.numbers);
    const operators = readInt(numbers?.operators);
    if (!entry || !session || !numbers || operators === null) return null;
    return {
      key: session.key,
      start: session.start,
      operators,
      checkins: readInt(numbers.checkins),
      operatorsByRadio: readInt(numbers.operatorsByRadio),
      countries: readInt(entry.countries),
    };
  });
  return {
    operators: readInt(totals?.operators),
    sessions: readInt(totals?.sessions),
    checkins: readInt(totals?.checkins),
    points: [...points].sort(byStart),
  };
}

interface NetsEnvelope {
  readonly fetchedAt: number;
  readonly cacheSeconds: number;
  readonly stale: boolean;
  readonly source: string | null;
  readonly data: unknown;
}

/** What every answer about nets is wrapped in. */
function readEnvelope(answer: unknown): NetsEnvelope | null {
  const envelope = asRecord(answer);
  const fetchedAt = readTime(envelope?.fetchedAt);
  if (!envelope || fetchedAt === null || envelope.data === undefined || envelope.data === null) return null;
  return {
    fetchedAt,
    cacheSeconds: readInt(envelope.cacheSeconds) ?? 30,
    stale: envelope.stale === true,
    source: readText(envelope.source),
    data: envelope.data,
  };
}

function readNet(value: unknown): DirectoryNet | null {
  const net = asRecord(value);
  const slug = readText(net?.slug)?.toLowerCase();
  const name = readShown(net?.name, NET_TEXT_MOST.name);
  if (!net || !slug || name === null || !/^[a-z0-9][a-z0-9-]{0,62}$/.test(slug)) return null;
  const page = readText(net.page);
  const homepage = readText(net.homepage);
  const counting = asRecord(net.counting) ?? {};
  const doors = readList(net.doors, readDoor, NET_DOORS_MOST);
  const fromApp = asRecord(counting.sentFrom)?.quilvane;
  return {
    slug,
    name,
    page: page && page.length <= 128 && /^\/[A-Za-z0-9/_-]*$/.test(page) ? page : `/${slug}`,
    summary: readShown(net.summary, NET_TEXT_MOST.summary),
    runBy: readShown(net.runBy, NET_TEXT_MOST.runBy),
    homepage: homepage && homepage.length <= 300 && /^https?:\/\/\S+$/i.test(homepage) ? homepage : null,
    about: readShown(net.about, NET_TEXT_MOST.about, true),
    howToNote: readShown(net.howToNote, NET_TEXT_MOST.howToNote),
    exampleText: readShown(net.exampleText, MAX_MESSAGE_TEXT),
    on: net.on === true,
    count: readInt(net.count),
    session: readSession(net.session),
    next: readSession(net.next),
    upcoming: [...readList(net.upcoming, readSession)].sort(byStart).slice(0, NET_UPCOMING_MOST),
    last: readLast(net.last),
    run: readRun(net.run),
    doors,
    doorsLeftOut: Array.isArray(net.doors) ? net.doors.length - doors.length : 0,
    arrival: oneOf(counting.arrival, ['radio', 'internet'], 'any'),
    through: readList(counting.through, readThrough, NET_THROUGH_MOST),
    quilvaneCounts: typeof fromApp === 'boolean' ? fromApp : null,
    whatCounts:
      readSentence(counting.whatCountsShort) ??
      readSentence(counting.whatCounts) ??
      readList(counting.whatCounts, readSentence, 1)[0] ??
      null,
  };
}

function readSession(value: unknown): NetSession | null {
  const session = asRecord(value);
  const key = readLabel(session?.key);
  const start = readTime(session?.start);
  if (!session || key === null || start === null) return null;
  return {
    key,
    start,
    day: readLabel(session.date) ?? readLabel(session.day),
    end: readTime(session.end),
    countFrom: readTime(session.countFrom),
  };
}

function readLast(value: unknown): LastSession | null {
  const last = asRecord(value);
  const count = readInt(last?.count);
  if (!last || count === null || count <= 0) return null;
  return {
    key: readLabel(last.key),
    day: readLabel(last.date) ?? readLabel(last.day),
    start: readTime(last.start),
    count,
  };
}

function readRun(value: unknown): NetRun | null {
  const run = asRecord(value);
  const state = run && oneOf(run.state, ['open', 'held', 'closing', 'closed'], null);
  if (!state) return null;
  return {
    state,
    closes: readTime(run.closes),
    addsMinutes: readInt(run.addsMinutes),
    each: oneOf(run.each, ['day', 'session'], null),
    nextSession: readTime(run.nextSession),
  };
}

/** A door is taken whole or not at all: half understood, it would send something else than its net asks for. */
function readDoor(value: unknown): NetDoor | null {
  const door = asRecord(value);
  const kind = door && oneOf(door.kind, ['group', 'keyword'], null);
  const to = readAddressee(door?.to);
  if (!kind || to === null) return null;
  const starts = readList(door.starts, readText).map(readOpening);
  if (starts.includes(null)) return null;
  const given = readText(door.send);
  const group = kind === 'group' ? (readText(door.group)?.toUpperCase() ?? '') : null;
  if (group !== null && !isRoomGroupName(group)) return null;
  const send = group !== null ? `CQ ${group}` : given !== null ? readOpening(given) : (starts[0] ?? null);
  if (send === null || (group !== null && given !== null && given.toUpperCase() !== send)) return null;
  return {
    id: readLabel(door.id) ?? `${kind}:${to}:${send}`,
    kind,
    to,
    anySsid: typeof door.anySsid === 'boolean' ? door.anySsid : kind === 'group',
    group,
    send,
    wordsMayFollow: door.wordsMayFollow !== false,
    note: readShown(door.note, NET_TEXT_MOST.doorNote),
  };
}

function readAddressee(value: unknown): string | null {
  const text = readText(value)?.toUpperCase() ?? '';
  const callsign = /^[A-Z0-9-]{1,9}$/.test(text) ? parseCallsign(text) : null;
  const written = callsign && formatCallsign(callsign);
  return written && written.length <= ADDRESSEE_MOST ? written : null;
}

/** The beginning of a message that goes out as it stands, and that no station takes for an acknowledgement. */
function readOpening(text: string): string | null {
  const opening = text.trim();
  const isPlain = /^[A-Za-z0-9][ -z}]*$/.test(opening);
  return isPlain && opening.length <= NET_OPENING_MOST && !isAnswerText(opening) ? opening : null;
}

function readThrough(value: unknown): string | null {
  const station = asRecord(value);
  if (station?.iss === true) return 'ISS';
  return readShown(station ? station.callsign : value, NET_TEXT_MOST.callsign)?.toUpperCase() ?? null;
}

// The values that all of these are made of. What is none of them reads as null.

function asRecord(value: unknown): Record<string, unknown> | null {
  return isRecord(value) ? value : null;
}

function readTime(value: unknown): number | null {
  const time = typeof value === 'string' ? Date.parse(value) : Number.NaN;
  return Number.isNaN(time) ? null : time;
}

function readInt(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? Math.round(value) : null;
  return typeof value === 'string' && /^\d{1,9}$/.test(value.trim()) ? Number(value) : null;
}

function readText(value: unknown): string | null {
  return (typeof value === 'string' && value.trim()) || null;
}

function readShown(value: unknown, most: number, lines = false): string | null {
  return (typeof value === 'string' && shownText(value, most, { lines })) || null;
}

function readLabel(value: unknown): string | null {
  return readShown(value, NET_TEXT_MOST.label);
}

function readSentence(value: unknown): string | null {
  return readShown(value, NET_TEXT_MOST.sentence);
}

function readList<Item>(value: unknown, read: (entry: unknown) => Item | null, most = Infinity): readonly Item[] {
  const items: Item[] = [];
  for (const entry of Array.isArray(value) ? value : []) {
    if (items.length >= most) break;
    const item = read(entry);
    if (item !== null) items.push(item);
  }
  return items;
}

function byStart(a: { readonly start: number }, b: { readonly start: number }): number {
  return a.start - b.start;
}

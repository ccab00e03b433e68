/*
 * Checks the JSON answers about ops, stations and points, and turns them into typed data. Each
 * exported reader takes an unknown body and gives null when an essential field is missing. Three
 * of them share readPage, which handles the wrapper with its fetch time and heard positions, while
 * readOtaNow reads its own flat answer. Below them, one reader per kind of entry builds on the
 * small field helpers at the end, which trim text, put callsigns in upper case, round numbers and
 * parse times into milliseconds.
 */
import { isRecord } from '../../foundation/json';
import { isFiniteNumber } from '../../foundation/stored-values';

// What the programme's site tells, as the back-end hands it on.

/** An op that is on the air now. */
export interface OtaOp {
  readonly station: string;
  readonly call: string;
  /** Counted by host. */
  readonly opNumber: number;
  readonly url: string;
  readonly grid: string | null;
  readonly country: string | null;
  readonly description: string | null;
  readonly qsos: number | null;
  readonly chasers: number | null;
  readonly points: number | null;
  /**
   * In milliseconds since 1970, like the other times here, though the answer carries them as text.
   */
  readonly startedAt: number | null;
  readonly endedAt: number | null;
  /** When the back-end read the site. */
  readonly minutesLeft: number | null;
  readonly endReason: string | null;
}

export interface OtaNow {
  /** When the back-end read the site. */
  readonly fetchedAt: number;
  /**
   * Becomes 60 when the answer gives no usable number.
   */
  readonly cacheSeconds: number;
  /** The site can't be read just now: these are the last good figures. */
  readonly stale: boolean;
  readonly onAir: readonly OtaOp[];
  readonly recent: readonly OtaOp[];
}

/** A page of the site, with where its stations were heard. */
export interface OtaPage<Page> {
  readonly fetchedAt: number;
  readonly stale: boolean;
  readonly page: Page;
  readonly positions: readonly OtaSitePosition[];
}

interface OtaSitePosition {
  readonly callsign: string;
  readonly latitude: number;
  readonly longitude: number;
  readonly symbol: string | null;
  readonly heardAt: number;
}

interface OtaStanding {
  readonly value: number | null;
  readonly rank: number | null;
}

export interface OtaScore {
  readonly measure: string;
  readonly board: string;
  readonly month: OtaStanding;
  readonly year: OtaStanding;
  readonly allTime: OtaStanding;
}

export interface OtaRecentQso {
  readonly at: number | null;
  /** "host" for a contact on an op of the station's own. */
  readonly role: string;
  readonly callsign: string;
  readonly opRef: string | null;
  readonly opUrl: string | null;
  readonly grid: string | null;
  readonly points: number | null;
}

export interface OtaProfile {
  readonly call: string;
  readonly url: string;
  readonly points: number | null;
  readonly qsos: number | null;
  readonly hostedOps: number | null;
  readonly scoreboard: readonly OtaScore[];
  readonly recentQsos: readonly OtaRecentQso[];
}

export interface OtaLogbookEntry {
  readonly callsign: string;
  readonly startedAt: number | null;
  readonly endedAt: number | null;
  readonly grid: string | null;
  readonly country: string | null;
  readonly message: string | null;
  readonly points: number | null;
  /**
   * Also true when the entry has an end time, whatever the answer's own flag says.
   */
  readonly complete: boolean;
}

export interface OtaOpPage {
  readonly station: string;
  readonly call: string;
  readonly opNumber: number;
  readonly url: string;
  /**
   * A status that is neither of the first two is read as 'unknown', so a new word from the
   * back-end does not cost the whole page.
   */
  readonly status: 'on_air' | 'ended' | 'unknown';
  readonly grid: string | null;
  readonly description: string | null;
  readonly qsos: number | null;
  readonly chasers: number | null;
  readonly countries: number | null;
  readonly points: number | null;
  readonly startedAt: number | null;
  readonly endedAt: number | null;
  readonly minutesLeft: number | null;
  /** When the op must end. */
  readonly deadline: number | null;
  readonly endReason: string | null;
  readonly logbook: readonly OtaLogbookEntry[];
}

export interface OtaContactPoints {
  readonly at: number;
  readonly points: number;
  readonly role: 'host' | 'chaser';
  readonly other: string;
  readonly country: string | null;
  readonly newStation: boolean;
  readonly newCountry: boolean;
}

export interface OtaOpPoints {
  readonly at: number;
  readonly qsos: number;
  readonly points: number;
}

interface OtaAllTime {
  readonly pointsHost: number;
  readonly pointsChase: number;
  readonly chases: number;
  readonly hostsChased: number;
  readonly hosted: number;
  readonly chasers: number;
  readonly stations: number;
  readonly countries: number;
}

/** The contacts of a station with the points that each brought. */
export interface OtaPointsLog {
  readonly call: string;
  readonly points: number | null;
  readonly qsos: number | null;
  readonly opsHosted: number | null;
  readonly since: number;
  /** Every contact from `since` on is in it. */
  readonly complete: boolean;
  readonly countriesComplete: boolean;
  readonly allTime: OtaAllTime | null;
  readonly log: readonly OtaContactPoints[];
  readonly ops: readonly OtaOpPoints[];
}

// ---- How answers are read. One that lacks what it must have is refused, and a list goes on without an entry that does.

export function readOtaNow(body: unknown): OtaNow | null {
  const answer = recordOf(body);
  const fetchedAt = time(answer.fetchedAt);
  // The list of running ops is essential, even if it is empty. The recent ones are not: without
  // them, that list is just empty.
  if (fetchedAt === null || !Array.isArray(answer.onAir)) return null;
  return {
    fetchedAt,
    cacheSeconds: whole(answer.cacheSeconds) ?? 60,
    stale: answer.stale === true,
    onAir: entries(answer.onAir, readOp),
    recent: entries(answer.recent, readOp),
  };
}

export function readOtaStation(body: unknown): OtaPage<OtaProfile> | null {
  return readPage(body, (page) => {
    const [call, url] = [callsign(page.call), textOf(page.url)];
    if (call === null || url === null) return null;
    return {
      call,
      url,
      points: whole(page.points),
      qsos: whole(page.qsos),
      hostedOps: whole(page.hostedOps),
      scoreboard: entries(page.scoreboard, readScore),
      recentQsos: entries(page.recentQsos, readRecentQso),
    };
  });
}

export function readOtaOp(body: unknown): OtaPage<OtaOpPage> | null {
  // The name fields are the same four that readOp needs. The other fields may be missing and then
  // become null, 'unknown' or an empty list.
  return readPage(body, (page) => {
    const named = readOpName(page);
    if (!named) return null;
    const { status } = page;
    return {
      ...named,
      status: status === 'on_air' || status === 'ended' ? status : 'unknown',
      grid: textOf(page.grid),
      description: textOf(page.description),
      qsos: whole(page.qsos),
      chasers: whole(page.chasers),
      countries: whole(page.countries),
      points: whole(page.points),
      startedAt: time(page.startedAt),
      endedAt: time(page.endedAt),
      minutesLeft: whole(page.minutesLeft),
      deadline: time(page.deadline),
      endReason: textOf(page.endReason),
      logbook: entries(page.logbook, readLogbookEntry),
    };
  });
}

export function readOtaPoints(body: unknown): OtaPage<OtaPointsLog> | null {
  return readPage(body, (page) => {
    const [call, since] = [callsign(page.call), time(page.since)];
    // The start of the log is essential, because without it nobody could tell which days the
    // entries cover.
    if (call === null || since === null) return null;
    // The two flags treat a missing field differently: complete needs an explicit true, while
    // countriesComplete is false only on an explicit false.
    return {
      call,
      points: whole(page.points),
      qsos: whole(page.qsos),
      opsHosted: whole(page.opsHosted),
      since,
      complete: page.complete === true,
      countriesComplete: page.countriesComplete !== false,
      allTime: readAllTime(recordOf(page.allTime)),
      log: entries(page.log, readContactPoints),
      ops: entries(page.ops, readOpPoints),
    };
  });
}

/**
 * Reads the wrapper that station, op and points answers share. A missing page reaches the given
 * reader as an empty record, so that reader must refuse one without its essential fields.
 */
function readPage<Page>(body: unknown, read: (page: Fields) => Page | null): OtaPage<Page> | null {
  const answer = recordOf(body);
  const fetchedAt = time(answer.fetchedAt);
  const page = read(recordOf(answer.page));
  if (fetchedAt === null || page === null) return null;
  return { fetchedAt, stale: answer.stale === true, page, positions: entries(answer.positions, readPosition) };
}

function readPosition(entry: Fields): OtaSitePosition | null {
  const { latitude, longitude } = entry;
  const [call, heardAt] = [callsign(entry.callsign), time(entry.heardAt)];
  if (call === null || heardAt === null || !isFiniteNumber(latitude) || !isFiniteNumber(longitude)) return null;
  // Drops points that are off the globe. The limits themselves count as valid: latitude 90 and
  // longitude -180 both pass.
  if (Math.abs(latitude) > 90 || Math.abs(longitude) > 180) return null;
  return { callsign: call, latitude, longitude, symbol: textOf(entry.symbol), heardAt };
}

function readOp(entry: Fields): OtaOp | null {
  const named = readOpName(entry);
  if (!named || !/^https:\/\//i.test(named.url)) return null;
  return {
    ...named,
    grid: textOf(entry.grid),
    country: textOf(entry.country),
    description: textOf(entry.description),
    qsos: whole(entry.qsos),
    chasers: whole(entry.chasers),
    points: whole(entry.points),
    startedAt: time(entry.startedAt),
    endedAt: time(entry.endedAt),
    minutesLeft: whole(entry.minutesLeft),
    endReason: textOf(entry.endReason),
  };
}

/**
 * Reads what identifies an op, for the list entries as well as the op page. All four fields are
 * needed, so one unusable field gives null for the whole.
 */
function readOpName(entry: Fields): Pick<OtaOp, 'station' | 'call' | 'opNumber' | 'url'> | null {
  const [station, call] = [callsign(entry.station), callsign(entry.call)];
  const [opNumber, url] = [whole(entry.opNumber), textOf(entry.url)];
  return station === null || call === null || opNumber === null || url === null
    ? null
    : { station, call, opNumber, url };
}

function readScore(entry: Fields): OtaScore | null {
  const measure = textOf(entry.measure);
  if (measure === null) return null;
  // Gives an object even for a missing period, with null for both value and rank, so callers can
  // read month.rank without checking month first.
  const standing = (value: unknown): OtaStanding => {
    const { value: reached, rank } = recordOf(value);
    return { value: whole(reached), rank: whole(rank) };
  };
  // The measure serves as the board's name when the answer has none.
  return {
    measure,
    board: textOf(entry.board) ?? measure,
    month: standing(entry.month),
    year: standing(entry.year),
    allTime: standing(entry.allTime),
  };
}

function readRecentQso(entry: Fields): OtaRecentQso | null {
  const [role, call] = [textOf(entry.role), callsign(entry.callsign)];
  if (role === null || call === null) return null;
  return {
    at: time(entry.at),
    role,
    callsign: call,
    opRef: textOf(entry.opRef),
    opUrl: textOf(entry.opUrl),
    grid: textOf(entry.grid),
    points: whole(entry.points),
  };
}

function readLogbookEntry(entry: Fields): OtaLogbookEntry | null {
  const call = callsign(entry.callsign);
  if (call === null) return null;
  const endedAt = time(entry.endedAt);
  // An entry with "complete": false but a readable end time comes out as complete.
  return {
    callsign: call,
    startedAt: time(entry.startedAt),
    endedAt,
    grid: textOf(entry.grid),
    country: textOf(entry.country),
    message: textOf(entry.message),
    points: whole(entry.points),
    complete: entry.complete === true || endedAt !== null,
  };
}

function readContactPoints(entry: Fields): OtaContactPoints | null {
  const { role } = entry;
  const [at, points, other] = [time(entry.at), whole(entry.points), callsign(entry.other)];
  // Points of 0 are kept, and only an unreadable number drops the contact. Unlike in OtaRecentQso,
  // the role must be one of the two known words.
  if (at === null || points === null || other === null || (role !== 'host' && role !== 'chaser')) return null;
  return {
    at,
    points,
    role,
    other,
    country: textOf(entry.country),
    newStation: entry.newStation === true,
    newCountry: entry.newCountry === true,
  };
}

function readOpPoints(entry: Fields): OtaOpPoints | null {
  const at = time(entry.at);
  // Only the time is essential. An op with 12 points but no qsos is kept with qsos 0, as these two
  // fields cannot be null.
  return at === null ? null : { at, qsos: whole(entry.qsos) ?? 0, points: whole(entry.points) ?? 0 };
}

/**
 * A field added to OtaAllTime has to be added here as well. The type check rejects names that
 * OtaAllTime lacks, but does not notice one that is left out.
 */
const ALL_TIME_FIGURES = [
  'pointsHost',
  'pointsChase',
  'chases',
  'hostsChased',
  'hosted',
  'chasers',
  'stations',
  'countries',
] as const satisfies readonly (keyof OtaAllTime)[];

/** All of them or none. */
function readAllTime(figures: Fields): OtaAllTime | null {
  // Looks up each name and pairs it with its rounded number. A missing allTime arrives as an empty
  // record, so all the values are null and the result is too.
  const read = ALL_TIME_FIGURES.map((name) => [name, whole(figures[name])] as const);
  return read.some(([, value]) => value === null) ? null : (Object.fromEntries(read) as unknown as OtaAllTime);
}

// ---- Single fields.

type Fields = Readonly<Record<string, unknown>>;

/**
 * Lets readers take fields from anything without a check first: what is not a record acts as one
 * with no fields.
 */
function recordOf(value: unknown): Fields {
  return isRecord(value) ? value : {};
}

/**
 * Keeps the order and any duplicates. A null from the reader becomes an empty list, which flatMap
 * drops, so three entries with a bad second one give two. What is not a list gives an empty one.
 */
function entries<Entry>(list: unknown, read: (entry: Fields) => Entry | null): readonly Entry[] {
  return Array.isArray(list) ? list.flatMap((entry) => read(recordOf(entry)) ?? []) : [];
}

/**
 * Blank text counts as missing: "  " gives null, and " JO62 " gives "JO62".
 */
function textOf(value: unknown): string | null {
  return typeof value === 'string' ? value.trim() || null : null;
}

/**
 * Upper case lets callsigns be compared directly, whichever way the answer wrote them.
 */
function callsign(value: unknown): string | null {
  return textOf(value)?.toUpperCase() ?? null;
}

/**
 * Rounds to the nearest whole number, so 12.5 gives 13. Negative numbers pass, and a number sent
 * as text gives null.
 */
function whole(value: unknown): number | null {
  return isFiniteNumber(value) ? Math.round(value) : null;
}

/**
 * Takes text only. A timestamp sent as a number gives null, just like text that Date.parse cannot
 * read.
 */
function time(value: unknown): number | null {
  const at = typeof value === 'string' ? Date.parse(value) : Number.NaN;
  return Number.isNaN(at) ? null : at;
}

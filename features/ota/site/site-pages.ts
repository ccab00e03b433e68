import {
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
  whole,
  within,
  yes,
} from '../../../foundation/shape';

// What the programme's site tells, as the back-end hands it on.

const callsign: Reader<string | null> = (value) => text(value)?.toUpperCase() ?? null;
const safeUrl: Reader<string | null> = (value) => (/^https:\/\//i.test(text(value) ?? '') ? text(value) : null);

/** An op that is on the air now. */
export type OtaOp = Of<typeof op>;
const op = record({
  station: must(callsign),
  call: must(callsign),
  /** Counted by host. */
  opNumber: must(whole),
  url: must(safeUrl),
  grid: text,
  country: text,
  description: text,
  qsos: whole,
  chasers: whole,
  points: whole,
  startedAt: time,
  endedAt: time,
  /** When the back-end read the site. */
  minutesLeft: whole,
  endReason: text,
});

export type OtaNow = Of<typeof readOtaNow>;
export const readOtaNow = record({
  /** When the back-end read the site. */
  fetchedAt: must(time),
  cacheSeconds: or(whole, 60),
  /** The site can't be read just now: these are the last good figures. */
  stale: yes,
  onAir: must(listed(op)),
  recent: list(op),
});

/** A page of the site, with where its stations were heard. */
export interface OtaPage<Page> {
  readonly fetchedAt: number;
  readonly stale: boolean;
  readonly page: Page;
  readonly positions: readonly Of<typeof position>[];
}
const position = record({
  callsign: must(callsign),
  latitude: must(within(-90, 90)),
  longitude: must(within(-180, 180)),
  symbol: text,
  heardAt: must(time),
});

function pageOf<Page>(page: Reader<Page | null>): Reader<OtaPage<Page> | null> {
  return record({ fetchedAt: must(time), stale: yes, page: must(page), positions: list(position) });
}

const standing = or(record({ value: whole, rank: whole }), { value: null, rank: null });

export type OtaScore = Of<typeof score>;
const score = refined(
  record({ measure: must(text), board: text, month: standing, year: standing, allTime: standing }),
  ({ board, ...read }) => ({ ...read, board: board ?? read.measure }),
);

export type OtaRecentQso = Of<typeof recentQso>;
const recentQso = record({
  at: time,
  /** "host" for a contact on an op of the station's own. */
  role: must(text),
  callsign: must(callsign),
  opRef: text,
  opUrl: text,
  grid: text,
  points: whole,
});

export type OtaProfile = Of<typeof profile>;
const profile = record({
  call: must(callsign),
  url: must(text),
  points: whole,
  qsos: whole,
  hostedOps: whole,
  scoreboard: list(score),
  recentQsos: list(recentQso),
});
export const readOtaStation = pageOf(profile);

export type OtaLogbookEntry = Of<typeof logbookEntry>;
const logbookEntry = refined(
  record({
    callsign: must(callsign),
    startedAt: time,
    endedAt: time,
    grid: text,
    country: text,
    message: text,
    points: whole,
    complete: yes,
  }),
  ({ complete, ...read }) => ({ ...read, complete: complete || read.endedAt !== null }),
);

export type OtaOpPage = Of<typeof opPage>;
const opPage = record({
  station: must(callsign),
  call: must(callsign),
  opNumber: must(whole),
  url: must(text),
  status: or(one('on_air', 'ended', 'unknown'), 'unknown'),
  grid: text,
  description: text,
  qsos: whole,
  chasers: whole,
  countries: whole,
  points: whole,
  startedAt: time,
  endedAt: time,
  minutesLeft: whole,
  /** When the op must end. */
  deadline: time,
  endReason: text,
  logbook: list(logbookEntry),
});
export const readOtaOp = pageOf(opPage);

// The site tells times as texts, and the station keeps its own copy of this page with numbers.

export type OtaContactPoints = Of<ReturnType<typeof contactPoints>>;
const contactPoints = (time: Reader<number | null>) =>
  record({
    at: must(time),
    points: must(whole),
    role: must(one('host', 'chaser')),
    other: must(callsign),
    country: text,
    newStation: yes,
    newCountry: yes,
  });

export type OtaOpPoints = Of<ReturnType<typeof opPoints>>;
const opPoints = (time: Reader<number | null>) => record({ at: must(time), qsos: or(whole, 0), points: or(whole, 0) });

/** The contacts of a station with the points that each brought. */
export type OtaPointsLog = Of<ReturnType<typeof pointsLog>>;
const pointsLog = (time: Reader<number | null>) =>
  record({
    call: must(callsign),
    points: whole,
    qsos: whole,
    opsHosted: whole,
    since: must(time),
    /** Every contact from `since` on is in it. */
    complete: yes,
    countriesComplete: (value) => value !== false,
    allTime: record({
      pointsHost: must(whole),
      pointsChase: must(whole),
      chases: must(whole),
      hostsChased: must(whole),
      hosted: must(whole),
      chasers: must(whole),
      stations: must(whole),
      countries: must(whole),
    }),
    log: list(contactPoints(time)),
    ops: list(opPoints(time)),
  });
export const keptPointsLog = pointsLog(whole);
export const readOtaPoints = pageOf(pointsLog(time));

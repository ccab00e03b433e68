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
  readonly startedAt: number | null;
  readonly endedAt: number | null;
  /** When the back-end read the site. */
  readonly minutesLeft: number | null;
  readonly endReason: string | null;
}

export interface OtaNow {
  /** When the back-end read the site. */
  readonly fetchedAt: number;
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

export interface OtaSitePosition {
  readonly callsign: string;
  readonly latitude: number;
  readonly longitude: number;
  readonly symbol: string | null;
  readonly heardAt: number;
}

export interface OtaStanding {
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
  readonly complete: boolean;
}

export interface OtaOpPage {
  readonly station: string;
  readonly call: string;
  readonly opNumber: number;
  readonly url: string;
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

export interface OtaAllTime {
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

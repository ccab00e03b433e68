import { bearingLabel, rangeLabel, type UnitSet } from '../../foundation/format-measure';
import { distanceKm, type LatLon } from '../../foundation/great-circle';
import type { Message, Station } from '../../storage';
import { parseChaseRefusal, parseMachineCq, parseMachineInfo, phrase, realCall } from './bot-replies';
import { CALL, sameStation } from './calls';
import type { OtaOp } from './site-pages';

/** What the derivations read of a message with a bot. */
export type BotMessage = Pick<Message, 'id' | 'direction' | 'text' | 'createdAt'>;

/** A station that is on the air now, as the bot or the programme's site tells it. */
export interface OtaHostRow {
  readonly callsign: string;
  /** The host's own words. */
  readonly location: string | null;
  readonly announcedAt: number;
  /** How far away it is and in which direction, in words. */
  readonly range: string | null;
  /** Where the station was heard. */
  readonly station: Station | null;
  readonly grid: string | null;
  readonly minutesLeft: number | null;
  /** Told by the site alone. */
  readonly op: OtaOp | null;
}

export interface OtaHostList {
  readonly hosts: readonly OtaHostRow[];
  /** How many more are on the air than the bot has named. */
  readonly unlisted: number | null;
  readonly updatedAt: number | null;
}

/** How it went with the last request for the list. */
export type OtaHostListStatus =
  | { readonly kind: 'never-asked' }
  | { readonly kind: 'waiting'; readonly askedAt: number }
  | { readonly kind: 'listed' | 'none-on-air'; readonly at: number }
  | { readonly kind: 'unrecognised'; readonly at: number; readonly text: string };

export interface HostListFacts {
  readonly now: number;
  readonly stations: readonly Station[];
  readonly home?: Partial<Positioned> | null;
  readonly ownCall: string;
  readonly units: UnitSet;
}

type Positioned = { readonly [Axis in keyof LatLon]: number | null };

const MINUTE_MS = 60_000;
/** The pages of one list come one after another. */
const PAGE_SET_MS = 5 * MINUTE_MS;
/** A host of whom nothing more was heard has gone off the air by then. */
const HOST_LIFE_MS = 90 * MINUTE_MS;

interface Entry {
  readonly location: string | null;
  readonly announcedAt: number;
  readonly grid: string | null;
  readonly endsAt: number | null;
}

interface PageSet {
  readonly startedAt: number;
  readonly pages: number;
  readonly count: number;
  readonly seen: ReadonlySet<number>;
  readonly listed: number;
}

/** Who is on the air, as far as the bot's replies tell. Those whose distance is known come first, then the newest. */
export function extractHostList(messages: readonly BotMessage[], facts: HostListFacts): OtaHostList {
  const { now, stations, home, ownCall, units } = facts;
  const { entries, pageSet, updatedAt } = new HostTable().readAll(messages);
  const own = ownCall.trim().toUpperCase();
  const hosts: OtaHostRow[] = [];
  for (const [callsign, { location, announcedAt, grid, endsAt }] of entries) {
    if (announcedAt < now - HOST_LIFE_MS || (own !== '' && callsign.startsWith(own))) continue;
    const station = stations.find((heard) => heard.callsign === callsign) ?? null;
    const minutesLeft = endsAt === null ? null : Math.max(0, Math.ceil((endsAt - now) / MINUTE_MS));
    const range = hostRange(home, station, units);
    hosts.push({ callsign, location, announcedAt, range, station, grid, minutesLeft, op: null });
  }
  hosts.sort((a, b) => rangedFirst(a, b) || b.announcedAt - a.announcedAt);
  const isPageSetNew = pageSet !== null && pageSet.startedAt >= now - HOST_LIFE_MS;
  return { hosts, unlisted: isPageSetNew ? Math.max(0, pageSet.count - pageSet.listed) : null, updatedAt };
}

export function rangedFirst(a: OtaHostRow, b: OtaHostRow): number {
  return Number(a.range === null) - Number(b.range === null);
}

/** How far and in which direction a station lies from home, in words. */
export function hostRange(
  home: Partial<Positioned> | null | undefined,
  station: Positioned | null | undefined,
  units: UnitSet,
): string | null {
  const [from, to] = [positionOf(home), positionOf(station)];
  return from && to && rangeLabel(units.distance(distanceKm(from, to)), bearingLabel(from, to));
}

function positionOf(station: Partial<Positioned> | null | undefined): LatLon | null {
  const { latitude = null, longitude = null } = station ?? {};
  return latitude === null || longitude === null ? null : { latitude, longitude };
}

/** Follows the conversation with the bot from its beginning. */
class HostTable {
  readonly entries = new Map<string, Entry>();
  pageSet: PageSet | null = null;
  updatedAt: number | null = null;
  private askedAt = Number.NEGATIVE_INFINITY;

  readAll(messages: readonly BotMessage[]): this {
    for (const { direction, text, createdAt } of messages.toSorted((a, b) => a.createdAt - b.createdAt)) {
      if (direction === 'in') {
        if (this.read(text, createdAt)) this.updatedAt = createdAt;
      } else if (/^CQ!?(?:\s|$)/i.test(text.trim())) this.askedAt = createdAt;
    }
    return this;
  }

  /** Whether the reply told anything about who is on the air. */
  private read(text: string, at: number): boolean {
    const gone = offTheAirCall(text);
    if (gone !== null) {
      this.entries.delete(gone);
      return true;
    }
    const refusal = parseChaseRefusal(text);
    if (refusal) {
      if (refusal.kind === 'no-beacon') return false;
      this.removeStation(refusal.callsign);
      return true;
    }
    if (NO_OPS.test(text)) {
      this.clear();
      return true;
    }
    return this.readMachineReply(text, at) || this.readAnnouncement(text, at);
  }

  private readMachineReply(text: string, at: number): boolean {
    const page = parseMachineCq(text);
    if (page) {
      const { ops, count, pages } = page;
      const set = this.pageSetFor(page, at);
      this.pageSet = {
        startedAt: set?.startedAt ?? at,
        pages,
        count,
        seen: new Set(set?.seen).add(page.page),
        listed: (set?.listed ?? 0) + ops.length,
      };
      for (const { station, ...op } of ops) this.enterOp(station, op, at);
      return true;
    }
    const info = parseMachineInfo(text);
    if (info?.notHosting) this.removeStation(info.station);
    else if (info) this.enterOp(info.station, info, at);
    return info !== null;
  }

  /** The list that this page goes on with; a page that begins another one clears the table. */
  private pageSetFor({ page, pages, count }: { page: number; pages: number; count: number }, at: number) {
    const set = this.pageSet;
    const goesOn =
      set !== null &&
      set.pages === pages &&
      set.count === count &&
      !set.seen.has(page) &&
      at - set.startedAt <= PAGE_SET_MS &&
      this.askedAt <= set.startedAt;
    if (goesOn) return set;
    this.clear();
    return null;
  }

  private readAnnouncement(text: string, at: number): boolean {
    const calls = bareCallsignList(text);
    if (calls) {
      this.clear();
      for (const call of calls) this.entries.set(call, { location: null, announcedAt: at, grid: null, endsAt: null });
      return true;
    }
    const host = onTheAirHost(text);
    if (!host) return false;
    const { grid = null, endsAt = null } = this.entries.get(host.callsign) ?? {};
    this.entries.set(host.callsign, { location: host.location, announcedAt: at, grid, endsAt });
    return true;
  }

  private enterOp(callsign: string, op: Pick<OtaHostRow, 'grid' | 'minutesLeft'>, at: number): void {
    const endsAt = op.minutesLeft === null ? null : at + op.minutesLeft * MINUTE_MS;
    this.entries.set(callsign, { location: null, announcedAt: at, grid: op.grid, endsAt });
  }

  private removeStation(call: string): void {
    for (const callsign of this.entries.keys()) if (sameStation(callsign, call)) this.entries.delete(callsign);
  }

  private clear(): void {
    this.entries.clear();
    this.pageSet = null;
  }
}

/** How it went with the last request for the list; `hostCount` is how many hosts the screen shows. */
export function hostListStatus(
  messages: readonly BotMessage[],
  { hostCount }: { readonly hostCount: number },
): OtaHostListStatus {
  const requests = messages.filter(
    ({ direction, text }) => direction === 'out' && text.trim().toUpperCase().startsWith('CQ'),
  );
  if (requests.length === 0) return { kind: 'never-asked' };
  const askedAt = Math.max(...requests.map(({ createdAt }) => createdAt));
  const replies = messages
    .filter(({ direction, createdAt }) => direction === 'in' && createdAt >= askedAt)
    .toSorted((a, b) => b.createdAt - a.createdAt);
  const [newest] = replies;
  if (!newest) return { kind: 'waiting', askedAt };
  const answer = replies.find(({ text }) => isHostListReply(text));
  if (!answer) return { kind: 'unrecognised', at: newest.createdAt, text: newest.text };
  return { kind: hostCount > 0 ? 'listed' : 'none-on-air', at: answer.createdAt };
}

function isHostListReply(text: string): boolean {
  return (
    parseMachineCq(text) !== null ||
    NO_OPS.test(text) ||
    bareCallsignList(text) !== null ||
    offTheAirCall(text) !== null ||
    onTheAirHost(text) !== null
  );
}

const NO_OPS = phrase('^\\s*no ops? on the air');
const OFF_THE_AIR = phrase(`\\b(${CALL})\\b.*\\b(?:off the air|finished|ended|QRT)\\b`);

function offTheAirCall(text: string): string | null {
  return OFF_THE_AIR.exec(text)?.[1]?.toUpperCase() ?? null;
}

const AMATEUR_CALL = /^(?:[A-Z]{1,2}|\d[A-Z])(?:\d[A-Z]{1,4}|\d{2}[A-Z]{3,4})(?:-\d{1,2})?$/i;
const LONGEST_BARE_LIST = 10;

/** Calls and nothing else, which is how the bot answers people. */
function bareCallsignList(text: string): readonly string[] | null {
  const calls = text.split(/[\s,;]+/).filter(Boolean);
  const isList =
    calls.length > 0 && calls.length <= LONGEST_BARE_LIST && calls.every((call) => AMATEUR_CALL.test(call));
  return isList ? calls.map((call) => call.toUpperCase()) : null;
}

const ANNOUNCEMENTS = [
  `\\b(${CALL}) is on the air\\b(?: (?:from|at)\\b(.*))?`,
  `\\bhosting (${CALL})\\b(.*)`,
  `\\bnew host:? (${CALL})\\b\\s*[-–]?(.*)`,
  `\\b(${CALL}) QRV\\b(.*)`,
].map(phrase);

function onTheAirHost(text: string): { readonly callsign: string; readonly location: string | null } | null {
  for (const announcement of ANNOUNCEMENTS) {
    const [, call, rest = ''] = announcement.exec(text) ?? [];
    const callsign = realCall(call);
    if (callsign !== null) return { callsign, location: rest.trim() || null };
  }
  return null;
}

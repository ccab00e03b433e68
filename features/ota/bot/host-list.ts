import { distanceKm, type LatLon } from '../../../foundation/great-circle';
import { bearingLabel, rangeLabel, type UnitSet } from '../../../foundation/locale/format-measure';
import { MINUTE_MS } from '../../../foundation/time/durations';
import type { Message, Station } from '../../../storage';
import type { OtaOp } from '../site/site-pages';
import type { OtaHostPage } from './bot-replies';
import { sameStation } from './calls';
import { byTime, isInbound, type Line, lineOf, linesOf } from './thread-lines';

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

/** The pages of one list come one after another. */
const PAGE_SET_MS = 5 * MINUTE_MS;
/** A host of whom nothing more was heard has gone off the air by then. */
export const HOST_LIFE_MS = 90 * MINUTE_MS;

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
export function extractHostList(messages: readonly Message[], facts: HostListFacts): OtaHostList {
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

  readAll(messages: readonly Message[]): this {
    for (const message of messages.toSorted(byTime)) {
      if (this.read(lineOf(message), message.createdAt)) this.updatedAt = message.createdAt;
    }
    return this;
  }

  /** Whether the line told anything about who is on the air. */
  private read(line: Line, at: number): boolean {
    switch (line.kind) {
      case 'ask-hosts':
        this.askedAt = at;
        return false;
      case 'host-page':
        this.readPage(line, at);
        break;
      case 'hosts':
        this.clear();
        for (const callsign of line.callsigns) this.enter(callsign, { grid: null, minutesLeft: null }, at);
        break;
      case 'on-air':
      case 'mentioned': {
        const { grid = null, endsAt = null } = this.entries.get(line.callsign) ?? {};
        this.entries.set(line.callsign, { location: line.location, announcedAt: at, grid, endsAt });
        break;
      }
      case 'off-air':
        this.entries.delete(line.callsign);
        break;
      case 'not-on-air':
        this.removeStation(line.callsign);
        break;
      case 'info':
        if (line.callsign === null) return false;
        if (line.notHosting) this.removeStation(line.callsign);
        else this.enter(line.callsign, line, at);
        break;
      default:
        return false;
    }
    return true;
  }

  private readPage(page: OtaHostPage, at: number): void {
    const set = this.pageSetFor(page, at);
    this.pageSet = {
      startedAt: set?.startedAt ?? at,
      pages: page.pages,
      count: page.count,
      seen: new Set(set?.seen).add(page.page),
      listed: (set?.listed ?? 0) + page.ops.length,
    };
    for (const op of page.ops) this.enter(op.callsign, op, at);
  }

  /** The list that this page goes on with; a page that begins another one clears the table. */
  private pageSetFor({ page, pages, count }: OtaHostPage, at: number) {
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

  private enter(callsign: string, op: Pick<OtaHostRow, 'grid' | 'minutesLeft'>, at: number): void {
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
  messages: readonly Message[],
  { hostCount }: { readonly hostCount: number },
): OtaHostListStatus {
  const request = linesOf(messages.toSorted(byTime), 'ask-hosts').at(-1);
  if (!request) return { kind: 'never-asked' };
  const askedAt = request.message.createdAt;
  const replies = messages
    .filter((message) => isInbound(message) && message.createdAt >= askedAt)
    .toSorted((a, b) => b.createdAt - a.createdAt);
  const [newest] = replies;
  if (!newest) return { kind: 'waiting', askedAt };
  const [answer] = linesOf(replies, 'host-page', 'hosts', 'on-air', 'mentioned', 'off-air');
  if (!answer) return { kind: 'unrecognised', at: newest.createdAt, text: newest.text };
  return { kind: hostCount > 0 ? 'listed' : 'none-on-air', at: answer.message.createdAt };
}

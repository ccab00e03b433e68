import type { LatLon } from '../../../foundation/great-circle';
import { MINUTE_MS } from '../../../foundation/time/durations';
import { deliverySentVia } from '../../../storage';
import { readBotLine } from '../bot/bot-replies';
import type { OtaReceivedBlast } from '../bot/broadcasts';
import { baseOf, sameStation } from '../bot/calls';
import type { OtaHistoryOp } from '../bot/history';
import {
  countedContacts,
  type OtaContact,
  type OtaSession,
  type OtaSessionLimits,
  qslOutstanding,
  sessionExpiry,
} from '../bot/session';
import type { OtaPerson, OtaPlacedPerson } from '../people/placed-people';
import { kmBetween } from '../people/places';
import { logbookEntryFor } from '../site/site-now';
import type { OtaLogbookEntry, OtaOpPage, OtaPage } from '../site/site-pages';

// What the user's own op looks like when the programme's site has its say beside the bot. The bot knows what has passed
// it; the site knows what was logged.

const LIMITS: OtaSessionLimits = {
  sessionMs: 60 * MINUTE_MS,
  qsoWindowMs: 15 * MINUTE_MS,
  maxSessionMs: 120 * MINUTE_MS,
};
/** The site may have taken the op before the station heard of it. */
const SITE_BEFORE_MS = 30 * MINUTE_MS;

/** An older page says nothing about what goes on now. */
export function freshPage(page: OtaPage<OtaOpPage> | null, now: number): OtaPage<OtaOpPage> | null {
  return page && now - page.fetchedAt < LIMITS.maxSessionMs ? page : null;
}

/** A refusal of a QSL whose contact the site has logged: the bot turned down a copy. */
export function withSiteWord(contacts: readonly OtaContact[], page: OtaOpPage | null): readonly OtaContact[] {
  if (!page) return contacts;
  return contacts.map((contact) => {
    if (readBotLine(contact.qslRefusal ?? '').kind !== 'no-chase') return contact;
    const entry = logbookEntryFor(page, contact.callsign);
    const isLogged = entry?.complete && (entry.endedAt === null || entry.endedAt >= contact.at);
    return isLogged ? { ...contact, qslRefusal: null, qslRepeat: true } : contact;
  });
}

export function isAcknowledged({ qsl, qslRefusal }: OtaContact): boolean {
  return qsl?.state === 'acked' && qslRefusal === null;
}

export interface OpTimeLeft {
  readonly ms: number;
  /** False for an estimate. */
  readonly stated: boolean;
}

/** The newest word counts, and every contact after it keeps the op up for a while. */
export function opTimeLeft(session: OtaSession, page: OtaPage<OtaOpPage> | null, now: number): OpTimeLeft {
  const { expiresAt, stated } = sessionExpiry(session, LIMITS);
  const words: { readonly at: number; readonly endsAt: number }[] = [];
  if (page?.page.status === 'on_air' && page.page.deadline !== null) {
    words.push({ at: page.fetchedAt, endsAt: page.page.deadline });
  }
  if (stated && session.statedAt !== null) words.push({ at: session.statedAt, endsAt: expiresAt });
  // Of two words of the same moment the bot's is taken, which stands last.
  const newest = words.reduce<(typeof words)[number] | null>(
    (best, word) => (best && best.at > word.at ? best : word),
    null,
  );
  if (!newest) return { ms: Math.max(0, expiresAt - now), stated };
  const latest = session.startedAt + LIMITS.maxSessionMs;
  const kept = countedContacts(session.contacts)
    .filter(isAcknowledged)
    .map(({ qsl }) => qsl?.resolvedAt ?? qsl?.createdAt ?? 0)
    .filter((at) => at > newest.at)
    .map((at) => Math.min(at + LIMITS.qsoWindowMs, latest));
  return { ms: Math.max(0, Math.max(newest.endsAt, ...kept) - now), stated: true };
}

/** Calls that the site has and the bot hasn't passed on yet, the newest first. */
export function siteOnlyCalls(page: OtaOpPage | null, contacts: readonly OtaContact[]): readonly OtaLogbookEntry[] {
  if (page?.status !== 'on_air') return [];
  return page.logbook
    .filter((entry) => !entry.complete && !contacts.some(({ callsign }) => sameStation(callsign, entry.callsign)))
    .sort((a, b) => (b.startedAt ?? 0) - (a.startedAt ?? 0));
}

/** Everybody on the op, not yet placed. */
export function opPeople(own: string, session: OtaSession, site: OtaPage<OtaOpPage> | null): readonly OtaPerson[] {
  const joined = site && isSameOp(site.page, session) ? site : null;
  const fixes = new Map(joined?.positions.map((position) => [position.callsign.toUpperCase(), position]));
  const fix = (callsign: string): LatLon | null => fixes.get(callsign.toUpperCase()) ?? null;
  return [
    { callsign: own, role: 'host', grid: joined?.page.grid ?? null, fix: fix(own) },
    ...countedContacts(session.contacts).map(
      (contact): OtaPerson => ({
        callsign: contact.callsign,
        role: qslOutstanding(contact) ? 'chasing' : 'worked',
        grid: contact.grid,
        fix: fix(contact.callsign),
      }),
    ),
    ...(joined?.page.logbook ?? []).map(
      ({ callsign, complete, grid }): OtaPerson => ({
        callsign,
        role: complete ? 'worked' : 'called',
        grid,
        fix: fix(callsign),
      }),
    ),
  ];
}

function isSameOp({ status, startedAt }: OtaOpPage, session: OtaSession): boolean {
  return status === 'on_air' && (startedAt === null || startedAt >= session.startedAt - SITE_BEFORE_MS);
}

/** The callsign of every contact that counts, once for each: those the bot has taken and those the site has logged. */
export function reachedCalls(contacts: readonly OtaContact[], page: OtaOpPage | null): readonly string[] {
  const logged = countBy(page?.logbook.filter(({ complete }) => complete) ?? []);
  const seen = new Map<string, number>();
  return countedContacts(contacts)
    .toSorted((a, b) => a.at - b.at)
    .filter((contact) => {
      const base = baseOf(contact.callsign);
      const earlier = seen.get(base) ?? 0;
      seen.set(base, earlier + 1);
      return isAcknowledged(contact) || earlier < (logged.get(base) ?? 0);
    })
    .map(({ callsign }) => callsign);
}

function countBy(entries: readonly { readonly callsign: string }[]): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const { callsign } of entries) counts.set(baseOf(callsign), (counts.get(baseOf(callsign)) ?? 0) + 1);
  return counts;
}

/** Kilometres to the farthest chaser, or null. */
export function farthestKm(placed: readonly OtaPlacedPerson[]): number | null {
  const host = placed.find(({ role }) => role === 'host');
  if (!host) return null;
  const chasers = placed.filter(({ role }) => role === 'worked' || role === 'chasing');
  return Math.max(0, ...chasers.map((chaser) => kmBetween(host, chaser))) || null;
}

// ---- The lists of chasers.

export type SettledRow =
  | { readonly kind: 'contact'; readonly at: number; readonly contact: OtaContact }
  | { readonly kind: 'blast'; readonly at: number; readonly blast: OtaReceivedBlast };

interface ContactLists {
  /** The newest call first; those whose QSL came to nothing stand behind the others. */
  readonly waiting: readonly OtaContact[];
  readonly settled: readonly SettledRow[];
}

export function listContacts(contacts: readonly OtaContact[], blasts: readonly OtaReceivedBlast[]): ContactLists {
  const newestFirst = (a: { readonly at: number }, b: { readonly at: number }) => b.at - a.at;
  const isWaiting = (contact: OtaContact) => contact.supersededBy === null && qslOutstanding(contact);
  const waiting = contacts.filter(isWaiting).sort(newestFirst);
  const settled = [
    ...contacts
      .filter((contact) => !isWaiting(contact))
      .map((contact): SettledRow => ({ kind: 'contact', at: contact.at, contact })),
    ...blasts.map((blast): SettledRow => ({ kind: 'blast', at: blast.at, blast })),
  ];
  return {
    waiting: [...waiting.filter(({ qsl }) => qsl === null), ...waiting.filter(({ qsl }) => qsl !== null)],
    settled: settled.sort(newestFirst),
  };
}

/** The first of a station's calls that this one stands in the place of: an answer begun to that one is for this one too. */
export function firstCallOf({ id }: OtaContact, contacts: readonly OtaContact[]): string {
  const earlier = contacts.find(({ supersededBy }) => supersededBy === id);
  return earlier ? firstCallOf(earlier, contacts) : id;
}

/** When the same station was worked before on this op, or null. */
export function repeatOf(contact: OtaContact, contacts: readonly OtaContact[]): number | null {
  const earlier = contacts.filter(
    (other) =>
      other.at < contact.at &&
      other.supersededBy === null &&
      sameStation(other.callsign, contact.callsign) &&
      !qslOutstanding(other),
  );
  return earlier.length === 0 ? null : Math.max(...earlier.map(({ at }) => at));
}

/** On how many of the user's earlier ops each station was worked, by its base call. */
export function earlierOps(history: readonly OtaHistoryOp[], session: OtaSession): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const op of history) {
    if (op.role !== 'hosted' || op.startedAt === session.startedAt) continue;
    const worked = op.contacts.filter((contact) => !qslOutstanding(contact)).map(({ callsign }) => baseOf(callsign));
    for (const base of new Set(worked)) counts.set(base, (counts.get(base) ?? 0) + 1);
  }
  return counts;
}

/** What the site's logbook says about a contact. */
export type SiteWord =
  | { readonly kind: 'logged'; readonly points: number | null }
  | { readonly kind: 'pending' }
  /** It should stand there by now. The bot takes QSLs over RF alone. */
  | { readonly kind: 'missing'; readonly sentAt: number; readonly overInternet: boolean };

const LOGGED_WITHIN_MS = 15 * MINUTE_MS;

export function siteWord(contact: OtaContact, site: OtaPage<OtaOpPage> | null): SiteWord | null {
  const entry = site && logbookEntryFor(site.page, contact.callsign);
  if (!entry) return null;
  if (entry.complete) return { kind: 'logged', points: entry.points };
  if (!contact.qsl || qslOutstanding(contact)) return null;
  const sentAt = contact.qsl.createdAt;
  if (site.fetchedAt <= sentAt + LOGGED_WITHIN_MS) return { kind: 'pending' };
  return { kind: 'missing', sentAt, overInternet: deliverySentVia(contact.qsl) === 'is' };
}

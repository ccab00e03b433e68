import { campaignQuery } from '../reports/campaign';
import { Served, useServed } from './served';

/** The fixed places of the app that can have a page in the user forum. */
export const FORUM_PLACES = [
  'radio',
  'channel',
  'beacon',
  'digipeater',
  'igate',
  'ota',
  'nets',
  'iss',
  'services',
  'map',
  'help',
  'problems',
  'ideas',
  'whats-new',
] as const;

/** One of `FORUM_PLACES`, or the place of a piece of news or of a question. */
export type ForumPlace = string;
export type ForumLinks = ReadonlyMap<ForumPlace, string>;

export const forumLinks = new Served<ForumLinks>(new Map());

/** The forum address of a place, or null while none is known. */
export function useForumLink(place: ForumPlace): string | null {
  return useServed(forumLinks, (links) => links.get(place) ?? null);
}

/** The place of one entry of the release notes. */
export function whatsNewEntryPlace(id: string): ForumPlace {
  return `whats-new-${id}`;
}

/** Adds what tells the forum where in the app its visitor came from. */
export function forumLinkUrl(address: string, place: ForumPlace, version: string): string {
  const [page = '', ...fragment] = address.split('#');
  return [`${page}${page.includes('?') ? '&' : '?'}${campaignQuery(place, version)}`, ...fragment].join('#');
}

import { useSyncExternalStore } from 'react';
import { campaignQuery } from './campaign';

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

let links: ForumLinks = new Map();
const listeners = new Set<() => void>();

/** The back-end keeps the list; whoever fetches it publishes it here whole. */
export function publishForumLinks(next: ForumLinks): void {
  links = next;
  for (const listener of [...listeners]) listener();
}

/** The forum address of a place, or null while none is known. */
export function useForumLink(place: ForumPlace): string | null {
  const read = () => links.get(place) ?? null;
  return useSyncExternalStore(subscribe, read, read);
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/** Adds what tells the forum where in the app its visitor came from. */
export function forumLinkUrl(address: string, place: ForumPlace, version: string): string {
  const [page = '', ...fragment] = address.split('#');
  return [`${page}${page.includes('?') ? '&' : '?'}${campaignQuery(place, version)}`, ...fragment].join('#');
}

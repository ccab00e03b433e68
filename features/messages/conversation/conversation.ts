import type { Href } from 'expo-router';
import { mergesThreads, type StationIdentities } from '../../../config/identities';
import {
  developerThreadRoute,
  groupedRoute,
  netRoomRoute,
  serviceRoute,
  type ThreadTarget,
} from '../../../messaging/thread-routes';
import { appMailThread, parseThreadId, type Thread, type ThreadKind, threadOwn } from '../../../storage';

/** What a conversation is, as far as its id and its record tell. */
export interface Conversation {
  readonly id: string;
  readonly kind: ThreadKind;
  readonly peer: string;
  /** The identity that it is kept apart for. */
  readonly own: string | null;
  /** Null for one that hasn't begun. */
  readonly thread: Thread | null;
}

/** Null for a text that names no conversation. */
export function conversationOf(id: string, thread: Thread | null): Conversation | null {
  const named = parseThreadId(id);
  return named && { id, kind: named.kind, peer: thread?.peer ?? named.peer, own: threadOwn(id), thread };
}

/** The group that a bulletin board belongs to; null for the general one. */
export function bulletinGroup({ kind, peer }: Conversation): string | null {
  return kind === 'bulletin' && peer !== 'general' ? peer : null;
}

/** Conversations with the makers travel over the internet. */
export function makersThread({ id }: Conversation): 'support' | 'news' | null {
  return appMailThread(id);
}

/** Everybody writes there, so each message names its sender. */
export function hasManySenders({ kind }: Conversation): boolean {
  return kind === 'group' || kind === 'bulletin' || kind === 'net';
}

/** Whether its messages are sent to a station by name, which can acknowledge them. */
export function isAddressed({ kind }: Conversation): boolean {
  return kind === 'direct' || kind === 'service' || kind === 'sms';
}

/** A conversation as an address names it, with the callsign to write to. */
export interface AskedConversation {
  readonly id: string;
  readonly to: string | null;
}

export interface Redirect {
  readonly href: Href;
  /** What the log says of it. */
  readonly note: string | null;
}

const NOTED_ID_LENGTH = 40;

/** Where a link leads that names a room of another screen, or a conversation that it doesn't name exactly. */
export function roomRedirect(id: string): Redirect | null {
  const link = `link to ${id.slice(0, NOTED_ID_LENGTH)}`;
  const makers = developerThreadRoute(id);
  if (makers?.kind === 'redirect') {
    const { href, thread } = makers;
    const opened = thread ? `opened the ${thread} thread` : 'names no developer thread; opened Messages';
    return { href: href as Href, note: `${link} ${opened}` };
  }
  const room = netRoomRoute(id);
  if (room) return { href: room as Href, note: `${link} opened the net's room` };
  return parseThreadId(id) ? null : { href: '/', note: `${link} names no conversation; opened Messages` };
}

/**
 * Where a conversation belongs that has no record of its own: services are filed by their name, and the SSIDs of a
 * station may share a conversation. Only for a station whose threads are loaded, or every stored one would look new.
 */
export function filedRedirect(
  { id, to }: AskedConversation,
  config: StationIdentities & { readonly groupStationSsids: boolean },
): Redirect | null {
  let filed: ThreadTarget = serviceRoute(id) ?? groupedRoute(id, config.groupStationSsids) ?? { id, to: null };
  const own = threadOwn(filed.id);
  if (own !== null && mergesThreads(config, own)) filed = { ...filed, id: filed.id.slice(0, filed.id.indexOf('@')) };
  if (filed.id === id) return null;
  const addressee = to ?? filed.to;
  const params = { id: filed.id, ...(addressee !== null && { to: addressee }) };
  return { href: { pathname: '/thread/[id]', params }, note: null };
}

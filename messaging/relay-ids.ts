import { NET_SLUG } from '../config/net-slug';
import { isRecord } from '../foundation/json';
import { isFiniteNumber, oneOf } from '../foundation/state/stored-values';
import { isRestoredUnsent, type Message } from '../storage';
import type { HeldTo } from './delivery-tracker';

/** How a net takes a check-in: it may count only what came in by radio, or only over the internet. */
export interface HeldRoute {
  readonly heldTo: HeldTo | null;
  /** The net's name in addresses. */
  readonly slug: string | null;
}

/** The note that a stored message is a check-in, or may only leave by one kind of link. */
export interface HeldMessage extends HeldRoute {
  readonly id: string;
  readonly at: number;
}

/** Whoever wrote a message waits no longer than this for another device to send it. */
export const RELAY_MAX_AGE_MS = 900_000;

const HELD_KEPT = 200;
const HELD_KEPT_MS = 2_592_000_000;
const MAX_ID_CHARS = 200;

export const RELAY_NOACK_SUFFIX = ':noack';
const RELAY_ID = /:relay(?::(rf|is))?(?::noack)?$/;

/**
 * The id of a message that this device hands over to the one that holds the station. How it is to be sent travels in the
 * id. Two requests of one millisecond would have the same.
 */
export function relayRequestId(
  installId: string,
  at: number,
  { heldTo, noAck }: { readonly heldTo?: HeldTo | null; readonly noAck?: boolean } = {},
): string {
  const route = heldTo ? { rf: ':rf', internet: ':is' }[heldTo] : '';
  return `out:${installId}:${at}:relay${route}${noAck ? RELAY_NOACK_SUFFIX : ''}`;
}

export function relayHeldTo(messageId: string): HeldTo | null {
  const route = RELAY_ID.exec(messageId)?.[1];
  return route === undefined ? null : route === 'rf' ? 'rf' : 'internet';
}

/** What holds a message to one kind of link: a net that was told to this device, or the request that brought it here. */
export function heldRoute(held: ReadonlyMap<string, HeldMessage>, messageId: string): HeldRoute | null {
  const heldTo = relayHeldTo(messageId);
  return held.get(messageId) ?? (heldTo && { heldTo, slug: null });
}

/** How a message that a restored backup left unsent goes out again; null for any other message. */
export function restoredResend(message: Message): { readonly requestAck: boolean } | null {
  if (!isRestoredUnsent(message)) return null;
  const isRelay = RELAY_ID.test(message.id);
  return { requestAck: message.wireId !== null || (isRelay && !message.id.endsWith(RELAY_NOACK_SUFFIX)) };
}

/** The stored list without what is none, what is too old and what is too much; of two notes on a message the later. */
export function readHeld(stored: unknown, now: number): readonly HeldMessage[] {
  if (!Array.isArray(stored)) return [];
  const held = new Map<string, HeldMessage>();
  for (const entry of stored) {
    const message = storedHeld(entry);
    if (message && now - message.at <= HELD_KEPT_MS) held.set(message.id, message);
  }
  return [...held.values()].sort((a, b) => a.at - b.at).slice(-HELD_KEPT);
}

export function withHeld(
  held: readonly HeldMessage[],
  ids: readonly string[],
  { heldTo, slug }: HeldRoute,
  now: number,
): readonly HeldMessage[] {
  const others = held.filter(({ id }) => !ids.includes(id));
  return readHeld([...others, ...ids.map((id) => ({ id, heldTo, slug, at: now }))], now);
}

export function netSlug(value: unknown): string | null {
  return typeof value === 'string' && NET_SLUG.test(value) ? value : null;
}

/** The only way by which check-ins count at a net that takes them so. */
export function netRoute(arrival: string): HeldTo | null {
  if (arrival === 'radio') return 'rf';
  return arrival === 'internet' ? 'internet' : null;
}

function storedHeld(entry: unknown): HeldMessage | null {
  if (!isRecord(entry)) return null;
  const { id, at } = entry;
  const heldTo = oneOf(entry.heldTo, ['rf', 'internet'], null);
  const slug = netSlug(entry.slug);
  if (typeof id !== 'string' || id === '' || id.length > MAX_ID_CHARS) return null;
  if ((heldTo === null && slug === null) || !isFiniteNumber(at)) return null;
  return slug === null && entry.slug !== null ? null : { id, heldTo, slug, at };
}

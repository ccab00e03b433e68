/*
 * Turns a message's delivery state and times into the words that the user reads, and decides
 * whether its sending can be stopped or repeated. State and stop are separate facts: stopping is
 * told by a time in cancelledAt, while the state still says how far the message came. The
 * functions keep no state of their own and depend only on their arguments.
 */
import { type Callsign, formatCallsign } from '../core';
import { APP_THREAD_PREFIX, type DeliveryState, type DeliveryVia, type Message } from '../storage';

/** What had become of a message when the user stopped its sending. */
export type StopOutcome = Pick<Message, 'cancelledAt' | 'transmittedAt' | 'digipeatedAt'> & {
  readonly state: DeliveryState;
};

type StoppableMessage = Pick<Message, 'state' | 'cancelledAt' | 'transmittedAt' | 'digipeatedAt'>;

/**
 * Keyed by the whole type, so a new state without a word here doesn't compile.
 */
const STATE_WORDS: Readonly<Record<DeliveryState, string>> = {
  queued: 'Queued',
  transmitted: 'Sent',
  digipeated: 'Digipeated',
  acked: 'Delivered',
  rejected: 'Rejected',
  failed: 'Not delivered',
};

const VIA_WORDS: Readonly<Record<DeliveryVia, string>> = {
  rf: 'radio',
  is: 'internet',
  both: 'radio + internet',
};

/** Kinds that are sent to everybody, or not as APRS messages. */
const NEVER_SENT_AGAIN: ReadonlySet<string> = new Set(['app', 'bulletin', 'announcement', 'email', 'packet']);

/** No further copy is sent and no answer awaited. */
export function isResolved(state: DeliveryState | null): state is 'acked' | 'rejected' | 'failed' {
  return state === 'acked' || state === 'rejected' || state === 'failed';
}

export function isDelivered(state: DeliveryState | null): state is 'acked' {
  return state === 'acked';
}

export function describeDeliveryState(state: DeliveryState | null): string | null {
  // A null state comes back as null, without a lookup.
  return state && STATE_WORDS[state];
}

export function describeDeliveryVia(via: DeliveryVia | null): string | null {
  return via && VIA_WORDS[via];
}

export function canStopDelivery({ state, cancelledAt }: Pick<Message, 'state' | 'cancelledAt'>): boolean {
  // A message without a state counts as unresolved, so it can be stopped, but only once.
  return !isResolved(state) && cancelledAt === null;
}

/** Whether the user may have it sent once more. */
export function canRetransmit({ kind, threadId }: Pick<Message, 'kind' | 'threadId'>): boolean {
  // The kind must match exactly, whereas the thread id is lower-cased before its prefix is
  // compared.
  return !NEVER_SENT_AGAIN.has(kind) && !threadId.toLowerCase().startsWith(APP_THREAD_PREFIX);
}

/** The state's word for a stopped message; null for one that was not stopped. */
export function stopLabel({ state, cancelledAt, transmittedAt, digipeatedAt }: StoppableMessage): string | null {
  if (cancelledAt === null) return null;
  // An answer proves that the message went out, even where neither time was noted.
  const wasAnswered = state === 'acked' || state === 'rejected';
  const wasSent = transmittedAt !== null || digipeatedAt !== null;
  // For example, "acked" gives "Delivered · Stopped", but "queued" without any times gives just
  // "Stopped".
  return state && (wasAnswered || wasSent) ? `${describeDeliveryState(state)} · Stopped` : 'Stopped';
}

export function describeStopOutcome(message: StoppableMessage): string | null {
  if (message.cancelledAt === null) return null;
  // The checks run from the strongest evidence to the weakest. A delivered message usually has a
  // sending time too, and would be told as "unknown" if that were looked at first.
  if (message.state === 'acked') {
    return 'You stopped this, but it had already been delivered — the recipient acknowledged it. Nothing was recalled.';
  }
  if (message.state === 'rejected') {
    return 'You stopped this, but the recipient had already received it and refused it.';
  }
  if (message.digipeatedAt !== null) {
    return 'You stopped this, but a digipeater had already repeated it. It was on the air and anyone in range heard it; no further copies were sent.';
  }
  if (message.transmittedAt !== null) {
    return 'You stopped this, but a copy had already gone out — to the radio, to APRS-IS, or both. Whether anyone received it is unknown. No further copies were sent.';
  }
  return 'Stopped before anything was sent. Nothing went on the air.';
}

/** By whom a packet was repeated. */
export function describePath(path: readonly Callsign[]): string {
  // Hops that were only asked for don't count, so a path with no used hop reads "direct", as an
  // empty one does.
  const used = path.filter((hop) => hop.used).map((hop) => formatCallsign(hop));
  return used.length === 0 ? 'direct' : `via ${used.join(', ')}`;
}

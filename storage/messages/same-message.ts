import { looksLikeCallsign } from '../../core';
import { DAY_MS } from '../../foundation/time/durations';
import type { SqlValue } from '../sql';
import { parseThreadId } from '../threads/thread-ids';

const FIVE_MINUTES_MS = 300_000;
/** They are repeated for days. */
export const BULLETIN_REPEATS_MS = 345_600_000;

/** A received message, as far as it tells which others are copies of it. */
export interface ReceivedMessage {
  readonly threadId: string;
  readonly kind: string;
  /** The station's callsign that it is filed under. */
  readonly ownCall: string;
  readonly ownSsid: number;
  readonly wireId: string | null;
  readonly text: string;
  readonly createdAt: number;
}

/** What makes two messages of one sender a single one that was received twice. */
interface SameMessage {
  /** So far apart can the two copies be. */
  readonly window: number;
  readonly condition: string;
  readonly params: readonly SqlValue[];
}

export function sameMessage(message: ReceivedMessage): SameMessage {
  const { threadId, ownCall, ownSsid, text, createdAt } = message;
  // What everybody is told is the same on devices that have callsigns of their own.
  if (message.kind === 'bulletin' || message.kind === 'announcement') {
    return { window: BULLETIN_REPEATS_MS, condition: 'thread_id = ? AND text = ?', params: [threadId, text] };
  }
  const same = sameWords(message);
  const place = parseThreadId(threadId)?.kind;
  if (place === 'group') {
    return { ...same, condition: `thread_id = ? AND ${same.condition}`, params: [threadId, ...same.params] };
  }
  // Not by thread: a copy may have been filed before the routing changed.
  const toSameCallsign = `thread_id NOT GLOB 'group:*' AND own_call = ? AND own_ssid = ? AND ${same.condition}`;
  const params = [ownCall, ownSsid, ...same.params];
  // Nothing comes twice in a connected session or from the back-end: whoever says "ok" again means it again.
  if (place === 'packet' || place === 'app') return { window: 0, condition: toSameCallsign, params };
  if (place !== 'net') return { ...same, condition: toSameCallsign, params };
  // A net's server sends each post to every member, with a number of its own.
  const toOtherCallsign = `thread_id = ? AND text = ? AND NOT (own_call = ? AND own_ssid = ?)
    AND abs(created_at - ?) <= ${FIVE_MINUTES_MS}`;
  return {
    ...same,
    condition: `(${toSameCallsign} OR ${toOtherCallsign})`,
    params: [...params, threadId, text, ownCall, ownSsid, createdAt],
  };
}

/** A robot that is asked again may well say the same again, and many answer without a number. */
export function maySayAgain({ threadId, wireId }: Pick<ReceivedMessage, 'threadId' | 'wireId'>): boolean {
  if (wireId !== null) return false;
  const thread = parseThreadId(threadId);
  return thread?.kind === 'service' || (thread?.kind === 'direct' && !looksLikeCallsign(thread.peer));
}

function sameWords({ wireId, text, createdAt }: ReceivedMessage): SameMessage {
  // Whoever sends a message without a number again soon has got no answer; later he may well mean it again.
  if (wireId === null) return { window: FIVE_MINUTES_MS, condition: 'wire_id IS NULL AND text = ?', params: [text] };
  // A number alone says little: many radios begin again with 1 when they are switched on. But the same packet can come
  // with two texts, since some TNCs cut the eighth bit off; one of the two then shows characters beyond ASCII.
  return {
    window: DAY_MS,
    // The cut text has as many bytes as the whole one.
    condition: `wire_id = ? AND (text = ? OR text || ? GLOB '*[^ -~]*' AND abs(created_at - ?) <= ${FIVE_MINUTES_MS}
      AND length(CAST(text AS BLOB)) = length(CAST(? AS BLOB)))`,
    params: [wireId, text, text, createdAt, text],
  };
}

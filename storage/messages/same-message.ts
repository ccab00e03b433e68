import { DAY_MS } from '../../foundation/time/durations';
import type { SqlValue } from '../sql';

export const FIVE_MINUTES_MS = 300_000;

/** What makes two messages between the same two callsigns one message that was received twice. */
interface SameMessage {
  /** So far apart can the two copies be. */
  readonly window: number;
  readonly condition: string;
  readonly params: readonly SqlValue[];
}

export function sameMessage(wireId: string | null, text: string, receivedAt: number): SameMessage {
  // Whoever sends a message without a number again soon has got no answer; later he may well mean it again.
  if (wireId === null) return { window: FIVE_MINUTES_MS, condition: 'wire_id IS NULL AND text = ?', params: [text] };
  // A number alone says little: many radios begin again with 1 when they are switched on. But the same packet can come
  // with two texts, since some TNCs cut the eighth bit off; one of the two then shows characters beyond ASCII.
  return {
    window: DAY_MS,
    // The cut text has as many bytes as the whole one.
    condition: `wire_id = ? AND (text = ? OR text || ? GLOB '*[^ -~]*' AND abs(created_at - ?) <= ${FIVE_MINUTES_MS}
      AND length(CAST(text AS BLOB)) = length(CAST(? AS BLOB)))`,
    params: [wireId, text, text, receivedAt, text],
  };
}

import { isRecord } from '../../foundation/json';
import type { HistoryEntry, MissedMessage, ServerAck } from '../../messaging/messaging-types';

/** The back-end listens for no callsign of this install. */
type NotWatching = 'not-watching';

/** The messages up to a time of the back-end's clock. */
interface MissedPage {
  readonly until: number;
  readonly more: boolean;
  readonly messages: readonly MissedMessage[];
}

// Null is an answer that can't be read. A single entry that can't is left out.

export function parseMissedAnswer(body: unknown): MissedPage | NotWatching | null {
  const answer = isRecord(body) ? body : {};
  if (answer.status === 'not-watching') return answer.status;
  const { status, until, more, messages } = answer;
  if (status !== 'ok' || typeof until !== 'number' || !Array.isArray(messages)) return null;
  return { until, more: more === true, messages: messages.flatMap(heardMessage) };
}

export function parseHistoryAnswer(body: unknown): readonly HistoryEntry[] | NotWatching | null {
  const answer = isRecord(body) ? body : {};
  if (answer.status === 'not-watching') return answer.status;
  if (answer.status !== 'ok' || !Array.isArray(answer.messages)) return null;
  return answer.messages.flatMap((entry) =>
    heardMessage(entry).map((message) =>
      typeof entry.ackedAt === 'number' ? { ...message, ackedAt: entry.ackedAt } : message,
    ),
  );
}

export function parseAcksAnswer(body: unknown): readonly ServerAck[] | null {
  const answer = isRecord(body) ? body : {};
  if (answer.status === 'not-watching') return [];
  if (answer.status !== 'ok' || !Array.isArray(answer.acks)) return null;
  return answer.acks.flatMap((entry) => {
    const { from, to, id, rejected, at } = isRecord(entry) ? entry : {};
    if (typeof from !== 'string' || typeof to !== 'string' || typeof id !== 'string') return [];
    // The entry names the message; its answer came from whoever the message was for.
    const answered = { source: to, addressee: from, messageId: id };
    return [{ ...answered, rejected: rejected === true, at: typeof at === 'number' ? at : null }];
  });
}

function heardMessage(entry: unknown): readonly MissedMessage[] {
  const { line, at, acked } = isRecord(entry) ? entry : {};
  if (typeof line !== 'string' || typeof at !== 'number') return [];
  return [{ line, receivedAt: at, acked: acked === true }];
}

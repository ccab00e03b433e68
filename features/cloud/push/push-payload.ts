/*
 * Reads the untyped data of a push into typed facts, and gives null where it isn't of the kind
 * asked for. The readers for messages, missed messages, mail and alerts look at the top-level
 * fields only. Those for "read" and "lease" go through unwrapped, which searches nested objects
 * and JSON texts, because they are also given whole payloads. Nothing here throws on a value that
 * isn't a record, so callers can try one reader after another.
 */
import { isRecord, parseJson } from '../../../foundation/json';
import { filledText } from '../../../foundation/state/stored-values';

/** What the back-end wakes a device for. */
type PushPayload =
  | { readonly type: 'message'; readonly sender: string; readonly text: string; readonly threadId: string | null }
  /** The back-end heard it while this device wasn't listening. */
  | { readonly type: 'missed'; readonly sender: string; readonly text: string }
  | { readonly type: 'mail'; readonly thread: 'support' | 'news'; readonly text: string | null }
  /** From those who run the back-end. */
  | {
      readonly type: 'alert';
      readonly alertTitle: string;
      readonly alertBody: string | null;
      readonly url: string | null;
    }
  /** Conversations that were read on another device. */
  | { readonly type: 'read'; readonly threads: readonly string[] }
  | { readonly type: 'lease' };

type Push<Type extends PushPayload['type']> = Extract<PushPayload, { readonly type: Type }>;

export function messagePush(value: unknown): Push<'message'> | null {
  const { type, sender, text, threadId } = fieldsOf(value);
  const [from, said] = [filledText(sender), filledText(text)];
  if (type !== 'message' || from === null || said === null) return null;
  return { type, sender: from, text: said, threadId: filledText(threadId) };
}

export function missedPush(value: unknown): Push<'missed'> | null {
  const { type, sender, text } = fieldsOf(value);
  const [from, said] = [filledText(sender), filledText(text)];
  return type === 'missed' && from !== null && said !== null ? { type, sender: from, text: said } : null;
}

export function mailPush(value: unknown): Push<'mail'> | null {
  const { type, thread, text } = fieldsOf(value);
  // A missing text doesn't disqualify mail: it still wakes a running station, and only the
  // notification needs words.
  if (type !== 'mail' || (thread !== 'support' && thread !== 'news')) return null;
  return { type, thread, text: filledText(text) };
}

export function alertPush(value: unknown): Push<'alert'> | null {
  const { type, alertTitle, alertBody, url } = fieldsOf(value);
  const title = filledText(alertTitle);
  if (type !== 'alert' || title === null) return null;
  return { type, alertTitle: title, alertBody: filledText(alertBody), url: filledText(url) };
}

/** The conversations of a "read" push, however the platform has wrapped it. */
export function readPush(value: unknown): readonly string[] | null {
  // The quotes in the sign keep a text that merely contains the letters, such as "already", from
  // being parsed.
  const push = unwrapped(value, 'read', '"read"');
  if (!push) return null;
  // 'a\n\nb' gives ['a', 'b']. Threads that aren't a string give an empty list rather than null,
  // so the push still counts as "read" and wakes the station.
  return typeof push.threads === 'string' ? push.threads.split('\n').filter(Boolean) : [];
}

export function isLeasePush(value: unknown): boolean {
  return unwrapped(value, 'lease', 'lease') !== null;
}

const WRAPPINGS = ['data', 'body', 'payload', 'userInfo', 'notification', 'request', 'content'];
const MAX_DEPTH = 4;

/** Texts are only parsed when they hold the sign of what is looked for. */
function unwrapped(
  value: unknown,
  type: PushPayload['type'],
  sign: string,
  depth = 0,
): Readonly<Record<string, unknown>> | null {
  // Parsing a text costs a level just as stepping into an object does: in { data:
  // '{"type":"read"}' } the record is found at depth 2.
  if (depth > MAX_DEPTH) return null;
  if (typeof value === 'string')
    return value.includes(sign) ? unwrapped(parseJson(value), type, sign, depth + 1) : null;
  if (!isRecord(value)) return null;
  if (value.type === type) return value;
  for (const key of WRAPPINGS) {
    const found = unwrapped(value[key], type, sign, depth + 1);
    if (found) return found;
  }
  return null;
}

function fieldsOf(value: unknown): Readonly<Record<string, unknown>> {
  return isRecord(value) ? value : {};
}

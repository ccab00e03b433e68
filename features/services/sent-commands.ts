import type { Message } from '../../storage';

// What has become of the commands that a service's screen has sent, read from its conversation.

/** The newest command with this word, also in its machine-readable form, which ends with "!". */
export function lastSent(messages: readonly Message[], word: string): Message | null {
  const wanted = commandWord(word);
  return newestSent(messages, (text) => commandWord(text.trim().split(/\s+/)[0] ?? '') === wanted);
}

/** The newest command of exactly this text. */
export function lastSentText(messages: readonly Message[], text: string): Message | null {
  const wanted = text.trim().toUpperCase();
  return newestSent(messages, (sent) => sent.trim().toUpperCase() === wanted);
}

function newestSent(messages: readonly Message[], matches: (text: string) => boolean): Message | null {
  let newest: Message | null = null;
  for (const message of messages) {
    if (message.direction !== 'out' || !matches(message.text)) continue;
    if (newest === null || message.createdAt > newest.createdAt) newest = message;
  }
  return newest;
}

function commandWord(text: string): string {
  return text.trim().toUpperCase().replace(/!$/, '');
}

/** Whether anybody on the air has repeated a message. */
export type RfReach =
  | { readonly kind: 'repeated'; readonly at: number; readonly via: string | null }
  | { readonly kind: 'silent'; readonly sentAt: number };

/** A digipeater repeats at once, but the channel may be busy. */
const RF_ECHO_GRACE_MS = 30_000;

/** Null while there is nothing to say, or the message has arrived anyway. */
export function rfReach(message: Message | null, now: number): RfReach | null {
  if (!message) return null;
  const { state, transmittedAt, transmittedVia, digipeatedAt, digipeatedVia } = message;
  if (digipeatedAt !== null) return { kind: 'repeated', at: digipeatedAt, via: digipeatedVia };
  if (state === null || state === 'queued' || state === 'acked' || state === 'rejected') return null;
  const wentOverRadio = transmittedVia === 'rf' || transmittedVia === 'both';
  if (transmittedAt === null || !wentOverRadio || now - transmittedAt < RF_ECHO_GRACE_MS) return null;
  return { kind: 'silent', sentAt: transmittedAt };
}

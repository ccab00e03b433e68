import { isRecord } from '../../../foundation/json';
import { timeOfDay } from '../../../foundation/time/timing';

/** A text that the operator keeps for the bot of the on-the-air programme. */
export interface OtaSavedMessage {
  readonly id: string;
  readonly kind: OtaMessageKind;
  readonly label: string;
  readonly text: string;
}

export type OtaMessageKind = (typeof OTA_MESSAGE_KINDS)[number];

/** A call to a host, a host's word back, the comment of an op, and a word to everybody on it. */
export const OTA_MESSAGE_KINDS = ['chase', 'qsl', 'host', 'blast'] as const;

/** How long a message may be once its fill-ins are replaced: the bot's own limits. */
export const OTA_MESSAGE_LIMIT: Readonly<Record<OtaMessageKind, number>> = { chase: 40, qsl: 45, host: 55, blast: 40 };

export const OTA_SAVED_LABEL_LENGTH = 30;
export const OTA_SAVED_TEXT_LENGTH = 120;
export const MAX_OTA_SAVED_MESSAGES = 24;

export function asOtaSavedMessages(stored: unknown): readonly OtaSavedMessage[] {
  const messages = new Map<string, OtaSavedMessage>();
  for (const entry of Array.isArray(stored) ? stored : []) {
    if (messages.size === MAX_OTA_SAVED_MESSAGES) break;
    if (!isRecord(entry)) continue;
    const { id, label, text } = entry;
    const kind = OTA_MESSAGE_KINDS.find((known) => known === entry.kind);
    if (typeof id !== 'string' || id === '' || messages.has(id) || kind === undefined) continue;
    if (typeof text !== 'string' || text.trim() === '') continue;
    messages.set(id, { id, kind, label: shortLabel(typeof label === 'string' ? label : ''), text: shortText(text) });
  }
  return [...messages.values()];
}

/** The list with one more text; the same list when it is full, or has that text for that kind already. */
export function addOtaSaved(
  list: readonly OtaSavedMessage[],
  kind: OtaMessageKind,
  typed: string,
  label = '',
  now = timeOfDay(),
): readonly OtaSavedMessage[] {
  const text = shortText(typed.trim());
  const isKnown = list.some((message) => message.kind === kind && message.text === text);
  if (text === '' || isKnown || list.length >= MAX_OTA_SAVED_MESSAGES) return list;
  return [...list, { id: newOtaSavedId(list, now), kind, label: shortLabel(label.trim()), text }];
}

export function newOtaSavedId(list: readonly OtaSavedMessage[], now = timeOfDay()): string {
  const taken = new Set(list.map((message) => message.id));
  const base = `m${now.toString(36)}`;
  let id = base;
  for (let copy = 1; taken.has(id); copy += 1) id = `${base}-${copy}`;
  return id;
}

export function editOtaSaved(
  list: readonly OtaSavedMessage[],
  id: string,
  patch: { readonly label?: string; readonly text?: string },
): readonly OtaSavedMessage[] {
  return list.map((message) => {
    if (message.id !== id) return message;
    const { label = message.label, text = message.text } = patch;
    return { ...message, label: shortLabel(label), text: shortText(text) };
  });
}

export function removeOtaSaved(list: readonly OtaSavedMessage[], id: string): readonly OtaSavedMessage[] {
  return list.filter((message) => message.id !== id);
}

export function otaSavedFor(list: readonly OtaSavedMessage[], kind: OtaMessageKind): readonly OtaSavedMessage[] {
  return list.filter((message) => message.kind === kind);
}

const TITLE_WORDS = 4;

/** What a saved message is called in lists: its label, or else its first words. */
export function savedMessageTitle({ label, text }: Pick<OtaSavedMessage, 'label' | 'text'>): string {
  if (label.trim() !== '') return label;
  const words = text.trim().split(/\s+/);
  return words.slice(0, TITLE_WORDS).join(' ') + (words.length > TITLE_WORDS ? '…' : '');
}

function shortLabel(label: string): string {
  return label.slice(0, OTA_SAVED_LABEL_LENGTH);
}

function shortText(text: string): string {
  return text.slice(0, OTA_SAVED_TEXT_LENGTH);
}

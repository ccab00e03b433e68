import type { BotMessage } from './host-list';
import { unbuilt } from './unbuilt';

/** What one station of an op tells all the others. */
export interface OtaBlast {
  readonly sender: string;
  readonly op: string | null;
  readonly message: string;
}

const CALL = '[A-Z0-9]{1,9}(?:-\\d{1,2})?';
const BLAST = new RegExp(`^\\s*BLAST\\s+(${CALL})(?:\\s+on\\s+(${CALL}))?\\s*:\\s*(.*)$`, 'i');
const WINLINK_NOTICE = /^You have \d+ Winlink mail messages? pending$/;

export function parseBlast(text: string): OtaBlast | null {
  const [, sender = '', op, message = ''] = BLAST.exec(text) ?? [];
  if (!/\d/.test(sender)) return null;
  return { sender: sender.toUpperCase(), op: op?.toUpperCase() ?? null, message: message.trim() };
}

/** Whether a service tells this to many, or by itself: it answers nothing that the operator has asked. */
export function isServiceBroadcast(text: string): boolean {
  return parseBlast(text) !== null || WINLINK_NOTICE.test(text.trim());
}

/** What became of a blast that the user sent. */
export type OtaBlastOutcome =
  | { readonly kind: 'sent'; readonly stations: number; readonly at: number }
  | { readonly kind: 'refused'; readonly text: string; readonly at: number };

export interface OtaReceivedBlast {
  readonly id: string;
  readonly at: number;
  readonly blast: OtaBlast;
}

export const blastOutcome: (messages: readonly BotMessage[], sent: BotMessage) => OtaBlastOutcome | null = unbuilt;
/** Oldest first. */
export const extractBlasts: (
  messages: readonly BotMessage[],
  filter?: { readonly since?: number; readonly op?: string },
) => readonly OtaReceivedBlast[] = unbuilt;

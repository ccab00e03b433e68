import { phrase, realCall } from './bot-replies';
import { CALL, sameStation } from './calls';
import type { BotMessage } from './host-list';

/** What one station of an op tells all the others. */
export interface OtaBlast {
  readonly sender: string;
  readonly op: string | null;
  readonly message: string;
}

const BLAST = new RegExp(`^\\s*BLAST\\s+(${CALL})(?:\\s+on\\s+(${CALL}))?\\s*:\\s*(.*)$`, 'i');
const WINLINK_NOTICE = /^You have \d+ Winlink mail messages? pending$/;

export function parseBlast(text: string): OtaBlast | null {
  const [, call, op, message = ''] = BLAST.exec(text) ?? [];
  const sender = realCall(call);
  return sender === null ? null : { sender, op: op?.toUpperCase() ?? null, message: message.trim() };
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

const RECEIPT = phrase('\\bblast sent to (\\d{1,4}) stations?\\b');
const REFUSAL = phrase(
  `\\b(?:${[
    'a blast needs some text',
    'send blast from it',
    'blast needs a host',
    'first to send a blast',
    'sent all your blasts',
    'taken all the blasts',
    'too many stations on this op to send a blast',
  ].join('|')})\\b`,
);
const ANSWER_MS = 300_000;

/** How many stations the bot says a blast went to. */
export function parseBlastReceipt(text: string): { readonly stations: number } | null {
  const stations = RECEIPT.exec(text)?.[1];
  return stations === undefined ? null : { stations: Number(stations) };
}

export function parseBlastRefusal(text: string): string | null {
  return REFUSAL.test(text) ? text.trim() : null;
}

/** The last word counts: the bot may refuse a blast that it has taken. */
export function blastOutcome(
  messages: readonly BotMessage[],
  sent: Pick<BotMessage, 'createdAt'>,
): OtaBlastOutcome | null {
  let outcome: OtaBlastOutcome | null = null;
  for (const { direction, text, createdAt: at } of messages) {
    const isInTime = direction === 'in' && at > sent.createdAt && at <= sent.createdAt + ANSWER_MS;
    if (!isInTime || at < (outcome?.at ?? at)) continue;
    const receipt = parseBlastReceipt(text);
    const refusal = parseBlastRefusal(text);
    if (receipt) outcome = { kind: 'sent', ...receipt, at };
    else if (refusal !== null) outcome = { kind: 'refused', text: refusal, at };
  }
  return outcome;
}

/** The blasts that came in, oldest first; with an `op`, those that belong to it. */
export function extractBlasts(
  messages: readonly BotMessage[],
  { since = Number.NEGATIVE_INFINITY, op }: { readonly since?: number; readonly op?: string } = {},
): readonly OtaReceivedBlast[] {
  return messages
    .filter(({ direction, createdAt }) => direction === 'in' && createdAt >= since)
    .flatMap(({ id, text, createdAt: at }) => {
      const blast = parseBlast(text);
      return blast && (op === undefined || isOnOp(blast, op)) ? [{ id, at, blast }] : [];
    })
    .sort((a, b) => a.at - b.at);
}

/** A blast that names no op comes from the host itself. */
export function isOnOp({ op, sender }: OtaBlast, host: string): boolean {
  return sameStation(op ?? sender, host);
}

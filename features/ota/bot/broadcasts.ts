import type { Message } from '../../../storage';
import { readReply } from '../../winlink/bot-replies';
import { type OtaBlast, readBotLine } from './bot-replies';
import { sameStation } from './calls';
import { byTime, lastOnAirAt, lineOf, linesOf } from './thread-lines';

/** Whether a service tells this to many, or by itself: it answers nothing that the operator has asked. */
export function isServiceBroadcast(text: string): boolean {
  return readBotLine(text).kind === 'blast' || readReply(text.trim()).kind === 'waiting';
}

/** What became of a blast that the user sent. */
export type OtaBlastOutcome =
  | { readonly kind: 'sent'; readonly stations: number; readonly at: number }
  | { readonly kind: 'refused'; readonly text: string; readonly at: number };

export interface OtaReceivedBlast {
  readonly id: string;
  readonly at: number;
  readonly sender: string;
  readonly message: string;
}

const ANSWER_MS = 300_000;

/** The last word counts: the bot may refuse a blast that it has taken. */
export function blastOutcome(messages: readonly Message[], sent: Message): OtaBlastOutcome | null {
  let outcome: OtaBlastOutcome | null = null;
  for (const message of messages) {
    const { text, createdAt: at } = message;
    const isInTime = at > sent.createdAt && at <= lastOnAirAt(sent) + ANSWER_MS;
    if (!isInTime || at < (outcome?.at ?? at)) continue;
    const line = lineOf(message);
    if (line.kind === 'blast-sent') outcome = { kind: 'sent', stations: line.stations, at };
    else if (line.kind === 'blast-refused') outcome = { kind: 'refused', text: text.trim(), at };
  }
  return outcome;
}

/** The blasts on an op, oldest first. */
export function blastsOn(op: string, messages: readonly Message[]): readonly OtaReceivedBlast[] {
  return linesOf(messages.toSorted(byTime), 'blast')
    .filter(({ line }) => isOnOp(line, op))
    .map(({ message: { id, createdAt: at }, line: { sender, message } }) => ({ id, at, sender, message }));
}

/** A blast that names no op comes from the host itself. */
export function isOnOp({ op, sender }: OtaBlast, host: string): boolean {
  return sameStation(op ?? sender, host);
}

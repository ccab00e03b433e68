import type { Message } from '../../../storage';
import { type BotLine, readBotLine } from './bot-replies';

// What every derivation from the conversation with the programme's bot asks of its messages.

/** What a message asks of the bot. */
export type OwnLine =
  | { readonly kind: 'call' | 'qsl'; readonly callsign: string; readonly message: string }
  | { readonly kind: 'host'; readonly comment: string }
  /** Asks about a host; without one, about the user's own op. */
  | { readonly kind: 'ask-info'; readonly callsign: string | null }
  | { readonly kind: 'ask-hosts' | 'done' | 'command' }
  | { readonly kind: 'own-blast'; readonly callsign: string };

/** The bot takes whatever begins with a command for that command. */
const COMMAND = /^(@(?=\S)|CHASE\s|QSL|HOST|DONE|BLAST|INFO\b!?|CQ\b)(.*)$/is;

export function readOwnLine(text: string): OwnLine {
  const [, word = '', rest = ''] = COMMAND.exec(text.trim()) ?? [];
  const [, to = '', message = ''] = /^\s*@?(\S*)\s*(.*)$/s.exec(rest) ?? [];
  const callsign = to.toUpperCase();
  switch (word.trim().toUpperCase()) {
    case '@':
    case 'CHASE':
      return { kind: 'call', callsign, message };
    case 'QSL':
      return { kind: 'qsl', callsign, message };
    case 'HOST':
      return { kind: 'host', comment: rest.trim() };
    case 'DONE':
      return { kind: 'done' };
    case 'BLAST':
      return { kind: 'own-blast', callsign };
    case 'INFO':
    case 'INFO!':
      return { kind: 'ask-info', callsign: callsign || null };
    case 'CQ':
      return { kind: 'ask-hosts' };
    default:
      return { kind: 'command' };
  }
}

export type Line = BotLine | OwnLine;

const readLines = new WeakMap<Message, Line>();

/** What a message says, from whichever side it came. It is read once: the screens ask again with every tick. */
export function lineOf(message: Message): Line {
  const known = readLines.get(message);
  if (known) return known;
  const line = isInbound(message) ? readBotLine(message.text) : readOwnLine(message.text);
  readLines.set(message, line);
  return line;
}

type LineOf<Kind extends Line['kind']> = Line & { readonly kind: Kind };

/** Those of the messages that say something of these kinds, with what they say. */
export function linesOf<Kind extends Line['kind']>(
  messages: readonly Message[],
  ...kinds: readonly Kind[]
): readonly { readonly message: Message; readonly line: LineOf<Kind> }[] {
  const isWanted = (line: Line): line is LineOf<Kind> => kinds.some((kind) => kind === line.kind);
  return messages.flatMap((message) => {
    const line = lineOf(message);
    return isWanted(line) ? [{ message, line }] : [];
  });
}

export function isInbound({ direction }: Pick<Message, 'direction'>): boolean {
  return direction === 'in';
}

export function isBetween({ createdAt }: Pick<Message, 'createdAt'>, from: number, to: number): boolean {
  return createdAt >= from && createdAt <= to;
}

export function byTime(a: Pick<Message, 'createdAt'>, b: Pick<Message, 'createdAt'>): number {
  return a.createdAt - b.createdAt;
}

/** A message may go out many times, and late. */
export function lastOnAirAt({ createdAt, transmittedAt, resolvedAt }: Message): number {
  return Math.max(createdAt, transmittedAt ?? 0, resolvedAt ?? 0);
}

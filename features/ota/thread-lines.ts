import type { Message } from '../../storage';

// What every derivation from a conversation with a bot asks of its messages.

export function isInbound({ direction }: Pick<Message, 'direction'>): boolean {
  return direction === 'in';
}

/** The bot takes whatever begins with a command for that command. */
export function isCommand({ direction, text }: Message, command: 'HOST' | 'DONE' | 'QSL'): boolean {
  return direction === 'out' && text.trim().toUpperCase().startsWith(command);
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

import type { Message } from '../../storage';

/** Whether a command that a service has acknowledged was answered. */
type ReplyWatch =
  | { readonly kind: 'none' }
  | { readonly kind: 'answered'; readonly at: number }
  | { readonly kind: 'waiting' }
  | { readonly kind: 'unanswered'; readonly since: number };

/** Services look things up, and their answer shares the channel with everybody else. */
export const REPLY_GRACE_MS = 120_000;

export function replyWatch(command: Message | null, conversation: readonly Message[] | null, now: number): ReplyWatch {
  if (!command || !conversation || command.state !== 'acked') return { kind: 'none' };
  const reply = conversation.find(({ direction, createdAt }) => direction === 'in' && createdAt > command.createdAt);
  if (reply) return { kind: 'answered', at: reply.createdAt };
  const since = resolvedTime(command);
  return now < since + REPLY_GRACE_MS ? { kind: 'waiting' } : { kind: 'unanswered', since };
}

/** When the last word on a message was spoken. */
export function resolvedTime({ resolvedAt, createdAt }: Message): number {
  return resolvedAt ?? createdAt;
}

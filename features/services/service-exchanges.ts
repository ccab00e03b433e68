import { t } from '../../foundation/locale/language';
import type { Message } from '../../storage';
import { isServiceBroadcast } from '../ota/bot/broadcasts';

/** A command to a service with what came back, or what the service said by itself. */
export interface ServiceExchange {
  readonly id: string;
  readonly request: Message | null;
  readonly at: number;
  /** Oldest first; what a service has said twice stands here once. */
  readonly replies: readonly Message[];
  readonly unprompted: boolean;
  /** The replies, a line each. */
  readonly answer: string | null;
}

interface Opened {
  readonly first: Message;
  readonly replies: Message[];
}

/** Services don't say what they answer, so a reply belongs to the command before it. Oldest first. */
export function deriveServiceExchanges(messages: readonly Message[]): readonly ServiceExchange[] {
  const exchanges: Opened[] = [];
  const open = (first: Message, replies: Message[] = []) => {
    const exchange = { first, replies };
    exchanges.push(exchange);
    return exchange;
  };
  let current: Opened | null = null;
  for (const message of messages.toSorted((a, b) => a.createdAt - b.createdAt)) {
    if (message.direction === 'out') current = open(message);
    else if (isServiceBroadcast(message.text)) open(message, [message]);
    else {
      current ??= open(message);
      const text = message.text.trim();
      if (!current.replies.some((reply) => reply.text.trim() === text)) current.replies.push(message);
    }
  }
  return exchanges.map(exchangeOf);
}

function exchangeOf({ first, replies }: Opened): ServiceExchange {
  const unprompted = first.direction === 'in';
  const lines = replies.map(({ text }) => text.trim()).filter(Boolean);
  return {
    id: first.id,
    request: unprompted ? null : first,
    at: first.createdAt,
    replies,
    unprompted,
    answer: lines.join('\n') || null,
  };
}

export function latestExchange(exchanges: readonly ServiceExchange[]): ServiceExchange | null {
  return exchanges.at(-1) ?? null;
}

/** What the clipboard gets. */
export function exchangeAsText({ request, answer }: ServiceExchange): string {
  const asked = request?.text.trim();
  if (answer !== null) return asked === undefined ? answer : `${asked}\n${answer}`;
  return asked === undefined ? '' : t('bot.copy.noReply', { asked });
}

import { isSameLocalDay } from '../../../foundation/locale/format-time';
import { type ConversationItem, itemFirst, itemLast, itemMessages, rejoinParts } from '../../../messaging/part-joining';
import { type RunLabel, runLabel } from '../../../messaging/thread-routes';
import type { Message } from '../../../storage';
import { type Conversation, hasManySenders } from './conversation';

/** One item of a conversation with everything that is written above it. */
export interface ConversationRow {
  readonly id: string;
  readonly item: ConversationItem;
  /** A time in the day that begins with it. */
  readonly day: number | null;
  /** How many messages were new when the conversation was opened, above the first of them. */
  readonly unread: number | null;
  /** Who wrote it, unless the one above says so. */
  readonly sender: string | null;
  /** Which callsigns have to be named, where the conversation joins several. */
  readonly label: RunLabel | null;
}

/** What was unread when the conversation was opened. The line above it stays where it is. */
export interface UnreadMark {
  readonly messageId: string;
  readonly count: number;
}

interface RowOptions {
  readonly joinParts: boolean;
  readonly unread: UnreadMark | null;
  /** The other side is written to at several callsigns, as the stations whose SSIDs share a conversation are. */
  readonly joinsAddresses?: boolean;
}

/** After this pause a sender is named again. */
const RUN_MS = 300_000;

export function conversationRows(
  conversation: Conversation,
  messages: readonly Message[],
  options: RowOptions,
): readonly ConversationRow[] {
  const { kind, peer } = conversation;
  const joins = options.joinParts && kind !== 'bulletin' && kind !== 'app';
  const items = joins ? rejoinParts(messages) : messages.map((message) => ({ kind: 'single', message }) as const);
  const mixedPeer = new Set(messages.map((message) => message.peer)).size > 1;
  const mixedOwn = new Set(messages.map((message) => message.own)).size > 1;
  const route = { peer, direct: kind === 'direct' || options.joinsAddresses === true, mixedPeer, mixedOwn };

  return items.map((item, index) => {
    const before = items[index - 1];
    const first = itemFirst(item);
    const previous = before ? itemLast(before) : null;
    const isNewDay = !previous || !isSameLocalDay(previous.createdAt, first.createdAt);
    const isFirstUnread = itemMessages(item).some(({ id }) => id === options.unread?.messageId);
    return {
      id: first.id,
      item,
      day: isNewDay ? first.createdAt : null,
      unread: previous && isFirstUnread ? (options.unread?.count ?? null) : null,
      sender:
        hasManySenders(conversation) && first.direction === 'in' && !continuesRun(first, previous) ? first.peer : null,
      label: hasManySenders(conversation) ? null : runLabel(first, previous, route),
    };
  });
}

function continuesRun(message: Message, previous: Message | null): boolean {
  return (
    previous?.direction === message.direction &&
    previous.peer === message.peer &&
    message.createdAt - previous.createdAt < RUN_MS
  );
}

/** The place of the first unread message, counted back from the newest. Null when everything is unread, or nothing. */
export function firstUnreadIndex(messages: readonly Pick<Message, 'direction'>[], unread: number): number | null {
  if (unread <= 0) return null;
  const received = messages.flatMap(({ direction }, index) => (direction === 'in' ? [index] : []));
  return received.at(-unread) || null;
}

import { type PartsNotice, partsNotice } from '../../messaging/part-joining';
import type { Message, MessageStore } from '../../storage';

const MESSAGES_READ = 30;

/** What a notification says of one part of a long message: all parts so far, joined. Null for any other message. */
export async function partsNoticeFor(
  messages: Pick<MessageStore, 'listMessages'> | null,
  joined: boolean,
  message: Message,
): Promise<PartsNotice | null> {
  if (!messages || !joined) return null;
  try {
    return partsNotice(await messages.listMessages(message.threadId, { limit: MESSAGES_READ }), message);
  } catch {
    // The notification goes out all the same, with the part alone.
    return null;
  }
}

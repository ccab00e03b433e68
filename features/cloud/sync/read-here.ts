import { uptime } from '../../../foundation/time/uptime';
import { APP_THREAD_PREFIX } from '../../../storage/threads/thread-ids';

// Conversations that were read on this device a moment ago. The user's other devices hear of them with the next
// messages, and take their notifications away. Later than that, nobody needs to know.

const READ_HERE_LIFE_MS = 60_000;
const MAX_READ_THREADS = 20;

/** When each was read, the newest last. On a phone, the station in the window and the one without share it. */
const readAt = new Map<string, number>();

export function noteReadHere(threadId: string, at = uptime()): void {
  if (threadId === '' || threadId.startsWith(APP_THREAD_PREFIX)) return;
  readAt.delete(threadId);
  readAt.set(threadId, at);
}

export function readHere(now = uptime()): readonly string[] {
  for (const [threadId, at] of readAt) if (now - at > READ_HERE_LIFE_MS) readAt.delete(threadId);
  return [...readAt.keys()].slice(-MAX_READ_THREADS);
}

export function readHereSent(threadIds: readonly string[]): void {
  for (const threadId of threadIds) readAt.delete(threadId);
}

export function resetReadHere(): void {
  readAt.clear();
}

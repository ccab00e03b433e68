import { useEffect, useRef } from 'react';
import { notificationAccess } from '../../../engine/notifications/access';
import { useThreadsValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { screenReader } from '../../../native/screen-reader';
import type { Thread } from '../../../storage';
import { threadName } from './thread-names';

/** More don't arrive at once, but out of a backup or from another device: nobody wants to hear all of them. */
const MOST_AT_ONCE = 5;

/** Reads out what comes into conversations that aren't open, where no notification does. Draws nothing. */
export function ArrivalsAloud(): null {
  const t = useT();
  const threads = useThreadsValue((view) => (view.changedAt === null ? null : view.threads));
  const before = useRef<readonly Thread[] | null>(null);

  useEffect(() => {
    const news = arrivals(before.current, threads ?? []);
    before.current = threads;
    if (news.length === 0 || news.length > MOST_AT_ONCE) return;
    const words = news.map((thread) =>
      t('thread.a11y.incoming', { from: threadName(thread), text: thread.lastMessageText ?? '' }),
    );
    const speak = async () => {
      if (!(await notificationAccess.hasNotificationPermission())) screenReader.announce(words.join('\n'));
    };
    detached('messages.arrivalsAloud', speak());
  }, [threads, t]);

  return null;
}

/** Conversations with more to read than before. Bulletins come to everybody, and many times a day. */
function arrivals(before: readonly Thread[] | null, now: readonly Thread[]): readonly Thread[] {
  if (!before) return [];
  const unread = new Map(before.map(({ id, unreadCount }) => [id, unreadCount]));
  return now.filter(
    ({ id, kind, muted, unreadCount }) => !muted && kind !== 'bulletin' && unreadCount > (unread.get(id) ?? 0),
  );
}

/*
 * Posts the notifications about messages and takes them away again. Inbound messages pass one at a
 * time through a queue, where each is either a fresh alert or the silent update of a notification
 * still on show; ShownMessages decides which. Dismissing works the other way round: it reads what
 * the system has on show and picks by the thread or message id that posting put into the data.
 * Without such a list nothing is dismissed, and a memory of recent posts stands in for the
 * decision about updates.
 */
import { isDesktop } from '../../foundation/desktop';
import { t } from '../../foundation/locale/language';
import { noteApp } from '../../foundation/logs/app-log';
import { TaskQueue } from '../../foundation/task-queue';
import type { Clocks } from '../../foundation/time/timing';
import type { MessageKey } from '../../i18n/catalog';
import { appThreadLabel } from '../../messaging/app-mail';
import { carModule } from '../../native/car';
import { appThreadId, type Message } from '../../storage';
import type { DeliveryFailure, InboundNotice, Notifications } from './api';
import type { CarMessage, NotificationData, PresentedNotifications } from './back-end';
import { DELIVERY_FAILED_CATEGORY } from './channels';
import type { Poster } from './poster';

const SHOWN_MEMORY_LIMIT = 100;
const SHOWN_MEMORY_MS = 1_800_000;

type FailureTexts = Readonly<Record<DeliveryFailure, MessageKey>>;

const FAILURE_TEXTS: FailureTexts = {
  exhausted: 'notify.deliveryFailed.body',
  ask: 'notify.deliveryFailed.askBody',
  waiting: 'notify.deliveryFailed.waitingBody',
  'gave-up': 'notify.deliveryFailed.gaveUpBody',
};
/**
 * Only `waiting` shares its text with the phones.
 */
const FAILURE_TEXTS_ON_COMPUTER: FailureTexts = {
  exhausted: 'notify.deliveryFailed.body.computer',
  ask: 'notify.deliveryFailed.askBody.computer',
  waiting: 'notify.deliveryFailed.waitingBody',
  'gave-up': 'notify.deliveryFailed.gaveUpBody.computer',
};

type MessageNotices = Pick<
  Notifications,
  | 'notifyInboundMessage'
  | 'notifyBackgroundMessage'
  | 'notifyBackgroundMail'
  | 'notifyDeliveryFailed'
  | 'dismissDeliveryFailed'
  | 'dismissThreadNotifications'
>;

/** Tells of messages. */
export function messageNotices(poster: Poster, timing: Clocks): MessageNotices {
  const { presented } = poster.backend;
  const shown = new ShownMessages(presented, timing);
  // The notification of the first part is there before a later one looks for it, or whoever has read the thread.
  const inbound = new TaskQueue();

  async function postInboundMessage(message: Message, notice: InboundNotice): Promise<void> {
    const { parts, title = message.peer, route, conversation = false } = notice;
    // All parts go by the key in the notice: message in:2 with the key in:1 is posted as
    // `message:in:1`, and its data names in:1 as well.
    const messageId = parts?.key ?? message.id;
    const identifier = `message:${messageId}`;
    const body = parts?.text ?? message.text;
    // A first part alerts without asking. A later one whose notification is gone counts as new and
    // alerts too.
    const isUpdate = parts?.later === true && (await shown.stillShown(identifier));
    if (isUpdate) {
      const what = `message ${message.id} from ${message.peer} is a later part of ${messageId}`;
      noteApp('notify', `${what}: its notification updated without an alert`);
      // Where nothing can be updated silently, the alert for the first part has to do.
      if (!presented) return;
    }
    const isPosted = await poster.tryPost({
      identifier,
      title,
      body,
      data: {
        threadId: message.threadId,
        messageId,
        ...(route !== undefined && { route }),
        ...(isUpdate && { quiet: true }),
        ...(conversation && carModule && { car: carMessage(message, title, body) }),
      },
      channel: isUpdate ? 'message-parts' : 'messages',
    });
    // A post that failed isn't remembered, so that the next part alerts instead of passing for an
    // update of something nobody saw.
    if (isPosted && !isUpdate) shown.remember(identifier);
  }

  async function dismissShown(isOver: (data: NotificationData) => boolean): Promise<void> {
    if (!presented) return;
    await poster.attempt(async () => {
      // Notifications about other things are in this list too, so `isOver` must cope with data
      // that lacks the field it looks at.
      const over = (await presented.list()).filter(({ data }) => isOver(data));
      await Promise.all(over.map(({ identifier }) => presented.dismiss(identifier)));
    });
  }

  return {
    notifyInboundMessage: async (message, notice) => {
      if (!notice.muted) await inbound.run(() => postInboundMessage(message, notice));
    },
    // Goes past the queue and has no identifier, so later parts never update it. A caller without
    // a thread id files it under the title.
    notifyBackgroundMessage: (title, body, threadId = title, route) =>
      poster.post({ title, body, data: { threadId, ...(route !== undefined && { route }) }, channel: 'messages' }),
    notifyBackgroundMail: (text) =>
      poster.post({
        title: appThreadLabel('support'),
        body: text,
        data: { threadId: appThreadId('support') },
        channel: 'messages',
      }),
    notifyDeliveryFailed: ({ id, threadId, peer, text }, kind) =>
      poster.post({
        title: t('notify.deliveryFailed.title', { peer }),
        body: t((isDesktop() ? FAILURE_TEXTS_ON_COMPUTER : FAILURE_TEXTS)[kind], { text, peer }),
        data: { threadId, messageId: id },
        channel: 'messages',
        category: DELIVERY_FAILED_CATEGORY[kind],
      }),
    // Matches by message id alone, so other failures in the same thread stay.
    dismissDeliveryFailed: (messageIds) =>
      dismissShown(({ messageId }) => messageId !== undefined && messageIds.includes(messageId)),
    dismissThreadNotifications: async (threadId) => {
      if (threadId === '') return;
      // Without this wait the list could be read before a queued post lands, and that notification
      // would outlast the reading of its thread.
      await inbound.settled();
      await dismissShown((data) => data.threadId === threadId);
    },
  };
}

/**
 * `from` is the notification's title, which a notice may set to something other than the peer; the
 * reply hint names the peer itself.
 */
function carMessage({ own, peer, createdAt }: Message, from: string, text: string): CarMessage {
  return {
    self: own,
    from,
    text,
    at: createdAt,
    reply: t('notify.action.reply'),
    replyHint: t('notify.reply.hint', { peer }),
    markRead: t('notify.action.markRead'),
  };
}

/** Which messages have a notification on show. Where nobody tells, one counts as shown for half an hour. */
class ShownMessages {
  private readonly presented: PresentedNotifications | null;
  private readonly timing: Clocks;
  /**
   * Uptime of each post by identifier; stays empty where the system can list what it shows.
   */
  private readonly shownAt = new Map<string, number>();

  constructor(presented: PresentedNotifications | null, timing: Clocks) {
    this.presented = presented;
    this.timing = timing;
  }

  async stillShown(identifier: string): Promise<boolean> {
    if (!this.presented) {
      const shownAt = this.shownAt.get(identifier);
      // The limit itself is outside: 1,799,999 ms after the post it still counts as shown, at
      // 1,800,000 no longer.
      return shownAt !== undefined && this.timing.uptime() - shownAt < SHOWN_MEMORY_MS;
    }
    try {
      return (await this.presented.list()).some((notification) => notification.identifier === identifier);
    } catch {
      // A list that can't be read counts as not shown: better a second alert than a part that
      // arrives unheard.
      return false;
    }
  }

  remember(identifier: string): void {
    if (this.presented) return;
    this.shownAt.set(identifier, this.timing.uptime());
    // Keys come in the order in which they were first set, so this drops those ahead of the last
    // hundred: with 101 the first one, with 100 or fewer none.
    for (const oldest of [...this.shownAt.keys()].slice(0, -SHOWN_MEMORY_LIMIT)) this.shownAt.delete(oldest);
  }
}

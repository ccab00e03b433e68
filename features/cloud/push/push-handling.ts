import type { PushWakeKind } from '../../../engine/features/cloud';
import type { Notifications } from '../../../engine/notifications/api';
import { detached } from '../../../foundation/detached';
import { isRecord } from '../../../foundation/json';
import { noteApp } from '../../../foundation/logs/app-log';
import { alertPush, isLeasePush, mailPush, messagePush, missedPush, readPush } from './push-payload';

export type PushWakeHandler = (kind: PushWakeKind) => Promise<void>;

type PushNotices = Pick<
  Notifications,
  'notifyConsoleAlert' | 'notifyBackgroundMessage' | 'notifyBackgroundMail' | 'dismissThreadNotifications'
>;

/** The running station's; without one, pushes become notifications. */
let wake: PushWakeHandler | null = null;

export function setPushWakeHandler(handler: PushWakeHandler | null): void {
  wake = handler;
}

/** Handles what a phone's task is given for a push. */
export async function handlePush(input: unknown, notices: PushNotices): Promise<void> {
  // What the user did with a notification comes the same way, and is answered elsewhere.
  if (!isRecord(input) || 'actionIdentifier' in input) return;
  const { data } = input;
  const alert = alertPush(data);
  if (alert) return notices.notifyConsoleAlert(alert.alertTitle, alert.alertBody, alert.url);
  if (!isRecord(data)) return;
  if (data.type === 'lease') return wake?.('lease');
  if (data.type === 'read') return noteReadElsewhere(readPush(data) ?? [], notices);

  const mail = mailPush(data);
  if (mail) {
    if (wake) return wake('mail');
    if (mail.thread === 'support' && mail.text !== null) await notices.notifyBackgroundMail(mail.text);
    return;
  }
  const missed = missedPush(data);
  if (missed) {
    const { sender, text } = missed;
    return wake ? wake('missed') : notices.notifyBackgroundMessage(sender, text, `direct:${sender}`, '/');
  }
  const message = messagePush(data);
  if (message) {
    const { sender, text, threadId } = message;
    return wake ? wake('records') : notices.notifyBackgroundMessage(sender, text, threadId ?? sender);
  }
}

/** The same where the system itself has shown the push, if there was something to show. */
export async function handleIosWake(payload: unknown, notices: PushNotices): Promise<void> {
  const threadIds = readPush(payload);
  if (threadIds) await noteReadElsewhere(threadIds, notices);
  else if (isLeasePush(payload)) await wake?.('lease');
}

const WAKES: ReadonlyMap<unknown, PushWakeKind> = new Map([
  ['message', 'records'],
  ['read', 'records'],
  ['mail', 'mail'],
  ['missed', 'missed'],
]);

/**
 * Leaves a push that arrives while the app is in front to the running station, which fetches what it is about and tells
 * of it as of anything that it hears. False when the push is not for the station, or none runs.
 */
export function takePushInFront(push: unknown): boolean {
  if (!wake || !isRecord(push)) return false;
  const kind = isLeasePush(push) ? 'lease' : WAKES.get(push.type);
  if (kind === undefined) return false;
  detached('push.inFront', wake(kind));
  return true;
}

/** The station finds the marks among its records; without one, the notifications at least go away. */
async function noteReadElsewhere(threadIds: readonly string[], notices: PushNotices): Promise<void> {
  if (wake) return wake('records');
  for (const threadId of threadIds) await notices.dismissThreadNotifications(threadId);
  noteApp('push', `read on another device: notifications cleared for ${threadIds.length} conversations`);
}

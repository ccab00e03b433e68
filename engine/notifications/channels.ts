import type { MessageKey } from '../../i18n/catalog';
import type { DeliveryAction, DeliveryFailure } from './api';

/** Whom a notification disturbs, and how much. Phones let the user decide that for each channel. */
export interface NotificationChannel {
  readonly id: ChannelId;
  /** The catalog's key of its name; the makers' channel has a fixed one. */
  readonly name: MessageKey | null;
  readonly importance: 'low' | 'default' | 'high' | 'max';
  /** Pauses and vibrations in turn, in milliseconds, beginning with a pause; null doesn't vibrate. */
  readonly vibration: readonly number[] | null;
  readonly lightColor: string | null;
  readonly sound: boolean;
}

export type ChannelId =
  | 'messages'
  | 'message-parts'
  | 'emergency'
  | 'mobile-alerts'
  | 'tnc-battery'
  | 'radio-files'
  | 'radio-files-quiet'
  | 'packet-calls'
  | 'iss-passes'
  | 'net-reminder'
  | 'console-alerts';

const ORANGE = '#d17d0c';
const RED = '#b3260f';

export const CHANNELS: readonly NotificationChannel[] = [
  alerting('messages', 'notify.channel.messages', 'high', [0, 250, 250, 250]),
  silent('message-parts', 'notify.channel.messageParts'),
  { ...alerting('emergency', 'notify.channel.emergency', 'max', [0, 400, 200, 400, 200, 400]), lightColor: RED },
  alerting('mobile-alerts', 'notify.channel.mobileAlerts', 'default', [0, 200]),
  alerting('tnc-battery', 'notify.channel.tncBattery', 'default', [0, 200]),
  alerting('radio-files', 'notify.channel.radioFiles', 'high', [0, 200, 100, 200]),
  silent('radio-files-quiet', 'notify.channel.radioFilesQuiet'),
  alerting('packet-calls', 'notify.channel.packetCalls', 'high', [0, 200, 100, 200]),
  alerting('iss-passes', 'notify.channel.issPasses', 'default', [0, 200]),
  alerting('net-reminder', 'notify.channel.netReminder', 'default', [0, 200]),
];

/** Only created when there is something to say on it, so that most users never see it in their settings. */
export const CONSOLE_CHANNEL = alerting('console-alerts', null, 'default', [0, 200]);
export const CONSOLE_CHANNEL_NAME = 'Console alerts';

function alerting(
  id: ChannelId,
  name: MessageKey | null,
  importance: NotificationChannel['importance'],
  vibration: readonly number[],
): NotificationChannel {
  return { id, name, importance, vibration, lightColor: ORANGE, sound: true };
}

function silent(id: ChannelId, name: MessageKey): NotificationChannel {
  return { id, name, importance: 'low', vibration: null, lightColor: null, sound: false };
}

/** The buttons of a notification. They are answered without bringing the app to the front. */
export interface NotificationCategory {
  readonly id: string;
  readonly actions: readonly NotificationAction[];
}

interface NotificationAction {
  readonly identifier: DeliveryAction;
  readonly title: MessageKey;
}

/** The buttons of a message that wasn't delivered. */
export const NOTIFICATION_ACTION = {
  retryNow: 'retry-now',
  retryWhenHeard: 'retry-when-heard',
  stopWaiting: 'stop-waiting',
} as const satisfies Readonly<Record<string, DeliveryAction>>;

const RETRY_NOW = action('retryNow');

const EXHAUSTED: NotificationCategory = { id: 'delivery-failed', actions: [RETRY_NOW] };

/** What can be done about a message that wasn't delivered. */
export const DELIVERY_FAILED_CATEGORY: Readonly<Record<DeliveryFailure, NotificationCategory>> = {
  exhausted: EXHAUSTED,
  ask: { id: 'delivery-failed-ask', actions: [RETRY_NOW, action('retryWhenHeard')] },
  waiting: { id: 'delivery-failed-waiting', actions: [RETRY_NOW, action('stopWaiting')] },
  'gave-up': EXHAUSTED,
};

function action(name: keyof typeof NOTIFICATION_ACTION): NotificationAction {
  return { identifier: NOTIFICATION_ACTION[name], title: `notify.action.${name}` };
}

export const CATEGORIES: readonly NotificationCategory[] = [
  ...new Map(Object.values(DELIVERY_FAILED_CATEGORY).map((category) => [category.id, category])).values(),
];

/** The buttons that a car's display gives a conversation. */
export const CONVERSATION_ACTION = { reply: 'message-reply', markRead: 'message-read' } as const;

import type { Timing } from '../../foundation/time/timing';
import type { Unsubscribe } from '../../links/listener-set';
import type { PushTokens, ScreenRoute } from './api';
import type { ChannelId, NotificationCategory, NotificationChannel } from './channels';

/** What a notification carries for the time when somebody clicks it. Platforms keep it as JSON. */
export interface NotificationData {
  readonly threadId?: string;
  /** Of a message in parts, the first one that was stored. */
  readonly messageId?: string;
  /** The screen to open, when it isn't the thread's. */
  readonly route?: ScreenRoute;
  /** Shown without a banner and a sound, also while the app is in front. */
  readonly quiet?: true;
  readonly car?: CarMessage;
  /** A page of the makers, opened outside the app. */
  readonly url?: string;
}

/** A message as the display of a car shows and answers it. */
export interface CarMessage {
  /** The callsign that was written to. */
  readonly self: string;
  readonly from: string;
  readonly text: string;
  readonly at: number;
  // The buttons' texts.
  readonly reply: string;
  readonly replyHint: string;
  readonly markRead: string;
}

export interface NotificationRequest {
  /** The notification on show with the same identifier makes room for this one. The platform names those without. */
  readonly identifier?: string;
  readonly title: string;
  readonly body?: string;
  readonly data: NotificationData;
  readonly channel: ChannelId;
  readonly category?: NotificationCategory;
  /** When to show it; now unless given. */
  readonly at?: number;
}

export type NamedRequest = NotificationRequest & { readonly identifier: string };

/** Names requests that have no identifier by their time, also two of the same moment, which both are to be seen. */
export function requestNames(timing: Pick<Timing, 'now'>): (request: NotificationRequest) => NamedRequest {
  let last = 0;
  return (request) => {
    if (request.identifier !== undefined) return { ...request, identifier: request.identifier };
    last = Math.max(last + 1, timing.now());
    return { ...request, identifier: String(last) };
  };
}

export interface NotificationResponse {
  /** `DEFAULT_ACTION` when the notification itself was clicked, else the identifier of its button. */
  readonly actionIdentifier: string;
  /** What was typed into the button. */
  readonly userText?: string;
  readonly identifier: string;
  readonly data: NotificationData;
}

/** The word with which phones name a click on a notification itself. All other platforms follow them. */
export const DEFAULT_ACTION = 'expo.modules.notifications.actions.DEFAULT';

/** Answers whether the response was the listener's to handle. */
export type ResponseListener = (response: NotificationResponse) => boolean;

/** What a platform can do about notifications. Each operation fails when the platform refuses it. */
export interface NotificationBackend {
  /** Null where notifications have neither channels nor buttons. */
  readonly settings: NotificationSettings | null;
  readPermission(): Promise<boolean>;
  /** Asks the user, where the platform lets an app do that. */
  askPermission(): Promise<boolean>;
  scheduleNotification(request: NotificationRequest): Promise<void>;
  /** The identifiers of those that are not on show yet. */
  listScheduled(): Promise<readonly string[]>;
  cancelScheduled(identifier: string): Promise<void>;
  /** Null where nobody tells what is on show. */
  readonly presented: PresentedNotifications | null;
  addResponseListener(listener: ResponseListener): Unsubscribe;
  setBadgeCount(count: number): Promise<void>;
  readonly push: PushTokens;
}

export interface NotificationSettings {
  /** Decides what happens to a notification that arrives while the app is in front. */
  setPresentationHandler(handler: (data: NotificationData) => Presentation): void;
  createChannel(channel: NotificationChannel): Promise<void>;
  createCategory(category: NotificationCategory): Promise<void>;
}

interface Presentation {
  readonly banner: boolean;
  readonly sound: boolean;
}

export interface PresentedNotifications {
  list(): Promise<readonly { readonly identifier: string; readonly data: NotificationData }[]>;
  dismiss(identifier: string): Promise<void>;
}

/** Data that came back from a platform, which may be an older version's. */
export function asNotificationData(value: unknown): NotificationData {
  return typeof value === 'object' && value !== null ? (value as NotificationData) : {};
}

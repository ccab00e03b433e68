import type { IssPass } from '../../features/iss/passes/iss-pass';
import type { ListedNetReminder } from '../../features/nets/reminders/reminder-times';
import type { MobileApproach } from '../../features/stations/mobiles/mobile-approach';
import type { UnitSet } from '../../foundation/locale/format-measure';
import type { Unsubscribe } from '../../links/listener-set';
import type { Message } from '../../storage';

/** A path, or a route pattern with its parameters. */
export type ScreenRoute =
  string | { readonly pathname: string; readonly params: Readonly<Record<string, string | undefined>> };

export interface InboundNotice {
  /** Nothing is posted. */
  readonly muted?: boolean;
  readonly title?: string;
  readonly route?: ScreenRoute;
  /** The parts of a long message so far, joined. */
  readonly parts?: { readonly key: string; readonly text: string; readonly later: boolean } | null;
  /** The thread takes replies from the notification. */
  readonly conversation?: boolean;
}

/** What is told of a pass of the space station. */
export type PassNotice = Pick<IssPass, 'riseAt' | 'setAt' | 'maxElevation' | 'maxAzimuth'> & {
  /** It was picked when the times to tell of it had gone by, so it is told of at once. */
  readonly isLate?: boolean;
};

export type DeliveryFailure = 'exhausted' | 'ask' | 'waiting' | 'gave-up';

export type ConversationAction =
  | { readonly kind: 'reply'; readonly threadId: string; readonly text: string }
  | { readonly kind: 'markRead'; readonly threadId: string };

export type DeliveryAction = 'retry-now' | 'retry-when-heard' | 'stop-waiting';

/** Where a click on a notification leads: to a page of the makers, or to a screen, the thread's own without a route. */
export type NotificationTap =
  { readonly url: string } | { readonly threadId: string | null; readonly route: ScreenRoute | null };

/** Is given what came with a push, and answers whether it takes care of it: then nothing is shown. */
export type ForegroundPushHandler = (push: unknown) => boolean;

/** How the account's back-end reaches this device without the station's own lines. */
export interface PushTokens {
  /** Null when the platform gives none. */
  devicePushToken(): Promise<string | null>;
  onDevicePushToken(listener: (token: string) => void): Unsubscribe;
  /** Has the task of this name run for every push. False where that can't be had. */
  registerPushTask(name: string): Promise<boolean>;
  /** Asked about every push that the system would show while the app is in front. */
  setForegroundPushHandler(handler: ForegroundPushHandler): void;
}

export const NO_PUSH: PushTokens = {
  devicePushToken: async () => null,
  onDevicePushToken: () => () => {},
  registerPushTask: async () => false,
  setForegroundPushHandler() {},
};

/**
 * The system's notifications. Nothing here fails or keeps its caller waiting for the user; without a back end it all
 * does nothing.
 */
export interface Notifications {
  setupNotifications(): Promise<boolean>;
  requestNotificationPermission(): Promise<boolean>;
  hasNotificationPermission(): Promise<boolean>;
  readonly notificationsAvailable: boolean;
  clearBadge(): void;
  readonly push: PushTokens;

  notifyInboundMessage(message: Message, notice: InboundNotice): Promise<void>;
  notifyBackgroundMessage(title: string, body: string, threadId?: string, route?: ScreenRoute): Promise<void>;
  notifyBackgroundMail(text: string): Promise<void>;
  notifyConsoleAlert(title: string, body: string | null, url: string | null): Promise<void>;
  notifyDeliveryFailed(message: Message, kind: DeliveryFailure): Promise<void>;
  dismissDeliveryFailed(messageIds: readonly string[]): Promise<void>;
  notifyEmergency(callsign: string): Promise<void>;
  notifyMobileAlert(approach: MobileApproach, units: UnitSet): Promise<void>;
  notifyTncBattery(channel: string, percent: number, volts: string): Promise<void>;
  notifyFileOffer(transferId: string, from: string, name: string, size: string): Promise<void>;
  dismissFileOffer(transferId: string): Promise<void>;
  notifyFileReceived(from: string, name: string, size: string, fileId: string): Promise<void>;
  notifyFileReceiving(from: string, name: string): Promise<void>;
  /** It has arrived, and there is no room for it. */
  notifyFileUnsaved(from: string, name: string): Promise<void>;
  notifyFileSendOutcome(title: string, body: string): Promise<void>;
  notifyPacketCall(callId: number, from: string, radio: string): Promise<void>;
  dismissPacketCall(callId: number): Promise<void>;
  dismissThreadNotifications(threadId: string): Promise<void>;

  scheduleIssPassAlerts(passes: readonly PassNotice[], leads: readonly number[], now: number): Promise<void>;
  cancelIssPassAlerts(): Promise<void>;
  scheduleNetReminders(times: readonly number[], group: string, now: number): Promise<void>;
  cancelNetReminders(): Promise<void>;
  scheduleListedNetReminders(reminders: readonly ListedNetReminder[], now: number): Promise<void>;
  cancelListedNetReminders(): Promise<void>;

  onNotificationTap(handler: (tap: NotificationTap) => void): Unsubscribe;
  onConversationAction(handler: (action: ConversationAction) => void): Unsubscribe;
  onNotificationAction(handler: (action: DeliveryAction, messageId: string) => void): Unsubscribe;
}

const nothing = async () => {};
const never = async () => false;

export const NO_NOTIFICATIONS: Notifications = {
  setupNotifications: never,
  requestNotificationPermission: never,
  hasNotificationPermission: never,
  notificationsAvailable: false,
  clearBadge() {},
  push: NO_PUSH,
  notifyInboundMessage: nothing,
  notifyBackgroundMessage: nothing,
  notifyBackgroundMail: nothing,
  notifyConsoleAlert: nothing,
  notifyDeliveryFailed: nothing,
  dismissDeliveryFailed: nothing,
  notifyEmergency: nothing,
  notifyMobileAlert: nothing,
  notifyTncBattery: nothing,
  notifyFileOffer: nothing,
  dismissFileOffer: nothing,
  notifyFileReceived: nothing,
  notifyFileReceiving: nothing,
  notifyFileUnsaved: nothing,
  notifyFileSendOutcome: nothing,
  notifyPacketCall: nothing,
  dismissPacketCall: nothing,
  dismissThreadNotifications: nothing,
  scheduleIssPassAlerts: nothing,
  cancelIssPassAlerts: nothing,
  scheduleNetReminders: nothing,
  cancelNetReminders: nothing,
  scheduleListedNetReminders: nothing,
  cancelListedNetReminders: nothing,
  onNotificationTap: () => () => {},
  onConversationAction: () => () => {},
  onNotificationAction: () => () => {},
};

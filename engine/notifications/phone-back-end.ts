/*
 * Adapts expo-notifications to the app's NotificationBackend. Requests, channels and categories
 * are translated on the way in, and clicks and the data of shown notifications on the way out.
 * Clicks go through a response relay that holds one until a listener takes it. The settings and
 * the push part meet in one shared handler, which decides whether a push that arrives in the
 * foreground is shown at all.
 */
import { requireOptionalNativeModule } from 'expo';
import type * as Expo from 'expo-notifications';
import { t } from '../../foundation/locale/language';
import { filledText } from '../../foundation/state/stored-values';
import { soon } from '../../foundation/time/soon';
import { systemTiming } from '../../foundation/time/timing';
import type { ForegroundPushHandler, PushTokens } from './api';
import {
  asNotificationData,
  type NotificationBackend,
  type NotificationRequest,
  type NotificationResponse,
  type NotificationSettings,
} from './back-end';
import { CONSOLE_CHANNEL_NAME, type NotificationChannel } from './channels';
import { createResponseRelay } from './response-relay';

type ExpoNotifications = typeof Expo;

const PUSH_TOKEN_WAIT_MS = 15_000;
const NOT_SHOWN = { banner: false, sound: false };

/** The phone's own notifications. Null in a build without them, which fails as soon as it loads their module. */
export function phoneNotifications(): NotificationBackend | null {
  if (!requireOptionalNativeModule('ExpoNotificationScheduler')) return null;
  try {
    // Loaded with require because a static import would run the module before the check above
    // could. The import at the top is for types only and loads nothing.
    const expo = require('expo-notifications') as Partial<ExpoNotifications>;
    // These two functions stand for the whole module: once both are there, the cast takes the rest
    // as present too.
    const isUsable = expo.scheduleNotificationAsync && expo.addNotificationResponseReceivedListener;
    return isUsable ? backendOver(expo as ExpoNotifications) : null;
  } catch {
    return null;
  }
}

function backendOver(expo: ExpoNotifications): NotificationBackend {
  const relay = createResponseRelay(systemTiming);
  expo.addNotificationResponseReceivedListener((response) => relay.deliver(responseOf(response)));
  // The click that started the app came before anybody could listen.
  const first = expo.getLastNotificationResponse();
  if (first) {
    // The system remembers the last response. Without this, a later read of it could deliver the
    // same click a second time.
    expo.clearLastNotificationResponse();
    relay.deliver(responseOf(first));
  }
  // The settings get a closure that reads this variable at each call, not its present value, so a
  // handler set later still takes effect. Until then no push is taken.
  let takesPush: ForegroundPushHandler = () => false;
  return {
    settings: settingsOver(expo, (push) => takesPush(push)),
    readPermission: async () => (await expo.getPermissionsAsync()).granted,
    askPermission: async () => (await expo.requestPermissionsAsync()).granted,
    async scheduleNotification(request) {
      // The identifier is left out when there is none, and expo then makes up one of its own.
      await expo.scheduleNotificationAsync({
        ...(request.identifier !== undefined && { identifier: request.identifier }),
        content: contentOf(request),
        trigger: triggerOf(expo, request),
      });
    },
    listScheduled: async () => (await expo.getAllScheduledNotificationsAsync()).map(({ identifier }) => identifier),
    cancelScheduled: expo.cancelScheduledNotificationAsync,
    presented: {
      list: async () =>
        (await expo.getPresentedNotificationsAsync()).map(({ request }) => ({
          identifier: request.identifier,
          data: asNotificationData(request.content.data),
        })),
      dismiss: expo.dismissNotificationAsync,
    },
    addResponseListener: relay.add,
    async setBadgeCount(count) {
      await expo.setBadgeCountAsync(count);
    },
    push: {
      ...pushOver(expo),
      setForegroundPushHandler(handler) {
        takesPush = handler;
      },
    },
  };
}

/**
 * Flattens expo's nested response into the app's form. The userText key exists only if the
 * response carries a text, so a plain click or button has no such key.
 */
function responseOf({ actionIdentifier, userText, notification }: Expo.NotificationResponse): NotificationResponse {
  const { identifier, content } = notification.request;
  return {
    actionIdentifier,
    ...(userText !== undefined && { userText }),
    identifier,
    data: asNotificationData(content.data),
  };
}

function settingsOver(expo: ExpoNotifications, takesPush: ForegroundPushHandler): NotificationSettings {
  return {
    setPresentationHandler(handler) {
      expo.setNotificationHandler({
        handleNotification: async ({ request }) => {
          const { trigger, content } = request;
          // Only iOS asks about pushes. Android leaves those without a text of their own to the task.
          const isTaken = trigger !== null && 'payload' in trigger && takesPush(trigger.payload);
          // A push that the handler took appears nowhere: no banner, sound, list entry or badge.
          // For everything else the presentation handler decides on banner and sound alone, so a
          // quiet notification still reaches the list and may set the badge.
          const { banner, sound } = isTaken ? NOT_SHOWN : handler(asNotificationData(content.data));
          return {
            shouldShowBanner: banner,
            shouldPlaySound: sound,
            shouldShowList: !isTaken,
            shouldSetBadge: !isTaken,
          };
        },
      });
    },
    async createChannel(channel) {
      await expo.setNotificationChannelAsync(channel.id, channelInput(expo, channel));
    },
    // The buttons leave the app in the background, so pressing one doesn't bring it to the front.
    // Their titles are translated once, at registration, and keep that language until the category
    // is registered again.
    async createCategory({ id, actions }) {
      await expo.setNotificationCategoryAsync(
        id,
        actions.map(({ identifier, title }) => ({
          identifier,
          buttonTitle: t(title),
          options: { opensAppToForeground: false },
        })),
      );
    },
  };
}

/**
 * A null name stands for the fixed console name, which isn't translated; other names are looked up
 * when the channel is made. A channel without a vibration pattern has to switch vibration off
 * explicitly, while a missing light colour is just left out.
 */
function channelInput(expo: ExpoNotifications, channel: NotificationChannel): Expo.NotificationChannelInput {
  const { LOW, DEFAULT, HIGH, MAX } = expo.AndroidImportance;
  const { name, importance, vibration, lightColor, sound } = channel;
  return {
    name: name === null ? CONSOLE_CHANNEL_NAME : t(name),
    importance: { low: LOW, default: DEFAULT, high: HIGH, max: MAX }[importance],
    ...(vibration ? { vibrationPattern: [...vibration] } : { enableVibrate: false }),
    ...(lightColor !== null && { lightColor }),
    sound: sound ? 'default' : null,
  };
}

/**
 * The data travels inside the content, where responseOf and the list of presented notifications
 * read it back. Quiet content has no sound and is passive, which on iOS means that it doesn't
 * light up the screen.
 */
function contentOf({ title, body, data, category }: NotificationRequest): Expo.NotificationContentInput {
  return {
    title,
    ...(body !== undefined && { body }),
    data: { ...data },
    ...(category && { categoryIdentifier: category.id }),
    ...(data.quiet && { sound: false, interruptionLevel: 'passive' }),
  };
}

/** Without a date the phone shows it now, on its channel. */
function triggerOf(expo: ExpoNotifications, { at, channel }: NotificationRequest): Expo.NotificationTriggerInput {
  if (at === undefined) return { channelId: channel };
  return { type: expo.SchedulableTriggerInputTypes.DATE, date: at, channelId: channel };
}

function pushOver(expo: ExpoNotifications): Omit<PushTokens, 'setForegroundPushHandler'> {
  return {
    async devicePushToken() {
      // A token that filledText rejects comes out as null, and so does a failed request, so the
      // caller sees a missing token and not an error.
      const asked = expo.getDevicePushTokenAsync().then(({ data }) => filledText(data));
      // Without the phone maker's services the question is never answered.
      return soon(asked, PUSH_TOKEN_WAIT_MS).catch(() => null);
    },
    onDevicePushToken(listener) {
      const subscription = expo.addPushTokenListener(({ data }) => {
        // Null is dropped here, so the listener hears only of tokens it can use.
        const token = filledText(data);
        if (token !== null) listener(token);
      });
      return () => subscription.remove();
    },
    // Both outcomes become a boolean, so a failed registration resolves to false instead of
    // rejecting.
    registerPushTask: (name) =>
      expo.registerTaskAsync(name).then(
        () => true,
        () => false,
      ),
  };
}

/*
 * Turns the back end's responses into taps, conversation actions and delivery actions. Each method
 * adds a listener of its own, which tells its kind by the action identifier and answers false for
 * the others. Once the kind fits it answers true, even if the data lacks what the handler needs
 * and nothing is called.
 */
import { filledText } from '../../foundation/state/stored-values';
import type { Notifications, ScreenRoute } from './api';
import { DEFAULT_ACTION, type NotificationBackend } from './back-end';
import { CONVERSATION_ACTION, NOTIFICATION_ACTION } from './channels';
import { isConsoleAddress } from './event-notices';

type Answers = Pick<Notifications, 'onNotificationTap' | 'onConversationAction' | 'onNotificationAction'>;

const DELIVERY_ACTIONS = Object.values(NOTIFICATION_ACTION);

/** Brings what the user does with a notification to whoever can do it. Each listener takes its own kind of answer. */
export function answers(backend: NotificationBackend): Answers {
  return {
    onNotificationTap: (handler) =>
      backend.addResponseListener(({ actionIdentifier, data }) => {
        if (actionIdentifier !== DEFAULT_ACTION) return false;
        const url = filledText(data.url);
        const threadId = filledText(data.threadId);
        const route = routeOf(data.route);
        // A url that isConsoleAddress refuses is passed over, not fatal: with threadId 't1' beside
        // it, the handler still gets { threadId: 't1', route: null }.
        if (url !== null && isConsoleAddress(url)) handler({ url });
        else if (threadId !== null || route !== null) handler({ threadId, route });
        return true;
      }),
    onConversationAction: (handler) =>
      backend.addResponseListener(({ actionIdentifier, userText = '', data }) => {
        const isReply = actionIdentifier === CONVERSATION_ACTION.reply;
        if (!isReply && actionIdentifier !== CONVERSATION_ACTION.markRead) return false;
        const threadId = filledText(data.threadId);
        if (threadId === null) return true;
        handler(isReply ? { kind: 'reply', threadId, text: userText } : { kind: 'markRead', threadId });
        return true;
      }),
    onNotificationAction: (handler) =>
      backend.addResponseListener(({ actionIdentifier, identifier, data }) => {
        const action = DELIVERY_ACTIONS.find((known) => known === actionIdentifier);
        if (!action) return false;
        const messageId = filledText(data.messageId);
        if (messageId === null) return true;
        // Nobody waits for the dismissal, and its rejection is swallowed, so the handler runs
        // regardless. Where presented is null, the whole chain is skipped.
        backend.presented?.dismiss(identifier).catch(() => undefined);
        handler(action, messageId);
        return true;
      }),
  };
}

/**
 * Stored data may not match its type, so the shape is checked here: '/map' passes, while 'map' or
 * an object without a string pathname gives null.
 */
function routeOf(route: ScreenRoute | undefined): ScreenRoute | null {
  if (typeof route === 'string') return route.startsWith('/') ? route : null;
  return typeof route?.pathname === 'string' ? route : null;
}

/*
 * Shows the conversation that the route's parameters ask for, or leads elsewhere when its id
 * belongs to another place. The record is looked up first, a redirect is decided from it, and only
 * then is the page mounted. Within the page a single state from `useConversation` feeds the
 * header, the list, the composer and the sheet for long messages, so they agree on the addressee.
 * Opening the page also marks the conversation as active and, for one with the makers, fetches
 * their mail.
 */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { useEffect, useMemo, useRef, useState } from 'react';
import { KeyboardAvoidingView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { noteApp } from '../../../foundation/logs/app-log';
import type { FollowingScrollHandle } from '../../../native/following-scroll/api';
import { LeadHome, makeStyles, routeParam, useAnnounce } from '../../../ui';
import { useMissed } from '../../delivery/missed-note';
import { useActiveThread } from '../../threads/active-thread';
import { Composer } from '../composer/composer';
import { LongMessagesSheet } from '../composer/send-choices';
import { useConversationAside } from '../detail/message-aside';
import {
  type AskedConversation,
  type Conversation,
  conversationOf,
  filedRedirect,
  makersThread,
  type Redirect as RedirectTo,
  roomRedirect,
} from './conversation';
import { ConversationHeader } from './conversation-header';
import { ConversationAlerts } from './conversation-services';
import { GroupOffBanner } from './group-off-banner';
import { useGroupState } from './group-state';
import { MessageList } from './message-list';
import { SupportForumCard } from './support-forum-card';
import { useConversation } from './use-conversation';
import { useThread } from './use-thread';

/** One conversation, whoever it is with. */
export function ThreadScreen() {
  const params = useLocalSearchParams();
  const id = routeParam(params.id);
  const to = routeParam(params.to).trim().toUpperCase() || null;
  const { thread, isKnown, reload } = useThread(id);
  // A null `thread` may only mean that the record hasn't been read yet, so it counts as missing
  // once `isKnown` is true.
  const redirect = useRedirect({ id, to }, isKnown && thread === null);
  const conversation = useMemo(() => conversationOf(id, thread), [id, thread]);
  if (redirect || !conversation) return <Elsewhere redirect={redirect} />;
  // In a wide window the next conversation takes this one's place. What is typed or picked here must not go there.
  const key = `${id} ${to ?? ''}`;
  return (
    <ConversationPage
      key={key}
      conversation={conversation}
      isKnown={isKnown}
      to={to}
      highlight={routeParam(params.highlight) || null}
      onMenu={reload}
    />
  );
}

/**
 * A room is recognised by its id alone, so that check needn't wait for the record. The other is
 * only for a conversation without one: `direct:Q1ABC-7`, for example, can lead to `direct:Q1ABC`
 * with Q1ABC-7 as `to`.
 */
function useRedirect(asked: AskedConversation, isNew: boolean): RedirectTo | null {
  const config = useEngineValue((engine) => engine.config);
  return roomRedirect(asked.id) ?? (isNew ? filedRedirect(asked, config) : null);
}

/**
 * Draws nothing when there is no redirect, which is the case of an id that yields no conversation.
 */
function Elsewhere({ redirect }: { readonly redirect: RedirectTo | null }) {
  const note = redirect?.note ?? null;
  // Logged in an effect that depends on the text, so that rendering again doesn't repeat the note.
  useEffect(() => {
    if (note !== null) noteApp('message', note);
  }, [note]);
  if (redirect?.href === '/') return <LeadHome />;
  return redirect && <Redirect href={redirect.href} />;
}

interface ConversationPageProps {
  readonly conversation: Conversation;
  /** Whether there is a record of it, has been asked. */
  readonly isKnown: boolean;
  /**
   * The address that the link named, trimmed and in upper case; null when it named none.
   */
  readonly to: string | null;
  readonly highlight: string | null;
  readonly onMenu: () => void;
}

function ConversationPage({ conversation, isKnown, to, highlight, onMenu }: ConversationPageProps) {
  const styles = useStyles();
  const insets = useSafeAreaInsets();
  const state = useConversation(conversation, to);
  const group = useGroupState(conversation);
  // Lets the composer send the list to its end after a message, though the two are siblings.
  const scroll = useRef<FollowingScrollHandle>(null);
  const openDetail = useConversationAside(state);
  const [longMessagesOpen, setLongMessagesOpen] = useState(false);
  const openLongMessages = () => setLongMessagesOpen(true);
  // The record says how much is unread, so it has to be read before the messages are.
  useActiveThread(isKnown ? conversation.id : null);
  useMakersMail(conversation, isKnown);
  // At most one message is looked at, the last outgoing one. Before the messages have been read,
  // the list is simply empty.
  useAnnounce(useMissed((state.messages ?? []).filter(({ direction }) => direction === 'out').slice(-1)));

  return (
    <View style={[styles.screen, { paddingTop: insets.top }]}>
      <ConversationHeader state={state} onMenu={onMenu} onLongMessages={openLongMessages} />
      {group && !group.receives && <GroupOffBanner {...group} />}
      <ConversationAlerts conversation={conversation} />
      {makersThread(conversation) === 'support' && <SupportForumCard />}
      <KeyboardAvoidingView behavior="padding" style={styles.conversation}>
        <MessageList state={state} highlight={highlight} onOpenDetail={openDetail} scroll={scroll} />
        <Composer state={state} onLongMessages={openLongMessages} onSend={() => scroll.current?.followEnd()} />
      </KeyboardAvoidingView>
      <LongMessagesSheet
        visible={longMessagesOpen}
        addressee={state.addressee}
        onClose={() => setLongMessagesOpen(false)}
      />
    </View>
  );
}

/** Opens the conversation with the makers where there is none yet, and asks for their answer. */
function useMakersMail(conversation: Conversation, isKnown: boolean): void {
  const makers = makersThread(conversation);
  // False while the record is still being looked up; otherwise an existing conversation would be
  // opened as if it were new.
  const isNew = isKnown && conversation.thread === null;
  const openAppThread = useEngineValue((engine) => engine.openAppThread);
  const syncAppMail = useEngineValue((engine) => engine.syncAppMail);
  useEffect(() => {
    if (makers && isNew) detached('thread.openAppThread', openAppThread(makers));
  }, [makers, isNew, openAppThread]);
  // Kept apart from the effect above: opening the thread changes `isNew`, and in a shared effect
  // that would ask for the mail a second time.
  useEffect(() => {
    if (makers) detached('thread.syncAppMail', syncAppMail('thread-open'));
  }, [makers, syncAppMail]);
}

/**
 * `minHeight: 0` lets the conversation shrink below the height of its content on the web, so a
 * long list scrolls instead of pushing the composer off the screen.
 */
const useStyles = makeStyles(({ colors }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  conversation: { flex: 1, minHeight: 0 },
}));

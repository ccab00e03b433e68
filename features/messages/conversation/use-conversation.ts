import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { LongMessageDecision } from '../../../config/message-settings';
import { useEngineValue, useStationsValue, useThreadsValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { keepUnchanged } from '../../../foundation/state/keep-unchanged';
import { baseCallsign, type ReplyTargets, replyTarget, replyTargets } from '../../../messaging/thread-routes';
import { appFront } from '../../../native/app-front';
import { screenReader } from '../../../native/screen-reader';
import type { Message } from '../../../storage';
import { hapticSuccess, hapticWarning, useScreenFocused } from '../../../ui';
import { chooseWinlinkAddress, WINLINK_SERVICE, winlinkAddress } from '../../services/winlink-address';
import { type Conversation, isAddressed } from './conversation';
import { firstUnreadIndex, type UnreadMark } from './conversation-rows';
import { snapshotOf, type ThreadAnnouncement, type ThreadSnapshot, threadAnnouncements } from './thread-announcements';
import { type PacketChat, usePacketChat } from './use-packet-chat';

/** What the messages and the composer of a conversation share. */
export interface ConversationState {
  readonly conversation: Conversation;
  /** The newest, oldest first; null until they have been read once. */
  readonly messages: readonly Message[] | null;
  readonly unread: UnreadMark | null;
  readonly reload: () => void;
  /** Null where there is nothing to choose. */
  readonly targets: ReplyTargets | null;
  /** Whom a message typed here goes to. */
  readonly addressee: string;
  readonly chooseAddressee: (callsign: string) => void;
  /** For a message that went to an address which only a link had named. */
  readonly keepAddressee: () => void;
  /** The identity that was picked to send as. */
  readonly sendAs: string | null;
  readonly chooseSendAs: (callsign: string) => void;
  /** Whether the addressee takes long messages; null where that doesn't matter. */
  readonly longMessages: LongMessageDecision | null;
  /** Set where it is held in connected mode. */
  readonly packet: PacketChat | null;
}

interface Picks {
  readonly addressee: string | null;
  readonly sendAs: string | null;
}

const NO_PICKS: Picks = { addressee: null, sendAs: null };

/** Follows a conversation for as long as its screen is in front. */
export function useConversation(conversation: Conversation, to: string | null): ConversationState {
  const { id, peer, kind, thread } = conversation;
  const [picks, setPicks] = useState<Picks>({ addressee: to, sendAs: null });
  // Replies follow a station that writes from another SSID, or to another of our callsigns.
  const { messages, reload } = useMessages(id, () => setPicks(NO_PICKS));
  const unread = useUnreadMark(id, messages, thread?.unreadCount ?? null);

  const joinsSsids = useEngineValue(({ config }) => config.groupStationSsids) && kind === 'direct';
  const heard = useHeardSsids(joinsSsids ? peer : null);
  const gateways = useGateways(kind === 'service' ? peer : null);
  const stations = useMemo(
    () => (joinsSsids ? replyTargets(peer, messages ?? [], heard, to) : null),
    [joinsSsids, peer, messages, heard, to],
  );
  const targets = gateways ? gateways.targets : stations;
  const addressee = replyTarget(peer, targets, picks.addressee);
  const newest = messages?.findLast(({ direction }) => direction === 'in')?.id ?? null;
  return {
    conversation,
    messages,
    unread,
    reload,
    targets,
    addressee,
    chooseAddressee(callsign) {
      setPicks({ ...picks, addressee: callsign });
      gateways?.choose(callsign, 'picked in its conversation');
    },
    keepAddressee: () => gateways?.choose(addressee, 'a message was sent to it from its conversation'),
    sendAs: picks.sendAs,
    chooseSendAs: (callsign) => setPicks({ ...picks, sendAs: callsign }),
    longMessages: useLongMessages(isAddressed(conversation) && kind !== 'sms' ? addressee : null, newest),
    packet: usePacketChat(kind === 'packet' ? peer : null, messages ?? []),
  };
}

/** Winlink answers at several addresses; the one that is picked holds everywhere. Null for any other service. */
function useGateways(service: string | null) {
  const { registry, config, updateConfig } = useEngineValue(({ registry, config, updateConfig }) => ({
    registry,
    config,
    updateConfig,
  }));
  const manifest = service === null ? null : registry.get(WINLINK_SERVICE);
  const preferred = winlinkAddress(registry, config.winlinkAddress);
  if (!manifest || manifest.callsign !== service || preferred === null) return null;
  const choices = registry.addressesOf(manifest);
  if (choices.length < 2) return null;
  const choose = (address: string, reason: string) =>
    detached('winlink.setAddress', chooseWinlinkAddress({ registry, config, updateConfig }, address, reason));
  return { targets: { choices, preferred }, choose };
}

/** The station's callsigns that were heard, the last one first. */
function useHeardSsids(peer: string | null): readonly string[] {
  const base = peer && baseCallsign(peer);
  return useStationsValue(({ stations }) =>
    stations.flatMap(({ callsign }) =>
      // Most of ten thousand callsigns are told apart without being taken to pieces.
      base && callsign.startsWith(base) && baseCallsign(callsign) === base ? [callsign] : [],
    ),
  );
}

function useMessages(id: string, onNewerInbound: () => void) {
  const t = useT();
  const messagesFor = useEngineValue((engine) => engine.messagesFor);
  const changedAt = useThreadsValue((view) => view.changedAt);
  const focused = useScreenFocused();
  const [messages, setMessages] = useState<readonly Message[] | null>(null);
  const shown = useRef<readonly Message[] | null>(null);
  const newerInbound = useRef(onNewerInbound);
  newerInbound.current = onNewerInbound;
  /** Null while the screen isn't in front: what happens then isn't told when it is again. */
  const visit = useRef<{ asked: number; answered: number; heard: ThreadSnapshot | null } | null>(null);

  const reload = useCallback(() => {
    const during = visit.current;
    if (!during) return;
    const question = ++during.asked;
    const show = (answer: readonly Message[]) => {
      // On a busy channel the next question is always on its way: late is only what is older than what shows.
      if (visit.current !== during || question < during.answered) return;
      during.answered = question;
      const before = shown.current;
      const now = keepUnchanged(before, answer) as readonly Message[];
      tell(threadAnnouncements(during.heard, now), t);
      during.heard = snapshotOf(now);
      shown.current = now;
      setMessages(now);
      if (before && newestInbound(before) !== newestInbound(now)) newerInbound.current();
    };
    detached('thread.messagesFor', messagesFor(id).then(show));
  }, [id, messagesFor, t]);

  useEffect(() => {
    if (!focused) return;
    visit.current = { asked: 0, answered: 0, heard: null };
    return () => {
      visit.current = null;
    };
  }, [focused]);

  useEffect(() => {
    if (focused && changedAt !== null) reload();
  }, [focused, changedAt, reload]);

  return { messages, reload };
}

function newestInbound(messages: readonly Message[]): string | undefined {
  return messages.findLast(({ direction }) => direction === 'in')?.id;
}

/** For those who don't look at the screen. */
function tell(news: readonly ThreadAnnouncement[], t: Translate): void {
  if (news.length === 0) return;
  screenReader.announce(news.map(({ kind, ...words }) => t(`thread.a11y.${kind}`, words)).join('\n'));
  if (!appFront.isInFront()) return;
  const kinds = new Set(news.map(({ kind }) => kind));
  if (kinds.has('failed') || kinds.has('rejected')) hapticWarning();
  else if (kinds.has('delivered')) hapticSuccess();
}

/** Where the new messages begin, as it was when the conversation was opened: reading them changes the count. */
function useUnreadMark(
  threadId: string,
  messages: readonly Message[] | null,
  unreadCount: number | null,
): UnreadMark | null {
  const oldestReceived = useEngineValue((engine) => engine.oldestReceived);
  const [atOpening, setAtOpening] = useState(unreadCount);
  if (atOpening === null && unreadCount !== null) setAtOpening(unreadCount);
  const [mark, setMark] = useState<UnreadMark | null | undefined>(undefined);
  if (mark === undefined && messages && atOpening !== null) {
    const first = messages[firstUnreadIndex(messages, atOpening) ?? -1];
    setMark(first ? { messageId: first.id, count: atOpening } : null);
  }
  // They may begin farther back than the newest messages reach.
  const isSought = mark === null && (atOpening ?? 0) > 0;
  useEffect(() => {
    if (!isSought || atOpening === null) return;
    let wanted = true;
    const show = (first: Message | null) => {
      if (wanted && first) setMark({ messageId: first.id, count: atOpening });
    };
    detached('thread.oldestReceived', oldestReceived(threadId, atOpening).then(show));
    return () => {
      wanted = false;
    };
  }, [isSought, atOpening, threadId, oldestReceived]);
  return mark ?? null;
}

/** Whether a station takes long messages. Its newest message may have told. */
function useLongMessages(addressee: string | null, newestInbound: string | null): LongMessageDecision | null {
  const longMessagesTo = useEngineValue((engine) => engine.longMessagesTo);
  const settings = useEngineValue(({ config: { longMessages, longMessageStations } }) => ({
    longMessages,
    longMessageStations,
  }));
  const ready = useEngineValue((engine) => engine.ready);
  const [answer, setAnswer] = useState<{
    readonly addressee: string;
    readonly decision: LongMessageDecision | null;
  } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again whenever the answer may be another one
  useEffect(() => {
    if (addressee === null) return;
    let wanted = true;
    const keep = (decision: LongMessageDecision | null) => {
      if (wanted) setAnswer({ addressee, decision });
    };
    detached('thread.longMessagesTo', longMessagesTo(addressee).then(keep));
    return () => {
      wanted = false;
    };
  }, [addressee, newestInbound, settings, ready, longMessagesTo]);
  return answer && answer.addressee === addressee ? answer.decision : null;
}

/*
 * Shows the chat room of the group named in the route, or a short notice when the route names
 * none. The room reads the group's own thread and the group server's thread, and derives from both
 * what the station's standing is and who was heard. Those results are worked out anew at each
 * render and handed down: the facts to the strip, the owner row and the composer, the heard
 * operators to the roster and to the commands. Posting goes through the commands, which then have
 * the conversation read again.
 */
import { useLocalSearchParams } from 'expo-router';
import { useMemo, useRef } from 'react';
import { KeyboardAvoidingView, Text, View } from 'react-native';
import { stationCallsign, talkAsStation } from '../../../config/identities';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { GROUP_SERVER_THREAD } from '../../../messaging/groups/group-names';
import { APRS_THURSDAY_GROUP, latestLogReceipt, NET_LOGGER_THREAD } from '../../../messaging/groups/thursday-net';
import type { FollowingScrollHandle } from '../../../native/following-scroll/api';
import { netThreadId } from '../../../storage';
import { makeStyles, routeParam, useNow, useShared } from '../../../ui';
import { conversationOf } from '../../messages/conversation/conversation';
import { netName } from '../../messages/conversation/thread-names';
import { useConversation } from '../../messages/conversation/use-conversation';
import { useThread } from '../../messages/conversation/use-thread';
import { useConversationAside } from '../../messages/detail/message-aside';
import { serviceIdForGroup } from '../../services/group-service';
import { ServiceAlerts } from '../../services/service-alerts';
import { useActiveThread } from '../../threads/active-thread';
import { useThreadMessages } from '../../threads/thread-messages';
import { NetsHeader } from '../nets-header';
import { OwnerRow } from './owner-row';
import { RoomComposer } from './room-composer';
import { heardOperators, roomFacts } from './room-facts';
import { RoomFeed } from './room-feed';
import { RosterBar } from './roster-bar';
import { StatusStrip } from './status-strip';
import { useRoomCommands } from './use-room-commands';
import { useRoomHistory } from './use-room-history';

/** The room of a group: whatever is posted there goes to everybody who is subscribed. */
export function NetScreen() {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const params = useLocalSearchParams();
  // Upper case makes a typed or linked "aprsthursday" the same room as "APRSTHURSDAY", since the
  // thread id and the comparisons further down depend on the exact spelling.
  const group = routeParam(params.group).toUpperCase();
  // The key mounts a new room when the group changes. Without it the history and its counters,
  // which are set up on the first render only, would carry over from the group before. An empty
  // highlight becomes null.
  if (group !== '') return <Room key={group} group={group} highlight={routeParam(params.highlight) || null} />;
  return (
    <View style={shared.screen}>
      <NetsHeader title={t('net.title')} />
      <Text style={styles.missing}>{t('net.noGroup')}</Text>
    </View>
  );
}

function Room({ group, highlight }: { readonly group: string; readonly highlight: string | null }) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const now = useNow(true);
  const threadId = netThreadId(group);
  const { thread, isKnown } = useThread(threadId);
  const services = useEngineValue(({ registry }) => registry.all);
  const callsign = useEngineValue(({ config }) => stationCallsign(config));
  // Memoised so that the conversation stays the same object until the thread record changes,
  // although the room renders again as the time moves on. The assertion takes for granted that the
  // id of a net thread yields a conversation.
  const conversation = useMemo(() => conversationOf(threadId, thread)!, [threadId, thread]);
  const state = useConversation(conversation, null);
  const service = useThreadMessages(GROUP_SERVER_THREAD);
  const isThursday = group === APRS_THURSDAY_GROUP;
  // A hook can't be skipped, so other groups pass null here in place of the logger's thread.
  const logger = useThreadMessages(isThursday ? NET_LOGGER_THREAD : null);
  const openDetail = useConversationAside(state);
  // Ties the composer to the feed, which are siblings: the feed gets the handle, and a post calls
  // followEnd on it. It is null until the feed has mounted.
  const scroll = useRef<FollowingScrollHandle>(null);
  // The record says how much is unread, so it has to be read before the posts are.
  useActiveThread(isKnown ? [threadId, GROUP_SERVER_THREAD] : null);

  // Null means that the posts haven't been read yet. The facts and the roster may treat that as an
  // empty room, but the history must not, so it gets isRead from the null check below.
  const posts = state.messages ?? [];
  // The facts come first because the two calls after them need the time of the check-in: the
  // roster to know from when to count, the history to know how far back to go.
  const facts = roomFacts(group, service, posts, { callsign, now });
  const heard = heardOperators(posts, facts.status.checkedInAt);
  const earlier = useRoomHistory(group, { isRead: state.messages !== null, checkedInAt: facts.checkedInAt });
  // The heard operators are passed in because a post also starts watching stations among them. The
  // reload brings the new post into the feed.
  const commands = useRoomCommands(group, heard, state.reload);
  const name = netName(group, services, thread);
  // Some groups have a service of their own, whose alerts stand under those of ansrvr. When the
  // answer is ansrvr itself, the second banner is left out, or the same alerts would show twice.
  const ownService = serviceIdForGroup(services, group);
  return (
    <View style={shared.screen}>
      <NetsHeader wide title={name} subtitle={t('net.header.via', { group })} />
      <ServiceAlerts service="ansrvr" style={styles.alerts} />
      {ownService !== null && ownService !== 'ansrvr' && <ServiceAlerts service={ownService} style={styles.alerts} />}
      <StatusStrip
        group={group}
        facts={facts}
        muted={thread?.muted ?? null}
        loggedAt={latestLogReceipt(talkAsStation({ callsign }, logger), now)?.time ?? null}
        now={now}
        onCount={commands.count}
      />
      {facts.owned && <OwnerRow group={group} owned={facts.owned} onDescribe={commands.describe} />}
      <KeyboardAvoidingView behavior="padding" style={styles.room}>
        <RoomFeed
          group={group}
          label={name}
          state={state}
          earlier={earlier}
          checkedInAt={facts.checkedInAt}
          now={now}
          scroll={scroll}
          highlight={highlight}
          onOpenDetail={openDetail}
        />
        <RosterBar heard={heard} now={now} />
        <RoomComposer
          group={group}
          name={name}
          facts={facts}
          commands={commands}
          onPost={() => scroll.current?.followEnd()}
        />
      </KeyboardAvoidingView>
    </View>
  );
}

/**
 * The room takes the height that the parts above it leave, and may become lower than its content,
 * so a long feed scrolls instead of pushing the composer out of view.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  missing: { ...type.body, color: colors.neutral700, padding: 24 },
  alerts: { marginHorizontal: 14, marginBottom: 8 },
  room: { flex: 1, minHeight: 0 },
}));

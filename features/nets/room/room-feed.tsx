/*
 * Draws the posts of one room as a scrolling list that follows its end, mixing messages the
 * station stored with posts that only the back-end has. The stored messages come through
 * useReading as a window that may have more to read at either end. useRows merges that window with
 * the back-end's history, and roomRows works out the dividers and names. Each row goes to a
 * memoised Row, which picks a MessageBubble or an EarlierPost. Near the start, stored messages are
 * read first, and the back-end is asked only when none are left.
 */
import { memo, type RefObject, useMemo, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { isOwnIdentity } from '../../../config/identities';
import { useBlocked, useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { keepUnchanged } from '../../../foundation/state/keep-unchanged';
import { DAY_MS } from '../../../foundation/time/durations';
import { APRS_THURSDAY_GROUP, aprsThursdayWindow } from '../../../messaging/groups/thursday-net';
import { FollowingScroll } from '../../../native/following-scroll';
import type { FollowingScrollHandle } from '../../../native/following-scroll/api';
import {
  ActionSheet,
  IconArrowDown,
  MiniButton,
  makeStyles,
  mouseFirst,
  radius,
  Touchable,
  useClock,
  useMotion,
} from '../../../ui';
import { Bubble } from '../../messages/bubbles/bubble';
import { useHeldMenu } from '../../messages/bubbles/held-menu';
import { MessageBubble } from '../../messages/bubbles/message-bubble';
import { copyAction } from '../../messages/bubbles/message-menu';
import { Divider, ROWS_AT_ONCE, useCompletedLater, useLedTo } from '../../messages/conversation/message-list';
import type { ConversationState } from '../../messages/conversation/use-conversation';
import { type Reading, useReading } from '../../messages/conversation/use-reading';
import { LinkedText } from '../../threads/linked-text';
import { mergeRoom, type RoomEntry } from './room-history';
import { type RoomRow, type RoomRows, roomRows } from './room-rows';
import type { EarlierPosts } from './use-room-history';

interface RoomFeedProps {
  readonly group: string;
  readonly label: string;
  readonly state: ConversationState;
  readonly earlier: EarlierPosts;
  /**
   * Null when there is no check-in. The whole room then counts as earlier: the line, if there is
   * one, stands below the last row, and no post is marked as missed.
   */
  readonly checkedInAt: number | null;
  readonly now: number;
  readonly scroll: RefObject<FollowingScrollHandle | null>;
  /** The id of a message to show in place of the newest one. */
  readonly highlight: string | null;
  readonly onOpenDetail: (messageId: string) => void;
}

/** The posts of a room, read from the end. */
export function RoomFeed(props: RoomFeedProps) {
  const { group, label, state, earlier, checkedInAt, now, scroll, highlight, onOpenDetail } = props;
  const styles = useStyles();
  const t = useT();
  const motion = useMotion();
  const [following, setFollowing] = useState(true);
  const reading = useReading(state.conversation.id, state.messages, highlight);
  const { rows, endsEarlier } = useRows(props, reading);
  const complete = useCompletedLater(state.messages !== null);
  // Only stored messages have an id to compare, so a post that the back-end alone knows can't be
  // highlighted.
  const isLedTo = (row: RoomRow) => row.entry.kind === 'local' && row.entry.message.id === highlight;
  // Stays null until the highlighted message is among the rows, so that nothing below acts on an
  // id without a row.
  const ledTo = rows.some(isLedTo) ? highlight : null;
  const target = useLedTo(ledTo, scroll);
  // Until `complete` is true only the last ROWS_AT_ONCE rows are drawn. A highlighted message may
  // stand further up, so then all rows are drawn at once; otherwise its View would be missing and
  // `target` would have nothing to attach to.
  const drawn = complete || ledTo !== null ? rows : rows.slice(-ROWS_AT_ONCE);

  // The end of the list matters in two places: the local state hides or shows the button to the
  // newest post, and `reading` must know it too.
  function follow(atEnd: boolean) {
    setFollowing(atEnd);
    reading.follow(atEnd);
  }
  // Stands in one place at most. With 4 entries, a line index of 1 puts it above the second row
  // through `row.endsEarlier`, and an index of 4 puts it after the last one through the outer
  // `endsEarlier`.
  const line = <Divider>{t(checkedInAt === null ? 'net.earlier.lineOut' : 'net.earlier.line')}</Divider>;
  // The back-end is asked by scrolling only while `earlier.state` is idle. During loading this
  // prevents a second request, and after a failure it prevents a retry at each scroll; the button
  // in Beginning is the way to try again.
  return (
    <View style={styles.area}>
      <FollowingScroll
        ref={scroll}
        label={label}
        contentStyle={styles.content}
        smooth={motion}
        onFollowing={follow}
        onNearStart={reading.hasOlder ? reading.readOlder : earlier.state === 'idle' ? earlier.loadOlder : undefined}
        onNearEdge={reading.hasNewer ? reading.readNewer : undefined}
      >
        {!reading.hasOlder && (
          <Beginning earlier={earlier} hasEarlier={rows.some(({ entry }) => entry.kind === 'earlier')} />
        )}
        {reading.messages !== null && rows.length === 0 && <Nothing group={group} now={now} />}
        {drawn.map((row) => (
          <View key={row.key} ref={isLedTo(row) ? target : undefined}>
            {row.endsEarlier && line}
            <Row row={row} highlighted={isLedTo(row)} onOpenDetail={onOpenDetail} />
          </View>
        ))}
        {endsEarlier && line}
      </FollowingScroll>
      {!following && rows.length > 0 && (
        <Touchable role="button" onPress={() => scroll.current?.followEnd()} style={styles.latest}>
          <IconArrowDown size={14} />
          <Text style={styles.latestText}>{t('net.latest')}</Text>
        </Touchable>
      )}
    </View>
  );
}

/** What hasn't changed stays the same row, so that only new posts are drawn. */
function useRows(
  { state: { unread }, earlier: { history }, checkedInAt, now }: RoomFeedProps,
  reading: Reading,
): RoomRows {
  const { messages, hasOlder, hasNewer } = reading;
  const config = useEngineValue(({ config }) => config);
  const { blocked } = useBlocked();
  // `now` is left out of the dependencies, so a tick of the clock reruns roomRows below but not
  // the matching of posts against stored messages.
  const entries = useMemo(() => {
    // Both sides of the comparison are put in upper case, so the case of a blocked callsign
    // doesn't matter.
    const blockedCalls = new Set(blocked.map(({ callsign }) => callsign.toUpperCase()));
    const entries = mergeRoom(messages ?? [], history, {
      isOwn: (callsign) => isOwnIdentity(config, callsign),
      isBlocked: (callsign) => blockedCalls.has(callsign.toUpperCase()),
    });
    // Beyond the station's own messages that are here, the back-end's would stand there with gaps between them.
    const first = entries.findIndex(({ kind }) => kind === 'local');
    // With the kinds earlier, local, earlier, local, earlier, `first` is 1 and `last` is 3. When
    // more can be read at both ends the slice is (1, 4): the outer posts wait until the messages
    // around them are read, and the one in between stays.
    const last = entries.findLastIndex(({ kind }) => kind === 'local');
    return entries.slice(hasOlder ? first : 0, hasNewer ? last + 1 : undefined);
  }, [messages, hasOlder, hasNewer, history, config, blocked]);
  // roomRows builds new objects at each render, which would make the memo on Row useless. The
  // previous result is kept here to be compared with the new one, and it has to be written back
  // each time.
  const last = useRef<RoomRows | null>(null);
  last.current = keepUnchanged(last.current, roomRows(entries, { checkedInAt, unread, now })) as RoomRows;
  return last.current;
}

/** What lies before the first post that shows. */
function Beginning({ earlier, hasEarlier }: { readonly earlier: EarlierPosts; readonly hasEarlier: boolean }) {
  const styles = useStyles();
  const t = useT();
  const { history, state, loadOlder } = earlier;
  // Without a history it isn't known yet whether there is more, so neither button nor note shows.
  if (!history) return null;
  if (!history.more) {
    // Both times are the back-end's, so a wrong clock on the device doesn't change the count. A
    // span of 6.6 days gives 7, and one of 3 hours gives 1 instead of 0.
    const days = Math.max(1, Math.round((history.until - history.reach) / DAY_MS));
    return hasEarlier && <Text style={styles.note}>{t('net.earlier.end', { count: days })}</Text>;
  }
  const label = { idle: 'net.earlier.show', loading: 'net.earlier.loading', failed: 'net.earlier.failed' } as const;
  // Stays pressable after a failure, when scrolling no longer loads by itself.
  return <MiniButton label={t(label[state])} disabled={state === 'loading'} onPress={loadOlder} style={styles.older} />;
}

function Nothing({ group, now }: { readonly group: string; readonly now: number }) {
  const styles = useStyles();
  const t = useT();
  // Only this one group has hours. Any other empty room gets the text for an open one, whatever
  // the time.
  const isClosed = group === APRS_THURSDAY_GROUP && !aprsThursdayWindow(now).live;
  return (
    <Text style={[styles.note, styles.nothing]}>{t(isClosed ? 'net.empty.closed' : 'net.empty.open', { group })}</Text>
  );
}

interface RowProps {
  readonly row: RoomRow;
  readonly highlighted: boolean;
  readonly onOpenDetail: (messageId: string) => void;
}

/**
 * The memo compares the props shallowly, so `onOpenDetail` must stay the same function between the
 * parent's renders, or each row is drawn again. Above the bubble the day comes first, then the
 * unread mark; the line of the earlier posts is drawn by RoomFeed above both.
 */
const Row = memo(function Row({ row, highlighted, onOpenDetail }: RowProps) {
  const { entry, day, unread, isNamed, wasMissed } = row;
  const t = useT();
  return (
    <>
      {day !== null && <Divider>{day}</Divider>}
      {unread !== null && <Divider accent>{t('common.unread', { count: unread })}</Divider>}
      {entry.kind === 'earlier' ? (
        <EarlierPost entry={entry} isNamed={isNamed} wasMissed={wasMissed} />
      ) : (
        <MessageBubble
          message={entry.message}
          sender={isNamed && entry.message.direction === 'in' ? entry.message.peer : null}
          routeLabel={isNamed && entry.message.direction === 'out' ? t('net.you') : null}
          highlighted={highlighted}
          onOpenDetail={onOpenDetail}
        />
      )}
    </>
  );
});

interface EarlierPostProps {
  readonly entry: Extract<RoomEntry, { readonly kind: 'earlier' }>;
  readonly isNamed: boolean;
  /**
   * True for a post that stands after the line, or in a room without a line; the bubble then says
   * that it came by the server.
   */
  readonly wasMissed: boolean;
}

/** A post that only the back-end knows: there is no packet to tell about. */
function EarlierPost({ entry: { post, mine, at }, isNamed, wasMissed }: EarlierPostProps) {
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  const menu = useHeldMenu();
  // May be empty. The bubble then gets no touch handlers and no sheet is made, as copying is the
  // only action offered here.
  const copy = copyAction(post.text, t('thread.menu.copy'), t('thread.menu.copy.detail'));
  return (
    <>
      <Bubble
        outlined
        side={mine ? 'out' : 'in'}
        sender={isNamed && !mine ? post.from : null}
        routeLabel={isNamed && mine ? t('net.you') : null}
        {...(copy && menu.touch)}
      >
        <LinkedText
          source="net"
          text={post.text}
          style={styles.text}
          selectable={mouseFirst()}
          onLongPress={copy ? menu.touch.onLongPress : undefined}
          trailing={<Text style={styles.time}>{`  ${clock(at)}`}</Text>}
        />
        {wasMissed && <Text style={styles.time}>{t('thread.viaServer')}</Text>}
      </Bubble>
      {copy && menu.wanted && (
        <ActionSheet
          visible={menu.visible}
          title={t('thread.menu.title')}
          subtitle={post.text}
          actions={[copy]}
          onClose={menu.close}
        />
      )}
    </>
  );
}

/**
 * `content` grows to fill the area and pushes a few posts down to its end, where the newest
 * belong. The automatic margins of `nothing` take up that free space on both sides and so centre
 * the text of an empty room.
 */
const useStyles = makeStyles(({ colors, type, shadowMd }) => ({
  area: { flex: 1, minHeight: 0 },
  content: {
    flexGrow: 1,
    justifyContent: 'flex-end',
    paddingHorizontal: 14,
    paddingTop: 10,
    paddingBottom: 10,
    gap: 6,
  },
  note: { ...type.secondary, textAlign: 'center', paddingVertical: 8 },
  nothing: { maxWidth: 380, alignSelf: 'center', marginVertical: 'auto' },
  older: { alignSelf: 'center' },
  text: type.message,
  time: type.caption,
  latest: {
    position: 'absolute',
    right: 14,
    bottom: 12,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 36,
    paddingHorizontal: 14,
    borderRadius: radius.pill,
    backgroundColor: colors.surfaceRaised,
    ...shadowMd,
  },
  latestText: type.bodyStrong,
}));

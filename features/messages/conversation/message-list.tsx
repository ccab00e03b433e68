/*
 * Draws a conversation as a scrolling list that starts at its newest message, or at one chosen
 * message when it was opened for that. useReading supplies the messages read so far, useRows turns
 * them into rows, and usePlacedFiles sets exchanged files above or below those rows. The first
 * drawing holds at most ROWS_AT_ONCE rows unless the highlighted message is among them; the rest
 * follow in a transition. The scroll view reports whether it is at the end and when it nears an
 * edge, and those reports go back to useReading. Rows keep their identity between updates, which
 * lets the memoized Row skip drawing.
 */
import { memo, type ReactNode, startTransition, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { dayDividerLabel } from '../../../foundation/locale/format-time';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { useFeatureFlag } from '../../../foundation/remote/feature-flags';
import { keepUnchanged } from '../../../foundation/state/keep-unchanged';
import { timeOfDay } from '../../../foundation/time/timing';
import { itemFirst, itemMessages } from '../../../messaging/part-joining';
import { AppearingView } from '../../../native/appearing-view';
import { FollowingScroll } from '../../../native/following-scroll';
import type { FollowingScrollHandle } from '../../../native/following-scroll/api';
import { useSnapshotPart } from '../../../seam/use-snapshot';
import type { Message } from '../../../storage';
import { IconArrowDown, makeStyles, radius, Touchable, useMotion, useNow } from '../../../ui';
import { OTA_SERVICE } from '../../ota/bot/use-ota-bot';
import { MessageBubble } from '../bubbles/message-bubble';
import { PartsBubble } from '../bubbles/parts-bubble';
import { ThreadFileCard } from '../bubbles/thread-file-card';
import { type PlacedFiles, placeFiles, type ThreadFile, threadFilesFor } from '../bubbles/thread-files';
import { BeaconFloat } from './beacon-float';
import { type Conversation, makersThread } from './conversation';
import { type ConversationRow, conversationRows } from './conversation-rows';
import { NewConversationNote } from './new-conversation-note';
import { conversationName } from './thread-names';
import type { ConversationState } from './use-conversation';
import { useReading } from './use-reading';

/** More than any window shows. */
export const ROWS_AT_ONCE = 40;
const ARRIVAL_MS = 220;
const ARRIVAL_RISE = 12;

interface MessageListProps {
  readonly state: ConversationState;
  /** The id of a message to show in place of the newest one. */
  readonly highlight: string | null;
  readonly onOpenDetail: (messageId: string) => void;
  /** Told how to bring the end into sight. */
  readonly scroll: React.RefObject<FollowingScrollHandle | null>;
}

/** The messages of a conversation, oldest first, read from the end. */
export function MessageList({ state, highlight, onOpenDetail, scroll }: MessageListProps) {
  const styles = useStyles();
  const t = useT();
  const motion = useMotion();
  // Taken once at mounting and not updated afterwards. If the list opened at 1000, a message
  // created at 990 is simply there, while one created at 1010 rises into sight.
  const [openedAt] = useState(timeOfDay);
  // Starts true because the list opens at its end; the jump button appears once the scroll view
  // reports otherwise.
  const [following, setFollowing] = useState(true);
  // Null means that the messages are still being read. The wait for the full list begins with the
  // first array, even an empty one.
  const complete = useCompletedLater(state.messages !== null);
  const { conversation, addressee } = state;
  const reading = useReading(conversation.id, state.messages, highlight);
  const { messages } = reading;
  const rows = useRows(state, messages);
  const { above, below } = usePlacedFiles(conversation, rows);
  // The height at the bottom that BeaconFloat reports as taken. It becomes the padding under the
  // last message and lifts the jump button by the same amount; at 0 both keep their ordinary
  // styles.
  const [corner, setCorner] = useState(0);
  const beacons = useIsWithOnTheAirBot(conversation);
  const taken = beacons && corner > 0;
  // A row may join several messages, so it counts as highlighted when any one of them has the id,
  // not just the first.
  const isHighlighted = (row: ConversationRow) => itemMessages(row.item).some(({ id }) => id === highlight);
  const isLedTo = rows.some(isHighlighted);
  // Stays null until the message is among the rows, so the scrolling waits for messages that are
  // read later.
  const target = useLedTo(isLedTo ? highlight : null, scroll);
  // With 100 rows, slice(-40) leaves out the first 60 until the list is complete. A highlighted
  // row could be among those, and useLedTo needs its view mounted, so in that case everything is
  // drawn at once.
  const drawn = complete || isLedTo ? rows : rows.slice(-ROWS_AT_ONCE);
  // Older files have their places among messages that aren't here yet.
  const cutAt = reading.hasOlder ? rows[0] : null;

  // Both need to know: the local state decides on the jump button, and useReading is told whether
  // the reader is at the end.
  function follow(atEnd: boolean) {
    setFollowing(atEnd);
    reading.follow(atEnd);
  }

  return (
    <View style={styles.area}>
      <FollowingScroll
        ref={scroll}
        label={conversationName(conversation)}
        contentStyle={[styles.content, taken && { paddingBottom: corner }]}
        smooth={motion}
        onFollowing={follow}
        onNearStart={reading.readOlder}
        onNearEdge={reading.hasNewer ? reading.readNewer : undefined}
      >
        {messages?.length === 0 && (
          <NewConversationNote
            peer={addressee}
            bulletin={conversation.kind === 'bulletin'}
            group={conversation.kind === 'group'}
            developer={makersThread(conversation)}
            aprs={conversation.kind !== 'packet' && conversation.kind !== 'email'}
          />
        )}
        {drawn.map((row) => {
          const highlighted = isHighlighted(row);
          // Judged by the first message of the row, so a joined message whose first part was there
          // at the opening doesn't animate when another part comes in. A highlighted row stays
          // still as well, since the list scrolls to it.
          const arrives = motion && !highlighted && itemFirst(row.item).createdAt > openedAt;
          return (
            <View key={row.id} ref={highlighted ? target : undefined}>
              {row !== cutAt && <Files files={above.get(row.id)} />}
              <Row row={row} highlighted={highlighted} arrives={arrives} onOpenDetail={onOpenDetail} />
            </View>
          );
        })}
        {messages && !reading.hasNewer && <Files files={below} />}
      </FollowingScroll>
      {!following && rows.length > 0 && (
        <Touchable
          role="button"
          aria-label={t('thread.jumpRecent')}
          scaleTo={0.9}
          onPress={() => scroll.current?.followEnd()}
          style={[styles.jump, taken && { bottom: corner }]}
        >
          <IconArrowDown />
        </Touchable>
      )}
      {beacons && <BeaconFloat onCorner={setCorner} />}
    </View>
  );
}

/** Brings the message that a conversation was opened at into sight, once. Answers what its row is to hold. */
export function useLedTo(
  messageId: string | null,
  scroll: React.RefObject<FollowingScrollHandle | null>,
): React.RefObject<View | null> {
  const target = useRef<View>(null);
  // Remembers the id that was already shown. Without it, a message that drops out of the rows and
  // returns would pull the reader back to it.
  const shown = useRef<string | null>(null);
  // A layout effect runs after the row's ref is set and before the screen is painted, so the list
  // doesn't first flash at another place.
  useLayoutEffect(() => {
    if (messageId === null || messageId === shown.current) return;
    shown.current = messageId;
    const show = () => target.current && scroll.current?.show(target.current);
    show();
    // Once more when everything has its final height.
    const frame = requestAnimationFrame(show);
    // Drops the second scrolling when the id changes or the list goes away within that frame.
    return () => cancelAnimationFrame(frame);
  }, [messageId, scroll]);
  return target;
}

/** That bot has to see where the station is, which takes a beacon and no message. */
function useIsWithOnTheAirBot({ kind, peer }: Conversation): boolean {
  // Callsigns are compared without regard to case. If the registry has no such service, the left
  // side is undefined and equals no peer.
  return useEngineValue(
    ({ registry }) => kind === 'service' && registry.get(OTA_SERVICE)?.callsign.toUpperCase() === peer.toUpperCase(),
  );
}

/** False for the first drawing, so that a long conversation is open before all of it is there. */
export function useCompletedLater(begun: boolean): boolean {
  const [complete, setComplete] = useState(false);
  useEffect(() => {
    // As a transition the large drawing has low priority, and React can interrupt it for input.
    // Once true, the answer stays true for as long as the component is mounted.
    if (begun) startTransition(() => setComplete(true));
  }, [begun]);
  return complete;
}

/** What hasn't changed stays the same row, so that only new messages are drawn. */
function useRows(
  { conversation, unread, targets }: ConversationState,
  messages: readonly Message[] | null,
): readonly ConversationRow[] {
  const joinParts = useEngineValue(({ config }) => config.joinMessageParts);
  // The memo depends on this yes or no rather than on targets itself, so another list of targets
  // doesn't rebuild the rows.
  const joinsAddresses = targets !== null;
  const last = useRef<readonly ConversationRow[]>([]);
  return useMemo(() => {
    const options = { joinParts, unread, joinsAddresses };
    // The rows of the last run are compared with the new ones, and the result is kept for the next
    // run. Messages that are still null give no rows here, while the note for an empty
    // conversation waits for a real empty array.
    last.current = keepUnchanged(last.current, conversationRows(conversation, messages ?? [], options));
    return last.current;
  }, [conversation, messages, unread, joinParts, joinsAddresses]);
}

/** The files that a station exchanged with this one by radio, among its messages. */
function usePlacedFiles({ kind, peer }: Conversation, rows: readonly ConversationRow[]): PlacedFiles {
  const filesOn = useFeatureFlag('files');
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  // Files have a place in direct conversations alone, and only while their feature flag is on;
  // otherwise the constant empty list is used.
  const isShown = filesOn && kind === 'direct';
  // Most news of files concern another conversation.
  const files = useSnapshotPart(useStation().radioFiles.shown, (shown) =>
    isShown ? threadFilesFor(shown, peer, groupSsids) : NO_FILES,
  );
  return useMemo(() => placeFiles(files, rows), [files, rows]);
}

/**
 * One shared array, so that having no files is the same value each time and doesn't make
 * placeFiles run again.
 */
const NO_FILES: readonly ThreadFile[] = [];

/**
 * A row without files has no entry in the map; the undefined from that lookup becomes an empty
 * list and draws nothing, not even the padding.
 */
function Files({ files = [] }: { readonly files?: readonly ThreadFile[] }) {
  const styles = useStyles();
  if (files.length === 0) return null;
  return (
    <View style={styles.files}>
      {files.map((file) => (
        <ThreadFileCard key={file.key} file={file} />
      ))}
    </View>
  );
}

interface RowProps {
  readonly row: ConversationRow;
  readonly highlighted: boolean;
  readonly arrives: boolean;
  readonly onOpenDetail: (messageId: string) => void;
}

/**
 * Drawing is skipped while all four props are identical. That takes an onOpenDetail that stays the
 * same function between drawings: a new one each time would redraw every row in the list.
 */
const Row = memo(function Row({ row, highlighted, arrives, onOpenDetail }: RowProps) {
  const t = useT();
  const { item, day, unread, sender } = row;
  const shared = { sender, routeLabel: routeLabel(row, t), highlighted, onOpenDetail };
  return (
    <>
      {day !== null && <DayDivider at={day} />}
      {unread !== null && <Divider accent>{t('thread.newMessages', { count: unread })}</Divider>}
      <Arrival on={arrives}>
        {item.kind === 'parts' ? (
          <PartsBubble item={item} {...shared} />
        ) : (
          <MessageBubble message={item.message} {...shared} />
        )}
      </Arrival>
    </>
  );
});

/** "Today" is over at midnight, though the row stays the same. */
function DayDivider({ at }: { readonly at: number }) {
  return <Divider>{dayDividerLabel(at, useNow(true))}</Divider>;
}

/** Comes into sight when the message does; what was there before is simply there. */
function Arrival({ on, children }: { readonly on: boolean; readonly children: ReactNode }) {
  // The first value holds for the life of the row. If later changes were followed, a row that
  // becomes highlighted would lose its wrapper, and its bubble would be mounted anew.
  const [animated] = useState(on);
  if (!animated) return children;
  return (
    <AppearingView durationMs={ARRIVAL_MS} rise={ARRIVAL_RISE}>
      {children}
    </AppearingView>
  );
}

/**
 * Names the callsigns at either end where the row's label asks for them. An incoming message with
 * both flags set reads "from peer · to own" in the user's language; an outgoing one with label.own
 * alone gets just the "as own" part.
 */
function routeLabel({ item, label }: ConversationRow, t: Translate): string | null {
  if (!label) return null;
  // The first message speaks for all parts of a joined one.
  const { direction, peer, own } = itemFirst(item);
  const received = direction === 'in';
  const parts = [
    label.peer && t(received ? 'thread.peerFrom' : 'thread.peerTo', { call: peer }),
    label.own && t(received ? 'thread.ownTo' : 'thread.ownAs', { call: own }),
  ];
  // A flag that isn't set leaves a falsy entry, which has to go before joining or the separator
  // would stand beside nothing.
  return parts.filter(Boolean).join(' · ');
}

/**
 * A line of text between two rules that share the remaining width; accent colours the text and
 * both rules.
 */
export function Divider({ accent = false, children }: { readonly accent?: boolean; readonly children: string }) {
  const styles = useStyles();
  return (
    <View style={styles.divider}>
      <View style={[styles.rule, accent && styles.accentRule]} />
      <Text style={[styles.dividerText, accent && styles.accentText]}>{children}</Text>
      <View style={[styles.rule, accent && styles.accentRule]} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, type, shadowMd }) => ({
  area: { flex: 1, minHeight: 0 },
  content: { flexGrow: 1, justifyContent: 'flex-end', paddingHorizontal: 14, paddingTop: 6, paddingBottom: 10, gap: 6 },
  files: { gap: 6, paddingBottom: 6 },
  divider: { flexDirection: 'row', alignItems: 'center', gap: 10, paddingVertical: 10 },
  rule: { flex: 1, height: 1, backgroundColor: colors.divider },
  dividerText: { ...type.dataStrong, letterSpacing: 0.5 },
  accentRule: { backgroundColor: colors.brand500 },
  accentText: { color: colors.brand700 },
  jump: {
    position: 'absolute',
    right: 14,
    bottom: 12,
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: colors.surfaceRaised,
    ...shadowMd,
  },
}));

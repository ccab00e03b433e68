/*
 * Draws one row of the conversation list and reports presses on it to the list. ThreadRow works
 * out the row's overall look and hands the same row on to the name line, the identity line and the
 * preview, which each pick what they need from it. A press opens the conversation's route, while a
 * long press asks the list for its menu. No state is held here, so what shows follows from the
 * row, the theme and the language.
 */
import type { Href } from 'expo-router';
import { memo } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { threadRowRoute } from '../../../messaging/thread-routes';
import { look } from '../../../native/look';
import { type ThreadKind, threadOwn } from '../../../storage';
import {
  AVATAR_GUTTER,
  Avatar,
  Callsign,
  fonts,
  hapticHold,
  IconMute,
  IconX,
  KindTag,
  makeStyles,
  mouseFirst,
  PanelDivider,
  Touchable,
  UnreadBadge,
  useTheme,
} from '../../../ui';
import { DeliveryPips } from '../../delivery/delivery-pips';
import type { ListedThread } from './listed-threads';

/**
 * Used both as the row's side padding and in the inset of the divider, so the line between two
 * rows starts past the avatar instead of at the edge. Change the two together.
 */
const ROW_EDGE = 14;

/** Kinds whose peers are stations, and stand in the list as callsigns. */
export const STATION_KINDS: ReadonlySet<ThreadKind> = new Set(['direct', 'service', 'packet']);

/**
 * ThreadRow is wrapped in memo, so a new render of the list redraws a row only if one of these
 * four props has a new identity. Callbacks made anew on each render would undo that.
 */
interface ThreadRowProps {
  readonly row: ListedThread;
  readonly first: boolean;
  readonly open: (href: Href) => void;
  readonly openMenu: (row: ListedThread) => void;
}

/** A conversation in the list: with whom, what was said last, and what waits to be read. */
export const ThreadRow = memo(function ThreadRow({ row, first, open, openMenu }: ThreadRowProps) {
  const styles = useStyles();
  const t = useT();
  const { thread, name, selected, groupOff, left, fileOnly } = row;
  const { id, kind, muted, lastMessageState } = thread;
  // Any one of the three is enough to fade the row and its avatar, but only muting and a
  // switched-off group are also marked on the name line.
  const dimmed = muted || groupOff || left;

  // Fingers get a haptic answer before the menu opens. The accessibility action below calls
  // openMenu directly and so goes without it.
  function hold() {
    hapticHold();
    openMenu(row);
  }

  // A row with fileOnly set gets neither the long press nor its accessibility counterpart, so it
  // can be opened but offers no menu. Fading is put on the inner content, which leaves the failure
  // bar and the selected background at full strength.
  return (
    <View>
      {!first && <PanelDivider inset={ROW_EDGE + AVATAR_GUTTER} />}
      <Touchable
        role="button"
        aria-current={selected ? 'page' : undefined}
        {...(!fileOnly && {
          accessibilityActions: [{ name: 'longpress', label: t('a11y.moreOptions') }],
          onAccessibilityAction: () => openMenu(row),
          onLongPress: hold,
        })}
        wash
        scaleTo={1}
        onPress={() => open(threadRowRoute(id) as Href)}
        style={[styles.row, lastMessageState === 'failed' && styles.failed, selected && styles.selected]}
      >
        <View style={[styles.content, dimmed && styles.dimmed]}>
          <Avatar kind={kind} label={name} muted={dimmed} />
          <View style={styles.texts}>
            <NameLine row={row} />
            <IdentityLine threadId={id} />
            <Preview row={row} />
          </View>
          <View style={styles.end}>
            <Text style={styles.age}>{row.age}</Text>
            {thread.unreadCount > 0 && <UnreadBadge count={thread.unreadCount} />}
          </View>
        </View>
      </Touchable>
    </View>
  );
});

/**
 * Station kinds show the peer as a callsign and other kinds show the name. A 'direct' thread has
 * no kind tag, so 'packet' gets callsign and tag, and 'email' gets name and tag.
 */
function NameLine({ row: { thread, name, provenance, groupOff } }: { readonly row: ListedThread }) {
  const styles = useStyles();
  const t = useT();
  const { kind, peer, muted } = thread;
  return (
    <View style={styles.nameLine}>
      {STATION_KINDS.has(kind) ? (
        <Callsign value={peer} provenance={provenance} />
      ) : (
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
      )}
      {kind !== 'direct' && <KindTag kind={kind} />}
      {groupOff && <KindTag kind="off" />}
      {muted && (
        <View role="img" aria-label={t('messages.muted')}>
          <IconMute />
        </View>
      )}
    </View>
  );
}

/** Which of the operator's callsigns the conversation is held under, where that isn't the station's. */
function IdentityLine({ threadId }: { readonly threadId: string }) {
  const { type } = useTheme();
  const t = useT();
  // Read from the thread's id alone. Without an own callsign in it the line isn't drawn at all.
  const own = threadOwn(threadId);
  return own && <Text style={type.caption}>{t('thread.asIdentity', { callsign: own })}</Text>;
}

function Preview({ row: { thread } }: { readonly row: ListedThread }) {
  const styles = useStyles();
  const { stateColors } = useTheme();
  const t = useT();
  const { kind, unreadCount, lastMessageDirection, lastMessageState, lastMessageText, lastMessageSentVia } = thread;
  // Failure comes first and replaces the text of the message. An 'email' thread finds
  // 'messages.notSent' in the map below, whereas a 'direct' one isn't in it and gets the general
  // words, in a variant for mouse or touch.
  if (lastMessageState === 'failed') {
    return (
      <View style={styles.previewLine}>
        <IconX size={10} color={stateColors.failed} />
        <Text numberOfLines={1} style={[styles.preview, styles.notDelivered]}>
          {t(NOT_DELIVERED.get(kind) ?? (mouseFirst() ? 'messages.notDelivered.mouse' : 'messages.notDelivered'))}
        </Text>
      </View>
    );
  }
  const isOurs = lastMessageDirection === 'out';
  // Pips are for our own messages that are still open. With 'acked' or 'rejected' the matter is
  // settled, and null means there is no state to draw; 'failed' has already returned above.
  const underWay =
    isOurs && lastMessageState !== null && lastMessageState !== 'acked' && lastMessageState !== 'rejected';
  return (
    <View style={styles.previewLine}>
      <Text numberOfLines={1} style={[styles.preview, unreadCount > 0 && styles.unread]}>
        {`${isOurs ? t('messages.previewYou') : ''}${lastMessageText ?? ''}`}
      </Text>
      {underWay && (
        <View role="img" aria-label={t(`delivery.state.${lastMessageState}`)}>
          <DeliveryPips state={lastMessageState} via={lastMessageSentVia} />
        </View>
      )}
    </View>
  );
}

/** Mail and packet chats aren't retried with a tap. */
const NOT_DELIVERED = new Map<ThreadKind, 'messages.notSent' | 'delivery.state.failed'>([
  ['email', 'messages.notSent'],
  ['packet', 'delivery.state.failed'],
]);

const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  row: { paddingHorizontal: ROW_EDGE, paddingVertical: 10 },
  selected: { backgroundColor: colors.brand100 },
  failed: look.bar(stateColors.failed, 3),
  content: { flexDirection: 'row', alignItems: 'center', gap: 11, minHeight: 41 },
  dimmed: { opacity: 0.55 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  nameLine: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { ...type.callsign, flexShrink: 1 },
  previewLine: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  preview: { ...type.secondary, flexShrink: 1 },
  unread: { fontFamily: fonts.bodySemi, color: colors.text },
  notDelivered: { color: stateColors.failed },
  end: { alignItems: 'flex-end', alignSelf: 'flex-start', gap: 4, minWidth: 26, paddingTop: 3 },
  age: type.dataStrong,
}));

/*
 * Draws the strip above an open conversation: a back button, the title and subtitle as one touch
 * target, buttons for group settings and for the menu, and the connection status. The header looks
 * up the group and the station behind the conversation and hands the station down, so that title,
 * subtitle and touch target agree on it. Whether the menu is open is state of the header, while
 * the menu itself exists only for a conversation that has a thread record. The subtitle is worked
 * out by a hook that picks its text by the kind of conversation.
 */
import { useRouter } from 'expo-router';
import { type ReactNode, useState } from 'react';
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { type Station, stationProvenance } from '../../../storage';
import {
  BackButton,
  Callsign,
  goBack,
  IconMore,
  IconSettings,
  makeStyles,
  Touchable,
  useNow,
  useShared,
  useWordsRoom,
} from '../../../ui';
import { PageConnectionStatus } from '../../radio/connection-status';
import { useRange } from '../../stations/page/range';
import { makersThread } from './conversation';
import { ConversationMenu } from './conversation-menu';
import { useGroupState } from './group-state';
import { usePeerStation } from './peer-station';
import { conversationName } from './thread-names';
import type { ConversationState } from './use-conversation';

interface ConversationHeaderProps {
  readonly state: ConversationState;
  /** Called before the menu opens. */
  readonly onMenu: () => void;
  /**
   * Passed on to the menu, which calls it from its entry about long messages.
   */
  readonly onLongMessages: () => void;
}

/** Who the conversation is with, and the way to everything that isn't writing. */
export function ConversationHeader({ state, onMenu, onLongMessages }: ConversationHeaderProps) {
  const styles = useStyles();
  const t = useT();
  const shared = useShared();
  const router = useRouter();
  // In a wide window the list stands beside the conversation.
  const { conversation, addressee } = state;
  const group = useGroupState(conversation);
  const station = usePeerStation(state);
  const [menuOpen, setMenuOpen] = useState(false);
  const titleRoom = useWordsRoom(70);

  function openMenu() {
    onMenu();
    setMenuOpen(true);
  }

  // Encoded because the name becomes a single path segment; a slash or question mark in it would
  // otherwise change the route.
  const openGroup = () => router.push(`/settings/message-group/${encodeURIComponent(conversation.peer)}`);
  const openStation = () => router.push(`/station/${encodeURIComponent(station?.callsign ?? addressee)}`);
  // An available group wins over a station. With neither, the value is undefined, and the title
  // then loses its button role and is disabled instead of leading nowhere.
  const open = group?.available ? openGroup : station ? openStation : undefined;
  return (
    <View style={[shared.paneHeader, styles.header]}>
      <BackButton onPress={goBack} />
      <Touchable
        role={open ? 'button' : undefined}
        disabled={!open}
        scaleTo={1}
        onPress={open}
        style={[styles.titles, titleRoom]}
      >
        <Title state={state} station={station} />
        <Subtitle state={state} station={station} />
      </Touchable>
      {group?.available && (
        <Touchable
          role="button"
          aria-label={t('thread.groupSettings', { group: group.name })}
          hitSlop={8}
          scaleTo={0.9}
          onPress={openGroup}
        >
          <IconSettings size={20} />
        </Touchable>
      )}
      {conversation.thread && (
        <Touchable role="button" aria-label={t('a11y.moreOptions')} hitSlop={8} scaleTo={0.9} onPress={openMenu}>
          <IconMore />
        </Touchable>
      )}
      <PageConnectionStatus />
      {conversation.thread && (
        <ConversationMenu
          state={state}
          thread={conversation.thread}
          visible={menuOpen}
          onClose={() => setMenuOpen(false)}
          onLongMessages={onLongMessages}
        />
      )}
    </View>
  );
}

interface TitleProps {
  readonly state: ConversationState;
  /**
   * Null when no station is known, which gives the callsign the provenance "unknown" and the
   * subtitle its text for a station not heard.
   */
  readonly station: Station | null;
}

function Title({ state: { conversation, addressee }, station }: TitleProps) {
  const styles = useStyles();
  const { kind, peer } = conversation;
  // For these kinds the title is a callsign and carries the provenance of the station; the other
  // kinds are titled with a plain name, cut to one line.
  if (kind === 'direct' || kind === 'service' || kind === 'packet') {
    return (
      <View role="heading" aria-level={1}>
        {/* A service may be written to at several addresses. */}
        <Callsign
          value={kind === 'service' ? addressee : peer}
          size={16}
          provenance={station ? stationProvenance(station) : 'unknown'}
        />
      </View>
    );
  }
  return (
    <Text role="heading" aria-level={1} numberOfLines={1} style={styles.title}>
      {conversationName(conversation)}
    </Text>
  );
}

/**
 * A component of its own, so that a render started by the hooks of the subtitle begins here and
 * not at the whole header.
 */
function Subtitle({ state, station }: TitleProps) {
  const styles = useStyles();
  return (
    <Text numberOfLines={1} style={styles.subtitle}>
      {useSubtitle(state, station)}
    </Text>
  );
}

/**
 * All hooks run before the switch, because React needs the same hooks in the same order on each
 * render, even when the kind of conversation changes.
 */
function useSubtitle({ conversation }: ConversationState, station: Station | null): ReactNode {
  const t = useT();
  const group = useGroupState(conversation);
  const range = useRange(station);
  // The age of the last reception is worked out while rendering, so it grows stale unless the line
  // renders again as time passes. Without a station there is no age to keep up.
  useNow(station !== null);
  const { kind, own, peer, thread } = conversation;
  switch (kind) {
    case 'app':
      return t(makersThread(conversation) === 'news' ? 'thread.header.news' : 'thread.header.support');
    case 'group': {
      // A group without a record counts as zero paths. The count matters only while the group is
      // received: the text for a group that is off comes first, also when there is no group state
      // at all.
      const count = group?.group?.receiveVia.length ?? 0;
      if (!group?.receives) return t('thread.header.groupOff');
      return count === 0 ? t('thread.header.group') : t('thread.header.groupNamed', { count });
    }
    case 'sms':
      // A display name equal to the number adds nothing, so it is treated like no name. The number
      // appears here only beside a name that differs from it.
      return thread?.displayName && thread.displayName !== peer
        ? t('thread.header.smsNamed', { number: peer })
        : t('thread.header.sms');
    case 'service':
    case 'email':
    case 'packet':
    case 'bulletin':
      // The kind is part of the message key, so a kind added to these cases needs a catalog entry
      // of the form thread.header.kind.
      return t(`thread.header.${kind}`);
    default:
      // Parts that don't apply are falsy and drop out before joining, so no stray separator is
      // left. With own null, no station and no range, the text for "not heard" stands alone.
      return [
        own !== null && t('thread.asIdentity', { callsign: own }),
        station
          ? t('thread.header.lastHeard', { age: relativeAgePhrase(station.lastHeardAt) })
          : t('thread.header.notHeard'),
        range,
      ]
        .filter(Boolean)
        .join(' · ');
  }
}

const useStyles = makeStyles(({ colors, type }) => ({
  header: { borderBottomWidth: 1, borderBottomColor: colors.dividerSoft },
  titles: { alignItems: 'flex-start' },
  title: type.navTitle,
  subtitle: type.caption,
}));

/*
 * Shows whom a new message can go to: the recipient being typed, then matching stations, groups or
 * threads, then links that lead further. ComposeList collects the engine values into one set of
 * sources, has suggestionsFor choose the rows for the channel, and hands them to LongList with a
 * header and a footer. The recipient is judged by the caller, which passes onWrite only while the
 * entry can be written to, so nothing is validated here. Known rows and the footer share Row for
 * their look, while the typed recipient has its own WriteRow. Pressing a row navigates, and the
 * list itself stores nothing except the stations it holds still.
 */
import { type Href, useRouter } from 'expo-router';
import { type ReactNode, type Ref, useCallback, useRef } from 'react';
import { Text, View } from 'react-native';
import { findGroup, type MessageGroup } from '../../../config/message-settings';
import { useEngineValue, useStationsValue, useThreadsValue } from '../../../engine/use-engine';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { appThreadLabel } from '../../../messaging/app-mail';
import { type Station, stationProvenance, type Thread } from '../../../storage';
import { Callsign, IconChevron, LongList, makeStyles, Panel, PanelDivider, Touchable, useTheme } from '../../../ui';
import { openSupportThread } from '../../support/support-thread';
import { listedName } from '../conversation/thread-names';
import {
  BULLETIN_CHANNEL,
  type ComposeChannel,
  channelWords,
  GROUP_CHANNEL,
  RADIO_CHANNEL,
  recipientFor,
  recipientIsName,
} from './compose-channels';
import { gatewayPlace, type Suggestion, suggestionPlace, suggestionsFor } from './compose-suggestions';

interface ComposeListProps {
  /** The first row of somebody who is known. */
  readonly firstKnown: Ref<View>;
  readonly channel: ComposeChannel;
  /**
   * The text as typed, with its spaces and case; whoever compares it trims it first.
   */
  readonly entry: string;
  /** Opens the conversation with what was typed; null while that is nobody. */
  readonly onWrite: (() => void) | null;
}

/** Whom the message can go to: first who was typed, then who is known. */
export function ComposeList({ firstKnown, channel, entry, onWrite }: ComposeListProps) {
  const styles = useStyles();
  const router = useRouter();
  const t = useT();
  // Stations come from a held list, while threads, groups and the own call follow the engine.
  const sources = {
    stations: useStationsAtOpening(),
    threads: useThreadsValue((view) => view.threads),
    groups: useEngineValue(({ config }) => config.messageGroups),
    call: useEngineValue(({ identity }) => identity.call),
  };
  // This is null in channels without a list of known people, which differs from a list that came
  // out empty: null can never get a heading.
  const suggestions = suggestionsFor(channel, entry, sources);
  const rows = suggestions?.rows ?? [];
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  // The first row alone receives firstKnown, so the arrow key in the recipient field has a place
  // to land. Rows leave with dismissTo, which returns to the conversation if it is already in the
  // stack and otherwise replaces this screen, so that going back doesn't lead into a finished
  // choice.
  const renderRow = useCallback(
    (suggestion: Suggestion, isFirst: boolean) => (
      <SuggestionRow
        ref={isFirst ? firstKnown : undefined}
        suggestion={suggestion}
        first={isFirst}
        onPress={() => router.dismissTo(suggestionPlace(suggestion, groupSsids))}
      />
    ),
    [router, groupSsids, firstKnown],
  );
  // Of what can't be a callsign the field has said enough.
  const none = rows.length === 0 && (onWrite || entry.trim() === '') && emptyText(channel, entry, t);
  // The heading needs rows below it, except on the radio channel, where it also stands above the
  // text that nobody was heard. An SMS channel with no threads and an empty field therefore shows
  // its empty text without a heading, and that text takes the extra top padding of the alone
  // style.
  const headed = suggestions !== null && (rows.length > 0 || (none && channel.id === RADIO_CHANNEL.id));
  return (
    <Panel role="group" style={styles.panel}>
      <LongList
        data={rows}
        keyOf={suggestionId}
        renderRow={renderRow}
        rowHeight={58}
        header={
          <>
            {onWrite && <WriteRow channel={channel} entry={entry} onPress={onWrite} />}
            {headed && (
              <Text role="heading" aria-level={2} style={styles.heading}>
                {t(suggestions.heading)}
              </Text>
            )}
            {none && <Text style={[styles.none, !headed && styles.alone]}>{none}</Text>}
          </>
        }
        footer={<MoreRows channel={channel} />}
      />
    </Panel>
  );
}

/**
 * Keys the list by id. A list holds one kind of suggestion at a time, so callsigns, group names
 * and thread ids need not differ from each other.
 */
function suggestionId({ id }: Suggestion): string {
  return id;
}

/**
 * Picks the text for a list without rows, or null for none. Radio has one whatever was typed, so a
 * valid callsign that matches no station still gets it. Gateways explain themselves only while the
 * field is blank, and bulletins and groups say nothing.
 */
function emptyText({ id, recipientLabel, gateway }: ComposeChannel, entry: string, t: Translate): string | null {
  if (id === RADIO_CHANNEL.id) return t('compose.heardNone');
  if (!gateway || entry.trim() !== '') return null;
  return id === 'sms'
    ? t('compose.empty.sms')
    : t('compose.empty.other', { recipient: channelWords(recipientLabel, t) });
}

/** The stations as they were when the screen opened: no row may move under a finger. */
function useStationsAtOpening(): readonly Station[] {
  // Lives as long as the component, so a newly opened screen starts with a fresh list.
  const kept = useRef<readonly Station[]>([]);
  return useStationsValue(({ stations }) => {
    // An empty list is not held: if nothing was heard yet, the first stations to arrive still
    // appear, and from then on the same array is returned however the store changes.
    if (kept.current.length === 0) kept.current = stations;
    return kept.current;
  });
}

interface WriteRowProps {
  readonly channel: ComposeChannel;
  readonly entry: string;
  readonly onPress: () => void;
}

/** Who was typed. */
function WriteRow({ channel, entry, onPress }: WriteRowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const groups = useEngineValue(({ config }) => config.messageGroups);
  // The cleaned form of the entry, the same one that decides where the message is written, so the
  // row shows what will really be used.
  const recipient = recipientFor(channel, entry);
  return (
    <Touchable role="link" wash scaleTo={1} onPress={onPress} style={[styles.row, styles.write]}>
      <View style={styles.texts}>
        <Text style={type.caption}>{writeCaption(channel, recipient, entry, groups, t)}</Text>
        {channel.id === RADIO_CHANNEL.id ? (
          <Callsign value={recipient} size={17} />
        ) : (
          <Text style={type.navTitle}>{writeTitle(channel, recipient, t)}</Text>
        )}
      </View>
      <IconChevron />
    </Touchable>
  );
}

/**
 * Bulletins are the one channel where an empty recipient is valid, and it stands for everyone in
 * range. With "WX" the title names that group instead; other channels show the recipient as it is.
 */
function writeTitle({ id }: ComposeChannel, recipient: string, t: Translate): string {
  if (id !== BULLETIN_CHANNEL.id) return recipient;
  return recipient === '' ? t('compose.everyoneInRange') : t('compose.group', { group: recipient });
}

/**
 * Says what pressing the row will do. The choice has to agree with what opening does: a group name
 * that isn't in the settings is captioned as an addition, because opening it adds the group.
 */
function writeCaption(
  channel: ComposeChannel,
  recipient: string,
  entry: string,
  groups: readonly MessageGroup[],
  t: Translate,
): string {
  switch (channel.id) {
    case RADIO_CHANNEL.id:
      return t('compose.action.radio');
    case BULLETIN_CHANNEL.id:
      return t('compose.action.bulletin');
    case GROUP_CHANNEL.id:
      return t(findGroup(groups, recipient) ? 'compose.action.group' : 'compose.action.groupAdd');
    case 'sms':
      return t(recipientIsName(channel, entry) ? 'compose.action.smsName' : 'compose.action.sms');
    // The remaining gateways are captioned with their manifest's name, or a general word if the
    // channel has no gateway.
    default:
      return t('compose.action.service', { name: channel.gateway?.manifest.name ?? t('compose.action.fallbackName') });
  }
}

interface SuggestionRowProps {
  /**
   * Undefined for all rows but the first.
   */
  readonly ref: Ref<View> | undefined;
  readonly suggestion: Suggestion;
  readonly first: boolean;
  readonly onPress: () => void;
}

/**
 * Turns each kind of suggestion into a title and a caption for Row. The switch covers the whole
 * union, so a new kind needs its own case here and in suggestionPlace.
 */
function SuggestionRow({ ref, suggestion, first, onPress }: SuggestionRowProps) {
  const { type } = useTheme();
  const t = useT();
  switch (suggestion.kind) {
    case 'station': {
      const { callsign, isWeather, lastHeardAt } = suggestion.station;
      const kind = t(isWeather ? 'compose.weatherStation' : 'compose.station');
      return (
        <Row
          ref={ref}
          first={first}
          title={<Callsign value={callsign} provenance={stationProvenance(suggestion.station)} />}
          caption={t('compose.heardAge', { kind, age: relativeAgePhrase(lastHeardAt) })}
          onPress={onPress}
        />
      );
    }
    case 'group':
      return (
        <Row
          ref={ref}
          first={first}
          title={<Callsign value={suggestion.group.name} />}
          caption={groupState(suggestion.group, t)}
          onPress={onPress}
        />
      );
    case 'thread': {
      const { name, caption } = threadTexts(suggestion.thread, t);
      return (
        <Row
          ref={ref}
          first={first}
          title={<Text style={type.bodyStrong}>{name}</Text>}
          caption={caption}
          onPress={onPress}
        />
      );
    }
  }
}

/**
 * Being off outranks the rest: a disabled group reads as off whatever its receiveVia holds. For an
 * enabled one an empty receiveVia means everywhere, and two entries give the text with a count of
 * 2.
 */
function groupState({ enabled, receiveVia }: MessageGroup, t: Translate): string {
  if (!enabled) return t('messageGroups.row.off');
  return receiveVia.length === 0
    ? t('messageGroups.row.everywhere')
    : t('messageGroups.row.named', { count: receiveVia.length });
}

function threadTexts(thread: Thread, t: Translate) {
  const { kind, peer, displayName, muted, lastActivityAt } = thread;
  // One that came from another device without its messages has no time.
  const age = lastActivityAt === 0 ? t('archived.noMessages') : relativeAgePhrase(lastActivityAt);
  // A named SMS thread keeps its number in view: peer 5551234567 with the name Home gives the
  // title "Home" and the caption "5551234567 · " before the age. Without a name, or with one equal
  // to the peer, the number is the title and isn't repeated.
  if (kind === 'sms') {
    const number = displayName && displayName !== peer ? `${peer} · ` : '';
    return { name: displayName || peer, caption: number + age };
  }
  return { name: listedName(thread, []), caption: muted ? age + t('compose.mutedSuffix') : age };
}

/** What else belongs to the channel, and the way to whoever makes the app. */
function MoreRows({ channel }: { readonly channel: ComposeChannel }) {
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const openAppThread = useEngineValue((engine) => engine.openAppThread);
  const title = (text: string) => <Text style={type.bodyStrong}>{text}</Text>;
  // The support thread is opened through the engine, and the navigation is passed in so that it
  // leaves this screen the way a suggestion does. The settings and gateway rows use push instead,
  // which keeps this screen underneath to come back to.
  const support = () => openSupportThread({ openAppThread }, (href) => router.dismissTo(href));
  return (
    <>
      {channel.id === GROUP_CHANNEL.id && (
        <Row
          title={title(t('compose.manageGroups'))}
          caption={t('compose.manageGroups.detail')}
          onPress={() => router.push('/settings/message-groups' as Href)}
        />
      )}
      {channel.gateway && (
        <Row
          title={title(channel.gateway.manifest.name)}
          caption={t('compose.gateway.more')}
          onPress={() => router.push(gatewayPlace(channel))}
        />
      )}
      {HAS_BACK_END && (
        <Row title={title(appThreadLabel('support'))} caption={t('compose.support.detail')} onPress={support} />
      )}
    </>
  );
}

interface RowProps {
  readonly ref?: Ref<View>;
  /**
   * Leaves out the divider above the row. Footer rows don't set it, so they are set off from
   * whatever precedes them, even when no suggestion does.
   */
  readonly first?: boolean;
  readonly title: ReactNode;
  readonly caption: string;
  readonly onPress: () => void;
}

/**
 * The ref goes to the Touchable and not to the outer View, since it is the pressable part that
 * must take the focus.
 */
function Row({ ref, first = false, title, caption, onPress }: RowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View>
      {!first && <PanelDivider inset={16} />}
      <Touchable ref={ref} role="link" wash scaleTo={1} onPress={onPress} style={styles.row}>
        <View style={styles.texts}>
          {title}
          <Text style={type.caption}>{caption}</Text>
        </View>
        <IconChevron />
      </Touchable>
    </View>
  );
}

/**
 * Where styles are combined, the later one wins: write replaces the vertical padding of row, and
 * alone the top padding of none.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  panel: { marginTop: 14, marginBottom: 14 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 10 },
  write: { backgroundColor: colors.brand100, paddingVertical: 14 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  heading: { ...type.sectionLabel, paddingHorizontal: 16, paddingTop: 16, paddingBottom: 6 },
  none: { ...type.secondary, paddingHorizontal: 16, paddingTop: 6, paddingBottom: 16 },
  alone: { paddingTop: 16 },
}));

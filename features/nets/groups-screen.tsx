/*
 * Shows the groups of the group server, with a way to join one by name and a way to fetch the
 * whole directory. Nearly all of it is derived from the one conversation with that server: a
 * button sends a one-letter question there, and the replies, once stored as messages, change what
 * the parts show. The parts for own groups and for all groups share that message list and a single
 * action that lets one question run at a time. Joining goes through the engine and opens the room
 * afterwards.
 */
import { useRouter } from 'expo-router';
import { type ReactNode, useMemo, useState } from 'react';
import { ScrollView, Text, TextInput, View } from 'react-native';
import { pathBlocksInternet } from '../../core';
import { useEngineValue, useLinkStatusValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { relativeAgePhrase } from '../../foundation/format-time';
import { useT } from '../../foundation/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import type { Message } from '../../storage';
import {
  ActionSheet,
  ChipChoice,
  capitals,
  Group,
  IconChevron,
  makeStyles,
  SectionHeading,
  Touchable,
  useNow,
  useOneAction,
  useShared,
  useTheme,
} from '../../ui';
import { stationPath } from '../beacon/beacon-profile';
import { useActiveThread } from '../messages/active-thread';
import { SearchBox } from '../messages/search-box';
import { SendStatus } from '../messages/send-status';
import { useThreadMessages } from '../messages/thread-messages';
import { netName } from '../messages/thread-names';
import { lastSent, lastSentText } from '../services/sent-commands';
import { ServiceAlerts } from '../services/service-alerts';
import { ServiceMark } from '../services/service-mark';
import { arrivingReplies, type GroupOrder, listGroups } from './group-list';
import { GROUP_SERVER, GROUP_SERVER_THREAD, isRoomGroupName } from './group-names';
import {
  type GroupEntry,
  isGroupsQueryDisabled,
  latestDirectory,
  latestMyGroups,
  latestReplyRun,
} from './group-replies';
import { deriveMyGroups } from './my-groups';
import { NetsHeader } from './nets-header';

/** The groups of the group server: those that the station is in, and all others. */
export function GroupsScreen() {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const messages = useThreadMessages(GROUP_SERVER_THREAD);
  useActiveThread(GROUP_SERVER_THREAD);
  // Created once here and passed down, because a separate one in each part would let both
  // questions go out together.
  const asking = useOneAction<Question>();
  // Used for groups that the station is already in; the others go through useJoin.
  const openRoom = useOpenRoom();
  const parts = { messages, asking, openRoom };
  return (
    <View style={shared.screen}>
      <NetsHeader title={t('groups.title')} subtitle={GROUP_SERVER} />
      <ServiceAlerts service="ansrvr" style={styles.alerts} />
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <YourGroups {...parts} />
        <JoinByName />
        <AllGroups {...parts} />
      </ScrollView>
    </View>
  );
}

/** The station's groups, or all there are. */
type Question = 'L' | 'D';

interface PartProps {
  readonly messages: readonly Message[];
  /**
   * Its busy value is the question that is being sent, or null. The headings compare it with their
   * own letter to choose the button text.
   */
  readonly asking: ReturnType<typeof useOneAction<Question>>;
  readonly openRoom: (group: string) => void;
}

function useOpenRoom(): (group: string) => void {
  const router = useRouter();
  // Pushes the room on top, so that going back leads to this screen again.
  return (group) => router.push({ pathname: '/net/[group]', params: { group } });
}

function useJoin(): (group: string) => void {
  const joinNet = useEngineValue((engine) => engine.joinNet);
  const openRoom = useOpenRoom();
  // The room opens only when joinNet has resolved. If it rejects, the navigation is skipped and
  // the error is left to detached.
  return (group) =>
    detached(
      'groups.join',
      joinNet(group).then(() => openRoom(group)),
    );
}

function YourGroups({ messages, asking, openRoom }: PartProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const now = useNow(true);
  const services = useEngineValue(({ registry }) => registry.all);
  // Null until the server has answered about the station's own groups. It tells a confirmed "none"
  // from one that was never checked, and its time dates the counts below.
  const roll = latestMyGroups(messages);
  // Can hold groups without any such answer, since it is derived from the messages and not from
  // the roll. Those not confirmed yet are marked as pending.
  const mine = deriveMyGroups(messages, now);
  return (
    <>
      <Heading
        label={t('groups.yours')}
        button={asking.busy === 'L' ? 'groups.asking' : roll ? 'groups.refresh' : 'groups.check'}
        question="L"
        asking={asking}
      />
      <Status message={lastSent(messages, 'L')} label="L" />
      {mine.length === 0 ? (
        <Text style={styles.note}>{t(roll ? 'groups.none.confirmed' : 'groups.none.unchecked')}</Text>
      ) : (
        <Group style={styles.group} inset={16}>
          {mine.map(({ name, members, owned, confirmed, lapsed }) => (
            <GroupRow
              key={name}
              title={netName(name, services)}
              marks={[owned && t('services.yours'), !confirmed && t('groups.pending'), lapsed && t('groups.lapsed')]}
              facts={[name, members !== null && t('groups.subscribed', { count: members })]}
              onPress={() => openRoom(name)}
            />
          ))}
        </Group>
      )}
      {roll && (
        <Text style={[type.caption, styles.foot]}>
          {t('groups.countsAsOf', { age: relativeAgePhrase(roll.at, now) })}
        </Text>
      )}
    </>
  );
}

function JoinByName() {
  const shared = useShared();
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  // This part has its own join and needs neither the messages nor the shared action.
  const join = useJoin();
  const [name, setName] = useState('');
  // Worked out anew on each render, and it decides over the button, the warning and submit alike.
  // The warning also waits until something other than blanks is typed.
  const isValid = isRoomGroupName(name);

  function submit() {
    // The keyboard's submit key gets here even while the button is disabled.
    if (!isValid) return;
    // Emptying the field first is harmless to the next line: `name` keeps the value of this render
    // until the component renders again.
    setName('');
    // Trimmed and put in capitals, so "scouts" is joined as SCOUTS.
    join(name.trim().toUpperCase());
  }

  return (
    <>
      <SectionHeading label={t('groups.joinByName')} />
      <View style={shared.block}>
        <View style={shared.inlineRow}>
          <TextInput
            value={name}
            onSubmitEditing={submit}
            aria-label={t('groups.joinByName')}
            placeholder="SCOUTS"
            placeholderTextColor={colors.neutral600}
            {...capitals(setName)}
            style={[shared.input, styles.name]}
          />
          <Touchable
            role="button"
            disabled={!isValid}
            onPress={submit}
            style={[shared.smallButton, styles.join, !isValid && styles.disabled]}
          >
            <Text style={shared.smallButtonText}>{t('groups.join')}</Text>
          </Touchable>
        </View>
        {name.trim() !== '' && !isValid && (
          <Text role="alert" style={styles.warning}>
            {t('groups.joinByName.invalid')}
          </Text>
        )}
        <Text style={type.caption}>{t('groups.joinByName.note')}</Text>
      </View>
    </>
  );
}

function AllGroups({ messages, asking, openRoom }: PartProps) {
  const styles = useStyles();
  const t = useT();
  const now = useNow(true);
  const join = useJoin();
  // Reads the directory again only when the messages change, not when just the time moves on or a
  // sheet opens.
  const directory = useMemo(() => latestDirectory(messages), [messages]);
  // A set of names, because each row of the directory asks whether it is in. The answer decides
  // between opening the room at once and offering to join.
  const mine = new Set(deriveMyGroups(messages, now).map(({ name }) => name));
  // Null means that no replies are coming in. Tests compare with null and not with truth, so a
  // count of 0 would still hold the button back and show the progress line.
  const arriving = arrivingReplies(messages, now);
  // Without such a run the answer is false. The notice is also held back while a directory is at
  // hand, since there is then a list to show.
  const wasRefused = latestReplyRun(messages, '?')?.replies.some(isGroupsQueryDisabled) ?? false;
  // Closing the sheet only sets `open` to false and keeps the group. Clearing it would blank the
  // name and the count in the sheet while it is still going away.
  const [candidate, setCandidate] = useState<{ readonly group: GroupEntry; readonly open: boolean } | null>(null);
  // Stand in until a row has been pressed for the first time; the sheet is hidden then.
  const { name = '', members = 0 } = candidate?.group ?? {};
  // useWay is a hook although it is called in the middle of the tree below. It has to stay outside
  // of any condition there, or the order of hooks would change between renders.
  return (
    <>
      <Heading
        label={t('groups.all')}
        button={
          asking.busy === 'D'
            ? 'groups.asking'
            : arriving !== null
              ? 'groups.arrivingButton'
              : directory
                ? 'groups.refresh'
                : 'groups.fetch'
        }
        question="D"
        asking={asking}
        disabled={arriving !== null}
      />
      <Text style={styles.note}>
        {t('groups.cost')} {t(`groups.cost.${useWay()}`)}
      </Text>
      <Status message={lastSentText(messages, 'D')} label="D" />
      {arriving !== null && (
        <Text role="status" style={styles.note}>
          {t('groups.arriving', { count: arriving })}
        </Text>
      )}
      {wasRefused && !directory && <Text style={[styles.note, styles.warning]}>{t('groups.disabled')}</Text>}
      {directory && (
        <Directory
          groups={directory.groups}
          mine={mine}
          onPress={(group) => (mine.has(group.name) ? openRoom(group.name) : setCandidate({ group, open: true }))}
        />
      )}
      {directory && (
        <Text style={[styles.caption, styles.foot]}>
          {t('groups.directoryAsOf', { age: relativeAgePhrase(directory.at, now) })}
        </Text>
      )}
      <ActionSheet
        visible={candidate?.open === true}
        title={t('groups.join.title', { name })}
        subtitle={t('groups.join.subtitle', { count: members, name })}
        actions={[{ label: t('groups.join.action'), onPress: () => join(name) }]}
        onClose={() => setCandidate(candidate && { ...candidate, open: false })}
      />
    </>
  );
}

/** By which way the question for all groups goes out: its answer is long for a radio channel. */
function useWay(): 'internet' | 'rfOnly' | 'noInternet' {
  // Comes from the station's configured path, not from the state of the link.
  const isRfOnly = useEngineValue(({ config }) => pathBlocksInternet(stationPath(config)));
  // A transport of that kind which is still connecting doesn't count.
  const hasInternet = useLinkStatusValue(({ transports }) =>
    transports.some(({ kind, state }) => kind === 'aprs-is' && state === 'connected'),
  );
  // The path is asked first: if it keeps packets off the internet, a live connection there makes
  // no difference to the answer.
  if (isRfOnly) return 'rfOnly';
  return hasInternet ? 'internet' : 'noInternet';
}

interface DirectoryProps {
  readonly groups: readonly GroupEntry[];
  readonly mine: ReadonlySet<string>;
  /**
   * Gets the whole entry and not just the name, because the join sheet also tells the number of
   * members.
   */
  readonly onPress: (group: GroupEntry) => void;
}

function Directory({ groups, mine, onPress }: DirectoryProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const services = useEngineValue(({ registry }) => registry.all);
  // Search and order live here and not in the parent, so they last while a directory is shown,
  // also when a newer one takes its place.
  const [query, setQuery] = useState('');
  const [order, setOrder] = useState<GroupOrder>('name');
  // Gets the station's own groups as well, which the caption beside the order says come first. The
  // search label counts all groups, not only those shown.
  const shown = listGroups(groups, { query, order, mine });
  return (
    <>
      <View style={styles.tools}>
        <SearchBox value={query} onChange={setQuery} label={t('groups.search', { count: groups.length })} />
        <View style={styles.order}>
          <Text style={type.caption}>{t('groups.sort')}</Text>
          <ChipChoice
            label={t('groups.sort')}
            value={order}
            options={[
              { value: 'name', label: t('groups.sort.name') },
              { value: 'members', label: t('groups.sort.members') },
            ]}
            onChange={setOrder}
          />
          {mine.size > 0 && <Text style={type.caption}>{t('groups.yoursFirst')}</Text>}
        </View>
      </View>
      <Group style={styles.group} inset={16}>
        {shown.map((group) => (
          <GroupRow
            key={group.name}
            title={netName(group.name, services)}
            marks={[mine.has(group.name) && t('groups.tag.in')]}
            description={group.description}
            facts={[group.name, t('groups.subscribed', { count: group.members }), group.owner]}
            onPress={() => onPress(group)}
          />
        ))}
      </Group>
      {shown.length === 0 && <Text style={styles.note}>{t('groups.noMatch', { query })}</Text>}
    </>
  );
}

interface HeadingProps {
  readonly label: string;
  readonly button: MessageKey;
  /**
   * Both the text that is sent and the key under which the shared action runs.
   */
  readonly question: Question;
  readonly asking: PartProps['asking'];
  readonly disabled?: boolean;
}

function Heading({ label, button, question, asking, disabled = false }: HeadingProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const send = useEngineValue((engine) => engine.send);
  // Rests for either question: while "L" is being sent, the button for "D" is disabled too. An
  // answer that is still arriving disables only the heading that was given `disabled`.
  const isResting = disabled || asking.busy !== null;
  // The message consists of the letter alone. An acknowledgement is requested, and a failed send
  // ends in detached instead of this component.
  const ask = () =>
    detached(
      'groups.ask',
      asking.run(question, () => send(GROUP_SERVER, question, { requestAck: true })),
    );
  return (
    <View style={styles.heading}>
      <SectionHeading label={label} />
      <Touchable
        role="button"
        disabled={isResting}
        onPress={ask}
        style={[shared.miniButton, styles.ask, isResting && styles.disabled]}
      >
        <Text style={shared.miniButtonText}>{t(button)}</Text>
      </Touchable>
    </View>
  );
}

/**
 * Only adds the side padding that lines the status up with the notes around it.
 */
function Status(props: { readonly message: Message | null; readonly label: string }) {
  const styles = useStyles();
  return (
    <View style={styles.status}>
      <SendStatus {...props} />
    </View>
  );
}

interface GroupRowProps {
  readonly title: string;
  /**
   * False entries are left out, so callers can write a condition in place. Each label is also the
   * React key of its mark, so one row must not carry the same label twice.
   */
  readonly marks: readonly (string | false)[];
  /**
   * Missing, null and empty all leave the line out, so no gap stays between title and facts.
   */
  readonly description?: string | null;
  /**
   * False, null and empty facts are dropped before joining, so no stray separator appears: SCOUTS,
   * false and an owner give two facts with one dot between them.
   */
  readonly facts: readonly (string | false | null)[];
  readonly onPress: () => void;
}

function GroupRow({ title, marks, description, facts, onPress }: GroupRowProps): ReactNode {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <Touchable role="button" wash scaleTo={1} onPress={onPress} style={styles.row}>
      <View style={styles.texts}>
        <View style={styles.title}>
          <Text numberOfLines={1} style={[type.bodyStrong, styles.shrinks]}>
            {title}
          </Text>
          {marks.map((mark) => mark && <ServiceMark key={mark} label={mark} />)}
        </View>
        {description ? (
          <Text numberOfLines={2} style={type.secondary}>
            {description}
          </Text>
        ) : null}
        <Text style={type.caption}>{facts.filter(Boolean).join(' · ')}</Text>
      </View>
      <IconChevron />
    </Touchable>
  );
}

/**
 * The group has no side padding because each row brings 16 of its own, which matches the inset
 * passed to Group. `minWidth: 0` on the texts lets long titles shrink instead of pushing the
 * chevron out.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  alerts: { marginHorizontal: 14, marginBottom: 8 },
  heading: { flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'space-between', paddingRight: 18 },
  ask: { marginBottom: 3 },
  status: { paddingHorizontal: 20 },
  note: { ...type.secondary, paddingHorizontal: 20, paddingBottom: 8 },
  caption: type.caption,
  foot: { paddingHorizontal: 20, paddingTop: 2, paddingBottom: 4 },
  warning: { ...type.secondary, color: stateColors.failed },
  name: { flex: 1, minWidth: 0 },
  join: { height: 42 },
  disabled: { opacity: 0.45 },
  tools: { gap: 10, paddingHorizontal: 14, paddingBottom: 10 },
  order: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 10, paddingHorizontal: 6 },
  group: { marginHorizontal: 14, marginBottom: 6, paddingHorizontal: 0 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 11 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  shrinks: { flexShrink: 1, color: colors.text },
}));

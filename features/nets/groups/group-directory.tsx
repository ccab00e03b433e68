/*
 * Shows the list of all groups as put together from stored messages, with a button that asks the
 * server for it again. The messages are read for the newest directory, for replies that are still
 * arriving and for a refusal. Pressing a group that the station is in opens its room, while
 * pressing another one opens a sheet that offers to join it. Search and sorting are state of the
 * inner list and leave the directory as it is.
 */
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { talkAsStation } from '../../../config/identities';
import { pathBlocksInternet } from '../../../core';
import { useEngineValue, useLinkStatusValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { ActionSheet, ChipChoice, Group, makeStyles, SearchBox, useNow, useTheme } from '../../../ui';
import { stationPath } from '../../beacon/beacon-profile';
import { netName } from '../../messages/conversation/thread-names';
import { lastSentText } from '../../services/sent-commands';
import { arrivingReplies, type GroupOrder, listGroups } from './group-list';
import { GroupRow, type GroupsPartProps, Heading, Status, useJoin } from './group-parts';
import { type GroupEntry, isGroupsQueryDisabled, latestDirectory, latestReplyRun } from './group-replies';
import { deriveMyGroups } from './my-groups';

/** Every group that there is, as far as the server has told. */
export function GroupDirectory({ messages, asking, openRoom }: GroupsPartProps) {
  const styles = useStyles();
  const t = useT();
  const now = useNow(true);
  const join = useJoin();
  const way = useWay();
  const directory = useMemo(() => latestDirectory(messages), [messages]);
  const callsign = useEngineValue(({ config }) => config.callsign);
  // These names decide three things: where a press leads, which rows carry the mark and which rows
  // stand first.
  const mine = new Set(deriveMyGroups(talkAsStation({ callsign }, messages), now).map(({ name }) => name));
  // Depends on the clock as well as on the messages, so it is worked out on each render and not
  // memoized like the directory. It turns null once the newest reply is 30 seconds old or the
  // question 300 seconds old. Until then the button rests, so that a second "D" does not start a
  // new run in the middle of an answer.
  const arriving = arrivingReplies(messages, now);
  // Looks at the newest question only. A refusal among its replies makes latestDirectory return
  // null too, so the warning takes the place of a list, even one told after an earlier question.
  const wasRefused = latestReplyRun(messages, '?')?.replies.some(isGroupsQueryDisabled) ?? false;
  // The open flag is kept apart from the group, so that closing the sheet leaves its title and
  // subtitle as they were instead of falling back to '' and 0.
  const [candidate, setCandidate] = useState<{ readonly group: GroupEntry; readonly open: boolean } | null>(null);
  const { name = '', members = 0 } = candidate?.group ?? {};
  // The button's label takes the first state that holds: a "D" being sent, then replies arriving,
  // then a directory to refresh, and otherwise a first fetch.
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
        {t('groups.cost')} {t(`groups.cost.${way}`)}
      </Text>
      <Status message={lastSentText(messages, 'D')} label="D" />
      {arriving !== null && (
        <Text role="status" style={styles.note}>
          {t('groups.arriving', { count: arriving })}
        </Text>
      )}
      {wasRefused && !directory && <Text style={[styles.note, styles.warning]}>{t('groups.disabled')}</Text>}
      {directory && (
        <Groups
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
  const isRfOnly = useEngineValue(({ config }) => pathBlocksInternet(stationPath(config)));
  // Only an APRS-IS transport in the state "connected" counts; any other state gives "noInternet".
  const hasInternet = useLinkStatusValue(({ transports }) =>
    transports.some(({ kind, state }) => kind === 'aprs-is' && state === 'connected'),
  );
  // The configured path outweighs the link: if it blocks the internet, the result is "rfOnly" even
  // while APRS-IS is connected. The result completes the key "groups.cost.…", so a new value needs
  // a text of its own in the catalog.
  if (isRfOnly) return 'rfOnly';
  return hasInternet ? 'internet' : 'noInternet';
}

interface GroupsProps {
  readonly groups: readonly GroupEntry[];
  readonly mine: ReadonlySet<string>;
  readonly onPress: (group: GroupEntry) => void;
}

function Groups({ groups, mine, onPress }: GroupsProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const services = useEngineValue(({ registry }) => registry.all);
  // Lives as long as this list is mounted. A refresh keeps the former directory until new groups
  // arrive, so the search normally outlasts it.
  const [query, setQuery] = useState('');
  const [order, setOrder] = useState<GroupOrder>('name');
  // Own groups come first, then the chosen order, and names break ties. By members, A(5), B(12)
  // and the station's own C(2) come out as C, B, A. A blank query matches every group. Filtering
  // makes a new array before the sort, so the memoized directory is not reordered.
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

/**
 * The warning is applied after the note in the style array, so its colour wins.
 */
const useStyles = makeStyles(({ stateColors, type }) => ({
  note: { ...type.secondary, paddingHorizontal: 20, paddingBottom: 8 },
  caption: type.caption,
  foot: { paddingHorizontal: 20, paddingTop: 2, paddingBottom: 4 },
  warning: { ...type.secondary, color: stateColors.failed },
  tools: { gap: 10, paddingHorizontal: 14, paddingBottom: 10 },
  order: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 10, paddingHorizontal: 6 },
  group: { marginHorizontal: 14, marginBottom: 6, paddingHorizontal: 0 },
}));

/*
 * Draws the screen for dealing with the group server: the station's own groups, a field to join
 * one by name, then the directory. One list of messages, read from the server's thread, feeds both
 * the own groups and the directory, so the memberships shown follow from the stored conversation
 * and not from a list kept here. The screen also holds the question under way and the way to open
 * a room, and hands both to those two parts. The part for joining takes nothing from the screen
 * and keeps only its own text.
 */
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { talkAsStation } from '../../../config/identities';
import { useEngineValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { GROUP_SERVER, GROUP_SERVER_THREAD, isRoomGroupName } from '../../../messaging/groups/group-names';
import { Group, makeStyles, NameEntry, SectionHeading, useNow, useOneAction, useShared, useTheme } from '../../../ui';
import { netName } from '../../messages/conversation/thread-names';
import { lastSent } from '../../services/sent-commands';
import { ServiceAlerts } from '../../services/service-alerts';
import { useActiveThread } from '../../threads/active-thread';
import { useThreadMessages } from '../../threads/thread-messages';
import { NetsHeader } from '../nets-header';
import { GroupDirectory } from './group-directory';
import { GroupRow, type GroupsPartProps, Heading, type Question, Status, useJoin, useOpenRoom } from './group-parts';
import { latestMyGroups } from './group-replies';
import { deriveMyGroups } from './my-groups';

/** The groups of the group server: those that the station is in, and all others. */
export function GroupsScreen() {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const messages = useThreadMessages(GROUP_SERVER_THREAD);
  useActiveThread(GROUP_SERVER_THREAD);
  // Held here and not in each part, so that the own groups and the directory share one state. Its
  // busy value is the letter of a question, such as 'L' for the list of own groups.
  const asking = useOneAction<Question>();
  const openRoom = useOpenRoom();
  const parts = { messages, asking, openRoom };
  return (
    <View style={shared.screen}>
      <NetsHeader title={t('groups.title')} subtitle={GROUP_SERVER} />
      <ServiceAlerts service="ansrvr" style={styles.alerts} />
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <YourGroups {...parts} />
        <JoinByName />
        <GroupDirectory {...parts} />
      </ScrollView>
    </View>
  );
}

function YourGroups({ messages, asking, openRoom }: GroupsPartProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const now = useNow(true);
  const services = useEngineValue(({ registry }) => registry.all);
  const callsign = useEngineValue(({ config }) => config.callsign);
  // The list and its age are both derived from this one result, so they rest on the same messages.
  const ours = talkAsStation({ callsign }, messages);
  // Null while no list has come from the server. It then chooses between "check" and "refresh" on
  // the button, and makes an empty list read as unchecked instead of confirmed as none.
  const roll = latestMyGroups(ours);
  // Can hold groups even without a list: a sent "J HIKERS" alone gives a row marked as pending,
  // with no count because members is null.
  const mine = deriveMyGroups(ours, now);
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
  const { type } = useTheme();
  const t = useT();
  const join = useJoin();
  const [name, setName] = useState('');
  // Gates the entry and the warning below it. The warning also needs some text besides spaces, so
  // an untouched field shows none.
  const isValid = isRoomGroupName(name);

  function submit() {
    // Clearing the field first does no harm: the new state only shows in the next render, so name
    // still holds the typed text when it is trimmed and joined below.
    setName('');
    join(name.trim());
  }

  return (
    <>
      <SectionHeading label={t('groups.joinByName')} />
      <View style={shared.block}>
        <NameEntry
          label={t('groups.joinByName')}
          placeholder="SCOUTS"
          value={name}
          onChange={setName}
          action={t('groups.join')}
          isValid={isValid}
          onEnter={submit}
        />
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

/**
 * In the warning style the spread comes first, so that the failed colour wins over a colour from
 * the secondary type.
 */
const useStyles = makeStyles(({ stateColors, type }) => ({
  alerts: { marginHorizontal: 14, marginBottom: 8 },
  note: { ...type.secondary, paddingHorizontal: 20, paddingBottom: 8 },
  foot: { paddingHorizontal: 20, paddingTop: 2, paddingBottom: 4 },
  warning: { ...type.secondary, color: stateColors.failed },
  group: { marginHorizontal: 14, marginBottom: 6, paddingHorizontal: 0 },
}));

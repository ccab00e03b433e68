/*
 * Draws the settings page that lists the message groups and takes a new one by name. The list
 * comes from the engine's config, and both the switch on a row and the add field write through
 * `useSaveGroups`, which reports the change and passes an edit on to the shared group saver. An
 * edit is a function from one list of groups to the next, so neither control saves the list that
 * it happened to draw.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { ScrollView, Text } from 'react-native';
import {
  groupNameProblem,
  MAX_MESSAGE_GROUPS,
  type MessageGroup,
  switchGroup,
  updateGroup,
} from '../../../config/message-settings';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import { timeOfDay } from '../../../foundation/time/timing';
import {
  GroupBody,
  makeStyles,
  NameEntry,
  NavRow,
  SettingsGroup,
  SettingsPage,
  useShared,
  useTheme,
} from '../../../ui';
import { onOrOff } from '../../settings/save-setting';
import { type EditGroups, useChangeGroups } from './group-changes';

/** The names besides callsigns that the station listens for, such as a club's. */
export function MessageGroupsScreen() {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const groups = useEngineValue(({ config }) => config.messageGroups);
  return (
    <SettingsPage title={t('messageGroups.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <SettingsGroup title={t('messageGroups.list.title')} detail={t('messageGroups.list.detail')}>
          {groups.length === 0 ? (
            <GroupBody>
              <Text style={type.secondary}>{t('messageGroups.list.none')}</Text>
            </GroupBody>
          ) : (
            groups.map((group) => <GroupRow key={group.name} group={group} />)
          )}
        </SettingsGroup>
        <SettingsGroup title={t('messageGroups.add.title')}>
          <GroupBody>
            <AddField groups={groups} />
          </GroupBody>
        </SettingsGroup>
        <Text style={[type.caption, styles.footnote]}>{t('messageGroups.worldwide')}</Text>
      </ScrollView>
    </SettingsPage>
  );
}

function GroupRow({ group }: { readonly group: MessageGroup }) {
  const t = useT();
  const router = useRouter();
  const save = useSaveGroups();
  const { name, enabled, receiveVia } = group;

  // Being off comes before the channels, so a group that is off says so even if it names some. An
  // empty `receiveVia` means everywhere and must not be shown as a count of 0.
  function status(): string {
    if (!enabled) return t('messageGroups.row.off');
    if (receiveVia.length === 0) return t('messageGroups.row.everywhere');
    return t('messageGroups.row.named', { count: receiveVia.length });
  }

  function flip(on: boolean) {
    // The edit works on the list and the group that are handed to it. The `group` drawn here may
    // be older by the time the change is applied.
    const edit: EditGroups = (groups) => updateGroup(groups, name, (newest) => switchGroup(newest, on, timeOfDay()));
    save(onOrOff(on), edit, `group ${name} switched ${onOrOff(on)}`);
  }

  return (
    <NavRow
      title={name}
      status={status()}
      toggle={{ value: enabled, onChange: flip }}
      onPress={() => router.push(`/settings/message-group/${encodeURIComponent(name)}`)}
    />
  );
}

function AddField({ groups }: { readonly groups: readonly MessageGroup[] }) {
  const { type } = useTheme();
  const t = useT();
  const save = useSaveGroups();
  const callsign = useEngineValue(({ config }) => config.callsign);
  const [typed, setTyped] = useState('');
  const name = typed.trim();
  // The name is checked and saved without the spaces around it, so ' club1 ' counts as 'club1'. An
  // empty field shows no problem, but `addable` still refuses it.
  const problem = name === '' ? null : groupNameProblem(name, groups, callsign);
  const full = groups.length >= MAX_MESSAGE_GROUPS;
  const addable = name !== '' && !problem && !full;

  function add() {
    // `name` was worked out when this was drawn, so clearing the field first doesn't empty the
    // name that is saved below.
    setTyped('');
    // A new group starts switched on and names no channels, so its row says that it receives from
    // everywhere.
    const group: MessageGroup = { name, enabled: true, receiveVia: [], sendVia: [], offAt: null };
    save('add', (newest) => [...newest, group], `group ${name} added, on`);
  }

  function caption(): string {
    // A full list is told before a problem with the name, since then no name could be added.
    if (full) return t('messageGroups.problem.full', { count: MAX_MESSAGE_GROUPS });
    return t(problem ? `messageGroups.problem.${problem}` : 'messageGroups.add.detail');
  }

  return (
    <>
      <NameEntry
        label={t('messageGroups.add.title')}
        placeholder={t('messageGroups.add.placeholder')}
        value={typed}
        onChange={setTyped}
        maxLength={9}
        action={t('messageGroups.add.button')}
        isValid={addable}
        onEnter={add}
      />
      <Text style={type.caption} aria-live="polite">
        {caption()}
      </Text>
    </>
  );
}

/**
 * Analytics hear only `what`, which is 'add', 'on' or 'off' here. The name of the group stays out
 * of that event and goes into the note.
 */
function useSaveGroups() {
  const change = useChangeGroups();
  return (what: string, edit: EditGroups, note: string) => {
    trackSettingChanged('message_groups', what);
    detached('settings.messageGroups', change(edit, note));
  };
}

const useStyles = makeStyles(() => ({
  footnote: { marginHorizontal: 30, marginTop: 8 },
}));

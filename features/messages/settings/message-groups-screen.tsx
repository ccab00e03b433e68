import { useRouter } from 'expo-router';
import { useState } from 'react';
import { ScrollView, Text, TextInput, View } from 'react-native';
import {
  groupNameProblem,
  MAX_MESSAGE_GROUPS,
  type MessageGroup,
  switchGroup,
  updateGroup,
} from '../../../config/message-settings';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import { timeOfDay } from '../../../foundation/timing';
import {
  GroupBody,
  makeStyles,
  NavRow,
  SettingsGroup,
  SettingsPage,
  Touchable,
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

  function status(): string {
    if (!enabled) return t('messageGroups.row.off');
    if (receiveVia.length === 0) return t('messageGroups.row.everywhere');
    return t('messageGroups.row.named', { count: receiveVia.length });
  }

  function flip(on: boolean) {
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
  const shared = useShared();
  const styles = useStyles();
  const { type, colors } = useTheme();
  const t = useT();
  const save = useSaveGroups();
  const callsign = useEngineValue(({ config }) => config.callsign);
  const [typed, setTyped] = useState('');
  const name = typed.trim().toUpperCase();
  const problem = name === '' ? null : groupNameProblem(name, groups, callsign);
  const full = groups.length >= MAX_MESSAGE_GROUPS;
  const addable = name !== '' && !problem && !full;

  function add() {
    if (!addable) return;
    setTyped('');
    const group: MessageGroup = { name, enabled: true, receiveVia: [], sendVia: [], offAt: null };
    save('add', (newest) => [...newest, group], `group ${name} added, on`);
  }

  function caption(): string {
    if (full) return t('messageGroups.problem.full', { count: MAX_MESSAGE_GROUPS });
    return t(problem ? `messageGroups.problem.${problem}` : 'messageGroups.add.detail');
  }

  return (
    <>
      <View style={shared.inlineRow}>
        <TextInput
          value={typed}
          onChangeText={setTyped}
          onSubmitEditing={add}
          placeholder={t('messageGroups.add.placeholder')}
          placeholderTextColor={colors.neutral600}
          aria-label={t('messageGroups.add.title')}
          autoCapitalize="characters"
          autoCorrect={false}
          maxLength={9}
          style={[shared.input, styles.field]}
        />
        <Touchable
          role="button"
          disabled={!addable}
          onPress={add}
          style={[shared.smallButton, styles.add, !addable && styles.disabled]}
        >
          <Text style={shared.smallButtonText}>{t('messageGroups.add.button')}</Text>
        </Touchable>
      </View>
      <Text style={type.caption} aria-live="polite">
        {caption()}
      </Text>
    </>
  );
}

function useSaveGroups() {
  const change = useChangeGroups();
  return (what: string, edit: EditGroups, note: string) => {
    trackSettingChanged('message_groups', what);
    detached('settings.messageGroups', change(edit, note));
  };
}

const useStyles = makeStyles(() => ({
  field: { flex: 1, minWidth: 0 },
  add: { height: 42 },
  disabled: { opacity: 0.4 },
  footnote: { marginHorizontal: 30, marginTop: 8 },
}));

/*
 * Shows one message group, found by the name in the route, with its listening switch, the channels
 * it is received and sent over, a link to its thread and a way to remove it. The parts draw from
 * the group in the engine's config and keep no copy. Each change is handed over as a function that
 * runs on the newest stored list, so changes made elsewhere in the meantime aren't overwritten.
 * Removal is the exception in the display: the screen then holds on to the group until it has been
 * left.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useState } from 'react';
import { ScrollView, Text } from 'react-native';
import { findGroup, type MessageGroup, switchGroup, updateGroup } from '../../../config/message-settings';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import { timeOfDay } from '../../../foundation/time/timing';
import { groupThreadId } from '../../../storage';
import {
  confirmDialog,
  GroupBody,
  goBack,
  makeStyles,
  NavRow,
  routeParam,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  Touchable,
  useShared,
  useTheme,
} from '../../../ui';
import { onOrOff } from '../../settings/save-setting';
import { ChannelChips, type ChannelsChange } from './channel-chips';
import { useChangeGroups } from './group-changes';

/** One message group: whether the station listens for it, and over which channels. */
export function MessageGroupScreen() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Put in capitals before the lookup, so "net" and "NET" in the route lead to the same group. The
  // title shows this form too.
  const name = routeParam(useLocalSearchParams().name).toUpperCase();
  const listed = useEngineValue(({ config }) => findGroup(config.messageGroups, name));
  // A group that is being removed stays on screen until the screen itself goes.
  const [removing, setRemoving] = useState<MessageGroup | null>(null);
  // The held group goes first. The stored list loses its entry before the screen closes, and the
  // note about a missing group would flash up in between.
  const group = removing ?? listed;
  return (
    <SettingsPage title={name}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        {group ? (
          <>
            <Listening group={group} />
            <Channels group={group} field="receiveVia" words="receive" />
            <Channels group={group} field="sendVia" words="send" />
            <SettingsGroup>
              <OpenRoom name={group.name} />
              <Remove group={group} onRemoving={setRemoving} />
            </SettingsGroup>
          </>
        ) : (
          <SettingsGroup>
            <GroupBody>
              <Text style={type.secondary}>{t('messageGroup.missing', { group: name })}</Text>
            </GroupBody>
          </SettingsGroup>
        )}
      </ScrollView>
    </SettingsPage>
  );
}

interface GroupProps {
  readonly group: MessageGroup;
}

/**
 * The detail has three forms: listening, off at an unknown time, and off since a known one. The
 * time is checked against null before it is turned into an age.
 */
function Listening({ group: { name, enabled, offAt } }: GroupProps) {
  const t = useT();
  const save = useSaveGroup(name);

  function detail(): string {
    if (enabled) return t('messageGroup.listen.on');
    if (offAt === null) return t('messageGroup.listen.off');
    return t('messageGroup.listen.offSince', { age: relativeAgePhrase(offAt) });
  }

  return (
    <SettingsGroup>
      <ToggleRow
        title={t('messageGroup.listen', { group: name })}
        detail={detail()}
        value={enabled}
        onChange={(on) =>
          save('message_groups', onOrOff(on), (newest) => switchGroup(newest, on, timeOfDay()), onOrOff(on))
        }
      />
    </SettingsGroup>
  );
}

/**
 * The field is the property of the group that is read and written, and also part of the log note
 * and of the reported setting's name. The words only pick the translated texts.
 */
interface ChannelsProps extends GroupProps {
  readonly field: 'receiveVia' | 'sendVia';
  readonly words: 'receive' | 'send';
}

function Channels({ group, field, words }: ChannelsProps) {
  const t = useT();
  const save = useSaveGroup(group.name);
  const title = t(`messageGroup.${words}.title`);

  // The edit runs on the newest group's channels, while the count comes from what was on screen.
  // Two channels chosen for sending give the setting "message_group_sendVia" with value "2" and
  // the note "sendVia 2 named". The computed key replaces that one field and leaves the rest of
  // the group as it is.
  function change({ edit, now }: ChannelsChange) {
    const note = now === 'every' ? `${field} every channel` : `${field} ${now} named`;
    save(`message_group_${field}`, now, (newest) => ({ ...newest, [field]: edit(newest[field]) }), note);
  }

  return (
    <SettingsGroup title={title} detail={t(`messageGroup.${words}.detail`, { group: group.name })}>
      <GroupBody>
        <ChannelChips label={title} chosen={group[field]} onChange={change} />
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * The thread id is encoded because it becomes a single segment of the path; a slash in it would
 * otherwise split the route.
 */
function OpenRoom({ name }: { readonly name: string }) {
  const t = useT();
  const router = useRouter();
  return (
    <NavRow
      title={t('messageGroup.openRoom')}
      onPress={() => router.push(`/thread/${encodeURIComponent(groupThreadId(name))}`)}
    />
  );
}

interface RemoveProps extends GroupProps {
  /**
   * Called with the group just before it is taken off the list, and with null if that fails and
   * the stored group should show again.
   */
  readonly onRemoving: (group: MessageGroup | null) => void;
}

function Remove({ group, onRemoving }: RemoveProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const changeGroups = useChangeGroups();
  const { name } = group;

  // The order matters: confirm, hold the group on screen, store the shorter list, then go back.
  // Going back waits for the save, so a failed removal leaves the user on the screen.
  async function remove() {
    const confirmed = await confirmDialog({
      title: t('messageGroup.remove.title', { group: name }),
      body: t('messageGroup.remove.body'),
      cancelText: t('common.cancel'),
      confirmText: t('common.remove'),
    });
    if (!confirmed) return;
    onRemoving(group);
    try {
      // Filters the newest list by name, so groups added or changed while the dialog was open are
      // kept.
      await changeGroups((groups) => groups.filter((other) => other.name !== name), `group ${name} removed`);
    } catch (error) {
      // Lets the stored group show again. The error is thrown on so that the step back is skipped
      // and the failure still reaches the detached runner.
      onRemoving(null);
      throw error;
    }
    goBack();
  }

  return (
    <Touchable
      role="button"
      scaleTo={1}
      onPress={() => detached('settings.messageGroupRemove', remove())}
      wash
      style={shared.groupRow}
    >
      <Text style={styles.remove}>{t('messageGroup.remove', { group: name })}</Text>
    </Touchable>
  );
}

/** Changes this group alone, whatever has become of the others meanwhile. */
function useSaveGroup(name: string) {
  // The shared hook does the storing and the logging; what is added here is the search for the one
  // group and its name in front of the note.
  const changeGroups = useChangeGroups();
  // The change gets the group as it is stored at that moment and returns its successor. The note
  // is logged behind the name, as in "group NET: sendVia 2 named".
  return (setting: string, value: string, change: (group: MessageGroup) => MessageGroup, note: string) => {
    // Reported before the save has finished, so the report doesn't tell whether it was stored.
    trackSettingChanged(setting, value);
    detached(
      'settings.messageGroup',
      changeGroups((groups) => updateGroup(groups, name, change), `group ${name}: ${note}`),
    );
  };
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  remove: { ...type.bodyStrong, color: stateColors.failed },
}));

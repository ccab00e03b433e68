/*
 * Shows a banner for a group that the station isn't receiving, with a button to switch it on where
 * the group is available. The group state decides the wording: unavailable, removed from the
 * settings, or switched off, if known with the time. The button changes the configuration through
 * the engine, and the banner keeps no state of its own.
 */
import { Text, View } from 'react-native';
import { findGroup, type MessageGroup, switchGroup, updateGroup } from '../../../config/message-settings';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { dateShort } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { noteApp } from '../../../foundation/logs/app-log';
import { timeOfDay } from '../../../foundation/time/timing';
import { makeStyles, radius, Touchable, useClock, useShared, useWordsRoom } from '../../../ui';
import type { GroupState } from './group-state';

/** Says that the station doesn't listen for the group, and switches it on. */
export function GroupOffBanner({ name, group, available }: GroupState) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  const { clock } = useClock();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // Available without a record means that the group is no longer in the settings, so title and
  // button speak of adding it, not of turning it on.
  const removed = available && !group;
  const offAt = group?.offAt ?? null;

  // Unavailability is tested first, as it holds whatever the record says. A removed group has no
  // time of switching off and so gets the general text.
  function body(): string {
    if (!available) return t('thread.groupOff.flag');
    if (offAt === null) return t('thread.groupOff.body', { group: name });
    return t('thread.groupOff.since', { group: name, when: `${dateShort(offAt)} ${clock(offAt)}` });
  }

  function switchOn() {
    noteApp('message', `group ${name} switched on from its room`);
    // The new list is built from the configuration that updateConfig hands in, not from what was
    // rendered, so the other groups in it are carried over.
    const change = updateConfig(({ messageGroups }) => ({ messageGroups: withGroupOn(messageGroups, name) }));
    // A press handler has nobody to await the change, so its outcome is left to detached, under a
    // name that tells where it came from.
    detached('thread.groupOn', change);
  }

  return (
    <View role="alert" style={styles.banner}>
      <View style={[styles.words, useWordsRoom(130)]}>
        <Text style={styles.title}>
          {t(removed ? 'thread.groupOff.removedTitle' : 'thread.groupOff.title', { group: name })}
        </Text>
        <Text style={styles.body}>{body()}</Text>
      </View>
      {available && (
        <Touchable role="button" onPress={switchOn} style={shared.smallButton}>
          <Text style={shared.smallButtonText}>{t(removed ? 'thread.groupOff.add' : 'thread.groupOff.turnOn')}</Text>
        </Touchable>
      )}
    </View>
  );
}

/**
 * Returns a new list in either case and leaves the given one untouched. A missing group is
 * appended, already enabled and with empty path lists; an existing one is switched on in its
 * place, so no second entry arises.
 */
function withGroupOn(groups: readonly MessageGroup[], name: string): readonly MessageGroup[] {
  if (!findGroup(groups, name)) return [...groups, { name, enabled: true, receiveVia: [], sendVia: [], offAt: null }];
  return updateGroup(groups, name, (group) => switchGroup(group, true, timeOfDay()));
}

const useStyles = makeStyles(({ colors, type }) => ({
  banner: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 12,
    marginHorizontal: 14,
    marginTop: 8,
    padding: 12,
    borderRadius: radius.control,
    backgroundColor: colors.brand100,
  },
  words: { gap: 2 },
  title: type.bodyStrong,
  body: type.secondary,
}));

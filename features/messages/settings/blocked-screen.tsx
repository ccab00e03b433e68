/*
 * Lists the blocked stations and lets the user add one or take one off. The list comes from the
 * engine and is not copied into the screen's state, so a change shows when the engine's list does.
 * Adding goes straight from the field to the engine, while unblocking asks for confirmation first.
 * Both run detached from the press that started them.
 */
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { parseCallsign } from '../../../core';
import { useBlocked, useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { BlockedStation } from '../../../storage';
import {
  Callsign,
  confirmDialog,
  GroupBody,
  LearnMore,
  MarkedText,
  makeStyles,
  NameEntry,
  SettingsGroup,
  SettingsPage,
  Touchable,
  useShared,
  useTheme,
} from '../../../ui';

/** The stations whose messages are refused. */
export function BlockedScreen() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // One source for the count in the heading, the choice between the empty note and the rows, and
  // the rows themselves, so the three agree.
  const { blocked } = useBlocked();
  return (
    <SettingsPage title={t('blocked.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <SettingsGroup title={t('blocked.add')} detail={t('blocked.what.detail')}>
          <GroupBody>
            <BlockField />
            <MarkedText style={type.caption}>{t('blocked.ssidNote')}</MarkedText>
          </GroupBody>
        </SettingsGroup>
        <SettingsGroup title={t('blocked.list', { count: String(blocked.length) })}>
          {blocked.length === 0 ? (
            <GroupBody>
              <Text style={type.secondary}>{t('blocked.list.none')}</Text>
            </GroupBody>
          ) : (
            blocked.map((station) => <BlockedRow key={station.callsign} station={station} />)
          )}
        </SettingsGroup>
        <LearnMore slug="messaging" placement="settings-blocked" />
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * Holds the text being typed apart from the list, so a keystroke draws this field again and not
 * the rows of blocked stations.
 */
function BlockField() {
  const t = useT();
  const block = useEngineValue((engine) => engine.block);
  const [typed, setTyped] = useState('');
  // Trimmed once for both the validity check and the call to the engine, so what was checked is
  // what gets blocked. The field itself keeps the spaces as typed.
  const callsign = typed.trim();

  // Empties the field without waiting for the engine. The callsign is a constant of this render,
  // so clearing the state first doesn't change what is passed on.
  function add() {
    setTyped('');
    detached('blocked.block', block(callsign));
  }

  return (
    <NameEntry
      label={t('blocked.add')}
      placeholder="N0CALL-9"
      value={typed}
      onChange={setTyped}
      action={t('blocked.block')}
      isValid={parseCallsign(callsign) !== null}
      onEnter={add}
    />
  );
}

/**
 * The callsign identifies the row in the list and is also what gets unblocked. The note is
 * optional: when there is one it follows the age after a dot, and otherwise an empty text takes
 * its place in the phrase.
 */
function BlockedRow({ station: { callsign, createdAt, note } }: { readonly station: BlockedStation }) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const unblock = useEngineValue((engine) => engine.unblock);

  // Waits for the dialog and calls the engine only after a yes. A failure of either rejects the
  // promise, which the press handler gives to the detached runner.
  async function askToUnblock() {
    const confirmed = await confirmDialog({
      title: t('blocked.unblock.confirm', { callsign }),
      body: t('blocked.unblock.body'),
      cancelText: t('common.cancel'),
      confirmText: t('blocked.unblock'),
    });
    if (confirmed) await unblock(callsign);
  }

  return (
    <View style={shared.groupRow}>
      <View style={shared.rowText}>
        <Callsign value={callsign} />
        <Text style={type.caption}>
          {t('blocked.since', { age: relativeAgePhrase(createdAt), note: note ? ` · ${note}` : '' })}
        </Text>
      </View>
      <Touchable
        role="button"
        aria-label={t('blocked.unblock.confirm', { callsign })}
        style={shared.miniButton}
        onPress={() => detached('blocked.unblock', askToUnblock())}
      >
        <Text style={[shared.miniButtonText, styles.unblock]}>{t('blocked.unblock')}</Text>
      </Touchable>
    </View>
  );
}

/**
 * Unblocking borrows the colour of a failed message to stand out from the shared button text.
 */
const useStyles = makeStyles(({ stateColors }) => ({
  unblock: { color: stateColors.failed },
}));

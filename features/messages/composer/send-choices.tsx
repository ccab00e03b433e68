/*
 * Draws short lines above the message box that name the addressee, the sending identity and the
 * long-message mode, each under its own condition, and nothing when no condition holds. Pressing a
 * line that can be changed opens a sheet, the pick goes to a setter in the conversation state, and
 * the new value comes back through the props. Long messages take another way: their line only
 * calls `onLongMessages`, and `LongMessagesSheet`, shown when its caller says so, writes the
 * choice for one station into the engine's config.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { withStationLongMessages } from '../../../config/message-settings';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import { ActionSheet, makeStyles, Touchable } from '../../../ui';
import type { ConversationState } from '../conversation/use-conversation';
import type { ConversationSendAs } from './use-send-as';

interface SendChoicesProps {
  readonly state: ConversationState;
  readonly sendAs: ConversationSendAs;
  readonly onLongMessages: () => void;
}

/** Above the message box: to whom and as whom a message goes, where that isn't plain. */
export function SendChoices({ state, sendAs, onLongMessages }: SendChoicesProps) {
  const styles = useStyles();
  const t = useT();
  // One state serves both sheets, so at most one is open, and null closes either.
  const [sheet, setSheet] = useState<'to' | 'as' | null>(null);
  const { conversation, targets, addressee, longMessages } = state;
  const { choices: identities, sendingAs, ownReply } = sendAs;
  const addressees = targets?.choices ?? [];
  const choosesAddressee = addressees.length > 1;
  // A lone addressee is named only where it differs from the peer: with one choice and addressee
  // Q0ABC-7 in the conversation with Q0ABC the line shows, but can't be pressed. While `targets`
  // is null no addressee is named at all.
  const namesAddressee = targets !== null && (choosesAddressee || addressee !== conversation.peer);
  const choosesIdentity = identities.length > 1 && sendingAs !== null;
  const isLong = longMessages?.long === true;
  // Repeats the conditions of the lines below. A new line needs its condition here too, or it
  // stays hidden whenever it would be the only one.
  if (!namesAddressee && !choosesIdentity && ownReply?.instead !== 'gone' && !isLong) return null;
  return (
    <View style={styles.lines}>
      {namesAddressee && (
        <Choice
          text={t('thread.sendTo', { callsign: addressee })}
          onChange={choosesAddressee ? () => setSheet('to') : undefined}
        />
      )}
      {choosesIdentity && <Choice text={t('thread.sendAs', { callsign: sendingAs })} onChange={() => setSheet('as')} />}
      {ownReply?.instead === 'gone' && <Choice text={t('thread.sendAs', { callsign: ownReply.callsign })} />}
      {isLong && <Choice text={t('thread.long.on', { callsign: addressee })} onChange={onLongMessages} />}

      <ActionSheet
        visible={sheet === 'to'}
        title={t('thread.sendTo.title')}
        actions={pickFrom(addressees, addressee, state.chooseAddressee)}
        onClose={() => setSheet(null)}
      />
      <ActionSheet
        visible={sheet === 'as'}
        title={t('thread.sendAs.title')}
        actions={pickFrom(identities, sendingAs, state.chooseSendAs)}
        onClose={() => setSheet(null)}
      />
    </View>
  );
}

/**
 * Without `onChange` the line only informs: the touch is disabled and the word that offers a
 * change is left out.
 */
function Choice({ text, onChange }: { readonly text: string; readonly onChange?: () => void }) {
  const styles = useStyles();
  const t = useT();
  return (
    <Touchable role="button" hitSlop={4} disabled={!onChange} onPress={onChange} style={styles.choice}>
      <Text style={styles.text}>
        <Text>{text}</Text>
        {onChange && <Text style={styles.change}> {t('thread.sendAs.change')}</Text>}
      </Text>
    </Touchable>
  );
}

/**
 * The tick goes into the label alone; `pick` gets the bare choice. When `current` is null nothing
 * is ticked.
 */
function pickFrom(choices: readonly string[], current: string | null, pick: (choice: string) => void) {
  return choices.map((choice) => ({ label: marked(choice, choice === current), onPress: () => pick(choice) }));
}

function marked(label: string, chosen: boolean): string {
  return chosen ? `${label} ✓` : label;
}

interface LongMessagesSheetProps {
  readonly visible: boolean;
  readonly addressee: string;
  readonly onClose: () => void;
}

/** Whether one station gets long messages whole or in parts. */
export function LongMessagesSheet({ visible, addressee, onClose }: LongMessagesSheetProps) {
  const t = useT();
  const mode = useEngineValue(({ config }) => config.longMessages);
  // Settings are looked up under the callsign in capitals. A station without an entry gives null,
  // which ticks the default option, and that option's detail then tells what the general `mode`
  // is.
  const setting = useEngineValue(({ config }) => config.longMessageStations[addressee.toUpperCase()] ?? null);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  // Here null is a choice of its own, the return to the general setting, and is reported as
  // 'default'.
  function choose(choice: 'on' | 'off' | null) {
    trackSettingChanged('long_messages_station', choice ?? 'default');
    // The new map is built from the stations handed in by the update, not from those of the last
    // render, so the entries of other stations are carried over as they are at that time.
    const change = updateConfig(({ longMessageStations }) => ({
      longMessageStations: withStationLongMessages(longMessageStations, addressee, choice),
    }));
    detached('thread.longMessageStations', change);
  }

  return (
    <ActionSheet
      visible={visible}
      title={t('thread.long.title', { callsign: addressee })}
      subtitle={t('thread.long.subtitle')}
      actions={[
        {
          label: marked(t('thread.long.option.default'), setting === null),
          detail: t(`thread.long.option.default.${mode}`),
          onPress: () => choose(null),
        },
        {
          label: marked(t('thread.long.option.on'), setting === 'on'),
          detail: t('thread.long.option.on.detail'),
          onPress: () => choose('on'),
        },
        {
          label: marked(t('thread.long.option.off'), setting === 'off'),
          detail: t('thread.long.option.off.detail'),
          onPress: () => choose('off'),
        },
      ]}
      onClose={onClose}
    />
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  lines: { paddingHorizontal: 20, paddingBottom: 6, gap: 2 },
  choice: { alignSelf: 'flex-start' },
  text: type.caption,
  change: { color: colors.brand700 },
}));

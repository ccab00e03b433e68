/*
 * Shows the packet calls that ring and hands the operator's choice to the engine. The list comes
 * straight from the engine's state, so a call stays on show for as long as the engine keeps it
 * there. Both buttons report to the parent first and only then ask the engine, so the parent can
 * react without waiting for the radio. Answering then waits for the result, while declining is
 * sent off without a follow-up.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles, Touchable, useShared, useTheme } from '../../ui';
import type { PacketCall } from '../packet-sessions/packet-session';
import { openPacketThread, useChannelName } from './use-packet-terminal';

/** Every call that rings, also those whose sheet was closed. */
export function CallingStations() {
  const shared = useShared();
  const calls = useEngineValue(({ packet }) => packet.calls);
  return calls.map((call) => (
    <View key={call.id} style={shared.block}>
      <RingingCall call={call} />
    </View>
  ));
}

interface RingingCallProps {
  readonly call: PacketCall;
  /** One of the buttons was pressed. */
  readonly onChosen?: () => void;
}

/** Who is calling, and what to do about it. */
export function RingingCall({ call, onChosen }: RingingCallProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const nameOf = useChannelName();
  // Both are taken off the packet object and called bare, so neither may depend on `this`.
  const { answer, decline } = useEngineValue(({ packet }) => packet);
  const { id, remote, channelId } = call;
  const radio = nameOf(channelId);
  // As the caller sent it: the path of the call is the way back.
  const path = call.path.toReversed().join(', ');

  // The thread opens only if the answer yields a conversation; otherwise the operator stays where
  // they are.
  async function take() {
    onChosen?.();
    const chat = await answer(id);
    if (chat) openPacketThread(chat.threadId);
  }

  function refuse() {
    onChosen?.();
    detached('packet.decline', decline(id));
  }

  // A call without a path joins to '' and gets the text that names only the radio. A path of
  // ['N1', 'N2'] is reversed and reads 'N2, N1'.
  return (
    <>
      <View>
        <Text role="heading" aria-level={2} style={type.navTitle}>
          {t('packetCall.title', { remote })}
        </Text>
        <Text style={type.secondary}>
          {path === '' ? t('packetCall.detail', { radio }) : t('packetCall.detailVia', { radio, path })}
        </Text>
      </View>
      <View style={styles.buttons}>
        <Touchable role="button" onPress={refuse} style={[shared.wideButton, styles.button]}>
          <Text style={shared.wideButtonText}>{t('packetCall.decline')}</Text>
        </Touchable>
        <Touchable
          role="button"
          onPress={() => detached('packet.answer', take())}
          style={[shared.wideButton, styles.button, styles.answer]}
        >
          <Text style={[shared.wideButtonText, styles.answerText]}>{t('packetCall.answer')}</Text>
        </Touchable>
      </View>
    </>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  buttons: { flexDirection: 'row', gap: 10, marginTop: 4 },
  button: { flex: 1 },
  answer: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  answerText: { color: colors.onBrand },
}));

/*
 * Shows the form for a new call: callsign, optional route and the choice of radio. The typed text
 * lives here, while the radio and the problem belong to the parent, which hears of each edit, pick
 * and connect through callbacks. What is shown for the radio depends on how many are connected: an
 * error for none, a plain line for one, chips for several.
 */
import { useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { ChipChoice, capitals, FieldHeading, ProblemText, SmallButton, Touchable, useShared, useTheme } from '../../ui';
import type { PacketConnectOptions } from '../packet-sessions/packet-session';
import { type DialProblem, useChannelName } from './use-packet-terminal';

interface ConnectSectionProps {
  /** The connected ones. */
  readonly radios: readonly string[];
  /**
   * One of the radios above, or null when there are none.
   */
  readonly radio: string | null;
  readonly problem: DialProblem | null;
  readonly onPickRadio: (id: string) => void;
  /**
   * Called on each change of either text field, so that the parent can clear a problem that no
   * longer fits the input.
   */
  readonly onEdit: () => void;
  readonly onConnect: (to: Pick<PacketConnectOptions, 'remote' | 'path'>) => void;
}

/** Whom to call, over which repeaters and with which radio. */
export function ConnectSection(props: ConnectSectionProps) {
  const { radios, radio, problem, onPickRadio, onEdit, onConnect } = props;
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const nameOf = useChannelName();
  const [remote, setRemote] = useState('');
  const [path, setPath] = useState('');
  // Only ever set to true: once opened, the route field stays until the form is unmounted.
  const [asksPath, setAsksPath] = useState(false);
  // The button is disabled without a radio, but submitting from the keyboard still gets here, and
  // the parent has to cope with that. The route goes out as one string, as typed.
  const connect = () => onConnect({ remote, path });
  // Yields props to spread onto a text field. The setter receives the text by way of capitals, so
  // q2bbs is dialled as Q2BBS.
  const edit = (set: (text: string) => void) =>
    capitals((text) => {
      set(text);
      onEdit();
    });

  return (
    <View style={[shared.block, styles.block]}>
      <View>
        <FieldHeading strong label={t('packetTerminal.remote')} />
        <View style={shared.inlineRow}>
          <TextInput
            value={remote}
            {...edit(setRemote)}
            aria-label={t('packetTerminal.remote')}
            placeholder={t('packetTerminal.remote.placeholder')}
            autoCorrect={false}
            returnKeyType="go"
            onSubmitEditing={connect}
            style={[shared.input, styles.field]}
          />
          <SmallButton
            label={t('packetTerminal.connect')}
            disabled={radios.length === 0}
            onPress={connect}
            style={styles.button}
          />
        </View>
      </View>
      {asksPath ? (
        <View>
          <FieldHeading label={t('packetTerminal.via')} />
          <TextInput
            value={path}
            {...edit(setPath)}
            aria-label={t('packetTerminal.via')}
            placeholder={t('packetTerminal.via.placeholder')}
            autoCorrect={false}
            autoFocus
            returnKeyType="go"
            onSubmitEditing={connect}
            style={shared.input}
          />
        </View>
      ) : (
        <Touchable role="button" hitSlop={8} onPress={() => setAsksPath(true)} style={styles.link}>
          <Text style={shared.smallButtonText}>{t('packetTerminal.addRoute')}</Text>
        </Touchable>
      )}
      {radios.length === 0 && <Text style={shared.errorText}>{t('packetTerminal.radio.none')}</Text>}
      {radios.length === 1 && (
        <Text style={type.secondary}>{t('packetTerminal.onRadio', { radio: nameOf(radios[0]!) })}</Text>
      )}
      {radios.length > 1 && (
        <ChipChoice
          label={t('packetTerminal.radio')}
          value={radio ?? ''}
          options={radios.map((id) => ({ value: id, label: nameOf(id) }))}
          onChange={onPickRadio}
        />
      )}
      <ProblemText text={problem && t(`packetTerminal.problem.${problem}`)} />
      <Text style={type.caption}>{t('packetTerminal.frequency')}</Text>
    </View>
  );
}

/**
 * The zero minWidth lets the text field shrink beside the button instead of pushing it out of the
 * row, and flex-start keeps the link from stretching over the whole width.
 */
const styles = {
  block: { marginTop: 6 },
  field: { flex: 1, minWidth: 0 },
  button: { height: 42 },
  link: { alignSelf: 'flex-start' },
} as const;

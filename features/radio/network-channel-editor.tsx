/*
 * Edits a channel that is reached over TCP: whether it transmits, its address, its protocol and
 * the settings that go with KISS. The switch and the protocol chips call update at once. The
 * address is typed into drafts first and reaches update when the edit is committed.
 */
import { Text, TextInput, View } from 'react-native';
import { useT } from '../../foundation/i18n-provider';
import { DEFAULT_KISS_TCP_PORT, formatHostPort, parseHostPort } from '../../links/channel-helpers';
import {
  ChipField,
  endEditing,
  FieldHeading,
  GroupBody,
  makeStyles,
  SettingsGroup,
  ToggleRow,
  useDraft,
  usePendingEdit,
  useShared,
  useTheme,
} from '../../ui';
import type { ChannelEditorProps } from './channel-editor';
import { KissPortRow } from './kiss-port-row';
import { readPort } from './read-port';
import { TxDelayRow } from './tx-delay-row';

/** A TNC or a tracker that is reached over TCP. */
export function NetworkChannelEditor({ channel, update }: ChannelEditorProps) {
  const t = useT();
  const { isTransmit, tcpProtocol } = channel;
  // The text protocol hides the whole second group. Within it, the delay row also needs
  // transmitting to be on.
  const speaksKiss = tcpProtocol === 'kiss';
  return (
    <>
      <SettingsGroup>
        <ToggleRow
          title={t('channel.network.transmit')}
          detail={t(isTransmit ? 'channel.network.transmit.on' : 'channel.network.transmit.off')}
          value={isTransmit}
          onChange={(on) => update({ isTransmit: on })}
        />
        <Address channel={channel} update={update} />
        <GroupBody>
          <ChipField
            label={t('channel.network.protocol')}
            info={{ placement: 'channel.network.protocol', docs: 'kiss-over-tcp' }}
            value={tcpProtocol}
            options={[
              {
                value: 'kiss',
                label: t('channel.network.protocol.kiss'),
                help: t('channel.network.protocol.kissHelp'),
              },
              {
                value: 'text',
                label: t('channel.network.protocol.text'),
                help: t('channel.network.protocol.textHelp'),
              },
            ]}
            onChange={(chosen) => update({ tcpProtocol: chosen })}
          />
        </GroupBody>
      </SettingsGroup>
      {speaksKiss && (
        <SettingsGroup>
          {isTransmit && <TxDelayRow channel={channel} update={update} />}
          <KissPortRow channel={channel} update={update} />
        </SettingsGroup>
      )}
    </>
  );
}

function Address({ channel, update }: ChannelEditorProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { tcpHost, tcpPort } = channel;
  // Host and port are drafts beside the saved values, so half-typed text never reaches the
  // channel. The caption below goes by the saved address, not by the drafts.
  const [host, typeHost] = useDraft(tcpHost);
  const [port, typePort] = useDraft(String(tcpPort));
  // Both fields share this one pending edit, so committing from either one saves host and port
  // together.
  const edit = usePendingEdit(() => {
    const typed = parseHostPort(host);
    // A port typed along with the host wins over the port field, and the default fills in when
    // neither gives one. With "tnc.local:8002" as host and 8001 in the port field, 8002 is taken.
    const address = { tcpHost: typed.host, tcpPort: typed.port ?? readPort(port) ?? DEFAULT_KISS_TCP_PORT };
    // Both fields are set to what was understood: the host loses a port typed into it, and an
    // empty port field shows the port in use.
    typeHost(address.tcpHost);
    typePort(String(address.tcpPort));
    // Leaving a field without a real change doesn't call update.
    if (address.tcpHost !== tcpHost || address.tcpPort !== tcpPort) update(address);
  });
  return (
    <GroupBody>
      <View style={styles.address}>
        <View style={styles.host}>
          <FieldHeading label={t('channel.network.host')} />
          <TextInput
            aria-label={t('channel.network.host')}
            value={host}
            placeholder="192.168.1.50"
            autoCapitalize="none"
            autoCorrect={false}
            style={shared.input}
            onChangeText={(text) => {
              typeHost(text);
              edit.edited();
            }}
            {...endEditing(edit.commit)}
          />
        </View>
        <View style={styles.port}>
          <FieldHeading label={t('channel.network.port')} />
          <TextInput
            aria-label={t('channel.network.port')}
            value={port}
            placeholder={String(DEFAULT_KISS_TCP_PORT)}
            inputMode="numeric"
            style={shared.input}
            onChangeText={(text) => {
              // Drops everything but digits, so a pasted "80 01" becomes 8001, and keeps five at
              // most, the length of the highest port, 65535.
              typePort(text.replace(/\D/g, '').slice(0, 5));
              edit.edited();
            }}
            {...endEditing(edit.commit)}
          />
        </View>
      </View>
      <Text style={type.caption}>
        {tcpHost === ''
          ? t('channel.network.default', { port: DEFAULT_KISS_TCP_PORT })
          : t('channel.network.connectingTo', { address: formatHostPort(tcpHost, tcpPort) })}
      </Text>
    </GroupBody>
  );
}

/**
 * The port has a fixed width and the host takes the rest; minWidth 0 lets the host shrink on a
 * narrow screen.
 */
const useStyles = makeStyles(() => ({
  address: { flexDirection: 'row', gap: 10 },
  host: { flex: 1, minWidth: 0 },
  port: { width: 96 },
}));

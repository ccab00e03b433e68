/*
 * Draws the settings of a channel that is reached over TCP: whether it transmits, its address and
 * its protocol. The protocol decides whether the second group appears at all, and the TX delay in
 * it also needs transmitting to be on. The address is the one part with a step in between: its two
 * fields are committed as text, and commit turns them into one host and port before anything is
 * written.
 */
import { Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { DEFAULT_KISS_TCP_PORT, parseHostPort } from '../../../links/channels/host-port';
import { ChipField, GroupBody, SettingsGroup, ToggleRow, useTheme } from '../../../ui';
import { AddressFields, type TypedAddress } from './address-fields';
import type { ChannelEditorProps } from './channel-editor';
import { KissPortRow } from './kiss-port-row';
import { readPort } from './read-port';
import { TxDelayRow } from './tx-delay-row';

/** A TNC or a tracker that is reached over TCP. */
export function NetworkChannelEditor({ channel, update }: ChannelEditorProps) {
  const t = useT();
  const { isTransmit, tcpProtocol } = channel;
  // Switching to text only hides the KISS rows; the switch itself writes nothing but the protocol.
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

/**
 * Keeps host and port together, since a host text can bring a port of its own.
 */
function Address({ channel, update }: ChannelEditorProps) {
  const { type } = useTheme();
  const t = useT();
  const { tcpHost, tcpPort } = channel;

  function commit({ host, port }: TypedAddress): TypedAddress {
    const typed = parseHostPort(host);
    // The first port found wins: the one in the host text, then the port field, then the default.
    // If the host text brings 8002 and the port field says 8001, 8002 is stored. A port field with
    // 0 or 70000 lies outside 1 to 65535, so readPort gives null and the default is taken.
    const address = { tcpHost: typed.host, tcpPort: typed.port ?? readPort(port) ?? DEFAULT_KISS_TCP_PORT };
    // Both values go out in a single update, and only if at least one differs from what is stored.
    if (address.tcpHost !== tcpHost || address.tcpPort !== tcpPort) update(address);
    // Handed back even if nothing was written, since the parsed address can differ from the typed
    // text.
    return { host: address.tcpHost, port: String(address.tcpPort) };
  }

  return (
    <GroupBody>
      <AddressFields
        stored={{ host: tcpHost, port: String(tcpPort) }}
        defaultPort={DEFAULT_KISS_TCP_PORT}
        onCommit={commit}
      />
      {tcpHost === '' && (
        <Text style={type.caption}>{t('channel.network.default', { port: DEFAULT_KISS_TCP_PORT })}</Text>
      )}
    </GroupBody>
  );
}

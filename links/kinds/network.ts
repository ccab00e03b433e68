/*
 * Links to a TNC over TCP, with KISS or text lines as the channel's protocol says. It shares the
 * TNC settings of the other kinds but replaces their parameters with its own choice, and whether
 * it may transmit is set per channel.
 */
import { t } from '../../foundation/locale/language';
import type { Channel } from '../channels/channel';
import { formatHostPort } from '../channels/host-port';
import { KissTransport } from '../kiss-transport';
import { NEARBY_RECONNECT_POLICY } from '../reconnect';
import type { StreamFactories } from '../streams/stream-factories';
import type { Transport } from '../transport';
import { type LinkKind, tncOptions, tncSettings } from './link-kind';

export const network: LinkKind<Settings> = {
  label: 'Network TNC',
  tag: 'NET',
  detail: ({ tcpHost, tcpPort }) => formatHostPort(tcpHost, tcpPort) || t('channel.describe.noHostSet'),
  problem: ({ tcpHost }) => (tcpHost === '' ? t('channel.problem.noHostSet') : null),
  settings,
  build,
};

type Settings = ReturnType<typeof settings>;

function settings(channel: Channel) {
  const { tcpHost: host, tcpPort: port, tcpProtocol: protocol, isTransmit: canTransmit, txDelay } = channel;
  // Others may share the TNC, so nothing of it is changed but what the user has set.
  const tncConfig = channel.tcpSendTncConfig ? { txDelay } : null;
  // The override must follow the spread, so that tcpSendTncConfig decides here and not
  // sendTncConfig. With a txDelay of 30 the TNC config is just { txDelay: 30 }, without the
  // defaults.
  return { address: { host, port }, protocol, canTransmit, tnc: { ...tncSettings(channel), tncConfig } };
}

function build({ address, protocol, canTransmit, tnc }: Settings, { tcp }: StreamFactories): Transport | null {
  if (address.host === '') return null;
  // A null tncConfig is left out by tncOptions altogether.
  return new KissTransport(tnc.id, () => tcp(address, 'KISS'), {
    ...tncOptions(tnc),
    kind: 'kiss-tcp',
    reconnect: NEARBY_RECONNECT_POLICY,
    framing: protocol === 'text' ? 'tnc2' : 'kiss',
    lineEnding: '\r\n',
    canTransmit,
  });
}

/*
 * Links to a TNC over classic Bluetooth, with KISS as the transport's protocol. The device's
 * address is what counts: without it the channel reports a problem and no link is built, while the
 * name serves for display, the TNC settings and radio control.
 */
import { t } from '../../foundation/locale/language';
import type { Channel } from '../channels/channel';
import { KissTransport } from '../kiss-transport';
import { withBenshiControl } from '../radios/benshi-link';
import type { StreamFactories } from '../streams/stream-factories';
import type { Transport } from '../transport';
import { type LinkKind, noteFor, tncOptions, tncSettings } from './link-kind';

export const bluetooth: LinkKind<Settings> = {
  label: 'Bluetooth TNC',
  tag: 'BT',
  detail: ({ btAddress, btName }) => (btAddress === '' ? t('channel.describe.noDevicePaired') : btName || btAddress),
  problem: ({ btAddress }) => (btAddress === '' ? t('channel.problem.noDevicePaired') : null),
  settings,
  build,
};

type Settings = ReturnType<typeof settings>;

function settings(channel: Channel) {
  const { btAddress: address, btName: name } = channel;
  return { address, name, tnc: tncSettings(channel, name) };
}

function build({ address, name, tnc }: Settings, { btClassic }: StreamFactories): Transport | null {
  if (address === '' || !btClassic) return null;
  const { id } = tnc;
  // The wrapper is inside the callback, so each stream the transport asks for gets radio control
  // of its own.
  return new KissTransport(id, () => withBenshiControl(id, name, btClassic(address, noteFor(id))), {
    ...tncOptions(tnc),
    kind: 'kiss-bt-classic',
  });
}

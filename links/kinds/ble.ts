/*
 * Links to a TNC over Bluetooth LE, speaking KISS or plain text lines as the channel's mode says.
 * The device's name matters beyond display: it decides whether TNC parameters are sent, and it
 * goes to the wrappers around the stream. Without an address or a BLE factory no link is built.
 */
import { t } from '../../foundation/locale/language';
import { advertisedCompany, looksLikeTidradio } from '../bluetooth/ble';
import { looksLikeRadtel } from '../bluetooth/ble-services';
import type { Channel } from '../channels/channel';
import { KissTransport } from '../kiss-transport';
import { withBenshiControl } from '../radios/benshi-link';
import { withLinkFacts } from '../radios/radio-identity';
import { looksLikeAilunceHa2, looksLikeBbLink } from '../radios/radio-models';
import type { StreamFactories } from '../streams/stream-factories';
import type { Transport } from '../transport';
import { type LinkKind, tncOptions, tncSettings } from './link-kind';

export const ble: LinkKind<Settings> = {
  label: 'Bluetooth LE TNC',
  tag: 'BLE',
  detail: ({ bleAddress, bleName }) =>
    bleAddress === '' ? t('channel.describe.noDeviceChosen') : bleName || bleAddress,
  problem: ({ bleAddress }) => (bleAddress === '' ? t('channel.problem.noDeviceChosen') : null),
  settings,
  build,
};

type Settings = ReturnType<typeof settings>;

function settings(channel: Channel) {
  const { bleAddress: address, bleName: name, bleMode: mode, bleLineEnding: lineEnding } = channel;
  const tnc = tncSettings(channel, name);
  // For these devices tncConfig becomes null even if the channel asks for parameters to be sent;
  // the battery query and the KISS port stay as tncSettings found them.
  return { address, name, mode, lineEnding, tnc: takesNoParameters(name) ? { ...tnc, tncConfig: null } : tnc };
}

function build({ address, name, mode, lineEnding, tnc }: Settings, streams: StreamFactories): Transport | null {
  if (address === '' || !streams.ble) return null;
  const { id } = tnc;
  const open = streams.ble;
  // Each call opens a new stream and wraps it from the inside out: radio control sits next to the
  // raw stream, and the link facts go around both.
  const createStream = () =>
    withLinkFacts(id, withBenshiControl(id, name, open(address, mode, name)), advertisedCompany);
  return new KissTransport(id, createStream, {
    ...tncOptions(tnc),
    kind: 'kiss-ble',
    framing: mode === 'text' ? 'tnc2' : 'kiss',
    lineEnding: lineEnding === 'none' ? '' : '\n',
  });
}

/** Devices whose own firmware is the TNC: KISS parameters are lost on them, or stop them altogether. */
export function takesNoParameters(name: string): boolean {
  // One match is enough, and the name is all there is to go by.
  return [looksLikeBbLink, looksLikeAilunceHa2, looksLikeTidradio, looksLikeRadtel].some((is) => is(name));
}

import type { Channel, ChannelType } from './channels/channel';
import { aprsIs } from './kinds/aprs-is';
import { audio } from './kinds/audio';
import { ble } from './kinds/ble';
import { bluetooth } from './kinds/bluetooth';
import type { LinkKind, LinkStation } from './kinds/link-kind';
import { network } from './kinds/network';
import { usb } from './kinds/usb';
import { type StreamFactories, streamFactories } from './streams/stream-factories';
import type { Transport } from './transport';

export const LINK_KINDS: Readonly<Record<ChannelType, LinkKind>> = {
  'aprs-is': aprsIs,
  bluetooth,
  ble,
  usb,
  audio,
  network,
};

/** The link of a channel, not connected yet; null while the channel can't have one. */
export function buildLink(
  channel: Channel,
  station: LinkStation,
  streams: StreamFactories = streamFactories(),
): Transport | null {
  const { settings, build } = LINK_KINDS[channel.type];
  return build(settings(channel, station), streams);
}

/** A text that changes exactly when the running link of the channel has to be built anew. */
export function linkSignature(channel: Channel, station: LinkStation): string {
  return JSON.stringify([channel.type, LINK_KINDS[channel.type].settings(channel, station)]);
}

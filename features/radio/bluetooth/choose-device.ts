import {
  type Channel,
  type ChannelPatch,
  channelById,
  channelTypeLabel,
  patchChannel,
  setChannelEnabled,
} from '../../../links/channels/channel';

/** What a channel remembers of the device that was chosen for it. */
type DeviceFields =
  | Required<Pick<ChannelPatch, 'btAddress' | 'btName'>>
  | Required<Pick<ChannelPatch, 'bleAddress' | 'bleName' | 'bleCompanyId' | 'bleService'>>
  | Required<Pick<ChannelPatch, 'usbVendorId' | 'usbProductId' | 'usbPort' | 'usbName'>>;

/**
 * Gives a channel its device and switches it on. The channel is called after the device as long as nobody has given it a
 * name of its own.
 */
export function chooseDevice(channels: readonly Channel[], id: string, device: DeviceFields): readonly Channel[] {
  const channel = channelById(channels, id);
  if (!channel) return channels;
  const [before, name] = namesOf(channel, device);
  const isNamed = channel.name !== channelTypeLabel(channel.type) && channel.name !== before;
  const patch: ChannelPatch = {
    ...device,
    // The memory is one of the radio that the channel had.
    ...(isOtherRadio(channel, device) && { benshiAprsMemory: 0 }),
    ...(!isNamed && name !== '' && { name }),
  };
  return setChannelEnabled(patchChannel(channels, id, patch), id, true);
}

function namesOf(channel: Channel, device: DeviceFields): readonly [before: string, now: string] {
  if ('btName' in device) return [channel.btName, device.btName];
  if ('bleName' in device) return [channel.bleName, device.bleName];
  return [channel.usbName, device.usbName];
}

function isOtherRadio(channel: Channel, device: DeviceFields): boolean {
  if ('btAddress' in device) return device.btAddress !== channel.btAddress;
  return 'bleAddress' in device && device.bleAddress !== channel.bleAddress;
}

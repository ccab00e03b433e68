/*
 * Turns a channel with a USB serial device into a KISS link: `settings` boils channel and station
 * down to what the link depends on, and `build` makes it from these and the platform's streams.
 * Without a chosen device there is a problem text and no link.
 */
import { t } from '../../foundation/locale/language';
import type { Channel } from '../channels/channel';
import { KissTransport } from '../kiss-transport';
import { NEARBY_RECONNECT_POLICY } from '../reconnect';
import type { StreamFactories } from '../streams/stream-factories';
import { chosenSerialDevice, usbDtrFor } from '../streams/usb-devices';
import type { Transport } from '../transport';
import { type LinkKind, type LinkStation, tncOptions, tncSettings } from './link-kind';

export const usb: LinkKind<Settings> = {
  label: 'USB TNC',
  tag: 'USB',
  detail(channel) {
    const { usbName, usbBaud } = channel;
    if (!chosenSerialDevice(channel)) return t('channel.describe.noDeviceChosen');
    return t('channel.describe.usb', { device: usbName || t('channel.describe.selectedDevice'), baud: usbBaud });
  },
  problem: (channel) => (chosenSerialDevice(channel) ? null : t('channel.problem.noDeviceChosen')),
  settings,
  build,
};

type Settings = ReturnType<typeof settings>;

function settings(channel: Channel, { usbDtrByDevice }: LinkStation) {
  const device = chosenSerialDevice(channel);
  // With no device chosen this is false, and no DTR choice is looked up.
  const dtr = device !== null && usbDtrFor(usbDtrByDevice, device);
  return { device, baud: channel.usbBaud, dtr, tnc: tncSettings(channel, channel.usbName) };
}

function build({ device, baud, dtr, tnc }: Settings, { usbSerial }: StreamFactories): Transport | null {
  if (!device || !usbSerial) return null;
  // The stream is made by a function, not handed over ready, because a reconnect needs a fresh
  // one.
  return new KissTransport(tnc.id, () => usbSerial(device, baud, dtr), {
    ...tncOptions(tnc),
    kind: 'kiss-serial',
    reconnect: NEARBY_RECONNECT_POLICY,
  });
}

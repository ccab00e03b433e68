import { isDesktop } from '../../../foundation/desktop';
import { isSupported as hasBle } from '../../../links/bluetooth/ble';
import { type ChannelType, channelTypeChoicesFor } from '../../../links/channels/channel';
import { isAvailable as hasUsbSerial } from '../../../links/streams/usb-serial';
import { appFacts } from '../../../native/app-facts';

/** The types of channel that the station can carry, in the order in which they are offered. */
export function offeredChannelTypes(): readonly ChannelType[] {
  // A browser alone reaches no sockets, sound devices or paired radios; the desktop host reaches them for its windows.
  const inHost = isDesktop();
  const choices = channelTypeChoicesFor(appFacts.platform, {
    usbSerial: hasUsbSerial(),
    ble: hasBle(),
    network: inHost,
    bluetooth: inHost,
    audio: inHost,
  });
  return choices.map(({ type }) => type);
}

/*
 * Checks that a channel takes over the fields of its device and is switched on, and that it is
 * renamed only while its name still comes from its type or from the device before. It also covers
 * what happens to the other channel of the same type and to a remembered memory.
 */
import { expect, test } from 'vitest';
import { addChannel, defaultChannel } from '../../../links/channels/channel';
import { chooseDevice } from './choose-device';

// "USB TNC 2" equals neither the type's label nor "Old cable", so it counts as a name that
// somebody gave and stays.
test.each([
  ['its type', 'USB TNC', 'Mobilinkd TNC4', 'Mobilinkd TNC4'],
  ['the device before', 'Old cable', 'Mobilinkd TNC4', 'Mobilinkd TNC4'],
  ['its type and a number', 'USB TNC 2', 'Mobilinkd TNC4', 'USB TNC 2'],
  ['its type, for a device without a name', 'USB TNC', '', 'USB TNC'],
])('a channel called after %s', (_, name, deviceName, becomes) => {
  const channel = defaultChannel('usb', { name, usbName: 'Old cable' });
  const device = { usbVendorId: 0x1209, usbProductId: 1, usbPort: '', usbName: deviceName };
  const [chosen] = chooseDevice([channel], channel.id, device);
  expect(chosen).toEqual({ ...channel, ...device, name: becomes, enabled: true });
});

test('the channel goes on instead of the other one of its type, and keeps the memory of the same radio alone', () => {
  const radio = { bleAddress: 'AA', bleName: 'UV-PRO', bleCompanyId: 76, bleService: 'kiss' } as const;
  const channels = addChannel([defaultChannel('ble', { enabled: true })], 'ble');
  const id = channels[1]!.id;
  // With 7 in each channel beforehand, the 0 at the end can only come from the changed address.
  const own = chooseDevice(channels, id, radio).map((channel) => ({ ...channel, benshiAprsMemory: 7 }));
  expect(own.map(({ enabled }) => enabled)).toEqual([false, true]);
  expect(chooseDevice(own, id, radio)[1]?.benshiAprsMemory).toBe(7);
  expect(chooseDevice(own, id, { ...radio, bleAddress: 'BB' })[1]?.benshiAprsMemory).toBe(0);
});

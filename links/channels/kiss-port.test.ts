/*
 * Checks how a typed KISS port is read and when a channel is pointed to another port.
 */
import { expect, test } from 'vitest';
import { defaultChannel } from './channel';
import { kissPortHint, parseKissPortInput } from './kiss-port';

test('a typed port is one that a TNC can have, or none', () => {
  // Blank text means port 0, while 16 is just above the highest port and gives null.
  expect([' 7 ', '07', '', '16', '100', '-1', 'x'].map(parseKissPortInput)).toEqual([7, 7, 0, null, null, null, null]);
});

test('a silent channel is told which KISS port its TNC talks on, unless another channel listens there', () => {
  const heard = { framesReceived: 0, framesOnOtherPorts: 9, otherKissPort: 1 };
  const channel = defaultChannel('network', { tcpHost: 'tnc.local' });
  // Differs from the first channel in case and spaces of the host only, so both count as the same
  // TNC.
  const sibling = defaultChannel('network', { id: 'ch-2', tcpHost: ' TNC.local', kissPort: 1, enabled: true });
  expect(kissPortHint(channel, heard, [channel])).toBe(1);
  expect(kissPortHint(channel, heard, [channel, sibling])).toBeNull();
  expect(kissPortHint(channel, heard, [channel, { ...sibling, enabled: false }])).toBe(1);
  expect(kissPortHint(channel, heard, [channel, { ...sibling, tcpPort: 8002 }])).toBe(1);
  expect(kissPortHint(channel, { ...heard, framesReceived: 1 }, [channel])).toBeNull();
  // A USB channel on port 1 hides nothing from a Bluetooth one, since only network channels can
  // share a TNC.
  const usb = defaultChannel('usb', { kissPort: 1, enabled: true });
  expect(kissPortHint(defaultChannel('bluetooth'), heard, [usb])).toBe(1);
});

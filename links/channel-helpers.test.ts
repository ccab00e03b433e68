/*
 * Pins down how typed hosts, ports and delays are read, and when a channel is pointed to another
 * KISS port. The first table shows that an unusable port leaves the typed text whole as the host,
 * except behind brackets, where the end of the host is certain and the bad port is dropped.
 */
import { expect, test } from 'vitest';
import { defaultChannel } from './channel';
import { kissPortHint, normalizeTxDelay, parseHostPort, parseKissPortInput } from './channel-helpers';

test.each([
  [' tnc.local:8001 ', 'tnc.local', 8001],
  ['tnc.local', 'tnc.local', null],
  ['tnc.local:', 'tnc.local:', null],
  ['tnc.local:0', 'tnc.local:0', null],
  ['tnc.local:99999', 'tnc.local:99999', null],
  ['fe80::1', 'fe80::1', null],
  ['[fe80::1]:8001', '[fe80::1]', 8001],
  ['[fe80::1]:70000', '[fe80::1]', null],
])('"%s" is the host %s and the port %s', (typed, host, port) => expect(parseHostPort(typed)).toEqual({ host, port }));

test('typed and stored numbers are held within what a TNC takes', () => {
  // An empty field means port 0, while 16 is one too high and "100" has too many digits.
  expect([' 7 ', '07', '', '16', '100', '-1', 'x'].map(parseKissPortInput)).toEqual([7, 7, 0, null, null, null, null]);
  // Stored text is not converted: '30' gives the default of 50, not 30.
  expect([7, 250, 34.5, '30', null].map(normalizeTxDelay)).toEqual([10, 100, 35, 50, 50]);
});

test('a silent channel is told which KISS port its TNC talks on, unless another channel listens there', () => {
  const heard = { framesReceived: 0, framesOnOtherPorts: 9, otherKissPort: 1 };
  const channel = defaultChannel('network', { tcpHost: 'tnc.local' });
  // Differs from the first host by a space and by case, and still counts as the same TNC.
  const sibling = defaultChannel('network', { id: 'ch-2', tcpHost: ' TNC.local', kissPort: 1, enabled: true });
  expect(kissPortHint(channel, heard, [channel])).toBe(1);
  expect(kissPortHint(channel, heard, [channel, sibling])).toBeNull();
  expect(kissPortHint(channel, heard, [channel, { ...sibling, enabled: false }])).toBe(1);
  expect(kissPortHint(channel, heard, [channel, { ...sibling, tcpPort: 8002 }])).toBe(1);
  expect(kissPortHint(channel, { ...heard, framesReceived: 1 }, [channel])).toBeNull();
  // Port 1 on a USB device says nothing about a Bluetooth one, so the hint stays.
  const usb = defaultChannel('usb', { kissPort: 1, enabled: true });
  expect(kissPortHint(defaultChannel('bluetooth'), heard, [usb])).toBe(1);
});

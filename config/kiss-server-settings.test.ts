import { expect, test } from 'vitest';
import { defaultChannel } from '../links/channels/channel';
import { asKissServerPort, DEFAULT_KISS_SERVER, kissServerBlocker, normalizeKissServer } from './kiss-server-settings';

const on = defaultChannel('network', { id: 'on', enabled: true });
const off = defaultChannel('usb', { id: 'off' });

test('a port is a whole number in range, typed or stored', () => {
  expect([' 9000 ', 1024, 65535].map(asKissServerPort)).toEqual([9000, 1024, 65535]);
  const refused = [1023, 65536, 8001.5, -1, '123456', '0x1F90', '', null, [8001]];
  expect(refused.filter((value) => asKissServerPort(value) !== null)).toEqual([]);
});

test('stored settings', () => {
  const stored = { enabled: true, port: '9000', reach: 'NETWORK', channels: ['off', 'gone', 'off'], extra: 1 };
  const settings = { enabled: true, port: 9000, reach: 'device', channels: ['off'], transmit: true };
  expect(normalizeKissServer(stored, [on, off])).toEqual(settings);
  expect(normalizeKissServer([], [on])).toBe(DEFAULT_KISS_SERVER);
});

test.each([
  ['everything off', {}, [off], 'no-channel'],
  ['the chosen channels gone', { channels: ['gone'] }, [on], 'channels-gone'],
  ['the chosen channels off', { channels: ['off'] }, [on, off], 'channels-off'],
  ['nothing that transmits', {}, [{ ...on, isTransmit: false }], 'receive-only'],
  ['programs that only listen', { transmit: false }, [{ ...on, isTransmit: false }], null],
])('with %s: %s', (_, settings, channels, blocker) =>
  expect(kissServerBlocker({ ...DEFAULT_KISS_SERVER, ...settings }, channels)).toBe(blocker),
);

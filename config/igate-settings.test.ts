import { expect, test } from 'vitest';
import { defaultChannel } from '../links/channels/channel';
import {
  DEFAULT_IGATE,
  igateBlocker,
  igateFilterCallsigns,
  igateRfChannel,
  normalizeIgate,
  reviewRoster,
} from './igate-settings';

const server = defaultChannel('aprs-is', { id: 'server', enabled: true });
const spare = defaultChannel('aprs-is', { id: 'spare' });
const listener = defaultChannel('usb', { id: 'listener', enabled: true, isTransmit: false });
const radio = defaultChannel('network', { id: 'radio', enabled: true });

test('stored settings', () => {
  const stored = { toInternet: 1, toRf: true, isChannelId: 'gone', txPath: ['WIDE1-1', 7], roster: 'N0CALL', extra: 1 };
  expect(normalizeIgate(stored)).toEqual({ ...DEFAULT_IGATE, toRf: true, isChannelId: 'gone', txPath: ['WIDE1-1'] });
  expect(normalizeIgate([])).toBe(DEFAULT_IGATE);
});

test.each([
  ['no-callsign', {}, [], ' '],
  ['no-internet-channel', {}, [spare, radio], 'N0CALL'],
  ['internet-channel-off', { isChannelId: 'spare' }, [server, spare], 'N0CALL'],
  ['internet-receive-only', {}, [{ ...server, isTransmit: false }], 'N0CALL'],
  [null, {}, [server], 'N0CALL'],
  ['no-rf-channel', { toRf: true }, [server], 'N0CALL'],
  ['rf-channel-off', { toRf: true, rfChannelId: 'gone' }, [server, radio], 'N0CALL'],
  ['rf-receive-only', { toRf: true }, [server, listener], 'N0CALL'],
  [null, { toRf: true }, [server, listener, radio], 'N0CALL'],
])('what stands in its way: %s', (blocker, settings, channels, callsign) =>
  expect(igateBlocker({ ...DEFAULT_IGATE, ...settings }, channels, callsign)).toBe(blocker),
);

test('transmits on the radio that can, or on the one that was chosen', () => {
  const channels = [server, listener, radio];
  expect(igateRfChannel(DEFAULT_IGATE, channels)).toBe(radio);
  expect(igateRfChannel({ ...DEFAULT_IGATE, rfChannelId: 'listener' }, channels)).toBe(listener);
});

test('the roster is stored as it was understood, and its calls are asked of the server', () => {
  const { text, rejected } = reviewRoster(['n0call-9', ' N0CALL-*', 'N1XYZ-7', 'N*']);
  expect(text).toEqual(['N0CALL-*', 'N1XYZ-7']);
  expect(rejected).toEqual([{ text: 'N*', reason: 'wildcard-not-ssid' }]);
  const settings = { ...DEFAULT_IGATE, positions: true, roster: text };
  expect(igateFilterCallsigns(settings)).toEqual([]);
  expect(igateFilterCallsigns({ ...settings, toInternet: true })).toEqual(['N0CALL*', 'N1XYZ-7']);
});

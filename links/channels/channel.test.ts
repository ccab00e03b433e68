/*
 * Covers edits of the channel list and the texts derived from a channel: its description, its
 * problem and its APRS-IS filter. In the list tests, summary reduces a result to the id, name and
 * enabled state of every channel, so that a side effect on a neighbouring channel shows as well.
 */
import { describe, expect, test } from 'vitest';
import { resolveChannelFilter } from '../aprs-is/aprs-is-filter';
import {
  addChannel,
  type Channel,
  channelProblem,
  defaultChannel,
  describeChannel,
  setChannelEnabled,
  setChannelType,
} from './channel';

describe('the channel list', () => {
  const list = [
    defaultChannel('usb', { id: 'ch-2', enabled: true }),
    defaultChannel('bluetooth', { id: 'ch-3', enabled: true, name: 'Shack' }),
    defaultChannel('network', { id: 'kiss-tcp', enabled: true }),
  ];
  const summary = (channels: readonly Channel[]) => channels.map(({ id, name, enabled }) => `${id} ${name} ${enabled}`);

  test('gives a new channel a free id and a name of its own', () => {
    const [added] = addChannel(list, 'network').slice(-1);
    expect(added).toMatchObject({ id: 'ch-4', name: 'Network TNC 2', enabled: false });
    // Both lists give ch-4: with two channels, the count plus one would be ch-3, which is in use.
    expect(addChannel([...list.slice(0, 2)], 'ble').at(-1)?.id).toBe('ch-4');
  });

  test('changes a type and keeps the rest, and one link of each exclusive type runs', () => {
    const changed = setChannelType(list, 'ch-3', 'usb');
    expect(summary(changed)).toEqual(['ch-2 USB TNC false', 'ch-3 Shack true', 'kiss-tcp Network TNC true']);
    expect(summary(setChannelType(changed, 'ch-2', 'ble'))[0]).toBe('ch-2 Bluetooth LE TNC false');
    // USB allows one running link, so switching ch-2 on switches ch-3 off; the network channel
    // isn't touched.
    expect(summary(setChannelEnabled(changed, 'ch-2', true))).toEqual([
      'ch-2 USB TNC true',
      'ch-3 Shack false',
      'kiss-tcp Network TNC true',
    ]);
  });
});

test('a channel says in words what it is, and what it lacks', () => {
  const described: [Channel, string, string | null][] = [
    [
      defaultChannel('aprs-is', { isHost: 'is.example', isTransmit: false }),
      'APRS-IS · is.example:14580 · receive only',
      'MYCALL is a placeholder. Set your own callsign.',
    ],
    [defaultChannel('bluetooth'), 'Bluetooth TNC · no device paired', 'No device paired'],
    [defaultChannel('ble', { bleAddress: '00:11' }), 'Bluetooth LE TNC · 00:11', null],
    [defaultChannel('usb', { usbVendorId: 1 }), 'USB TNC · selected device · 9600 baud', null],
    [defaultChannel('network', { tcpHost: 'tnc.local' }), 'Network TNC · tnc.local:8001', null],
    [defaultChannel('audio', { audioPttMode: 'cm108' }), 'Audio modem · AFSK 1200 · CM108 PTT', null],
    [defaultChannel('audio', { audioModemMode: 'hf300' }), 'Audio modem · HF 300 · VOX', null],
  ];
  for (const [channel, line, problem] of described) {
    expect(describeChannel(channel)).toBe(line);
    // Each row gets the same callsign, a placeholder in small letters and with a suffix, but only
    // the APRS-IS channel complains of it.
    expect(channelProblem(channel, { callsign: 'mycall-7' })).toBe(problem);
  }
});

test('a channel without a filter of its own asks for the surroundings', () => {
  const channel = defaultChannel('aprs-is', { isRangeKm: 40 });
  // Without a place the range of 40 isn't used and m/150 stands in for it; with one, as below, 40
  // becomes the last part of r/, after latitude and longitude.
  expect(resolveChannelFilter(channel, 'N1CALL')).toBe('b/N1CALL* m/150');
  const place = { latitude: 51.5, longitude: 0 };
  expect(resolveChannelFilter(channel, 'N1CALL', place)).toBe('b/N1CALL* r/51.5000/0.0000/40');
  expect(resolveChannelFilter({ ...channel, isFilter: ' t/m ' }, 'N1CALL', place)).toBe('t/m');
});

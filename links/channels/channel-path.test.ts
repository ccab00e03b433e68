/*
 * Checks how channels rewrite the path of outgoing frames and how links are named on packet lines.
 * Text runs through parseChannelPathText into a channel's customPath; channelLinkPath then turns
 * that into hops, or answers null, shown here as 'its own'.
 */
import { expect, test } from 'vitest';
import { formatCallsign } from '../../core';
import { frameOf } from '../../test/frame-of';
import { defaultChannel } from './channel';
import { channelLinkPath, channelNameFor, channelTagFor, channelTagsFor, parseChannelPathText } from './channel-path';

test('a channel replaces the path of what goes out on it, but not on the way to the space station', () => {
  const customPath = parseChannelPathText(' wide1-1, wide2-1\nDIGI* no/call');
  const channels = [
    defaultChannel('usb', { id: 'none', pathMode: 'none' }),
    defaultChannel('audio', { id: 'custom', pathMode: 'custom', customPath }),
    defaultChannel('ble', { id: 'station' }),
    defaultChannel('aprs-is', { id: 'is', pathMode: 'none' }),
  ];
  const pathOn = (id: string, packet = 'N1CALL>APRS,WIDE2-2:>here') =>
    channelLinkPath(channels, id, frameOf(packet).path)?.map((hop) => formatCallsign(hop)) ?? 'its own';
  // Splitting leaves DIGI* and NO/CALL in the custom path; channelLinkPath drops them, one as
  // already used, the other as no callsign.
  expect(['none', 'custom', 'station', 'is', 'gone'].map((id) => pathOn(id))).toEqual([
    [],
    ['WIDE1-1', 'WIDE2-1'],
    'its own',
    'its own',
    'its own',
  ]);
  expect(pathOn('none', 'N1CALL>APRS,ARISS:>up there')).toBe('its own');
});

test('packets are tagged by the type of their channel, or by its name where there are several', () => {
  const channels = [
    defaultChannel('bluetooth', { id: 'a', name: 'Mobilinkd TNC4' }),
    defaultChannel('bluetooth', { id: 'b', name: 'TH-D75' }),
    defaultChannel('network', { id: 'c', name: 'Direwolf' }),
    defaultChannel('usb', { id: 'd', name: '無線' }),
    defaultChannel('usb', { id: 'e', name: 'USB TNC' }),
  ];
  const tags = ['a', 'b', 'c', 'd', 'ch-12', 'replay-file', '-'].map((id) => channelTagFor(channels, id));
  // TH-D75 loses its hyphen and is cut to THD7, while 無線 has no Latin letters or digits to keep
  // and falls back to USB.
  expect(tags).toEqual(['MOBI', 'THD7', 'NET', 'USB', 'CH1', 'FILE', '?']);
  // Both d and usb-tnc give USB, which is shown once.
  expect(channelTagsFor(channels, { transportId: 'a', sentVia: ['d', 'usb-tnc', 'a'] })).toBe('USB MOBI');
  expect(['b', 'replay-file', 'ch-12'].map((id) => channelNameFor(channels, id))).toEqual([
    'TH-D75',
    'Capture file',
    'ch-12',
  ]);
});

/*
 * Runs the channel's page against a configured station and checks both what the page shows and
 * what ends up in the configuration. Most tests type into a field, end the edit by blur or by
 * leaving the page, and then read the stored channel. The number of saves is checked too where an
 * edit must not save at all. Link states are fed in by hand, so that the status texts can be
 * tested.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { type Channel, defaultChannel } from '../../../links/channels/channel';
import { type ConfiguredStation, showConfigured } from '../../../test/configured-station';
import { linkRow } from '../../../test/link-row';
import { place } from '../../../test/screen-router';
import { press } from '../../../test/use-screen';
import { ChannelScreen } from './channel-screen';

/**
 * The route's id has to be set before rendering, since the page learns from it which channel to
 * show. That channel goes first in the list, which the helper below relies on.
 */
function openChannel(channel: Channel, ...others: readonly Channel[]): ConfiguredStation {
  place.params = { id: channel.id };
  return showConfigured(<ChannelScreen />, { channels: [channel, ...others] });
}

/**
 * Reads the configuration anew at each call, so it has to be called after the edit and not kept
 * from before.
 */
const stored = (station: ConfiguredStation) => station.config().channels[0]!;
const box = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
const type = (name: string, text: string) => fireEvent.change(box(name), { target: { value: text } });
/**
 * The asynchronous act lets the save that the blur sets off settle before the test goes on.
 */
const end = (name: string) => act(async () => fireEvent.blur(box(name)));

test('a name is saved without the blanks around it, also by leaving the page; blanks alone are none', async () => {
  const station = openChannel(defaultChannel('network', { name: 'Shack' }));
  type('Name', '   ');
  await end('Name');
  expect(box('Name').value).toBe('Shack');
  // A second blur with nothing typed since must not save either, so the count stays at 0 for both.
  await end('Name');
  expect(station.saves()).toBe(0);

  type('Name', ' Hilltop ');
  // No blur comes before this: leaving the page has to save the pending name by itself, and only
  // once.
  await station.leave();
  expect(stored(station).name).toBe('Hilltop');
  expect(station.saves()).toBe(1);
});

test('what is typed gives way to a name that was set elsewhere', async () => {
  const station = openChannel(defaultChannel('network', { name: 'Shack' }));
  type('Name', 'Hill');
  // "Hill" is still pending when the other name arrives. If the draft weren't dropped here,
  // leaving the page would write it over the newer name.
  await station.change({ channels: [defaultChannel('network', { name: 'Mobilinkd TNC4' })] });
  expect(box('Name').value).toBe('Mobilinkd TNC4');
  await station.leave();
  expect(stored(station).name).toBe('Mobilinkd TNC4');
});

test('switching on tells beforehand which channel it switches off', async () => {
  const radio = { type: 'audio', id: 'ch-2', name: 'Handheld', enabled: true } as const;
  const station = openChannel(defaultChannel('audio', { name: 'Base' }), defaultChannel('audio', radio));
  screen.getByText('Switching on turns off Handheld: one Audio modem link at a time');
  await press('Off', 'switch');
  // In the order of the list: Base, which was just switched on, and then Handheld, which had to
  // give way.
  expect(station.config().channels.map(({ enabled }) => enabled)).toEqual([true, false]);
});

test('a channel with a problem can be switched off and not on', async () => {
  const station = openChannel(defaultChannel('network', { enabled: true }));
  screen.getByText('No host set');
  // The switch is called after its present state, so this press switches the channel off. The next
  // one tries to switch it on again, which must do nothing while the host is missing.
  await press('On', 'switch');
  await press('Off', 'switch');
  expect(stored(station).enabled).toBe(false);
});

test('a channel that is on says whether it is connected, and what keeps it from that', async () => {
  const channel = defaultChannel('network', { enabled: true, tcpHost: 'tnc.local' });
  const station = openChannel(channel);
  // Before any state of the link has been reported, a channel that is on and has a host counts as
  // connecting.
  screen.getByText('CONNECTING');
  await station.showLinks([linkRow({ id: channel.id, state: 'error', error: 'nothing listens at tnc.local:8001' })]);
  screen.getByText('ERROR · nothing listens at tnc.local:8001');
  await station.showLinks([linkRow({ id: channel.id, state: 'connected', error: null })]);
  screen.getByText('This channel is part of the transport set · CONNECTED');
});

// A port behind the host wins over the port field, so 8100 is stored and not 9000. An empty port
// and 70000, which is too high, both end as 8001. Port 0 isn't split off, so "tnc.local:0" stays
// whole as the host, and the colons of an IPv6 address aren't taken for the start of a port.
test.each([
  ['10.0.0.5:8100', '9000', '10.0.0.5', 8100],
  ['tnc.local', '', 'tnc.local', 8001],
  ['tnc.local:0', '70000', 'tnc.local:0', 8001],
  ['[fe80::1]', '8002', '[fe80::1]', 8002],
  ['fe80::1', '8002', 'fe80::1', 8002],
])('the address "%s" with the port "%s"', async (host, port, tcpHost, tcpPort) => {
  const station = openChannel(defaultChannel('network'));
  type('Host', host);
  type('Port', port);
  await end('Port');
  expect(stored(station)).toMatchObject({ tcpHost, tcpPort });
  expect([box('Host').value, box('Port').value]).toEqual([tcpHost, String(tcpPort)]);
});

test('a KISS port is a number up to 15; another one that the TNC talks on is pointed out', async () => {
  const station = openChannel(defaultChannel('network', { tcpHost: 'tnc.local' }));
  type('KISS port', 'x16');
  await end('KISS port');
  screen.getByText('Enter a number from 0 to 15.');
  expect(station.saves()).toBe(0);
  type('KISS port', '07');
  await end('KISS port');
  expect(stored(station).kissPort).toBe(7);

  // The stored KISS port is 7 by now, so frames on port 1 are ones that this channel doesn't hear.
  await station.showLinks([linkRow({ id: stored(station).id, framesOnOtherPorts: 3, otherKissPort: 1 })]);
  screen.getByText('This TNC is sending on KISS port 1. Set KISS port to 1 to hear it.');
});

test('a path is taken as people type it', async () => {
  const station = openChannel(defaultChannel('network', { pathMode: 'custom' }));
  screen.getByText('Sends no path. Only stations that hear this radio directly copy it.');
  // Small letters, a double blank and a comma at the end all have to disappear, in the stored hops
  // as well as in the field.
  type('Path on this channel', 'wide1-1  wide2-1,');
  await end('Path on this channel');
  expect(stored(station).customPath).toEqual(['WIDE1-1', 'WIDE2-1']);
  expect(box('Path on this channel').value).toBe('WIDE1-1, WIDE2-1');
});

test('a server of one’s own is remembered while a region is chosen, and never saved over it', async () => {
  const station = openChannel(defaultChannel('aprs-is'));
  // No server is remembered yet, so this only opens the fields over the region's host and saves
  // nothing.
  await press('Custom server', 'radio');
  expect(box('Host').value).toBe(stored(station).isHost);
  expect(station.saves()).toBe(0);
  type('Host', ' is.club.example ');
  await end('Host');
  type('Port', '14579x');
  await end('Port');
  expect(stored(station)).toMatchObject({ isHost: 'is.club.example', isCustomHost: 'is.club.example', isPort: 14579 });
  type('Host', 'is.club.example:20152');
  await end('Host');
  expect([box('Host').value, box('Port').value]).toEqual(['is.club.example', '20152']);
  // Sets the port back, since choosing a region keeps it and the text checked below names 14579.
  type('Port', '14579');
  await end('Port');

  // On a phone the field keeps the focus, so nothing has ended the edit.
  type('Host', 'half-typed');
  // Choosing the region has to drop "half-typed": it must neither replace the region's host nor
  // become the remembered server.
  await press('Europe & Africa', 'radio');
  screen.getByText(/^Europe & Africa: .*:14579, the Tier 2 rotate for that region\.$/);
  await press('Custom server', 'radio');
  expect(stored(station).isHost).toBe('is.club.example');
  // Typing the host of a region by hand selects that region and isn't remembered as a server of
  // one's own, so the custom choice still leads back to is.club.example.
  type('Host', 'euro.aprs2.net');
  await end('Host');
  screen.getByText(/^Europe & Africa: /);
  await press('Custom server', 'radio');
  await station.leave();
  expect(stored(station).isHost).toBe('is.club.example');
});

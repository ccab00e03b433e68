/*
 * Checks when choosing a device in the browser's chooser also makes the channel's link dial again.
 * The chooser is a stubbed promise that the test settles itself, so the link's state can change
 * between the press and the choice.
 */
import { act } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { defaultChannel } from '../../../links/channels/channel';
import type { TransportState } from '../../../links/transport';
import { showConfigured } from '../../../test/configured-station';
import { linkRow } from '../../../test/link-row';
import { press } from '../../../test/use-screen';
import { BleDevicePicker } from './ble-device-picker';

afterEach(() => vi.unstubAllGlobals());

// The columns are the title, the link's state by the time the choice is made, the address stored
// before, and the channels expected to be dialled. The chosen device is 'a1' in each row.
test.each<[string, TransportState, string, readonly string[]]>([
  ['again is dialled at once', 'reconnecting', 'a1', ['ble-tnc']],
  ['again while it comes back by itself is left alone', 'connected', 'a1', []],
  ['in place of another one waits for its own link', 'reconnecting', 'b2', []],
])('a device that is chosen %s', async (_, state, before, dialled) => {
  // The promise's executor runs at once, so this is assigned before anything reads it, which the
  // compiler can't see.
  let choose!: (device: { id: string; name: string }) => void;
  const chosen = new Promise((resolve) => {
    choose = resolve;
  });
  vi.stubGlobal('navigator', { bluetooth: { requestDevice: () => chosen } });
  const channel = defaultChannel('ble', { enabled: true, bleAddress: before });
  const reconnect = vi.fn(async () => {});
  const station = showConfigured(<BleDevicePicker channel={channel} />, { channels: [channel] }, { reconnect });
  // The link is down when the button is pressed and takes the row's state only while the chooser
  // is open. A picker that kept the state from the press would fail the 'connected' row.
  await station.showLinks([linkRow({ id: channel.id, state: 'reconnecting' })]);
  await press('CHOOSE A DEVICE');
  await station.showLinks([linkRow({ id: channel.id, state })]);
  await act(async () => choose({ id: 'a1', name: 'TNC4' }));
  expect(station.config().channels[0]?.bleAddress).toBe('a1');
  // Flattening the calls gives the channel ids in order, and an empty list when nothing was
  // dialled.
  expect(reconnect.mock.calls.flat()).toEqual(dialled);
});

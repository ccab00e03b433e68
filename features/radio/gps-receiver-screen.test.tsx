/*
 * Drives the GPS page by its visible roles and texts, with a published snapshot in place of a
 * running receiver. The helper open renders the page and records each setting chosen there, and
 * publishes it back so that the page shows its own choice. Tests press ports, type a gpsd address
 * or push a new status, then compare the recorded settings or the wording.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Published } from '../../seam/service';
import { showConfigured } from '../../test/configured-station';
import {
  type DesktopGpsSetting,
  type GpsReceiverSnapshot,
  type GpsReceiverStatus,
  NO_DESKTOP_GPS,
} from '../location/gps/gps-setting';
import { GpsReceiverScreen } from './gps-receiver-screen';

/**
 * The product of COM3 is a single space: its label is expected to be "COM3 · FTDI", so a blank
 * product adds no part of its own.
 */
const PORTS = [
  { port: 'COM3', kind: 'usb', manufacturer: 'FTDI', product: ' ' },
  { port: 'COM7', kind: 'bluetooth', btAddress: '00:11:22:AA:BB:CC', btName: 'BT-359' },
];

beforeEach(() => {
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'windows' });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

/** Shows the page of a computer with these ports. Answers what is chosen there. */
async function open(setting: Partial<DesktopGpsSetting>, status: GpsReceiverStatus = { kind: 'off' }) {
  const chosen: DesktopGpsSetting[] = [];
  const receiver = new Published<GpsReceiverSnapshot | null>({ setting: { ...NO_DESKTOP_GPS, ...setting }, status });
  // The choice goes back into the snapshot because the page keeps no copy of the setting; without
  // this the old port would stay marked.
  const choose = async (next: DesktopGpsSetting) => {
    chosen.push(next);
    receiver.set({ setting: next, status });
  };
  const station = showConfigured(
    <GpsReceiverScreen />,
    { units: 'metric' },
    {},
    {
      gps: { receiver, choose, listPorts: async () => PORTS },
    },
  );
  // Lets the promise of listPorts settle, so that the rows are there before the first press.
  await act(async () => {});
  // Replaces the status alone, so the port chosen so far stays.
  const show = (next: GpsReceiverStatus) => act(async () => receiver.update((shown) => ({ ...shown!, status: next })));
  return { chosen, station, show };
}

const port = (name: string | RegExp) => screen.getByRole('radio', { name });
const press = (name: string | RegExp) => act(async () => fireEvent.click(port(name)));

test('a receiver is chosen among the ports, and one that was unplugged stays in sight', async () => {
  const { chosen } = await open({ port: 'COM4', baud: 4800 });
  screen.getByRole('radio', { name: 'COM4 (not connected)', checked: true });
  await press('COM3 · FTDI');
  // Pressing the port already in use saves nothing, so four presses leave three settings.
  await press('COM3 · FTDI');
  await press('COM7 · Bluetooth · BT-359');
  await press('9600');
  expect(chosen).toEqual([
    { port: 'COM3', btAddress: null, baud: 4800 },
    { port: 'COM7', btAddress: '00:11:22:AA:BB:CC', baud: 4800 },
    { port: 'COM7', btAddress: '00:11:22:AA:BB:CC', baud: 9600 },
  ]);
  expect(screen.queryByText(/not connected/)).toBeNull();
});

test('a gpsd is typed in, and saved when it is an address', async () => {
  const { chosen, station } = await open({});
  await press('On the network (gpsd)');
  const type = (name: string, value: string) =>
    act(async () => {
      const field = screen.getByRole('textbox', { name });
      fireEvent.change(field, { target: { value } });
      fireEvent.blur(field);
    });
  // The letters are dropped, which leaves 2948. Nothing is saved yet, because the host is still
  // empty.
  await type('Port', '29a48b');
  // A host with a space is no address, so the list stays empty after this blur too.
  await type('Host', 'my shack');
  expect(chosen).toEqual([]);
  await type('Host', 'shack.local');
  expect(chosen).toEqual([{ port: 'gpsd:shack.local:2948', btAddress: null, baud: 'auto' }]);
  expect(screen.queryByRole('radio', { name: '9600' })).toBeNull();
  // There is no blur here: leaving the page has to commit what was typed. The port written behind
  // the brackets, 3000, wins over the 2948 in the other field.
  fireEvent.change(screen.getByRole('textbox', { name: 'Host' }), { target: { value: '[fe80::1]:3000' } });
  await station.leave();
  expect(chosen.at(-1)?.port).toBe('gpsd:fe80::1:3000');
});

const FIX = { kind: 'fix', port: 'COM3', satellites: 9, hdop: 2.44, fixMode: '2d', accuracyM: 12 } as const;

test.each<[GpsReceiverStatus, ...string[]]>([
  [{ kind: 'connecting', port: 'gpsd:192.0.2.10:2947' }, 'Connecting to 192.0.2.10:2947…'],
  [
    { kind: 'unavailable', port: 'garmin:2', error: 'It is in use.' },
    'Cannot open Garmin USB 2. Trying again.',
    'It is in use.',
  ],
  [{ ...FIX, satellites: 1, accuracyM: null, fixMode: null, accuracyMeasured: false }, 'Fix from COM3, 1 satellite'],
  [
    { ...FIX, accuracyMeasured: false },
    'Fix from COM3, 9 satellites',
    '2D fix, no altitude · about ±12 m. Estimated from HDOP 2.4: this receiver does not send its own error estimate.',
  ],
  [{ ...FIX, accuracyMeasured: true }, '2D fix, no altitude · ±12 m. The receiver’s own estimate of its error.'],
])('%o reads "%s"', async (status, ...texts) => {
  await open({ port: 'COM3' }, status);
  for (const text of texts) screen.getByText(text);
});

test('why a port can’t be opened stays while it is tried again, so that the ports below keep their places', async () => {
  const { show } = await open({ port: 'COM3' }, { kind: 'unavailable', port: 'COM3', error: 'It is in use.' });
  await show({ kind: 'connecting', port: 'COM3' });
  screen.getByText('It is in use.');
  // COM7 is not the port that failed, so the reason kept for COM3 must go.
  await show({ kind: 'connecting', port: 'COM7' });
  expect(screen.queryByText('It is in use.')).toBeNull();
});

import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { ax25ToFrame, type KissFrame } from '../../core';
import { createBleStream } from '../../links/ble';
import { desktopBle } from '../../links/desktop-ble';
import { listLinuxBluetooth } from '../../links/desktop-serial';
import { KissTransport } from '../../links/kiss-transport';
import type { BleDevice } from '../../native/link-modules/api';
import { HAS_DBUS } from '../../test/dbus-daemon';
import { FakeBlueZ } from '../../test/fake-bluez';
import { frameOf } from '../../test/frame-of';
import { lendHostCommands } from '../../test/host-bridge';
import { QUICK_RECONNECT } from '../../test/transport-contract';
import { bleCommands } from './ble';
import { osCommands } from './os';

const HEARD = 'M0ABC-9>APRS,WIDE1-1:>over here';
const SENT = 'N1CALL-5>APRS:>and here, in more than one piece';
const ADDRESS = 'AA:BB:CC:DD:EE:FF';

describe.skipIf(!HAS_DBUS || process.platform !== 'linux')('Bluetooth LE, where there is a D-Bus', () => {
  const bluez = new FakeBlueZ();
  let takeBack: () => Promise<void>;
  beforeAll(async () => {
    await bluez.start();
    takeBack = lendHostCommands(bleCommands, osCommands);
  });
  afterAll(async () => {
    await takeBack();
    await bluez.stop();
  });
  beforeEach(() => {
    bluez.isPowered = true;
  });

  test('a scan tells what is near, and why there is none', async () => {
    const heard: BleDevice[] = [];
    const listening = desktopBle.addListener('onDevice', (device) => heard.push(device));
    bluez.isPowered = false;
    await expect(desktopBle.startScan()).rejects.toThrow('Bluetooth is switched off.');
    bluez.isPowered = true;
    await desktopBle.startScan();
    const device = {
      address: ADDRESS,
      name: 'TNC4 Mobilinkd',
      rssi: -60,
      hasKiss: true,
      offers: 'kiss',
      companyId: 76,
    };
    await vi.waitFor(() => expect(heard).toEqual([device]));
    await desktopBle.stopScan();
    listening.remove();
  });

  test('a paired radio without a serial port is listed, so that it can get one', async () => {
    const { unbound, supported } = await listLinuxBluetooth();
    expect([unbound, supported]).toEqual([[{ btAddress: '00:11:22:33:44:55', btName: 'TH-D75' }], true]);
  });

  test('a TNC is heard, gets packets in pieces that it can take, and is found again when it was out of reach', async () => {
    const link = new KissTransport('ble', () => createBleStream(ADDRESS, 'auto', 'TNC4', desktopBle), {
      reconnect: QUICK_RECONNECT,
    });
    const heard: string[] = [];
    const states: string[] = [];
    link.onFrame((frame) => heard.push(frame.raw));
    link.onStateChange((state) => states.push(state));
    await link.connect();
    expect(link.state).toBe('connected');
    bluez.hear(frameOf(HEARD));
    await vi.waitFor(() => expect(heard).toEqual([HEARD]));
    await link.send(frameOf(SENT));
    await vi.waitFor(() => expect(bluez.frames.map(packetOf)).toEqual([SENT]));
    expect(Math.max(...bluez.pieces)).toBe(20);

    bluez.drop();
    await vi.waitFor(() => expect(states.slice(2)).toEqual(['error', 'reconnecting', 'connected']));
    bluez.hear(frameOf(HEARD));
    await vi.waitFor(() => expect(heard).toEqual([HEARD, HEARD]));
    await link.close();
    expect(bluez.isConnected).toBe(false);
  });
});

function packetOf({ data }: KissFrame): string | null {
  const frame = ax25ToFrame(data);
  return frame.ok ? frame.value.raw : null;
}

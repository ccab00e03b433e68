/*
 * Runs the whole way from a KISS link or a raw stream, through the host commands for Bluetooth LE,
 * down to a fake of the system's Bluetooth. The same tests run over several such systems, each of
 * which gives a fake to steer and the commands that work on it. Two further tests cover what
 * breaks beneath a link: a TNC that takes nothing, a bus that falls and a process that dies. The
 * tests of one system share its fake, so they set power and counters themselves before they rely
 * on them.
 */
import { existsSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { build } from 'esbuild';
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { ax25ToFrame, type KissFrame } from '../../core';
import { createBleStream } from '../../links/bluetooth/ble';
import { desktopBle } from '../../links/bluetooth/desktop-ble';
import { KissTransport } from '../../links/kiss-transport';
import type { BleDevice } from '../../native/link-modules/api';
import { FOR_NODE } from '../../scripts/build.mjs';
import { HAS_DBUS } from '../../test/dbus-daemon';
import { FakeBlueZ } from '../../test/fake-bluez';
import { FakeWinRt } from '../../test/fake-winrt';
import { frameOf } from '../../test/frame-of';
import { lendHostCommands } from '../../test/host-bridge';
import { QUICK_RECONNECT } from '../../test/transport-contract';
import { BlueZ } from '../bluetooth/bluez';
import { Noble } from '../bluetooth/noble';
import type { EmitEvent } from '../command';
import { bleCommands, bleInOwnProcess } from './ble';

const HEARD = 'M0ABC-9>APRS,WIDE1-1:>over here';
/**
 * As AX.25 this takes 14 bytes of addresses, 2 of control and protocol and 33 of text: 49 bytes,
 * so at least three pieces of 20.
 */
const SENT = 'N1CALL-5>APRS:>and here, in more than one piece';
const ADDRESS = 'AA:BB:CC:DD:EE:FF';

const PROGRAM = 'build/tests/ble-process.mjs';

/** On Linux it is installed for these tests alone. */
const HAS_LIBRARY = existsSync('node_modules/@stoprocent/noble');

const SYSTEMS = [
  {
    name: 'BlueZ, on Linux',
    open() {
      const system = new FakeBlueZ();
      return { system, commands: (emit: EmitEvent) => bleCommands(emit, BlueZ.open) };
    },
  },
  {
    name: 'the process of Windows and macOS, whose library can do without them',
    open() {
      const system = new FakeBlueZ();
      vi.stubEnv('NOBLE_BINDINGS', 'dbus');
      return { system, commands: (emit: EmitEvent) => bleInOwnProcess(emit, PROGRAM) };
    },
  },
  {
    name: 'what Windows tells',
    open() {
      const system = new FakeWinRt();
      return { system, commands: (emit: EmitEvent) => bleCommands(emit, async () => new Noble(system.library())) };
    },
  },
];

// Without the optional library only BlueZ is tested.
describe.skipIf(!HAS_DBUS || process.platform !== 'linux').each(HAS_LIBRARY ? SYSTEMS : SYSTEMS.slice(0, 1))(
  'Bluetooth LE over $name',
  ({ open }) => {
    // This runs while the tests are still being collected, so starting anything has to wait for
    // beforeAll.
    const { system, commands } = open();
    let takeBack: () => Promise<void>;
    beforeAll(async () => {
      await build({ ...FOR_NODE, entryPoints: ['host/bluetooth/ble-process.ts'], outfile: PROGRAM });
      await system.start();
      takeBack = lendHostCommands(commands);
    });
    // In the reverse order of the start: the commands go before the system that they talk to.
    afterAll(async () => {
      await takeBack();
      await system.stop();
    });
    // One test switches Bluetooth off; should it fail there, the next one still finds it on.
    beforeEach(() => system.power(true));

    test('a scan tells what is near or why there is none, and a link waits for its end', async () => {
      const heard: BleDevice[] = [];
      const listening = desktopBle.addListener('onDevice', (device) => heard.push(device));
      system.power(false);
      // Noble looks every 100 ms and gives up on a known obstacle after 500 ms, so there the
      // refusal takes half a second.
      await expect(desktopBle.startScan()).rejects.toThrow('Bluetooth is switched off.');
      system.power(true);
      await desktopBle.startScan();
      const tnc = { address: ADDRESS, name: 'TNC4 Mobilinkd', rssi: -60, hasKiss: true, offers: 'kiss', companyId: 76 };
      const tracker = { address: '00:00:00:00:00:01', name: '', rssi: -90, hasKiss: false, offers: 'text' };
      await vi.waitFor(() => expect(heard).toEqual([tnc, tracker]));
      const stream = createBleStream(ADDRESS, 'auto', '', desktopBle);
      // Not awaited: it can't end before the scan is stopped further down, and the test would
      // hang.
      const opening = stream.open();
      // Time enough for a link that doesn't wait to show itself as connected.
      await sleep(200);
      expect([system.isScanning, system.isConnected]).toEqual([true, false]);
      await desktopBle.stopScan();
      await opening;
      await stream.close();
      listening.remove();
    });

    test('a TNC is heard, gets packets in pieces that it can take, and is found again when it was out of reach', async () => {
      const link = linkToTnc();
      const heard: string[] = [];
      const states: string[] = [];
      link.onFrame((frame) => heard.push(frame.raw));
      link.onStateChange((state) => states.push(state));
      await link.connect();
      expect(link.state).toBe('connected');
      system.hear(frameOf(HEARD));
      await vi.waitFor(() => expect(heard).toEqual([HEARD]));
      await link.send(frameOf(SENT));
      await vi.waitFor(() => expect(system.frames.map(packetOf)).toEqual([SENT]));
      // The smallest ATT MTU is 23 bytes, and its header takes 3 of them. An exact 20 also shows
      // that pieces are filled and not cut needlessly short.
      expect(Math.max(...system.pieces)).toBe(20);

      system.drop();
      // The first two states belong to the first connect().
      await vi.waitFor(() => expect(states.slice(2)).toEqual(['error', 'reconnecting', 'connected']));
      system.hear(frameOf(HEARD));
      await vi.waitFor(() => expect(heard).toEqual([HEARD, HEARD]));

      // The first half of a packet would pass for a whole one as soon as the next begins.
      const long = SENT.padEnd(200, '.');
      const before = system.pieces.length;
      const sending = link.send(frameOf(long));
      // Looks every millisecond, because at the usual interval all pieces could be through before
      // the link is closed.
      await vi.waitFor(() => expect(system.pieces.length).toBeGreaterThan(before), { interval: 1 });
      await link.close();
      // The packet under way has to succeed although close() was called first.
      await sending;
      expect(system.frames.map(packetOf)).toEqual([SENT, long]);
      expect(system.isConnected).toBe(false);
    });

    test('a TNC that is switched on later is connected to as soon as it is heard, if somebody still waits', async () => {
      system.powerTnc(false);
      // Earlier tests on the same fake have already connected.
      system.connections = 0;
      const isScanning = (expected: boolean) => vi.waitFor(() => expect(system.isScanning).toBe(expected));
      const unwanted = createBleStream(ADDRESS, 'auto', '', desktopBle);
      // The expectation is attached before close() makes the stream fail; otherwise the rejection
      // could come while nobody handles it.
      const failing = expect(unwanted.open()).rejects.toThrow();
      await isScanning(true);
      await unwanted.close();
      await failing;
      // A scan that was started for a waiting stream must end with it.
      await isScanning(false);
      const stream = createBleStream(ADDRESS, 'auto', '', desktopBle);
      const opening = stream.open();
      await isScanning(true);
      system.powerTnc(true);
      await opening;
      // One connection in all: the stream that was given up has made none, neither before nor
      // after the TNC came back.
      expect([system.connections, system.isScanning]).toEqual([1, false]);
      // The next link is given up while the device is still being left.
      const givenUp = expect(desktopBle.connect(ADDRESS, 'auto')).rejects.toThrow();
      await desktopBle.disconnect();
      await givenUp;
      expect(system.isConnected).toBe(false);
    });
  },
);

test.skipIf(!HAS_DBUS)(
  'a link is made anew when its TNC takes nothing, and when the system’s bus has fallen',
  async () => {
    const system = new FakeBlueZ();
    await system.start();
    const takeBack = lendHostCommands((emit) => bleCommands(emit, BlueZ.open));
    const link = linkToTnc();
    await link.connect();
    const states: string[] = [];
    link.onStateChange((state) => states.push(state));
    // Only the first and the last state count, as the number of attempts between them may differ.
    const isAnew = () => vi.waitFor(() => expect([states[0], states.at(-1)]).toEqual(['error', 'connected']));

    // Only these two are faked, so that the traffic on the bus goes on in real time. While they
    // are, vi.waitFor moves the fake clock on with every look, which lets the waits before a
    // reconnect pass.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    system.isTaking = false;
    const untaken = expect(link.send(frameOf(SENT))).rejects.toThrow('does not answer');
    // Goes past the limit for a write without waiting a real minute.
    await vi.advanceTimersByTimeAsync(60_000);
    await untaken;
    await isAnew();

    // Emptied in place, because the listener and isAnew share this array.
    states.length = 0;
    await system.crashBus();
    await isAnew();
    await link.close();
    await takeBack();
    await system.stop();
  },
);

/**
 * A process that connects willingly and dies at the first write. SIGKILL can't be caught, so the
 * write is never answered and nothing is tidied up.
 */
const FALLING = `
import { serveCommands } from './host/own-process';
const connected = { service: 'kiss', maxWriteBytes: 20, companyId: -1 };
serveCommands(() => ({
  commands: {
    ble_connect: { run: () => connected },
    ble_disconnect: { run: () => {} },
    ble_write: { run: () => process.kill(process.pid, 'SIGKILL') },
  },
}));`;

test('a link is made anew when the process that had it has fallen', async () => {
  const program = 'build/tests/ble-falls.mjs';
  await build({ ...FOR_NODE, stdin: { contents: FALLING, resolveDir: '.' }, outfile: program });
  // What lendHostCommands returns takes the commands back. Such callbacks run last first, so the
  // link below is closed while its commands are still there.
  onTestFinished(lendHostCommands((emit) => bleInOwnProcess(emit, program)));
  const link = linkToTnc();
  onTestFinished(() => link.close());
  await link.connect();
  const states: string[] = [];
  link.onStateChange((state) => states.push(state));
  await expect(link.send(frameOf(SENT))).rejects.toThrow('has broken off');
  // The first process is dead, so the second "connected" needs a new one.
  await vi.waitFor(() => expect(states).toEqual(['error', 'reconnecting', 'connected']));
});

function linkToTnc(): KissTransport {
  // Handed over as a function, so that a new attempt can have a new stream.
  return new KissTransport('ble', () => createBleStream(ADDRESS, 'auto', '', desktopBle), {
    reconnect: QUICK_RECONNECT,
  });
}

/**
 * Null for bytes that are no valid frame, so a damaged packet shows up in the comparison instead
 * of throwing.
 */
function packetOf({ data }: KissFrame): string | null {
  const frame = ax25ToFrame(data);
  return frame.ok ? frame.value.raw : null;
}

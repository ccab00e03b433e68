/*
 * Drives the scanner through a fake Bluetooth whose two waits, for the obstacle and for the start
 * of the scan, end only when a test says so. That lets a test stop the scanner between any two
 * steps, while time is advanced by hand. The ranking of devices is a plain function and is tested
 * on its own at the end.
 */
import { expect, test } from 'vitest';
import type { LinkDevices, ScanObstacle } from '../../../engine/links/link-devices';
import type { BleDevice } from '../../../native/link-modules/api';
import { DrivenTime } from '../../../test/driven-time';
import { BleScanner, rankBleDevices } from './ble-scanner';

/**
 * Nameless and without a service unless told otherwise, which is the state in which a later report
 * can still replace the first.
 */
function device(address: string, known: Partial<BleDevice> = {}): BleDevice {
  return { address, name: '', rssi: -70, hasKiss: false, offers: '', ...known };
}

/** The station's side of a scan, whose steps take as long as a test wants. */
class SlowBluetooth implements Pick<LinkDevices, 'scan' | 'scanObstacle'> {
  obstacle: ScanObstacle | null = null;
  /**
   * Goes up when a scan has really started and down when its stop function is called, so anything
   * but 0 at the end is a scan left behind.
   */
  running = 0;
  hear: (device: BleDevice) => unknown = () => {};
  breakOff: () => unknown = () => {};
  answer: () => void = () => {};

  async scanObstacle() {
    await this.pause();
    return this.obstacle;
  }

  /**
   * Keeps the two callbacks, so a test can report a device or break off the scan whenever it
   * likes.
   */
  async scan(heard: (device: BleDevice) => unknown, failed: () => unknown) {
    await this.pause();
    this.running++;
    this.hear = heard;
    this.breakOff = failed;
    return async () => void this.running--;
  }

  /**
   * Keeps only the newest resolver, which is enough because the scanner waits for one thing at a
   * time.
   */
  private pause(): Promise<void> {
    return new Promise((resolve) => {
      this.answer = resolve;
    });
  }
}

/**
 * The timeout lets the pending promise callbacks run first, so the scanner has reached its next
 * wait, or its end, when this returns.
 */
async function step(bluetooth: SlowBluetooth): Promise<void> {
  bluetooth.answer();
  await new Promise((later) => setTimeout(later));
}

/**
 * Two steps are needed: the first answers the question about obstacles, the second lets the scan
 * start.
 */
async function startedScanner(bluetooth = new SlowBluetooth(), time = new DrivenTime()) {
  const scanner = new BleScanner(bluetooth, time);
  void scanner.start();
  await step(bluetooth);
  await step(bluetooth);
  return { scanner, bluetooth, time };
}

test('a device is listed once, with the first thing heard of it until more is known', async () => {
  const { scanner, bluetooth } = await startedScanner();
  const heard = [
    device('A'),
    device('B', { name: 'TNC', rssi: -80 }),
    device('A', { name: 'Tracker', rssi: -60 }),
    device('A', { name: 'Tracker', rssi: -40 }),
    device('B', { name: 'TNC', rssi: -50, offers: 'kiss' }),
  ];
  // The first report of A has no name, so the third report replaces it. The fourth only has a
  // stronger signal and is dropped, which leaves A at -60. B is replaced by the last report, which
  // is the first to name a service. The order stays A, B.
  for (const one of heard) bluetooth.hear(one);
  expect(scanner.state.get()).toEqual({ isScanning: true, devices: [heard[2], heard[4]], problem: null });
});

// The number says how many waits are over when the scan is stopped.
test.each([
  ['while the user is asked for permission', 0],
  ['while the scan is starting', 1],
  ['while it runs', 2],
])('a scan that is stopped %s leaves none behind', async (_, steps) => {
  const bluetooth = new SlowBluetooth();
  const scanner = new BleScanner(bluetooth, new DrivenTime());
  void scanner.start();
  for (let done = 0; done < steps; done++) await step(bluetooth);
  scanner.stop();
  // Lets the waits that were still open finish after the stop. With one step done before, the scan
  // starts only now, and the scanner has to end it at once to bring the count back to 0.
  for (let done = 0; done < 2; done++) await step(bluetooth);
  expect([bluetooth.running, scanner.state.get().isScanning]).toEqual([0, false]);
});

test('a scan ends by itself, or with what went wrong', async () => {
  const { scanner, bluetooth, time } = await startedScanner();
  // One millisecond short of the limit of 20,000, so the next advance lands exactly on it.
  await time.advance(19_999);
  expect(scanner.state.get().isScanning).toBe(true);
  await time.advance(1);
  expect([scanner.state.get().isScanning, scanner.state.get().problem]).toEqual([false, null]);

  const broken = await startedScanner();
  broken.bluetooth.breakOff();
  expect(broken.scanner.state.get()).toMatchObject({ isScanning: false, problem: { kind: 'broken-off' } });

  // Uses the first scanner again, whose scan ended by time. One step is enough, as an obstacle
  // keeps the scan from being started.
  bluetooth.obstacle = 'switched-off';
  void scanner.start();
  await step(bluetooth);
  expect(scanner.state.get()).toMatchObject({ isScanning: false, problem: { kind: 'switched-off' } });
});

test('the channel’s device comes first, also unheard, then what looks like a TNC, then the nearest', () => {
  // The signals are -70, -40 and -90. The weakest comes first for its KISS service, and the other
  // two follow by signal.
  const heard = [device('far'), device('near', { rssi: -40 }), device('tnc', { hasKiss: true, rssi: -90 })];
  const ranked = (bleAddress: string) =>
    rankBleDevices(heard, { bleAddress, bleName: 'Mine' }).map(({ address }) => address);
  expect(ranked('')).toEqual(['tnc', 'near', 'far']);
  expect(ranked('far')).toEqual(['far', 'tnc', 'near']);
  // An address that wasn't heard gets a row of its own, so four devices come out of three.
  expect(ranked('gone')).toEqual(['gone', 'tnc', 'near', 'far']);
});

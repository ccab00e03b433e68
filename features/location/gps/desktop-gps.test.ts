/*
 * Drives a DesktopGpsReceiver through speed probing, retries, lost ports and gpsd, without
 * hardware or real waiting. One fake object plays the computer: it owns the clock, hands out links
 * and records what the receiver asks for. A test configures a port, moves the clock, feeds text in
 * as received bytes, then compares the recorded calls, the published status and the log lines.
 * Promises must settle after each change, because ports are opened and closed asynchronously.
 */
import { expect, test } from 'vitest';
import { latin1ToBytes, nmeaSentence } from '../../../core';
import { DrivenTime, settled } from '../../../test/driven-time';
import { gpsSecond } from '../../../test/gps-sentences';
import { DesktopGpsReceiver } from './desktop-gps';
import type { GpsLinkHandlers, GpsLinks, GpsPortChoice } from './gps-links';
import { type DesktopGpsSetting, NO_DESKTOP_GPS } from './gps-setting';

/** A computer with one port, and what the receiver at it is asked for. */
class Shack implements GpsLinks {
  readonly time = new DrivenTime();
  readonly log: string[] = [];
  readonly calls: string[] = [];
  readonly ports: GpsPortChoice[] = [];
  /** What the next openings fail with. */
  broken: string | null = null;
  /**
   * The handlers of the latest successful opening. They stay here after a close, when the receiver
   * ignores whatever still arrives through them.
   */
  line: GpsLinkHandlers | null = null;
  readonly receiver = new DesktopGpsReceiver({ timing: this.time, links: this, note: (text) => this.log.push(text) });

  list = async () => this.ports;

  /**
   * A property rather than a method, so that a test can put a slower opening in its place.
   */
  open = async (port: string, baud: number, handlers: GpsLinkHandlers) => this.answer(`${port} ${baud}`, handlers);

  /**
   * Has to be an arrow function: the receiver takes connect out of its links and calls it without
   * an object, so a plain method would lose its this.
   */
  connect: GpsLinks['connect'] = async ({ host }, handlers) => this.answer(host, handlers);

  /**
   * Whatever a test leaves out comes from the defaults, with COM3 as the port. Waiting until
   * things have settled lets the old port close and the new one open before the test goes on.
   */
  async set(setting: Partial<DesktopGpsSetting>): Promise<void> {
    this.receiver.configure({ ...NO_DESKTOP_GPS, port: 'COM3', ...setting });
    await settled();
  }

  say(text: string): void {
    this.line?.data(latin1ToBytes(text));
  }

  get status(): string {
    return this.receiver.snapshot.get().status.kind;
  }

  /**
   * The call is recorded before it can fail, so attempts in vain are listed too. Closing and
   * writing go into the same list, which shows their order relative to the openings.
   */
  private answer(call: string, handlers: GpsLinkHandlers) {
    this.calls.push(call);
    if (this.broken !== null) throw new Error(this.broken);
    this.line = handlers;
    return {
      close: () => this.calls.push('close'),
      write: async (bytes: Uint8Array) => void this.calls.push(String.fromCharCode(...bytes).trim()),
    };
  }
}

// The speed changes after each 3 s without a valid sentence: 9600, 4800, 9600, 4800. One change
// still counts as connecting, the second gives no-data. The sentence at 4800 makes that the speed
// to begin with when the same setting is applied again.
test('the speed of a receiver is found out, and remembered', async () => {
  const shack = new Shack();
  await shack.set({});
  await shack.time.advance(3000);
  expect([shack.calls, shack.status]).toEqual([['COM3 9600', 'close', 'COM3 4800'], 'connecting']);
  // At the wrong speed, bytes come that mean nothing.
  shack.say('\u00f8\u0080x\r\n');
  await shack.time.advance(3000);
  expect([shack.calls.at(-1), shack.status]).toEqual(['COM3 9600', 'no-data']);
  expect(shack.log.at(-1)).toBe('no NMEA from COM3 at either speed');
  await shack.time.advance(3000);
  shack.say(gpsSecond(0));
  expect(shack.receiver.snapshot.get().status).toEqual({
    kind: 'fix',
    port: 'COM3',
    satellites: 9,
    hdop: 1.2,
    fixMode: null,
    accuracyM: 6,
    accuracyMeasured: false,
  });
  // The same setting starts the line anew but adds no second receiver line to the log.
  await shack.set({});
  expect(shack.calls.at(-1)).toBe('COM3 4800');
  expect(shack.log).toEqual([
    'receiver: COM3 at auto speed',
    'no NMEA from COM3 at either speed',
    'fix from COM3 at 4800 baud, 9 satellites, ±6 m (from HDOP)',
  ]);
});

// Four probes of 3 s end at 12 s with the port closed, and it stays closed for another 12 s. An
// even number of changes brings the speed back to 9600.
test('a port that says nothing is left alone now and then, and to the TNC that takes it', async () => {
  const shack = new Shack();
  await shack.set({});
  await shack.time.advance(12_000);
  expect([shack.calls.at(-1), shack.status]).toEqual(['close', 'no-data']);
  await shack.time.advance(12_000);
  expect(shack.calls.at(-1)).toBe('COM3 9600');
  await shack.time.advance(12_000);
  shack.broken = 'Cannot lock port';
  // The first opening in here fails after 12 s, and the retries follow after 2, 4, 8, 16, 30 and
  // 30 s. These seven failures leave a single line in the log.
  await shack.time.advance(120_000);
  expect(shack.log.slice(1)).toEqual(['no NMEA from COM3 at either speed', 'lost COM3: Cannot lock port']);
});

test('a fix is fresh for 5 seconds, and the log isn’t filled by one that comes and goes', async () => {
  const shack = new Shack();
  const seen: number[] = [];
  shack.receiver.onFix(({ timestamp }) => seen.push(timestamp));
  await shack.set({ baud: 9600 });
  const noFix = () => shack.say(`${nmeaSentence('GPGGA,121500,,,,,0,03,,,M,,M,,')}\r\n`);
  // The status flips every 2 s for about a minute: a fix at 0, 4, 8 and so on, none in between.
  // The log sums the flips up in one line.
  for (let second = 0; second < 62; second += 2) {
    if (second % 4 === 0) shack.say(gpsSecond(second));
    else noFix();
    await shack.time.advance(2000);
  }
  // The last fix is only 2 s old, yet no longer fresh, because the reader has since been told that
  // there is none. It remains the latest fix all the same.
  noFix();
  expect([shack.status, shack.receiver.freshFix(), shack.receiver.latestFix()?.timestamp]).toEqual([
    'no-fix',
    null,
    seen.at(-1),
  ]);
  shack.say(gpsSecond(70));
  // A fix of exactly 5 s still counts as fresh; the next second ends it.
  await shack.time.advance(5000);
  expect(shack.status).toBe('fix');
  await shack.time.advance(1000);
  expect([shack.status, shack.receiver.freshFix()]).toEqual(['no-data', null]);
  expect(shack.log).toEqual([
    'receiver: COM3 at 9600 baud',
    'fix from COM3 at 9600 baud, 9 satellites, ±6 m (from HDOP)',
    expect.stringMatching(/^(no fix|fix) from COM3 at 9600 baud, .* \(\d+ changes since the last line\)$/),
    'no NMEA from COM3 for 5 s',
  ]);
});

test('a port that is lost is tried again and again, ever more slowly, until something comes', async () => {
  const shack = new Shack();
  await shack.set({ baud: 4800 });
  shack.say(gpsSecond(0));
  // Set before the line closes, so that the attempts that follow fail.
  shack.broken = 'Access denied';
  shack.line?.closed('The device was unplugged.');
  expect(shack.receiver.snapshot.get().status).toEqual({
    kind: 'unavailable',
    port: 'COM3',
    error: 'The device was unplugged.',
  });
  const waits: number[] = [];
  for (let attempt = 0; attempt < 6; attempt++) {
    waits.push(shack.time.waits[0]!);
    await shack.time.advance(shack.time.waits[0]!);
  }
  // The wait doubles from 2 s, and the fifth, which would be 32 s, is cut to 30 s.
  expect(waits).toEqual([2000, 4000, 8000, 16_000, 30_000, 30_000]);
  shack.broken = null;
  shack.receiver.reconnectNow();
  await settled();
  shack.say(gpsSecond(9));
  shack.line?.closed(null);
  await settled();
  // Data from the reopened port has reset the count, so the wait is 2 s again and not 30 s. The
  // timer that guards the closing is already cleared by now.
  expect(shack.time.waits).toEqual([2000]);
  expect(shack.log.filter((line) => line.startsWith('lost'))).toEqual([
    'lost COM3: The device was unplugged.',
    'lost COM3',
  ]);
  shack.receiver.stop();
  expect(shack.time.waits).toEqual([]);
});

test('a Bluetooth receiver is found by its address, whatever its port is called today', async () => {
  const shack = new Shack();
  const setting = { port: 'COM5', btAddress: '00:11:22:aa:bb:cc', baud: 9600 } as const;
  await shack.set(setting);
  // No listed port has the address yet, so nothing is opened, and the configured name is shown
  // without an error text.
  expect(shack.receiver.snapshot.get().status).toEqual({ kind: 'unavailable', port: 'COM5', error: null });
  // The address matches although its letters differ in case. The first retry, after 2 s, lists the
  // ports again and opens COM7, never COM5.
  shack.ports.push({ port: 'COM7', kind: 'bluetooth', btAddress: '00:11:22:AA:BB:CC' });
  await shack.time.advance(2000);
  expect([shack.calls, shack.receiver.snapshot.get().status]).toEqual([
    ['COM7 9600'],
    { kind: 'connecting', port: 'COM7' },
  ]);
});

// Silence is counted from the opening until gpsd first answers. It is asked at 10 s and 20 s and
// given up at 25 s, with an error that says it never answered.
test('gpsd is asked for a sign of life, and given up when none comes', async () => {
  const shack = new Shack();
  const port = 'gpsd:10.0.0.5:2947';
  await shack.set({ port });
  expect(shack.calls).toEqual(['10.0.0.5', '?WATCH={"enable":true,"json":true}']);
  await shack.time.advance(24_000);
  expect([shack.calls.slice(2), shack.status]).toEqual([['?VERSION;', '?VERSION;'], 'connecting']);
  await shack.time.advance(1000);
  const never = 'connected, but it did not answer as gpsd does';
  expect(shack.receiver.snapshot.get().status).toEqual({ kind: 'unavailable', port, error: never });

  await shack.time.advance(2000);
  // This shows that gpsd is there but brings nothing from a receiver, so the status turns to
  // no-data instead of staying at connecting.
  shack.say('{"class":"VERSION","release":"3.25"}\n{"class":"DEVICES","devices":[]}\n');
  await shack.time.advance(5000);
  expect(shack.status).toBe('no-data');
  shack.say('{"class":"TPV","mode":3,"lat":48.1,"lon":11.6,"eph":0.4}\n');
  // An eph of 0.4 is shown as 1, since the status rounds to whole metres and goes no lower than
  // one.
  expect(shack.receiver.snapshot.get().status).toMatchObject({ kind: 'fix', accuracyM: 1, accuracyMeasured: true });
  await shack.time.advance(25_000);
  expect(shack.log).toEqual([
    `receiver: ${port}`,
    `cannot open ${port}: ${never}`,
    'gpsd 3.25',
    'gpsd has no GPS receiver',
    `no reports from ${port}`,
    `fix from ${port}, 3D, ±1 m`,
    `no reports from ${port} for 5 s`,
    `lost ${port}: nothing from gpsd for 25 s`,
  ]);
});

// COM1 is still being opened when COM3 is chosen. Once COM1 answers, its link is closed at once,
// and only then is COM3 opened. The clock stands still here, so the 2 s limit on waiting for a
// close plays no part.
test('an opening that takes longer than the user’s patience does no harm', async () => {
  const shack = new Shack();
  let answer = () => {};
  const slow = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const open = shack.open;
  shack.open = async (port, baud, handlers) => {
    if (port === 'COM1') await slow;
    return open(port, baud, handlers);
  };
  await shack.set({ port: 'COM1', baud: 9600 });
  await shack.set({ port: 'COM3', baud: 9600 });
  answer();
  await settled();
  shack.say(gpsSecond(0));
  expect([shack.calls, shack.status]).toEqual([['COM1 9600', 'close', 'COM3 9600'], 'fix']);
});

/*
 * Feeds hand-built receiver packets through GarminReader and checks what comes out at three
 * levels: the sentences and the fix made of them, the choice of plugged-in devices, and the
 * commands that open and close a receiver. The packet helpers build the bytes for both the reader
 * test and the command test. In the command test a small Node process stands in for the receiver's
 * program, so real pipes and process ends drive the events.
 */
import { spawn } from 'node:child_process';
import { expect, test } from 'vitest';
import { NmeaFixTracker } from '../../features/location/gps/nmea-fixes';
import { parseNmeaSentence } from '../../features/location/gps/nmea-sentences';
import { Arguments } from '../command';
import { type GarminDriver, pluggedIn } from '../garmin-driver';
import { GarminReader } from '../garmin-protocol';
import { garminCommands } from './garmin';

/**
 * Puts a 12-byte head before the data, with the id in byte 4 and the length in byte 8. The length
 * has one byte here, so data may be at most 255 bytes long.
 */
function packet(id: number, data: Buffer): Buffer {
  const head = Buffer.from([20, 0, 0, 0, id, 0, 0, 0, data.length, 0, 0, 0]);
  return Buffer.concat([head, data]);
}

/** A place in the Atlantic, as a handheld tells it each second. */
function position(fix: number): Buffer {
  // Fields lie at fixed offsets, several of them unaligned, hence a write for each one. The last,
  // four bytes at 60, ends exactly at 64.
  const data = Buffer.alloc(64);
  // The heights at 0 and 54 add up to the altitude that the test expects: 473 + 47 = 520. The 5 at
  // offset 8 and the 7 at offset 12 come back as the two accuracies.
  for (const [at, value] of Object.entries({ 0: 473, 4: 6, 8: 5, 12: 7, 42: 3, 46: 4, 54: 47 })) {
    data.writeFloatLE(value, Number(at));
  }
  data.writeUInt16LE(fix, 16);
  data.writeDoubleLE(561_617.9999, 18);
  // Angles travel in radians, so the degrees that the test compares with are converted here.
  data.writeDoubleLE((48.145833 * Math.PI) / 180, 26);
  data.writeDoubleLE((-11.625 * Math.PI) / 180, 34);
  data.writeInt16LE(18, 58);
  data.writeUInt32LE(13_504, 60);
  return packet(51, data);
}

/**
 * Four bytes precede the name, and the name ends at the first zero byte, so "rest" is not
 * reported. Latin-1 keeps \x90 a single byte; UTF-8 would make two of it and shift the name.
 */
const PRODUCT = packet(255, Buffer.from('\x24\x01\x90\x01GPSMAP 60CSx Software\0rest\0', 'latin1'));

test('what a receiver says becomes sentences that tell the same, however it is cut', () => {
  const bytes = Buffer.concat([PRODUCT, position(3), position(1)]);
  const reader = new GarminReader();
  // One byte per push is the hardest cut: the reader has to keep an unfinished packet from call to
  // call.
  const sayings = [...bytes].flatMap((byte) => reader.push(Uint8Array.of(byte)));
  expect(sayings[0]).toEqual({ kind: 'product', name: 'GPSMAP 60CSx Software' });
  const tracker = new NmeaFixTracker();
  const fixes = sayings
    .flatMap((saying) => (saying.kind === 'position' ? saying.nmea.trim().split('\r\n') : []))
    .map((line) => tracker.accept(parseNmeaSentence(line)!));
  const fix = fixes.find((found) => found !== null)!;
  expect(fix).toMatchObject({ altitude: 520, fixMode: '3d', accuracyMeasured: true, altitudeAccuracyM: 7 });
  expect([fix.latitude, fix.longitude, fix.accuracyM]).toEqual([
    expect.closeTo(48.145833, 5),
    expect.closeTo(-11.625, 5),
    expect.closeTo(5, 1),
  ]);
  // The last position was sent with fix 1, which takes back the fix that the one with 3 gave.
  expect(tracker.hasFix).toBe(false);
});

test('of the devices that Windows knows, those that are there count', () => {
  const entry = (device: string, linked: string) => `HKEY_LOCAL_MACHINE\\…\\##?#${device}\\#\r
    SymbolicLink    REG_SZ    \\\\?\\${device}\r
\r
HKEY_LOCAL_MACHINE\\…\\##?#${device}\\#\\Control\r
    Linked    REG_DWORD    ${linked}\r
`;
  expect(pluggedIn(entry('USB#VID_091E&PID_0003#1', '0x0') + entry('USB#VID_091E&PID_0003#2', '0x1'))).toEqual([
    '\\\\?\\USB#VID_091E&PID_0003#2',
  ]);
});

test('a receiver is opened, heard and closed', async () => {
  const events: unknown[][] = [];
  const says = Buffer.concat([PRODUCT, position(3)]).toString('base64');
  // Reading its input keeps the process alive after it has spoken. It ends when garmin_close ends
  // that input.
  const program = `process.stdout.write(Buffer.from('${says}', 'base64')); process.stdin.resume()`;
  const driver: GarminDriver = {
    list: async () => ['one'],
    open: (device) => spawn(process.execPath, ['-e', device === 'one' ? program : '']),
  };
  const { commands } = garminCommands((event, payload) => events.push([event, payload]), driver);
  const call = (name: string, args = {}) => commands[name]?.run(new Arguments(args));
  expect(await call('garmin_list')).toEqual([{ port: 'garmin:1' }]);
  await expect(call('garmin_open', { port: 'garmin:2' })).rejects.toThrow('not plugged in');
  const id = await call('garmin_open', { port: 'garmin:1' });
  // Both events are there when the id is returned, since the listener that emits them is attached
  // before the one that waits for an answer.
  expect(events).toEqual([
    ['garmin-device', { id, product: 'GPSMAP 60CSx Software' }],
    ['garmin-data', { id, data: expect.any(String) }],
  ]);
  call('garmin_close', { id });
  await expect.poll(() => events.at(-1)).toEqual(['garmin-closed', { id, error: null }]);
  driver.list = async () => ['mute'];
  await expect(call('garmin_open', { port: 'garmin:1' })).rejects.toThrow('does not answer');
});

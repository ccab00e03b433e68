/*
 * Tests the listing of sound cards with pins and the holding of such a pin, with plain files in
 * the place of devices. Reports written to a card are appended to its file, so their order can be
 * read back as hex. Cards are reached either directly, as on Linux, or through a small library
 * written to the temporary folder.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { holdCm108Pin, listCm108Devices } from './cm108';

const folder = mkdtempSync(join(tmpdir(), 'cm108-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** In the place of the library by which other systems than Linux reach a card. */
const library = join(folder, 'library.cjs');
const ofLibrary = { vendorId: 0x0d8c, productId: 0x012d, path: 'DevSrvsID:42' };
// Its second device has no pins and must be left out of the list. Atomics.wait blocks the whole
// thread for 500 ms, as a card that hangs would.
writeFileSync(
  library,
  `const { appendFileSync } = require('node:fs');
   exports.devices = () => [${JSON.stringify({ ...ofLibrary, product: 'USB Audio' })}, { vendorId: 1, productId: 2 }];
   exports.HID = class {
     constructor(path) { this.path = path; }
     write(report) {
       // A while without an answer.
       if (this.path.includes('slow')) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500);
       appendFileSync(this.path, report);
     }
   };`,
);

test('only sound cards with pins are listed', async () => {
  const hidraw = join(folder, 'hidraw');
  const devices = [
    ['hidraw0', 'HID_ID=0003:0000046D:0000C31C\nHID_NAME=Logitech USB Keyboard'],
    ['hidraw1', 'DRIVER=hid-generic\nHID_ID=0003:00000D8C:0000013C\nHID_NAME=C-Media USB PnP Sound Device\n'],
    ['hidraw2', 'HID_ID=0003:00001209:00007388\nHID_NAME=All-In-One-Cable'],
  ] as const;
  for (const [entry, facts] of devices) {
    mkdirSync(join(hidraw, entry, 'device'), { recursive: true });
    writeFileSync(join(hidraw, entry, 'device', 'uevent'), facts);
  }
  // In HID_ID the vendor and the product are the second and third fields, in hex. The path comes
  // from the entry's name, not from the folder that was read.
  const card = { vendorId: 0x0d8c, productId: 0x013c, name: 'C-Media USB PnP Sound Device' };
  expect(await listCm108Devices(hidraw)).toEqual([
    { ...card, path: '/dev/hidraw1', accessible: false },
    { vendorId: 0x1209, productId: 0x7388, name: 'All-In-One-Cable', path: '/dev/hidraw2', accessible: false },
  ]);
  // A system without that folder has no cards, which is no error.
  expect(await listCm108Devices(join(folder, 'none'))).toEqual([]);
  expect(await listCm108Devices('', library)).toEqual([{ ...ofLibrary, name: 'USB Audio', accessible: true }]);
});

/**
 * Five bytes in hex, which differ only in the third.
 */
const [off, on] = ['0000000400', '0000040400'];

test.each([null, library])('a pin that nobody releases is released (library: %s)', async (way) => {
  const card = join(folder, 'card');
  // Both runs share this file, so the reports of the first have to be emptied out.
  writeFileSync(card, '');
  const reports = () => readFileSync(card).toString('hex');
  const pin = await holdCm108Pin(card, 3, 100, way);
  await pin.set(true);
  // An "off" goes before the first "on", so the pin starts from a known state.
  expect(reports()).toBe(off + on);
  // Nobody calls release: the limit of 100 ms given above switches the pin off, and from then on
  // it refuses to be set.
  await vi.waitFor(() => expect(reports()).toBe(off + on + off));
  await expect(pin.set(true)).rejects.toThrow('does not let its pin be set');
});

test('a card that hangs is given up, and releases its pin when it answers again', async () => {
  const card = join(folder, 'slow-card');
  // "slow" in the name makes each write wait. The limit of a minute keeps the automatic release
  // out of this test.
  const pin = await holdCm108Pin(card, 3, 60_000, library);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // Expected before the clock moves, so that the rejection finds a handler. The false 15 seconds
  // pass at once, while the real write is still blocked.
  const givenUp = expect(pin.set(true)).rejects.toThrow('does not answer');
  vi.advanceTimersByTime(15_000);
  await givenUp;
  await pin.release();
  // The "on" that was given up reached the card all the same, so release has to write an "off"
  // after it.
  expect(readFileSync(card).toString('hex')).toBe(off + on + off);
});

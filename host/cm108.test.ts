/*
 * Checks the code for sound cards with pins against plain files instead of hardware. One temporary
 * folder serves both tests: first as the tree in which the system describes its hidraw devices,
 * then as the place of an ordinary file that collects the reports written to a card. The folder is
 * deleted at the end.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { holdCm108Pin, listCm108Devices } from './cm108';

const folder = mkdtempSync(join(tmpdir(), 'cm108-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('only sound cards with pins are listed', () => {
  // HID_ID holds bus, vendor and product in hexadecimal, so 0003:00000D8C:0000013C must come out
  // as 0x0d8c and 0x013c.
  const devices = [
    ['hidraw0', 'HID_ID=0003:0000046D:0000C31C\nHID_NAME=Logitech USB Keyboard'],
    ['hidraw1', 'DRIVER=hid-generic\nHID_ID=0003:00000D8C:0000013C\nHID_NAME=C-Media USB PnP Sound Device\n'],
    ['hidraw2', 'HID_ID=0003:00001209:00007388\nHID_NAME=All-In-One-Cable'],
  ] as const;
  for (const [entry, facts] of devices) {
    mkdirSync(join(folder, entry, 'device'), { recursive: true });
    writeFileSync(join(folder, entry, 'device', 'uevent'), facts);
  }
  const card = { vendorId: 0x0d8c, productId: 0x013c, name: 'C-Media USB PnP Sound Device' };
  expect(listCm108Devices(folder)).toEqual([
    { ...card, path: '/dev/hidraw1', accessible: false },
    { vendorId: 0x1209, productId: 0x7388, name: 'All-In-One-Cable', path: '/dev/hidraw2', accessible: false },
  ]);
  // A folder that doesn't exist means no cards, not an error.
  expect(listCm108Devices(join(folder, 'none'))).toEqual([]);
});

test('a pin that nobody releases is released', async () => {
  const card = join(folder, 'card');
  writeFileSync(card, '');
  const reports = () => readFileSync(card).toString('hex');
  // Pin 3 is bit 2, thus 04: the fourth byte names it in both reports, the third only while it is
  // on.
  const [off, on] = ['0000000400', '0000040400'];
  const pin = await holdCm108Pin(card, 3, 100);
  await pin.set(true);
  expect(reports()).toBe(off + on);
  // Nobody calls set(false), so this last report can only come from the time limit of 100 ms.
  await vi.waitFor(() => expect(reports()).toBe(off + on + off));
  await expect(pin.set(true)).rejects.toThrow('does not let its pin be set');
});

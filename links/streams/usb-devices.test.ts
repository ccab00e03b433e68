/*
 * Checks how USB devices are named, recognised and given their DTR and baud settings. The
 * functions are pure but for the label, which follows the language set for the whole module.
 */
import { afterEach, expect, test } from 'vitest';
import { setLanguage } from '../../foundation/locale/language';
import {
  looksLikeUsbTnc,
  normalizeBaud,
  usbDeviceLabel,
  usbDeviceStoredName,
  usbDtrFor,
  withUsbDtr,
} from './usb-devices';

afterEach(() => setLanguage('en'));

const device = (vendorId: number, productId: number, productName = '', manufacturerName = '') => ({
  vendorId,
  productId,
  productName,
  manufacturerName,
});

// From the best name to the last resort: product, maker, chip, bare ids. A name of blanks counts
// as none.
test.each([
  [device(0x0403, 0x6001, ' TNC4 ', 'Mobilinkd'), 'TNC4'],
  [device(0x0403, 0x6001, ' ', 'Mobilinkd'), 'Mobilinkd serial device'],
  [device(0x1a86, 0x7523), 'CH340 / CH9102 adapter'],
  [device(0x1234, 0x0001), 'USB device 1234:0001'],
])('%o is called "%s", also when the language changes', (one, name) => {
  expect(usbDeviceLabel(one)).toBe(name);
  setLanguage('de');
  expect(usbDeviceStoredName(one)).toBe(name);
});

test('TNCs are known by what they say of themselves', () => {
  expect([device(1, 1, 'TNC4', 'mobilinkd'), device(1, 1, 'FT232R', 'FTDI')].map(looksLikeUsbTnc)).toEqual([
    true,
    false,
  ]);
});

test('only choices about DTR that differ from the device’s own are kept', () => {
  const kenwood = device(0x2166, 0x9023);
  const off = withUsbDtr({}, kenwood, false);
  expect([usbDtrFor({}, kenwood), usbDtrFor({}, device(1, 1)), off, usbDtrFor(off, kenwood)]).toEqual([
    true,
    false,
    { '2166:9023': false },
    false,
  ]);
  // Back at the device's default, the entry goes away instead of being stored as true.
  expect(withUsbDtr(off, kenwood, true)).toEqual({});
  // 14,400 isn't among the offered rates and falls back to 9600.
  expect([14_400, 57_600].map(normalizeBaud)).toEqual([9600, 57_600]);
});

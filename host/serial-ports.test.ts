/*
 * Checks how the ports that each system reports become entries, without any hardware. The port
 * cases go through describePort with a fixed list of radios and a map in place of Linux's files,
 * so cases for all three platforms run on any computer. The last test feeds sample reports of
 * macOS and Windows to the parsers that yield such radios, and expects the same two constants that
 * the port cases use.
 */
import { expect, test } from 'vitest';
import type { DesktopSerialEntry } from '../links/streams/desktop-serial';
import { macRadios, windowsRadios } from './bluetooth/paired-radios';
import { describePort, type FoundPort } from './serial-ports';

const KENWOOD = { btAddress: '00:1B:DC:0F:11:22', btName: 'TH-D74' };
const MOBILINKD = { btAddress: '34:81:F4:AA:BB:CC', btName: 'Mobilinkd TNC3' };
/**
 * "TH" stands first on purpose: on a Mac both it and "TH-D74" begin the port name "tty.TH-D74",
 * and the longer match has to win whatever the order.
 */
const RADIOS = [{ btAddress: '00:00:00:00:00:01', btName: 'TH' }, KENWOOD, MOBILINKD];

/** Linux keeps what it knows of a port in files. */
const FILES = new Map([
  ['ttyS0/type', '4'],
  ['ttyS1/type', '0'],
  ['ttyAMA0/type', '32'],
  ['rfcomm0/address', '34:81:f4:aa:bb:cc'],
  ['ttyUSB0/device/../../idVendor', '0403'],
  ['ttyUSB0/device/../../idProduct', '6001'],
  ['ttyUSB0/device/../../product', 'FT232R USB UART'],
  ['ttyACM0/device/../idVendor', '1209'],
  ['ttyACM0/device/../idProduct', '0001'],
  ['ttyACM0/device/../../idVendor', '1d6b'],
  ['ttyACM0/device/../../product', 'xHCI Host Controller'],
]);

/**
 * Ends in "&" because the radio's address is looked for as twelve hex digits between "&" and "_";
 * the cases append it.
 */
const BLUETOOTH = 'BTHENUM\\{00001101-0000-1000-8000-00805F9B34FB}_LOCALMFG&0002\\7&2FAEC3AA&0&';

// An expected null is a port that leads nowhere, such as type 0 on Linux or an address of zeros on
// Windows. For ttyACM0 the nearer folder with an idVendor wins, so the product of the hub above it
// must not appear. The Mac's port with vendor 05ac still counts as Bluetooth, since its own
// Bluetooth can sit on USB.
test.each<[NodeJS.Platform, FoundPort, Omit<DesktopSerialEntry, 'port'> | null]>([
  ['linux', { path: '/dev/ttyS0' }, { kind: 'serial' }],
  ['linux', { path: '/dev/ttyS1' }, null],
  ['linux', { path: '/dev/ttyAMA0' }, { kind: 'serial' }],
  ['linux', { path: '/dev/rfcomm0' }, { kind: 'bluetooth', ...MOBILINKD }],
  [
    'linux',
    { path: '/dev/ttyUSB0', vendorId: '0403', productId: '6001', manufacturer: 'FTDI' },
    { kind: 'usb', vendorId: 0x0403, productId: 0x6001, product: 'FT232R USB UART', manufacturer: 'FTDI' },
  ],
  ['linux', { path: '/dev/ttyACM0' }, { kind: 'usb', vendorId: 0x1209, productId: 1 }],
  [
    'win32',
    { path: 'COM1', manufacturer: '(Standard port types)', friendlyName: 'Communications Port (COM1)' },
    { kind: 'serial', product: 'Communications Port' },
  ],
  [
    'win32',
    { path: 'COM4', vendorId: '1A86', productId: '7523', manufacturer: 'wch.cn', friendlyName: 'USB-SERIAL (COM4)' },
    { kind: 'usb', vendorId: 0x1a86, productId: 0x7523, product: 'USB-SERIAL', manufacturer: 'wch.cn' },
  ],
  [
    'win32',
    { path: 'COM5', pnpId: `${BLUETOOTH}001BDC0F1122_C00000000`, friendlyName: 'Standard Serial over Bluetooth link' },
    { kind: 'bluetooth', ...KENWOOD },
  ],
  ['win32', { path: 'COM6', pnpId: `${BLUETOOTH}000000000000_00000000` }, null],
  ['darwin', { path: '/dev/tty.TH-D74' }, { kind: 'bluetooth', ...KENWOOD }],
  [
    'darwin',
    { path: '/dev/tty.MobilinkdTNC3-SerialPort', vendorId: '05ac', productId: '8290' },
    { kind: 'bluetooth', ...MOBILINKD },
  ],
  [
    'darwin',
    { path: '/dev/tty.usbserial-A50285BI', vendorId: '0403', productId: '6001', manufacturer: 'FTDI' },
    { kind: 'usb', vendorId: 0x0403, productId: 0x6001, manufacturer: 'FTDI' },
  ],
  ['darwin', { path: '/dev/tty.Bluetooth-Incoming-Port' }, null],
  ['darwin', { path: '/dev/tty.debug-console' }, null],
])('on %s %o is told apart', (platform, found, entry) => {
  // Joins port and file just as the keys of FILES are written; a missing key gives null, like a
  // file that is not there.
  const portFile = (port: string, file: string) => FILES.get(`${port}/${file}`) ?? null;
  // The path is added here, so the table leaves it out; null stays null.
  expect(describePort(platform, found, { radios: RADIOS, portFile })).toEqual(entry && { port: found.path, ...entry });
});

test('radios are read from the report of every macOS, and from the registry of Windows', () => {
  const today = { device_not_connected: [{ 'TH-D74': { device_address: '00:1B:DC:0F:11:22' } }] };
  const before = { device_title: [{ 'Mobilinkd TNC3': { device_addr: '34-81-f4-aa-bb-cc' } }] };
  // The computer's own Bluetooth has an address in the same report, and must not turn up as a
  // radio.
  const controller = { controller_properties: { controller_address: 'AA:AA:AA:AA:AA:AA' } };
  expect(macRadios(JSON.stringify({ SPBluetoothDataType: [{ ...controller, ...today, ...before }] }))).toEqual([
    KENWOOD,
    MOBILINKD,
  ]);

  const key = 'HKEY_LOCAL_MACHINE\\SYSTEM\\CurrentControlSet\\Services\\BTHPORT\\Parameters\\Devices\\';
  // Addresses come without separators and names as hex bytes, one with a closing zero byte and one
  // without. The "Name" below CachedServices belongs to no radio, so it may neither add one nor
  // replace the name read before.
  const registry = [
    '',
    `${key}001bdc0f1122`,
    '    Name    REG_BINARY    54482D44373400',
    '',
    `${key}001bdc0f1122\\CachedServices`,
    '    Name    REG_BINARY    00',
    '',
    `${key}3481f4aabbcc`,
    '    Name    REG_BINARY    4D6F62696C696E6B6420544E4333',
    '',
    'End of search: 3 match(es) found.',
  ];
  expect(windowsRadios(registry.join('\r\n'))).toEqual([KENWOOD, MOBILINKD]);
});

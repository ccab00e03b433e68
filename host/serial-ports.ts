import { readFileSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { SerialPort } from 'serialport';
import type { BluetoothRadio, DesktopSerialEntry } from '../links/streams/desktop-serial';
import { answered } from './answered';
import { bluetoothAddress, pairedRadios } from './bluetooth/paired-radios';

/** What a system tells of a port. Each leaves out something else. */
export interface FoundPort {
  readonly path: string;
  readonly manufacturer?: string | undefined;
  /** Four hex digits. */
  readonly vendorId?: string | undefined;
  readonly productId?: string | undefined;
  readonly pnpId?: string | undefined;
  /** Windows only. */
  readonly friendlyName?: string | undefined;
}

/** What else it takes to know a port. */
export interface PortSurroundings {
  readonly radios: readonly BluetoothRadio[];
  /** A file of Linux about the port, such as "device/../product"; null when there is none. */
  readonly portFile: (port: string, file: string) => string | null;
}

const TERMINALS = '/sys/class/tty';
const LINUX_PORT = /^(?:tty(?:S|WCH|ACM|USB|AMA|MFD|O|XRUSB)|rfcomm)[0-9]/;

/** The serial ports of this computer at which there can be a device. */
export async function listSerialPorts(): Promise<readonly DesktopSerialEntry[]> {
  const found: readonly FoundPort[] = await answered(SerialPort.list()).catch(withoutLister);
  const surroundings = { radios: found.some(mayBeRadio) ? await pairedRadios() : [], portFile };
  return found.flatMap((port) => describePort(process.platform, port, surroundings) ?? []);
}

/** A small Linux may lack the program that lists its devices. */
async function withoutLister(error: unknown): Promise<readonly FoundPort[]> {
  if (process.platform !== 'linux') throw error;
  const names = await readdir(TERMINALS);
  return names.filter((name) => LINUX_PORT.test(name)).map((name) => ({ path: `/dev/${name}` }));
}

/** Whether it takes the list of paired radios, which is slow to get, to tell what is at the port. */
function mayBeRadio({ path, vendorId, pnpId = '' }: FoundPort): boolean {
  if (process.platform === 'win32') return pnpId.startsWith('BTHENUM');
  return process.platform === 'darwin' ? !isUsbOnMac(vendorId) : basename(path).startsWith('rfcomm');
}

/** What users and links know a port by; null for one that leads nowhere. */
export function describePort(
  platform: NodeJS.Platform,
  port: FoundPort,
  surroundings: PortSurroundings,
): DesktopSerialEntry | null {
  switch (platform) {
    case 'win32':
      return onWindows(port, surroundings);
    case 'darwin':
      return onMac(port, surroundings);
    default:
      return onLinux(port, surroundings);
  }
}

function onLinux(port: FoundPort, { radios, portFile }: PortSurroundings): DesktopSerialEntry | null {
  const name = basename(port.path);
  if (name.startsWith('rfcomm')) return radioAt(port.path, portFile(name, 'address') ?? '', radios);
  // The system keeps names for ports that a computer may have, and type 0 tells that it has none there.
  if (portFile(name, 'type') === '0') return null;
  // What a USB device says about itself stands in the folder of the device, one or two levels above that of its port.
  const device = ['device/..', 'device/../..'].find((folder) => portFile(name, `${folder}/idVendor`) !== null);
  const told = (file: string) => (device === undefined ? null : portFile(name, `${device}/${file}`));
  return wired({
    path: port.path,
    vendorId: port.vendorId ?? told('idVendor'),
    productId: port.productId ?? told('idProduct'),
    manufacturer: port.manufacturer ?? told('manufacturer'),
    product: told('product'),
  });
}

function onWindows(port: FoundPort, { radios }: PortSurroundings): DesktopSerialEntry | null {
  const { path, pnpId = '', manufacturer = '', friendlyName = '' } = port;
  if (pnpId.startsWith('BTHENUM')) {
    // The address of the radio stands in the name of the port. Ports that wait for calls have zeros there.
    const address = /&([0-9A-F]{12})_/i.exec(pnpId)?.[1] ?? '';
    return /[1-9A-F]/i.test(address) ? radioAt(path, address, radios) : null;
  }
  return wired({
    ...port,
    // "(Standard port types)" made none of them.
    manufacturer: manufacturer.startsWith('(') ? '' : manufacturer,
    product: friendlyName.replace(/\s*\(COM[0-9]+\)$/, ''),
  });
}

/** Ports of the system itself. */
const MAC_OWN_PORTS = /^(?:Bluetooth-|BLTH$|debug-console$|wlan-debug$)/;
const APPLE = '05ac';

/** Some Macs have their own Bluetooth on USB, and with it all ports of radios. */
function isUsbOnMac(vendorId: string | undefined): boolean {
  return vendorId !== undefined && vendorId.toLowerCase() !== APPLE;
}

function onMac(port: FoundPort, { radios }: PortSurroundings): DesktopSerialEntry | null {
  const name = basename(port.path).replace(/^(?:tty|cu)\./, '');
  if (MAC_OWN_PORTS.test(name)) return null;
  if (isUsbOnMac(port.vendorId)) return wired(port);
  // A radio's port is called by the radio's name without blanks, and mostly by that of its service behind it.
  const plain = (text: string) => text.replace(/[^0-9a-z]/gi, '').toLowerCase();
  const [radio] = radios
    .filter(({ btName = '' }) => plain(btName) !== '' && plain(name).startsWith(plain(btName)))
    .toSorted((one, other) => plain(other.btName ?? '').length - plain(one.btName ?? '').length);
  return radio ? { port: port.path, kind: 'bluetooth', ...radio } : wired(port);
}

function radioAt(port: string, digits: string, radios: readonly BluetoothRadio[]): DesktopSerialEntry {
  const btAddress = bluetoothAddress(digits);
  const btName = radios.find((radio) => radio.btAddress === btAddress)?.btName;
  return { port, kind: 'bluetooth', btAddress, ...(btName !== undefined && { btName }) };
}

interface WiredPort {
  readonly path: string;
  readonly vendorId?: string | null | undefined;
  readonly productId?: string | null | undefined;
  readonly manufacturer?: string | null | undefined;
  readonly product?: string | null | undefined;
}

function wired({ path, manufacturer, product, ...ids }: WiredPort): DesktopSerialEntry {
  const vendorId = Number.parseInt(ids.vendorId ?? '', 16);
  const productId = Number.parseInt(ids.productId ?? '', 16);
  const isUsb = !Number.isNaN(vendorId) && !Number.isNaN(productId);
  return {
    port: path,
    ...(isUsb ? { kind: 'usb', vendorId, productId } : { kind: 'serial' }),
    ...(product && { product }),
    ...(manufacturer && { manufacturer }),
  };
}

function portFile(port: string, file: string): string | null {
  try {
    return readFileSync(`${TERMINALS}/${port}/${file}`, 'utf8').trim();
  } catch {
    return null;
  }
}

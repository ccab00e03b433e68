import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import { SerialPort } from 'serialport';
import { bytesToBase64 } from '../../foundation/base64';
import type { DesktopSerialEntry } from '../../links/desktop-serial';
import { type CommandGroup, type EmitEvent, forStation, forWindows } from '../command';

/** The computer's serial ports. Windows may list them; only the station opens one. */
export function serialCommands(emit: EmitEvent, listPorts = listSerialPorts): CommandGroup {
  const ports = new Map<number, SerialPort>();
  let lastId = 0;

  function portOf(id: number): SerialPort {
    const port = ports.get(id);
    if (!port) throw new Error('the serial port is closed');
    return port;
  }

  async function open(path: string, baudRate: number, dtr: boolean, rts: boolean): Promise<number> {
    const port = await openSerialPort(path, baudRate);
    const id = ++lastId;
    ports.set(id, port);
    port.on('data', (bytes: Buffer) => emit('serial-data', { id, data: bytesToBase64(bytes) }));
    port.on('close', (error: Error | null) => {
      ports.delete(id);
      emit('serial-closed', { id, error: error && 'The device was unplugged.' });
    });
    // Some adapters have neither line.
    await setSignals(port, dtr, rts).catch(() => {});
    return id;
  }

  return {
    commands: {
      serial_list: forWindows(() => listPorts()),
      serial_open: forStation((args) =>
        open(args.text('port'), args.integer('baudRate', 50, 4_000_000), args.flag('dtr'), args.flag('rts')),
      ),
      serial_write: forStation(async (args) => {
        const port = portOf(args.integer('id', 1, lastId));
        await promisify<void>((done) => port.write(args.bytes('data'), done))();
      }),
      serial_set_signals: forStation((args) =>
        setSignals(portOf(args.integer('id', 1, lastId)), args.flagOrNull('dtr'), args.flagOrNull('rts')),
      ),
      serial_close: forStation((args) => closeSerialPort(ports.get(args.integer('id', 1, lastId)))),
    },
    async stop() {
      await Promise.all([...ports.values()].map(closeSerialPort));
    },
  };
}

export async function openSerialPort(path: string, baudRate: number): Promise<SerialPort> {
  const port = new SerialPort({ path, baudRate, autoOpen: false });
  await promisify<void>((done) => port.open(done))().catch((error: Error) => {
    throw /permission denied/i.test(error.message) ? new Error(notAllowed(path)) : error;
  });
  port.on('error', () => {
    // Told to whoever wrote; a port that is of no use any more closes by itself.
  });
  return port;
}

function notAllowed(path: string): string {
  return `This account may not open ${path}. Add it to the group of the port, which is "dialout" on most systems, and log in again.`;
}

export async function closeSerialPort(port: SerialPort | undefined): Promise<void> {
  if (port?.isOpen) await promisify<void>((done) => port.close(done))();
}

export async function setSignals(port: SerialPort, dtr: boolean | null, rts: boolean | null): Promise<void> {
  const signals = { ...(dtr !== null && { dtr }), ...(rts !== null && { rts }) };
  await promisify<void>((done) => port.set(signals, done))();
}

export async function listSerialPorts(): Promise<readonly DesktopSerialEntry[]> {
  const listed = await SerialPort.list();
  return listed.map((found) => {
    const { path, manufacturer } = found;
    const vendorId = Number.parseInt(found.vendorId ?? '', 16);
    const productId = Number.parseInt(found.productId ?? '', 16);
    const btAddress = radioAddress(path, found.pnpId);
    if (btAddress !== null) return { port: path, kind: 'bluetooth', btAddress };
    if (Number.isNaN(vendorId) || Number.isNaN(productId)) return { port: path, kind: 'serial' };
    const friendlyName = 'friendlyName' in found ? String(found.friendlyName ?? '') : '';
    const product = usbProductOf(path) ?? friendlyName.replace(/\s*\(COM\d+\)$/, '');
    return {
      port: path,
      kind: 'usb',
      vendorId,
      productId,
      ...(product !== '' && { product }),
      ...(manufacturer !== undefined && { manufacturer }),
    };
  });
}

/** The address of the radio behind a Bluetooth serial port; null for a port of another kind. */
function radioAddress(path: string, pnpId = ''): string | null {
  if (basename(path).startsWith('rfcomm')) return readDeviceFile('/sys/class/tty', basename(path), 'address');
  // On Windows it stands in the name of the device. Ports that wait for calls have zeros there.
  const digits = /^BTHENUM\\.*&([0-9A-F]{12})_/i.exec(pnpId)?.[1] ?? '';
  return /[1-9A-F]/i.test(digits) ? digits.replace(/(..)(?=.)/g, '$1:') : null;
}

/** Linux keeps the name that a device gives itself in the folder of the device, some levels above that of its port. */
function usbProductOf(path: string): string | null {
  if (process.platform !== 'linux') return null;
  const port = join('/sys/class/tty', basename(path), 'device');
  return ['..', '../..'].map((above) => readDeviceFile(port, above, 'product')).find((name) => name !== null) ?? null;
}

function readDeviceFile(...parts: readonly [string, ...string[]]): string | null {
  try {
    return readFileSync(parts.join('/'), 'utf8').trim();
  } catch {
    return null;
  }
}

import { isDesktop } from '../../foundation/desktop';
import { linkModules } from '../../native/link-modules';
import type { UsbSerialDevice } from '../../native/link-modules/api';
import type { ByteStream } from './byte-stream';
import { desktopSerialApi } from './desktop-serial-port';
import { moduleStream } from './module-stream';
import { browserSerialPorts, type SerialPortLike, type SerialPortService, serialDeviceOf } from './serial-port';
import type { SerialDevice } from './usb-devices';

const MISSING = {
  open: 'USB serial is only available on Android in a development build.',
  write: 'USB serial is unavailable',
} as const;

const module = linkModules.usbSerial;

/** On a computer, the serial ports of the desktop host or those of the browser; null on a phone. */
function computerPorts(): SerialPortService | null {
  return isDesktop() ? desktopSerialApi : browserSerialPorts();
}

export function isAvailable(): boolean {
  return module !== null || computerPorts() !== null;
}

export function isSupported(): boolean {
  return module ? module.isSupported() : computerPorts() !== null;
}

export async function listDevices(): Promise<readonly UsbSerialDevice[]> {
  if (module) return module.listDevices();
  const ports = (await computerPorts()?.getPorts()) ?? [];
  return ports.map(asDevice).filter(({ vendorId, port }) => vendorId > 0 || port !== undefined);
}

export async function requestPermission(deviceId: number): Promise<boolean> {
  return module ? module.requestPermission(deviceId) : computerPorts() !== null;
}

/** A browser shows only devices that the user has picked once. */
export function needsPicker(): boolean {
  return !module && !isDesktop() && computerPorts() !== null;
}

/** The device that the user picks, or null for none. */
export async function requestDevice(): Promise<UsbSerialDevice | null> {
  if (!needsPicker()) return null;
  try {
    const picked = await computerPorts()?.requestPort();
    const device = picked && asDevice(picked, 0);
    // Browsers offer ports of other kinds as well, which have nothing to be known again by.
    return device && device.vendorId > 0 ? device : null;
  } catch (error) {
    // The browser's way to say that the user closed the chooser.
    if (error instanceof Error && error.name === 'NotFoundError') return null;
    throw error;
  }
}

export function readUsbLog(): readonly string[] {
  try {
    return module?.readLog?.() ?? [];
  } catch {
    return [];
  }
}

/** The serial port of the phone. */
export function createUsbSerialStream(
  { vendorId, productId }: SerialDevice,
  baudRate: number,
  dtr: boolean,
): ByteStream {
  return moduleStream({
    module,
    missing: MISSING,
    connect: (usb) => usb.connect(vendorId, productId, baudRate, dtr),
  });
}

function asDevice(port: SerialPortLike, deviceId: number): UsbSerialDevice {
  const { productName = '', manufacturerName = '' } = port.getInfo();
  return { deviceId, ...serialDeviceOf(port), productName, manufacturerName, hasPermission: true };
}

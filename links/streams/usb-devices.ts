import { getLanguage, translate } from '../../foundation/locale/language';
import type { Channel } from '../channels/channel';

/** Which USB device: the ids its maker gave it, the same for every device of one model. */
export interface UsbIds {
  readonly vendorId: number;
  readonly productId: number;
}

/** A device that a link leads to. A computer has also serial ports that aren't USB: those go by the system's name. */
export interface SerialDevice extends UsbIds {
  readonly port?: string;
  /** The system's name for the port of a USB device, which tells two of one model apart. It may have another one later. */
  readonly at?: string;
}

export const USB_BAUD_RATES = [1200, 4800, 9600, 19200, 38400, 57600, 115200] as const;
export const DEFAULT_USB_BAUD = 9600;

export function normalizeBaud(value: unknown): number {
  return USB_BAUD_RATES.find((rate) => rate === value) ?? DEFAULT_USB_BAUD;
}

/** By device key, whether DTR is raised, where that differs from the device's default. */
export type UsbDtrChoices = Readonly<Record<string, boolean>>;

/** Radios that send nothing until the terminal reports itself ready. */
const DTR_ON_BY_DEFAULT = new Set(['2166:9023']);

/** The key under which choices about a device are kept: "2166:9023". */
export function usbAddress(device: UsbIds): string {
  return `${usbHex(device.vendorId)}:${usbHex(device.productId)}`;
}

export function usbHex(id: number): string {
  return id.toString(16).padStart(4, '0');
}

export function usbDtrFor(choices: UsbDtrChoices, device: UsbIds): boolean {
  const key = usbAddress(device);
  return (Object.hasOwn(choices, key) ? choices[key] : undefined) ?? DTR_ON_BY_DEFAULT.has(key);
}

export function withUsbDtr(choices: UsbDtrChoices, device: UsbIds, on: boolean): UsbDtrChoices {
  const key = usbAddress(device);
  const { [key]: _previous, ...others } = choices;
  return on === DTR_ON_BY_DEFAULT.has(key) ? others : { ...others, [key]: on };
}

interface NamedUsbDevice extends SerialDevice {
  /** Both may be empty. */
  readonly productName: string;
  readonly manufacturerName: string;
}

/** Makers of the chips in serial cables, for devices that tell no name of their own. */
const CHIP_MAKERS = new Map([
  [0x0403, 'FTDI'],
  [0x067b, 'Prolific'],
  [0x10c4, 'Silicon Labs CP210x'],
  [0x1a86, 'CH340 / CH9102'],
  [0x2341, 'Arduino'],
  [0x1b4f, 'SparkFun'],
  [0x239a, 'Adafruit'],
  [0x2e8a, 'Raspberry Pi'],
  [0x0483, 'STMicroelectronics'],
]);

export function usbChipLabel(vendorId: number): string | null {
  return CHIP_MAKERS.get(vendorId) ?? null;
}

export function usbDeviceLabel(device: NamedUsbDevice): string {
  return labelIn(getLanguage(), device);
}

/** The name that a channel keeps: it stays the same when the user changes the language. */
export function usbDeviceStoredName(device: NamedUsbDevice): string {
  return labelIn('en', device);
}

function labelIn(language: string, device: NamedUsbDevice): string {
  if (device.port !== undefined) return device.port;
  const product = device.productName.trim();
  if (product !== '') return product;
  const manufacturer = device.manufacturerName.trim();
  if (manufacturer !== '') return translate(language, 'channel.usb.label.maker', { manufacturer });
  const chip = usbChipLabel(device.vendorId);
  if (chip !== null) return translate(language, 'channel.usb.label.chip', { chip });
  return translate(language, 'channel.usb.label.ids', { ids: usbAddress(device) });
}

export function looksLikeUsbTnc({ productName, manufacturerName }: NamedUsbDevice): boolean {
  return /TNC|KISS|MOBILINKD|APRS|DIREWOLF|TH-D/.test(`${productName} ${manufacturerName}`.toUpperCase());
}

export function sameUsbDevice(one: SerialDevice, other: SerialDevice): boolean {
  return one.vendorId === other.vendorId && one.productId === other.productId && one.port === other.port;
}

/** The device that is meant: of several of one model the one at the port where it was chosen, while there is one. */
export function findSerialDevice<Device extends SerialDevice>(
  listed: readonly Device[],
  wanted: SerialDevice,
): Device | null {
  const alike = listed.filter((device) => sameUsbDevice(device, wanted));
  return alike.find(({ at }) => at === wanted.at) ?? alike[0] ?? null;
}

/** The device of a USB channel, or null when none was chosen. */
export function chosenSerialDevice({
  usbVendorId,
  usbProductId,
  usbPort,
}: Pick<Channel, 'usbVendorId' | 'usbProductId' | 'usbPort'>): SerialDevice | null {
  if (usbVendorId > 0) {
    return { vendorId: usbVendorId, productId: usbProductId, ...(usbPort !== '' && { at: usbPort }) };
  }
  return usbPort === '' ? null : { vendorId: 0, productId: 0, port: usbPort };
}

/** Which USB device: the ids its maker gave it, the same for every device of one model. */
export interface UsbIds {
  readonly vendorId: number;
  readonly productId: number;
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

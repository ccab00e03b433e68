import { noteApp } from '../../../foundation/logs/app-log';
import { browserSerialPorts, createSerialPortStream, type SerialPortLike } from '../../../links/streams/serial-port';
import { type UsbIds, usbAddress, usbChipLabel } from '../../../links/streams/usb-devices';
import type { GpsLink, GpsLinkHandlers, GpsPortChoice } from './gps-links';

/** What came of asking the user for a port. */
export type WebSerialChoice =
  | { readonly kind: 'chosen'; readonly entry: GpsPortChoice }
  /** A port that couldn't be found again the next time. */
  | { readonly kind: 'not-usb' }
  | { readonly kind: 'cancelled' };

const U_BLOX = 0x1546;

/** Which of several receivers of one model the user has chosen, by the id of their port. */
const chosen = new Map<string, SerialPortLike>();

function webGpsPortId(ids: UsbIds): string {
  return `usb:${usbAddress(ids)}`;
}

/** Null for a port of another kind. */
export function parseWebGpsPortId(port: string): UsbIds | null {
  const [, vendor, product] = /^usb:([0-9a-f]{4}):([0-9a-f]{4})$/i.exec(port) ?? [];
  if (vendor === undefined || product === undefined) return null;
  return { vendorId: Number.parseInt(vendor, 16), productId: Number.parseInt(product, 16) };
}

/** The ports that the user has chosen in this browser at some time, as far as they are plugged in. */
export async function listWebSerialGps(): Promise<readonly GpsPortChoice[]> {
  const ports = (await browserSerialPorts()?.getPorts()) ?? [];
  const entries = ports.flatMap((port) => entryOf(port) ?? []);
  return [...new Map(entries.map((entry) => [entry.port, entry])).values()];
}

/** Has the browser ask the user, which it does only right after a click. */
export async function chooseWebSerialGps(): Promise<WebSerialChoice> {
  try {
    const port = await browserSerialPorts()?.requestPort();
    if (!port) return { kind: 'cancelled' };
    const entry = entryOf(port);
    if (!entry) {
      noteApp('gps', 'chooser: picked a port with no USB ids; refused');
      return { kind: 'not-usb' };
    }
    chosen.set(entry.port, port);
    return { kind: 'chosen', entry };
  } catch (error) {
    // The browser's way to say that the user closed the chooser.
    const isClosed = error instanceof Error && error.name === 'NotFoundError';
    if (!isClosed) noteApp('gps', `chooser: refused (${String(error)})`);
    return { kind: 'cancelled' };
  }
}

export async function openWebSerialGps(port: string, baud: number, handlers: GpsLinkHandlers): Promise<GpsLink> {
  const service = browserSerialPorts();
  if (!service) throw new Error('This browser cannot open a serial port.');
  const absent = 'Not plugged in, or not chosen in this browser.';
  const ids = parseWebGpsPortId(port);
  if (!ids) throw new Error(absent);
  const chosenFirst = {
    requestPort: () => service.requestPort(),
    async getPorts() {
      const ports = await service.getPorts();
      const isChosen = (candidate: SerialPortLike) => candidate === chosen.get(port);
      return [...ports.filter(isChosen), ...ports.filter((candidate) => !isChosen(candidate))];
    },
  };
  const stream = createSerialPortStream(chosenFirst, ids, baud, false, absent);
  stream.onData((bytes) => handlers.data(bytes));
  stream.onClose((error) => handlers.closed(error?.message ?? 'The serial port closed.'));
  await stream.open();
  return stream;
}

/** Calls whenever a port that the user has once chosen is plugged in, until the answered function is called. */
export function onWebSerialConnect(onConnect: () => void): () => void {
  const ports = browserSerialPorts();
  ports?.addEventListener('connect', onConnect);
  return () => ports?.removeEventListener('connect', onConnect);
}

/** Null for a port that isn't at USB, which has nothing to be known again by. */
function entryOf(port: SerialPortLike): GpsPortChoice | null {
  const { usbVendorId: vendorId, usbProductId: productId } = port.getInfo();
  if (vendorId === undefined || productId === undefined) return null;
  const manufacturer = vendorId === U_BLOX ? 'u-blox' : usbChipLabel(vendorId);
  return {
    port: webGpsPortId({ vendorId, productId }),
    kind: 'usb',
    vendorId,
    productId,
    ...(manufacturer !== null && { manufacturer }),
  };
}

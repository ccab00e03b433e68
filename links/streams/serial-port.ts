import { asError } from '../../foundation/as-error';
import type { ByteStream } from './byte-stream';
import { connectionStream } from './connection-stream';
import { type SerialDevice, sameUsbDevice } from './usb-devices';

/** A serial port with the interface that browsers give theirs. The ports of the desktop host have it too. */
export interface SerialPortLike {
  getInfo(): SerialPortInfo;
  open(options: { readonly baudRate: number }): Promise<void>;
  close(): Promise<void>;
  setSignals(signals: { readonly dataTerminalReady?: boolean; readonly requestToSend?: boolean }): Promise<void>;
  /** Null while closed. A browser puts a new stream in its place after an error that the port survives. */
  readonly readable: ReadableStream<Uint8Array> | null;
  readonly writable: WritableStream<Uint8Array> | null;
  /** Whether the station has it open for something else, such as its GPS receiver. Browsers don't tell. */
  readonly isTaken?: boolean;
}

export interface SerialPortInfo {
  readonly usbVendorId?: number;
  readonly usbProductId?: number;
  /** Browsers don't tell these two. */
  readonly productName?: string;
  readonly manufacturerName?: string;
  /** The system's name of a port without ids. Browsers don't tell it either. */
  readonly portName?: string;
  /** The same of a port with ids. */
  readonly usbPortName?: string;
}

export function serialDeviceOf(port: SerialPortLike): SerialDevice {
  const { usbVendorId = 0, usbProductId = 0, portName, usbPortName } = port.getInfo();
  return {
    vendorId: usbVendorId,
    productId: usbProductId,
    ...(portName !== undefined && { port: portName }),
    ...(usbPortName !== undefined && { at: usbPortName }),
  };
}

export interface SerialPortService {
  /** The ports that may be opened without asking. */
  getPorts(): Promise<readonly SerialPortLike[]>;
  /** Lets the user choose one. */
  requestPort(): Promise<SerialPortLike>;
}

/** The browser's own ports, which tell when one is plugged in. */
type BrowserSerialPorts = SerialPortService & Pick<EventTarget, 'addEventListener' | 'removeEventListener'>;

/** Null in a browser that has none. */
export function browserSerialPorts(): BrowserSerialPorts | null {
  const { navigator } = globalThis as { readonly navigator?: { readonly serial?: BrowserSerialPorts } };
  return navigator?.serial ?? null;
}

/** A TNC on a USB port. `absent` is what the link says while the device isn't there. */
export function createSerialPortStream(
  service: SerialPortService,
  wanted: SerialDevice,
  baudRate: number,
  dtr: boolean,
  absent: string,
): ByteStream {
  return connectionStream(async (events) => {
    const port = portOf(wanted, await service.getPorts());
    if (!port) throw new Error(absent);
    await port.open({ baudRate });
    // RTS stays off: on many cables it keys the radio. Some adapters have neither line.
    await port.setSignals({ dataTerminalReady: dtr, requestToSend: false }).catch(() => {});
    const reading = readSerialPort(port, events.data);
    const writer = port.writable?.getWriter();
    reading.ended.then((error) => events.closed(error ?? undefined), events.closed);
    return {
      write: async (bytes) => {
        await writer?.write(bytes);
      },
      async close() {
        await reading.stop();
        writer?.releaseLock();
        await port.close();
      },
    };
  }, 'USB serial is unavailable');
}

/**
 * The ports of others of its model that were there beside a device. A link asks with the same record at every dial, and
 * one that was switched off and on again with a new one, so it begins anew.
 */
const twinPorts = new WeakMap<SerialDevice, readonly string[]>();

/** The port of a device. While it is away, as when it was pulled out, no other one of its model passes for it. */
function portOf(wanted: SerialDevice, ports: readonly SerialPortLike[]): SerialPortLike | undefined {
  const nameOf = (port: SerialPortLike) => serialDeviceOf(port).at ?? '';
  const alike = ports.filter((port) => sameUsbDevice(serialDeviceOf(port), wanted));
  const twins = alike.filter((port) => twinPorts.get(wanted)?.includes(nameOf(port)));
  const candidates = alike.filter((port) => !twins.includes(port));
  const isFree = ({ readable, isTaken }: SerialPortLike) => !readable && !isTaken;
  const found =
    alike.find((port) => isFree(port) && nameOf(port) !== '' && nameOf(port) === wanted.at) ??
    candidates.find(isFree) ??
    candidates[0];
  // One that somebody else has is only asked for again: the next that is free may be the device.
  const others = found && isFree(found) ? alike.filter((port) => port !== found) : twins;
  twinPorts.set(
    wanted,
    others.map(nameOf).filter((name) => name !== ''),
  );
  return found;
}

const MOST_FAILURES = 10;

/**
 * Reads until the port is closed, unplugged, or fails again and again. Answers how to stop reading, and by which error
 * the port ended; null when it simply did.
 */
function readSerialPort(
  port: SerialPortLike,
  onData: (bytes: Uint8Array) => void,
): { readonly ended: Promise<Error | null>; stop(): Promise<void> } {
  let reader: ReadableStreamDefaultReader<Uint8Array> | null = null;
  let isStopped = false;

  async function readOn(): Promise<Error | null> {
    let failure: Error | null = null;
    let failures = 0;
    let last: ReadableStream<Uint8Array> | null = null;
    while (!isStopped && port.readable && port.readable !== last && failures < MOST_FAILURES) {
      last = port.readable;
      reader = last.getReader();
      try {
        for (;;) {
          const { done, value } = await reader.read();
          if (done) return null;
          failures = 0;
          if (value.length > 0) onData(value);
        }
      } catch (error) {
        failure = asError(error);
        failures++;
      } finally {
        reader.releaseLock();
        reader = null;
      }
    }
    return failure;
  }

  return {
    ended: readOn(),
    async stop() {
      isStopped = true;
      await reader?.cancel().catch(() => {
        // It had failed already.
      });
    },
  };
}

/*
 * Gives the serial ports of the host the shape of the browser's serial API. Listing hands out one
 * lasting object per port name, so a port keeps its open link and its last id from one listing to
 * the next. Opening builds a pair of web streams over the host link: what the link reports feeds
 * the readable one, and writes to the other go to the handle.
 */
import {
  type DesktopSerialEntry,
  type DesktopSerialHandle,
  isPortTaken,
  listDesktopSerial,
  openDesktopSerial,
} from './desktop-serial';
import type { SerialPortInfo, SerialPortLike, SerialPortService } from './serial-port';

/** A serial port of the desktop host as a browser would give it. */
export class DesktopSerialPort implements SerialPortLike {
  readable: ReadableStream<Uint8Array> | null = null;
  writable: WritableStream<Uint8Array> | null = null;
  private entry: DesktopSerialEntry;
  private handle: DesktopSerialHandle | null = null;
  /**
   * Stays after closing, since the host may report the end of the link later: until then the
   * port's own old link must not make it look taken.
   */
  private lastId: number | null = null;

  constructor(entry: DesktopSerialEntry) {
    this.entry = entry;
  }

  /** The port was listed again. */
  refresh(entry: DesktopSerialEntry): void {
    this.entry = entry;
  }

  get isTaken(): boolean {
    return isPortTaken(this.entry.port, this.lastId);
  }

  getInfo(): SerialPortInfo {
    const { port, kind, vendorId, productId, product = '', manufacturer = '' } = this.entry;
    return {
      ...(kind === 'usb' ? { usbPortName: port } : { portName: port }),
      ...(vendorId !== undefined && { usbVendorId: vendorId }),
      ...(productId !== undefined && { usbProductId: productId }),
      productName: product,
      manufacturerName: manufacturer,
    };
  }

  async open({ baudRate }: { readonly baudRate: number }): Promise<void> {
    if (this.handle) throw new Error('That USB device is already open.');
    // Set while the stream is constructed, before the port opens, because bytes that waited for
    // the link's id are handed over before openDesktopSerial returns.
    let received: ReadableStreamDefaultController<Uint8Array> | null = null;
    const readable = new ReadableStream<Uint8Array>({
      start(controller) {
        received = controller;
      },
      cancel() {
        received = null;
      },
    });
    // The link may end before its handle is returned; storing that handle would make the next open
    // fail as already open.
    let isGone = false;
    const handle = await openDesktopSerial(this.entry.port, baudRate, {
      data: (bytes) => received?.enqueue(bytes),
      closed: (error) => {
        isGone = true;
        this.handle = null;
        // An orderly end lets the reader take what is still queued; an error discards the queue.
        if (error === null) received?.close();
        else received?.error(new Error(error));
        received = null;
      },
    });
    this.lastId = handle.id;
    if (!isGone) this.handle = handle;
    this.readable = readable;
    this.writable = new WritableStream({ write: (bytes) => handle.write(bytes) });
  }

  async close(): Promise<void> {
    const { handle } = this;
    this.handle = null;
    this.readable = null;
    this.writable = null;
    await handle?.close();
  }

  async setSignals(signals: { readonly dataTerminalReady?: boolean; readonly requestToSend?: boolean }): Promise<void> {
    if (!this.handle) throw new Error('That USB device is not open.');
    await this.handle.setSignals(signals.dataTerminalReady, signals.requestToSend);
  }
}

const known = new Map<string, DesktopSerialPort>();

export const desktopSerialApi: SerialPortService = {
  async getPorts() {
    const listed = await listDesktopSerial();
    return listed
      .filter(({ kind }) => kind !== 'bluetooth')
      .map((entry) => {
        const port = known.get(entry.port) ?? new DesktopSerialPort(entry);
        port.refresh(entry);
        known.set(entry.port, port);
        return port;
      });
  },
  async requestPort() {
    throw new Error('There is no device chooser in the desktop app.');
  },
};

import { TaskQueue } from '../../foundation/task-queue';
import {
  KISS_RX,
  KISS_SERVICE,
  KISS_TX,
  looksLikeRadtel,
  MAX_WRITE_BYTES,
  NUS_RX,
  NUS_SERVICE,
  NUS_TX,
  RADTEL_RX,
  RADTEL_SERVICE,
  SAFE_WRITE_BYTES,
  TID_RX,
  TID_SERVICE,
  TID_TX,
  VENDOR_REPLY,
  VENDOR_SERVICE,
  VENDOR_WRITE,
} from './ble-services';

/** One value of a connected Bluetooth LE device, as the platform gives it. */
export interface GattCharacteristic {
  readonly canNotify: boolean;
  write(bytes: Uint8Array): Promise<void>;
  /** Completes when the device has been told to send. */
  listen(listener: (bytes: Uint8Array) => void): Promise<void>;
}

/** By service and characteristic, both as full UUIDs in lower case. */
export type GattServices = ReadonlyMap<string, ReadonlyMap<string, GattCharacteristic>>;

interface GattLinkOptions {
  /** "auto", "kiss" or "text". */
  readonly mode: string;
  readonly name: string;
  /** The longest write that the connection takes; null where the platform doesn't tell. */
  readonly maxWriteBytes: number | null;
  readonly onData: (bytes: Uint8Array) => void;
  readonly onVendorData: (message: Uint8Array) => void;
}

export interface GattLink {
  readonly service: 'kiss' | 'text' | 'kiss-receive-only';
  readonly maxWriteBytes: number;
  write(bytes: Uint8Array): Promise<void>;
  writeVendor(message: Uint8Array): Promise<void>;
  /** Takes no more, and completes when the packet under way is out: its first half would pass for a whole one. */
  end(): Promise<void>;
}

/** The ways to send packets over a device, the best one first, each with what the device sends by and what it takes. */
const WAYS = [
  { service: KISS_SERVICE, sends: KISS_RX, takes: KISS_TX, isSerial: false },
  { service: TID_SERVICE, sends: TID_RX, takes: TID_TX, isSerial: false },
  { service: NUS_SERVICE, sends: NUS_TX, takes: NUS_RX, isSerial: true },
  { service: RADTEL_SERVICE, sends: RADTEL_RX, takes: RADTEL_RX, isSerial: true },
] as const;

/** Finds out how a connected device talks and begins to listen to it. */
export async function openGattLink(services: GattServices, options: GattLinkOptions): Promise<GattLink> {
  const { mode, name } = options;
  const told = options.maxWriteBytes ?? 0;
  // Every connection takes more than nothing, which systems tell as long as they don't know.
  const maxWriteBytes = told >= SAFE_WRITE_BYTES ? told : null;
  const way = WAYS.find(({ service, isSerial }) => services.has(service) && (isSerial || mode !== 'text'));
  const characteristics = way && services.get(way.service);
  const one = characteristics?.get(way?.sends ?? '');
  const other = characteristics?.get(way?.takes ?? '');
  if (!way || !one || !other) throw new Error('This device offers no service that carries packets.');
  // Some makers use the two the other way round.
  const [sending, taking] = one.canNotify ? [one, other] : [other, one];
  await sending.listen(options.onData);

  const vendor = services.get(VENDOR_SERVICE);
  const vendorWrite = vendor?.get(VENDOR_WRITE);
  await vendor?.get(VENDOR_REPLY)?.listen(options.onVendorData);

  const isText = way.isSerial && mode !== 'kiss';
  const isDeaf = way.service === RADTEL_SERVICE && looksLikeRadtel(name);
  // A device that takes lines of text takes each one as a whole.
  const pieceBytes = isText ? MAX_WRITE_BYTES : (maxWriteBytes ?? SAFE_WRITE_BYTES);
  const writes = new TaskQueue();
  let hasEnded = false;
  return {
    service: isDeaf ? 'kiss-receive-only' : isText ? 'text' : 'kiss',
    maxWriteBytes: maxWriteBytes ?? MAX_WRITE_BYTES,
    // One after the other: the pieces of two frames would mix, and some systems lose a write that comes during another.
    write: (bytes) =>
      writes.run(async () => {
        if (hasEnded) throw new Error('The device is not connected.');
        for (let start = 0; start < bytes.length; start += pieceBytes) {
          await taking.write(bytes.subarray(start, start + pieceBytes));
        }
      }),
    async writeVendor(message) {
      if (!vendorWrite) throw new Error('This device has no control channel.');
      await writes.run(() => vendorWrite.write(message));
    },
    async end() {
      hasEnded = true;
      await writes.settled();
    },
  };
}

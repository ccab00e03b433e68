import { setTimeout as sleep } from 'node:timers/promises';
import { bytesToBase64 } from '../../foundation/base64';
import { TaskQueue } from '../../foundation/task-queue';
import { MAX_WRITE_BYTES, offeredService } from '../../links/bluetooth/ble-services';
import type { ConnectedBleDevice } from '../../links/bluetooth/desktop-ble';
import { type GattLink, openGattLink } from '../../links/bluetooth/gatt-link';
import { answered, NoAnswer } from '../answered';
import type { ConnectedDevice, HeardDevice, LowEnergy, OpenLowEnergy } from '../bluetooth/low-energy';
import { type CommandGroup, type EmitEvent, forStation, forWindows } from '../command';
import { inOwnProcess } from '../own-process';

const SCAN_LOOK_MS = 1000;
/** Whoever began a scan may be gone before it is over. */
const LONGEST_SCAN_MS = 30_000;
/** How long a device that can't be connected to at once is listened for. */
const FIND_MS = 20_000;
/** What the longest packet takes in the smallest pieces. */
const LONGEST_PACKET_MS = 3000;

interface OpenDevice {
  readonly device: ConnectedDevice;
  readonly gatt: GattLink;
}

/** Bluetooth LE: one scan at a time, for windows too, and one link, which is the station's. */
export function bleCommands(emit: EmitEvent, open: OpenLowEnergy): CommandGroup {
  let opening: Promise<LowEnergy> | null = null;
  const scan = new SharedScan(bluetooth, emit);
  const attempts = new TaskQueue();
  /** Ends the link, or the attempt to get one. */
  let ending = new AbortController();
  let link: OpenDevice | null = null;

  function bluetooth(): Promise<LowEnergy> {
    const forget = () => {
      opening = null;
    };
    opening ??= open(forget).catch((error: unknown) => {
      forget();
      throw error;
    });
    return opening;
  }

  async function connect(address: string, name: string, mode: string): Promise<ConnectedBleDevice> {
    const left = disconnect();
    // At once: whoever gives up while the last device is still being left means this one.
    const own = new AbortController();
    ending = own;
    await left;
    // An attempt that nobody waits for any more may still have to give back the same device.
    return attempts.run(async () => {
      own.signal.throwIfAborted();
      const device = await reach(await bluetooth(), address.toUpperCase(), own);
      try {
        const gatt = await openGattLink(device.services, {
          mode,
          name: name || device.name,
          maxWriteBytes: device.maxWriteBytes && Math.min(MAX_WRITE_BYTES, device.maxWriteBytes),
          onData: (bytes) => emit('ble-data', { data: bytesToBase64(bytes) }),
          onVendorData: (message) => emit('ble-vendor-data', { data: bytesToBase64(message) }),
        });
        own.signal.throwIfAborted();
        link = { device, gatt };
        return { service: gatt.service, maxWriteBytes: gatt.maxWriteBytes, companyId: device.companyId ?? -1 };
      } catch (error) {
        await device.disconnect().catch(() => {});
        throw error;
      }
    });
  }

  async function reach(radio: LowEnergy, address: string, own: AbortController): Promise<ConnectedDevice> {
    const closed = () => {
      const reason = 'The device has disconnected.';
      own.abort(new Error(reason));
      if (ending !== own || !link) return;
      link = null;
      emit('ble-closed', { reason });
    };
    const tryIt = async () => {
      // Many adapters can't scan and connect at once, and whoever looks for another device shall find it.
      await scan.ended();
      own.signal.throwIfAborted();
      return radio.connect(address, closed);
    };
    return tryIt().catch(async () => {
      own.signal.throwIfAborted();
      await listenFor(radio, address, own.signal).finally(() => scan.leave('link'));
      return tryIt();
    });
  }

  async function listenFor(radio: LowEnergy, address: string, unwanted: AbortSignal): Promise<void> {
    await scan.join('link');
    for (let waited = 0; waited < FIND_MS; waited += SCAN_LOOK_MS) {
      unwanted.throwIfAborted();
      if ((await radio.heard()).some((device) => device.address === address)) return;
      await sleep(SCAN_LOOK_MS);
    }
    throw new Error('The device was not heard. Switch it on and bring it close.');
  }

  async function disconnect(): Promise<void> {
    ending.abort(new Error('Nobody waits for the device any more.'));
    const gone = link;
    link = null;
    // In its turn: the next attempt may be for the same device.
    if (gone) await attempts.run(() => leave(gone));
  }

  async function leave({ device, gatt }: OpenDevice): Promise<void> {
    await answered(gatt.end(), LONGEST_PACKET_MS).catch(() => {
      // It takes nothing any more.
    });
    await device.disconnect();
  }

  /** A device that leaves a write without an answer takes no other, and may never say that it has gone. */
  async function write(bytes: Uint8Array): Promise<void> {
    const written = link;
    try {
      await openLink().write(bytes);
    } catch (error) {
      if (error instanceof NoAnswer && link === written) emit('ble-closed', { reason: error.message });
      throw error;
    }
  }

  function openLink(): GattLink {
    if (!link) throw new Error('The device is not connected.');
    return link.gatt;
  }

  return {
    commands: {
      ble_start_scan: forWindows(() => scan.join('window')),
      ble_stop_scan: forWindows(() => scan.leave('window')),
      ble_connect: forStation((args) => connect(args.text('address'), args.text('name'), args.text('mode'))),
      ble_disconnect: forStation(disconnect),
      ble_write: forStation((args) => write(args.bytes('data'))),
      ble_write_vendor: forStation((args) => openLink().writeVendor(args.bytes('data'))),
    },
    windowEvents: ['ble-device', 'ble-scan-failed'],
    async stop() {
      await scan.end();
      await disconnect().catch(() => {});
      (await opening?.catch(() => null))?.stop();
    },
  };
}

/** A window shows what is near; a link waits for its device. */
type Looker = 'window' | 'link';

interface Scan {
  readonly over: AbortController;
  /** For somebody else who looks. */
  prolong(): void;
  readonly ended: Promise<void>;
}

/** The one scan that an adapter does at a time, for as long as anybody looks. */
class SharedScan {
  private readonly bluetooth: () => Promise<LowEnergy>;
  private readonly emit: EmitEvent;
  private readonly starts = new TaskQueue();
  private readonly lookers = new Set<Looker>();
  private scan: Scan | null = null;

  constructor(bluetooth: () => Promise<LowEnergy>, emit: EmitEvent) {
    this.bluetooth = bluetooth;
    this.emit = emit;
  }

  join(looker: Looker): Promise<void> {
    return this.starts.run(async () => {
      const radio = await this.bluetooth();
      if (this.scan?.over.signal.aborted) await this.scan.ended;
      else if (this.scan) {
        this.scan.prolong();
        this.lookers.add(looker);
        return;
      }
      await radio.startScan();
      this.lookers.add(looker);
      this.scan = this.begun(radio);
    });
  }

  async leave(looker: Looker): Promise<void> {
    this.lookers.delete(looker);
    if (this.lookers.size === 0) await this.end();
  }

  async end(): Promise<void> {
    this.scan?.over.abort();
    await this.scan?.ended;
  }

  async ended(): Promise<void> {
    await this.scan?.ended;
  }

  private begun(radio: LowEnergy): Scan {
    const over = new AbortController();
    let end: ReturnType<typeof setTimeout>;
    const prolong = () => {
      clearTimeout(end);
      end = setTimeout(() => over.abort(), LONGEST_SCAN_MS);
    };
    prolong();
    const ended = this.tellOfDevices(radio, over.signal)
      .catch(() => this.emit('ble-scan-failed', { code: 0 }))
      .then(async () => {
        clearTimeout(end);
        this.lookers.clear();
        over.abort();
        await radio.stopScan().catch(() => {});
      });
    return { over, ended, prolong };
  }

  private async tellOfDevices(radio: LowEnergy, over: AbortSignal): Promise<void> {
    while (!over.aborted) {
      for (const device of await radio.heard()) this.emit('ble-device', described(device));
      await sleep(SCAN_LOOK_MS, null, { signal: over }).catch(() => {});
    }
  }
}

/** macOS ends whoever has no leave to use Bluetooth, and can't ask for it when the station starts at login. */
const BROKEN_OFF = `The Bluetooth of this computer has broken off.${
  process.platform === 'darwin' ? ' Start the station in the Terminal, and allow that to use Bluetooth.' : ''
}`;

/** The same where a system's own library does the work, which may fall and must not take the station with it. */
export function bleInOwnProcess(emit: EmitEvent, program: string): CommandGroup {
  const inThere = bleCommands(emit, () => Promise.reject(new Error('Only the other process uses Bluetooth.')));
  return inOwnProcess(inThere, {
    program,
    emit,
    brokenOff: BROKEN_OFF,
    broken() {
      emit('ble-scan-failed', { code: 0 });
      emit('ble-closed', { reason: BROKEN_OFF });
    },
  });
}

function described({ address, name, rssi, services, companyId }: HeardDevice) {
  const offers = offeredService(name, services);
  return { address, name, rssi, hasKiss: offers === 'kiss', offers, ...(companyId !== null && { companyId }) };
}

import { setTimeout as sleep } from 'node:timers/promises';
import { ATT_HEADER_BYTES, USED_SERVICES } from '../../links/bluetooth/ble-services';
import type { GattCharacteristic, GattServices } from '../../links/bluetooth/gatt-link';
import { answered } from '../answered';
import type { ConnectedDevice, HeardDevice, LowEnergy } from './low-energy';

/** What is used of the library. Its own types are there only where it is installed. */
export interface Library {
  readonly state: string;
  on(event: 'discover', listener: (peripheral: Peripheral) => void): void;
  startScanningAsync(services: readonly string[], allowDuplicates: boolean): Promise<void>;
  stopScanningAsync(): Promise<void>;
  connectAsync(id: string): Promise<Peripheral>;
  cancelConnect(id: string): void;
  stop(): void;
}

interface Peripheral {
  readonly id: string;
  readonly rssi: number;
  readonly mtu: number | null;
  /** What the device has left out is missing, empty or null, depending on the system. */
  readonly advertisement: {
    readonly localName?: string | null;
    readonly serviceUuids?: readonly string[] | null;
    readonly manufacturerData?: Buffer | null;
  };
  once(event: 'disconnect', listener: () => void): void;
  disconnectAsync(): Promise<void>;
  discoverServicesAsync(): Promise<readonly Service[]>;
}

interface Service {
  readonly uuid: string;
  discoverCharacteristicsAsync(): Promise<readonly Characteristic[]>;
}

interface Characteristic {
  readonly uuid: string;
  readonly properties: readonly string[];
  on(event: 'data', listener: (bytes: Buffer) => void): void;
  subscribeAsync(): Promise<void>;
  writeAsync(bytes: Buffer, withoutResponse: boolean): Promise<void>;
}

const LIBRARY: string = '@stoprocent/noble';

const STATE_LOOK_MS = 100;
/** Whoever has just switched Bluetooth on may be quicker than the news of it. */
const JUST_CHANGED_MS = 500;
/** The state isn't known while macOS asks its user whether the station may use Bluetooth. */
const ASKING_MS = 20_000;

const OBSTACLES: Readonly<Record<string, string>> = {
  poweredOff: 'Bluetooth is switched off.',
  unauthorized: 'The station may not use Bluetooth. Allow it in the privacy settings of the system.',
  unsupported: 'This computer has no Bluetooth adapter.',
};

/** The Bluetooth LE of Windows and macOS. */
export class Noble implements LowEnergy {
  private readonly library: Library;
  private readonly devices = new Map<string, HeardDevice>();

  constructor(library: Library) {
    this.library = library;
    library.on('discover', (peripheral: Peripheral) => this.hear(peripheral));
  }

  static async open(): Promise<Noble> {
    try {
      const { default: library } = await import(LIBRARY);
      return new Noble(library);
    } catch {
      // It is an optional package, and not made for every kind of processor.
      throw new Error('Bluetooth LE is not available on this device.');
    }
  }

  async startScan(): Promise<void> {
    await this.ready();
    this.devices.clear();
    const alsoWhatTheyTellLater = true;
    await answered(this.library.startScanningAsync([], alsoWhatTheyTellLater));
  }

  async stopScan(): Promise<void> {
    await answered(this.library.stopScanningAsync());
  }

  async heard(): Promise<readonly HeardDevice[]> {
    await this.ready();
    return [...this.devices.values()];
  }

  async connect(address: string, closed: () => void): Promise<ConnectedDevice> {
    await this.ready();
    const id = address.replace(/[^0-9A-F]/gi, '').toLowerCase();
    const peripheral = await answered(this.library.connectAsync(id)).catch((error: unknown) => {
      this.library.cancelConnect(id);
      throw error;
    });
    const disconnect = () => answered(peripheral.disconnectAsync());
    try {
      const services = await servicesOf(peripheral);
      const { name, companyId } = described(peripheral);
      // On macOS the header is already taken off; three bytes less do no harm there.
      const maxWriteBytes = peripheral.mtu && peripheral.mtu - ATT_HEADER_BYTES;
      // Not before: Windows calls a device connected that it has yet to find.
      peripheral.once('disconnect', closed);
      return { name, companyId, services, maxWriteBytes, disconnect };
    } catch (error) {
      await disconnect().catch(() => {});
      throw error;
    }
  }

  stop(): void {
    this.library.stop();
  }

  private async ready(): Promise<void> {
    for (let waited = 0; this.library.state !== 'poweredOn'; waited += STATE_LOOK_MS) {
      const obstacle = OBSTACLES[this.library.state];
      if (waited >= (obstacle ? JUST_CHANGED_MS : ASKING_MS)) {
        throw new Error(obstacle ?? 'The Bluetooth of this computer does not answer.');
      }
      await sleep(STATE_LOOK_MS);
    }
  }

  private hear(peripheral: Peripheral): void {
    // A device that was only known before: every real signal is far below 0 dBm.
    if (peripheral.rssi >= 0) return;
    const device = described(peripheral);
    const before = this.devices.get(device.address);
    // A device spreads what it tells over several messages, and the library gives the last one.
    this.devices.set(device.address, {
      ...device,
      name: device.name || (before?.name ?? ''),
      services: [...new Set([...(before?.services ?? []), ...device.services])],
      companyId: device.companyId ?? before?.companyId ?? null,
    });
  }
}

/** Windows keeps the services of keyboards and the like to itself, so only those that links need are looked into. */
async function servicesOf(peripheral: Peripheral): Promise<GattServices> {
  const services = new Map<string, ReadonlyMap<string, GattCharacteristic>>();
  for (const service of await answered(peripheral.discoverServicesAsync())) {
    const uuid = fullUuid(service.uuid);
    if (!USED_SERVICES.some((used) => used === uuid)) continue;
    const characteristics = await answered(service.discoverCharacteristicsAsync());
    services.set(uuid, new Map(characteristics.map((one) => [fullUuid(one.uuid), asGatt(one)])));
  }
  return services;
}

function asGatt(characteristic: Characteristic): GattCharacteristic {
  const { properties } = characteristic;
  return {
    canNotify: properties.includes('notify') || properties.includes('indicate'),
    write: (bytes) => answered(characteristic.writeAsync(Buffer.from(bytes), !properties.includes('write'))),
    async listen(listener) {
      characteristic.on('data', listener);
      await answered(characteristic.subscribeAsync());
    },
  };
}

/** What a device has told last. */
function described({ id, rssi, advertisement }: Peripheral): HeardDevice {
  const { localName, serviceUuids, manufacturerData } = advertisement;
  return {
    address: addressOf(id),
    name: localName || '',
    rssi,
    services: (serviceUuids ?? []).map(fullUuid),
    companyId: manufacturerData && manufacturerData.length >= 2 ? manufacturerData.readUInt16LE() : null,
  };
}

/** macOS tells no addresses; it knows a device by a number of its own, as long as a UUID. */
function addressOf(id: string): string {
  return (id.length === 12 ? id.replace(/(..)(?=.)/g, '$1:') : withDashes(id)).toUpperCase();
}

/** The library writes UUIDs without dashes, and those that were assigned to makers in their short form. */
function fullUuid(uuid: string): string {
  return uuid.length > 8 ? withDashes(uuid) : `${uuid.padStart(8, '0')}-0000-1000-8000-00805f9b34fb`;
}

function withDashes(digits: string): string {
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

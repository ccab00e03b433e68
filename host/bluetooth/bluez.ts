/*
 * Finds, connects and talks to Bluetooth LE devices through BlueZ, over the system's D-Bus. Calls
 * go out through `call`, which limits how long they may take, and each look at adapters, devices
 * or services asks BlueZ for its objects anew, so no copy here can go stale. Notifications and
 * lost connections come in as signals, which the constructor hands to the watcher of the object
 * path they are about. When the service or the bus goes away, the watchers are told that the
 * connection is gone.
 */
import type { EventEmitter } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import dbus, { type Message, type MessageBus } from 'dbus-next';
import { ATT_HEADER_BYTES } from '../../links/bluetooth/ble-services';
import type { GattCharacteristic } from '../../links/bluetooth/gatt-link';
import { answered } from '../answered';
import type { ConnectedDevice, HeardDevice, LowEnergy } from './low-energy';

/**
 * D-Bus wraps each property in a variant, so what it holds is read through `value`.
 */
type Properties = Readonly<Record<string, { readonly value: unknown }>>;

/** What the system's Bluetooth service knows, by path and interface. */
type Objects = ReadonlyMap<string, Readonly<Record<string, Properties>>>;

interface BluetoothDevice extends Omit<HeardDevice, 'rssi'> {
  readonly path: string;
  readonly isPaired: boolean;
  /** Null for a device that wasn't heard lately. */
  readonly rssi: number | null;
}

const SERVICE = 'org.bluez';
const BUS = 'org.freedesktop.DBus';
const ADAPTER = 'org.bluez.Adapter1';
const DEVICE = 'org.bluez.Device1';
const GATT_SERVICE = 'org.bluez.GattService1';
const GATT_CHARACTERISTIC = 'org.bluez.GattCharacteristic1';
const PROPERTIES = 'org.freedesktop.DBus.Properties';

/** Pairing a device on the way takes longest. */
const LONGEST_CALL_MS = 60_000;
const SERVICES_MS = 15_000;
const SERVICES_LOOK_MS = 200;

/** The Bluetooth of a Linux computer: the part of BlueZ that links need. */
export class BlueZ implements LowEnergy {
  private readonly bus: MessageBus;
  /**
   * By object path, for connected devices and for characteristics that are listened to. A path has
   * one watcher: setting another replaces the first.
   */
  private readonly watchers = new Map<string, (changed: Properties) => void>();

  private constructor(bus: MessageBus) {
    this.bus = bus;
    bus.on('message', ({ interface: inside, member, path, body }) => {
      // The body holds the interface, the properties that changed with their new values, and the
      // names of those that became invalid. Watchers get the second, so a property that they look
      // for is often absent.
      if (inside === PROPERTIES && member === 'PropertiesChanged') this.watchers.get(path)?.(body[1]);
      // The body holds a name, its old owner and its new one.
      if (member === 'NameOwnerChanged' && body[0] === SERVICE && body[2] === '') this.tellOfEnd();
    });
  }

  static async open(lost = () => {}): Promise<BlueZ> {
    const bus = dbus.systemBus();
    await new Promise<void>((connected, failed) => {
      bus.on('connect', connected);
      // Stays: an error that nobody listens to would end the host.
      bus.on('error', () => failed(new Error('This computer has no Bluetooth service.')));
    });
    // The constructor listens for messages, so it has to run before the signals are asked for
    // below.
    const bluez = new BlueZ(bus);
    connectionOf(bus).once('end', () => {
      // Open connections hear of their end before `lost` does.
      bluez.tellOfEnd();
      lost();
    });
    // The bus passes on a signal only to those who have asked for it with a match rule.
    await bluez.hear(`sender='${SERVICE}',interface='${PROPERTIES}',member='PropertiesChanged'`);
    await bluez.hear(`sender='${BUS}',member='NameOwnerChanged',arg0='${SERVICE}'`);
    return bluez;
  }

  stop(): void {
    this.bus.disconnect();
  }

  async devices(): Promise<readonly BluetoothDevice[]> {
    return [...(await this.objects())].flatMap(([path, interfaces]) => {
      const device = interfaces[DEVICE];
      return device ? [describeDevice(path, device)] : [];
    });
  }

  async heard(): Promise<readonly HeardDevice[]> {
    // BlueZ also lists devices that it merely remembers. Those have no signal strength and are
    // left out.
    return (await this.devices()).flatMap(({ rssi, ...device }) => (rssi === null ? [] : { ...device, rssi }));
  }

  async startScan(): Promise<void> {
    const adapter = await this.adapter();
    const onlyLowEnergy = { Transport: new dbus.Variant('s', 'le') };
    // Comes before the start, so that the scan looks for low energy alone from its beginning.
    await this.ask(adapter, ADAPTER, 'SetDiscoveryFilter', 'a{sv}', [onlyLowEnergy]);
    await this.ask(adapter, ADAPTER, 'StartDiscovery');
  }

  async stopScan(): Promise<void> {
    await this.ask(await this.adapter(), ADAPTER, 'StopDiscovery');
  }

  async connect(address: string, closed: () => void): Promise<ConnectedDevice> {
    const device = (await this.devices()).find((known) => known.address === address);
    if (!device) throw new Error('This computer does not know the device.');
    const { path, name, companyId } = device;
    await this.ask(path, DEVICE, 'Connect');
    // Other properties of the device change too, and then `Connected` is undefined: only a plain
    // false means that the connection ended.
    this.watchers.set(path, (changed) => {
      if (changed.Connected?.value === false) closed();
    });
    const disconnect = async () => {
      // Goes first, so that a disconnect that was asked for isn't reported through `closed`.
      this.watchers.delete(path);
      await this.ask(path, DEVICE, 'Disconnect');
    };
    try {
      return { name, companyId, disconnect, ...(await this.servicesOf(path)) };
    } catch (error) {
      // The caller gets no `disconnect` when this fails, so the connection is ended here. A
      // failure of that is dropped, to let the first error through.
      await disconnect().catch(() => {});
      throw error;
    }
  }

  /** With the service every connection has ended, without a word about any of them. */
  private tellOfEnd(): void {
    // Goes through a copy, as a watcher may lead to changes of the map. Watchers of
    // characteristics look for `Value` and pass over this.
    for (const tell of [...this.watchers.values()]) tell({ Connected: { value: false } });
  }

  private async servicesOf(path: string) {
    // Makes up to 15,000 / 200 = 75 looks. Only the pauses are counted, so slow answers make the
    // whole wait longer.
    for (let waited = 0; waited < SERVICES_MS; waited += SERVICES_LOOK_MS) {
      const known = await this.services(path);
      if (known) return known;
      await sleep(SERVICES_LOOK_MS);
    }
    throw new Error('The device did not say what it offers.');
  }

  /** Null until the device has told all of them. */
  private async services(path: string): Promise<Pick<ConnectedDevice, 'services' | 'maxWriteBytes'> | null> {
    const objects = await this.objects();
    if (objects.get(path)?.[DEVICE]?.ServicesResolved?.value !== true) return null;
    const services = new Map<string, Map<string, GattCharacteristic>>();
    // Holds the same inner maps as `services`, but by path: characteristics name their service by
    // its path, while callers look it up by UUID.
    const servicePaths = new Map<string, Map<string, GattCharacteristic>>();
    let maxWriteBytes: number | null = null;
    for (const [servicePath, interfaces] of objects) {
      const service = interfaces[GATT_SERVICE];
      if (!service || !servicePath.startsWith(`${path}/`)) continue;
      const characteristics = new Map<string, GattCharacteristic>();
      services.set(String(service.UUID?.value), characteristics);
      servicePaths.set(servicePath, characteristics);
    }
    // A second pass, so that a characteristic finds its service whichever of them BlueZ lists
    // first. Those of other devices find none and are skipped.
    for (const [characteristicPath, interfaces] of objects) {
      const found = interfaces[GATT_CHARACTERISTIC];
      const characteristics = servicePaths.get(String(found?.Service?.value));
      if (!found || !characteristics) continue;
      characteristics.set(String(found.UUID?.value), this.characteristic(characteristicPath, found));
      // The MTU counts the header of a write as well, so less than that is left for the bytes. If
      // several characteristics tell one, the last counts.
      if (typeof found.MTU?.value === 'number') maxWriteBytes = found.MTU.value - ATT_HEADER_BYTES;
    }
    return { services, maxWriteBytes };
  }

  private characteristic(path: string, properties: Properties): GattCharacteristic {
    const flags = properties.Flags?.value as readonly string[];
    // A request is confirmed by the device, a command is not. Flags are compared whole:
    // "write-without-response" alone gives a command, and "write" beside it a request.
    const type = new dbus.Variant('s', flags.includes('write') ? 'request' : 'command');
    return {
      canNotify: flags.includes('notify') || flags.includes('indicate'),
      write: async (bytes) => {
        await this.ask(path, GATT_CHARACTERISTIC, 'WriteValue', 'aya{sv}', [Buffer.from(bytes), { type }]);
      },
      listen: async (listener) => {
        // Set before notifications are started, so that the first value already finds its
        // listener.
        this.watchers.set(path, (changed) => {
          if (changed.Value) listener(Uint8Array.from(changed.Value.value as Uint8Array));
        });
        await this.ask(path, GATT_CHARACTERISTIC, 'StartNotify');
      },
    };
  }

  private async hear(signals: string): Promise<void> {
    await this.call(BUS, '/org/freedesktop/DBus', BUS, 'AddMatch', 's', [`type='signal',${signals}`]);
  }

  private async adapter(): Promise<string> {
    const adapters = [...(await this.objects())].filter(([, interfaces]) => interfaces[ADAPTER]);
    if (adapters.length === 0) throw new Error('This computer has no Bluetooth adapter.');
    // A computer can have several adapters; the first that is switched on is used, for scans and
    // for their end alike.
    const powered = adapters.find(([, interfaces]) => interfaces[ADAPTER]?.Powered?.value === true);
    if (!powered) throw new Error('Bluetooth is switched off.');
    return powered[0];
  }

  private async objects(): Promise<Objects> {
    const answer = await this.ask('/', 'org.freedesktop.DBus.ObjectManager', 'GetManagedObjects');
    return new Map(Object.entries(answer?.body[0] ?? {}));
  }

  private ask(path: string, inside: string, member: string, signature = '', body: unknown[] = []) {
    return this.call(SERVICE, path, inside, member, signature, body);
  }

  private async call(
    destination: string,
    path: string,
    inside: string,
    member: string,
    signature: string,
    body: unknown[],
  ): Promise<Message | null> {
    const message = new dbus.Message({ destination, path, interface: inside, member, signature, body });
    // Running out of time only ends the waiting: the call isn't taken back, and BlueZ may still
    // carry it out.
    return answered(this.bus.call(message), LONGEST_CALL_MS);
  }
}

/** The bus itself doesn't tell that it has fallen, and leaves whatever it is asked then without an answer. */
function connectionOf(bus: MessageBus): EventEmitter {
  // A private field of dbus-next, which the cast hides from the type check: an update of the
  // library can break this without a compile error.
  return (bus as unknown as { readonly _connection: EventEmitter })._connection;
}

function describeDevice(path: string, device: Properties): BluetoothDevice {
  const { Address, Name, Paired, RSSI, UUIDs, ManufacturerData } = device;
  // The data is keyed by company number, and object keys are text: { 1234: … } gives "1234", which
  // becomes 1234 below. Further companies are ignored.
  const [companyId] = Object.keys((ManufacturerData?.value as object | undefined) ?? {});
  return {
    path,
    address: String(Address?.value),
    name: String(Name?.value ?? ''),
    isPaired: Paired?.value === true,
    rssi: typeof RSSI?.value === 'number' ? RSSI.value : null,
    services: (UUIDs?.value as readonly string[] | undefined) ?? [],
    companyId: companyId === undefined ? null : Number(companyId),
  };
}

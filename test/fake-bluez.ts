/*
 * Plays the Bluetooth service on a private D-Bus daemon, so that code which talks to the system
 * bus finds an adapter and devices without hardware. Calls arrive in the handler of joinBus() and
 * go to answer(), which changes the flags; objects() builds the object tree afresh from them, and
 * changed() and added() tell of the news as signals. Bytes written to the TNC pass through the
 * deframer into frames, while hear() sends a packet the other way as notifications. Await start()
 * before anything opens the system bus, because it sets the address which that connection uses.
 */
import dbus, { type Message, type MessageBus } from 'dbus-next';
import { type Frame, frameToAx25, KissDeframer, type KissFrame, kissEncode } from '../core';
import { KISS_RX, KISS_SERVICE, KISS_TX, RADTEL_SERVICE } from '../links/bluetooth/ble-services';
import { DbusDaemon } from './dbus-daemon';

const ADAPTER = '/org/bluez/hci0';
const DEVICE = `${ADAPTER}/dev_AA_BB_CC_DD_EE_FF`;
/**
 * The paths nest, and added() relies on it: everything that belongs to the service starts with
 * this path.
 */
const SERVICE = `${DEVICE}/service1`;
const SENDS = `${SERVICE}/char1`;
const TAKES = `${SERVICE}/char2`;
/** The descriptor by which a device is told to send. */
const SWITCH = '00002902-0000-1000-8000-00805f9b34fb';
/**
 * Three of these bytes are the header of a notification, which leaves 20 for data.
 */
const MTU = 23;
const RSSI = new dbus.Variant('n', -60);

const OBJECTS = 'org.freedesktop.DBus.ObjectManager';
const PROPERTIES = 'org.freedesktop.DBus.Properties';

/** What the service can do, as it tells programs that ask. */
const MEMBERS: Readonly<Record<string, string>> = {
  [OBJECTS]: method('GetManagedObjects', '', 'a{oa{sa{sv}}}') + signal('InterfacesAdded', 'o', 'a{sa{sv}}'),
  [PROPERTIES]: signal('PropertiesChanged', 's', 'a{sv}', 'as'),
  'org.bluez.Adapter1': method('SetDiscoveryFilter', 'a{sv}') + method('StartDiscovery') + method('StopDiscovery'),
  'org.bluez.Device1': method('Connect') + method('Disconnect'),
  'org.bluez.GattCharacteristic1': method('WriteValue', 'ay,a{sv}') + method('StartNotify') + method('StopNotify'),
};

/**
 * The Bluetooth service of Linux on a bus of its own: one adapter, a TNC and a tracker within reach, and a radio that was
 * paired.
 */
export class FakeBlueZ {
  isScanning = false;
  isConnected = false;
  /** Whether the TNC answers what is written to it. */
  isTaking = true;
  /** The TNC refuses to send to a computer that it isn't paired with. */
  isPaired = true;
  /** How often the TNC was connected to. */
  connections = 0;
  /** How long the pieces were in which the TNC got its bytes. */
  readonly pieces: number[] = [];
  readonly frames: KissFrame[] = [];
  private readonly daemon = new DbusDaemon();
  private readonly deframer = new KissDeframer();
  private bus: MessageBus | null = null;
  private isPowered = true;
  private isTncOn = true;

  async start(): Promise<void> {
    await this.daemon.start();
    // Must be set before joinBus(), since systemBus() takes the address from this variable.
    process.env.DBUS_SYSTEM_BUS_ADDRESS = this.daemon.address;
    await this.joinBus();
  }

  /** The system's bus falls and is started anew, with all who use it. */
  async crashBus(): Promise<void> {
    // Set without connected(), so no signal goes out; on the new bus objects() then leaves out the
    // service until somebody connects again.
    this.isConnected = false;
    await this.daemon.crash();
    await this.joinBus();
  }

  private async joinBus(): Promise<void> {
    // The handler below keeps this very connection, so a late reply goes to the bus that asked and
    // not to the one in this.bus after a crash.
    const bus = dbus.systemBus();
    this.bus = bus;
    // What is still told to a bus that has fallen.
    bus.on('error', () => {});
    await bus.requestName('org.bluez', 0);
    bus.addMethodHandler((message: Message) => {
      // True counts as handled, so dbus-next sends no error of its own and the writer is left
      // without any reply.
      if (message.member === 'WriteValue' && !this.isTaking) return true;
      const [signature, body] = this.answer(message);
      bus.send(dbus.Message.newMethodReturn(message, signature, body));
      return true;
    });
  }

  async stop(): Promise<void> {
    this.bus?.disconnect();
    delete process.env.DBUS_SYSTEM_BUS_ADDRESS;
    this.daemon.stop();
  }

  /** Somebody switches the adapter on or off. */
  power(isOn: boolean): void {
    this.isPowered = isOn;
    this.changed(ADAPTER, 'org.bluez.Adapter1', { Powered: new dbus.Variant('b', isOn) });
  }

  /** The radio of the TNC hears a packet. */
  hear(frame: Frame): void {
    const bytes = kissEncode(frameToAx25(frame));
    // 45 bytes go out as 20, 20 and 5; subarray stops at the end of the bytes by itself.
    for (let start = 0; start < bytes.length; start += MTU - 3) {
      this.changed(SENDS, 'org.bluez.GattCharacteristic1', {
        Value: new dbus.Variant('ay', Buffer.from(bytes.subarray(start, start + MTU - 3))),
      });
    }
  }

  /** The TNC goes out of reach. */
  drop(): void {
    this.connected(false);
  }

  /** Somebody switches the TNC on or off. */
  powerTnc(isOn: boolean): void {
    // Comes first, because added() looks in objects(), which leaves the device out while this is
    // false.
    this.isTncOn = isOn;
    if (isOn) this.added(DEVICE);
    else this.drop();
  }

  /** What is thrown here is answered as an error. */
  private answer({ member, path, body }: Message): readonly [signature?: string, body?: unknown[]] {
    switch (member) {
      case 'Introspect':
        return ['s', [this.description(path)]];
      case 'GetManagedObjects':
        return ['a{oa{sa{sv}}}', [this.objects()]];
      case 'StartDiscovery':
      case 'StopDiscovery':
        this.isScanning = member === 'StartDiscovery';
        // The device is in the tree before any scan, so a scan reports it by its RSSI and not by
        // InterfacesAdded.
        if (this.isScanning && this.isTncOn) this.changed(DEVICE, 'org.bluez.Device1', { RSSI });
        break;
      case 'Connect':
        if (!this.isTncOn) throw new Error('Nobody answers.');
        this.connections++;
        this.connected(true);
        break;
      case 'Disconnect':
        this.connected(false);
        break;
      case 'StartNotify':
        // Connecting works without pairing; the refusal comes only here, when notifications are
        // asked for.
        if (!this.isPaired) throw new Error('Not paired.');
        break;
      case 'WriteValue':
        // A write to another path or without a connection gets the usual empty reply but leaves no
        // trace.
        if (path !== TAKES || !this.isConnected) break;
        this.pieces.push(body[0].length);
        this.frames.push(...this.deframer.push(body[0]));
    }
    // Calls that need no data, and those without a case such as SetDiscoveryFilter, get a reply
    // without arguments.
    return [];
  }

  private connected(isConnected: boolean): void {
    this.isConnected = isConnected;
    const truth = new dbus.Variant('b', isConnected);
    this.changed(DEVICE, 'org.bluez.Device1', { Connected: truth });
    if (!isConnected) return;
    // The service is announced between the two signals, so its characteristics are known by the
    // time ServicesResolved comes. isConnected has to be true by now, or objects() would not list
    // them.
    this.added(SERVICE);
    this.changed(DEVICE, 'org.bluez.Device1', { ServicesResolved: truth });
  }

  /** Tells of everything at a path and below. */
  private added(path: string): void {
    for (const [one, interfaces] of Object.entries(this.objects())) {
      if (one.startsWith(path)) this.tell('/', OBJECTS, 'InterfacesAdded', 'oa{sa{sv}}', [one, interfaces]);
    }
  }

  private description(path: string): string {
    const interfaces = path === '/' ? [OBJECTS] : [PROPERTIES, ...Object.keys(this.objects()[path] ?? {})];
    // dbus-next makes the methods of its proxies from this XML, so a method missing from MEMBERS
    // can't be called through one. An interface without an entry, such as GattService1, is named
    // with nothing in it.
    const described = interfaces.map((name) => `<interface name="${name}">${MEMBERS[name] ?? ''}</interface>`);
    return `<node>${described.join('')}</node>`;
  }

  private objects(): Readonly<Record<string, Readonly<Record<string, unknown>>>> {
    const text = (value: string) => new dbus.Variant('s', value);
    const texts = (...values: readonly string[]) => new dbus.Variant('as', values);
    const Adapter = new dbus.Variant('o', ADAPTER);
    const characteristic = (uuid: string, flag: string) => ({
      'org.bluez.GattCharacteristic1': {
        UUID: text(uuid),
        Service: new dbus.Variant('o', SERVICE),
        Flags: texts(flag),
        MTU: new dbus.Variant('q', MTU),
      },
    });
    // Spreading false adds nothing, so the device and the service drop out of the tree with their
    // flags.
    return {
      [ADAPTER]: { 'org.bluez.Adapter1': { Powered: new dbus.Variant('b', this.isPowered) } },
      ...(this.isTncOn && {
        [DEVICE]: {
          'org.bluez.Device1': {
            Adapter,
            Address: text('AA:BB:CC:DD:EE:FF'),
            Name: text('TNC4 Mobilinkd'),
            RSSI,
            UUIDs: texts(KISS_SERVICE),
            ManufacturerData: new dbus.Variant('a{sv}', { 76: new dbus.Variant('ay', Buffer.of(1, 2)) }),
            ServicesResolved: new dbus.Variant('b', this.isConnected),
          },
        },
      }),
      [`${ADAPTER}/dev_00_00_00_00_00_01`]: {
        'org.bluez.Device1': {
          Adapter,
          Address: text('00:00:00:00:00:01'),
          RSSI: new dbus.Variant('n', -90),
          UUIDs: texts(RADTEL_SERVICE),
        },
      },
      [`${ADAPTER}/dev_00_11_22_33_44_55`]: {
        'org.bluez.Device1': {
          Adapter,
          Address: text('00:11:22:33:44:55'),
          Name: text('TH-D75'),
          Paired: new dbus.Variant('b', true),
          UUIDs: texts('00001101-0000-1000-8000-00805f9b34fb'),
        },
      },
      ...(this.isConnected && {
        [SERVICE]: {
          'org.bluez.GattService1': {
            UUID: text(KISS_SERVICE),
            Device: new dbus.Variant('o', DEVICE),
            Primary: new dbus.Variant('b', true),
          },
        },
        [SENDS]: characteristic(KISS_RX, 'notify'),
        [`${SENDS}/descriptor1`]: {
          'org.bluez.GattDescriptor1': { UUID: text(SWITCH), Characteristic: new dbus.Variant('o', SENDS) },
        },
        [TAKES]: characteristic(KISS_TX, 'write'),
      }),
    };
  }

  private changed(path: string, inside: string, values: Readonly<Record<string, unknown>>): void {
    this.tell(path, PROPERTIES, 'PropertiesChanged', 'sa{sv}as', [inside, values, []]);
  }

  private tell(path: string, inside: string, member: string, signature: string, body: unknown[]): void {
    this.bus?.send(dbus.Message.newSignal(path, inside, member, signature, body));
  }
}

/**
 * Commas part the types that a method takes, as no D-Bus signature has one: 'ay,a{sv}' gives two
 * arguments.
 */
function method(name: string, takes = '', answers = ''): string {
  return `<method name="${name}">${parts(takes.split(','), 'in')}${parts([answers], 'out')}</method>`;
}

function signal(name: string, ...tells: readonly string[]): string {
  return `<signal name="${name}">${parts(tells, 'out')}</signal>`;
}

function parts(types: readonly string[], direction: string): string {
  return types.map((type) => type && `<arg type="${type}" direction="${direction}"/>`).join('');
}

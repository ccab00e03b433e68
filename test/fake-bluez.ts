import dbus, { type Message, type MessageBus } from 'dbus-next';
import { type Frame, frameToAx25, KissDeframer, type KissFrame, kissEncode } from '../core';
import { KISS_RX, KISS_SERVICE, KISS_TX } from '../links/ble-services';
import { DbusDaemon } from './dbus-daemon';

const ADAPTER = '/org/bluez/hci0';
const DEVICE = `${ADAPTER}/dev_AA_BB_CC_DD_EE_FF`;
const SENDS = `${DEVICE}/service1/char1`;
const TAKES = `${DEVICE}/service1/char2`;
const MTU = 23;

/** The Bluetooth service of Linux on a bus of its own: one adapter, a TNC within reach, and a radio that was paired. */
export class FakeBlueZ {
  isPowered = true;
  isConnected = false;
  /** How long the pieces were in which the TNC got its bytes. */
  readonly pieces: number[] = [];
  readonly frames: KissFrame[] = [];
  private readonly daemon = new DbusDaemon();
  private readonly deframer = new KissDeframer();
  private bus: MessageBus | null = null;

  async start(): Promise<void> {
    await this.daemon.start();
    process.env.DBUS_SYSTEM_BUS_ADDRESS = this.daemon.address;
    const bus = dbus.systemBus();
    this.bus = bus;
    await bus.requestName('org.bluez', 0);
    bus.addMethodHandler((message: Message) => {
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

  /** The radio of the TNC hears a packet. */
  hear(frame: Frame): void {
    const bytes = kissEncode(frameToAx25(frame));
    for (let start = 0; start < bytes.length; start += MTU - 3) {
      this.changed(SENDS, 'org.bluez.GattCharacteristic1', {
        Value: new dbus.Variant('ay', Buffer.from(bytes.subarray(start, start + MTU - 3))),
      });
    }
  }

  /** The TNC goes out of reach. */
  drop(): void {
    this.isConnected = false;
    this.changed(DEVICE, 'org.bluez.Device1', { Connected: new dbus.Variant('b', false) });
  }

  private answer({ member, path, body }: Message): readonly [signature?: string, body?: unknown[]] {
    switch (member) {
      case 'GetManagedObjects':
        return ['a{oa{sa{sv}}}', [this.objects()]];
      case 'Connect':
        this.isConnected = true;
        break;
      case 'Disconnect':
        this.isConnected = false;
        break;
      case 'WriteValue':
        if (path !== TAKES) break;
        this.pieces.push(body[0].length);
        this.frames.push(...this.deframer.push(body[0]));
    }
    return [];
  }

  private objects() {
    const text = (value: string) => new dbus.Variant('s', value);
    const characteristic = (uuid: string, flag: string) => ({
      'org.bluez.GattCharacteristic1': {
        UUID: text(uuid),
        Service: new dbus.Variant('o', `${DEVICE}/service1`),
        Flags: new dbus.Variant('as', [flag]),
        MTU: new dbus.Variant('q', MTU),
      },
    });
    return {
      [ADAPTER]: { 'org.bluez.Adapter1': { Powered: new dbus.Variant('b', this.isPowered) } },
      [DEVICE]: {
        'org.bluez.Device1': {
          Address: text('AA:BB:CC:DD:EE:FF'),
          Name: text('TNC4 Mobilinkd'),
          RSSI: new dbus.Variant('n', -60),
          UUIDs: new dbus.Variant('as', [KISS_SERVICE]),
          ManufacturerData: new dbus.Variant('a{sv}', { 76: new dbus.Variant('ay', Buffer.of(1)) }),
          ServicesResolved: new dbus.Variant('b', this.isConnected),
        },
      },
      [`${ADAPTER}/dev_00_11_22_33_44_55`]: {
        'org.bluez.Device1': {
          Address: text('00:11:22:33:44:55'),
          Name: text('TH-D75'),
          Paired: new dbus.Variant('b', true),
          UUIDs: new dbus.Variant('as', ['00001101-0000-1000-8000-00805f9b34fb']),
        },
      },
      ...(this.isConnected && {
        [`${DEVICE}/service1`]: { 'org.bluez.GattService1': { UUID: text(KISS_SERVICE) } },
        [SENDS]: characteristic(KISS_RX, 'notify'),
        [TAKES]: characteristic(KISS_TX, 'write'),
      }),
    };
  }

  private changed(path: string, inside: string, values: Readonly<Record<string, unknown>>): void {
    const signal = ['org.freedesktop.DBus.Properties', 'PropertiesChanged', 'sa{sv}as'] as const;
    this.bus?.send(dbus.Message.newSignal(path, ...signal, [inside, values, []]));
  }
}

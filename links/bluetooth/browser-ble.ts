/// <reference types="web-bluetooth" />
import { asError } from '../../foundation/as-error';
import { base64ToBytes, bytesToBase64 } from '../../foundation/base64';
import type { BleDevice, BleEvents, BleModule } from '../../native/link-modules/api';
import { ListenerSet } from '../listener-set';
import { offeredService, USED_SERVICES } from './ble-services';
import { type GattCharacteristic, type GattLink, openGattLink } from './gatt-link';

/** Devices that the user has picked since the page was opened. */
const picked = new Map<string, BluetoothDevice>();

/** The one that a link was wanted to last, whether it came up or not. */
let wanted: BluetoothDevice | null = null;

let link: { readonly device: BluetoothDevice; readonly gatt: GattLink } | null = null;

const listeners: { readonly [Name in keyof BleEvents]: ListenerSet<[BleEvents[Name]]> } = {
  onDevice: new ListenerSet(),
  onScanFailed: new ListenerSet(),
  onPairing: new ListenerSet(),
  onData: new ListenerSet(),
  onVendorData: new ListenerSet(),
  onClose: new ListenerSet(),
};

interface BrowserBle extends BleModule {
  /** Whether a device that was picked is known again after the page was closed. */
  remembersPicked(): boolean;
  requestDevice(): Promise<BleDevice | null>;
}

/** The Bluetooth of the browser, which knows only devices that the user has picked in its own chooser. */
export const browserBle: BrowserBle = {
  isSupported: () => bluetooth() !== null,
  remembersPicked: () => typeof bluetooth()?.getDevices === 'function',
  isEnabled: () => true,
  hasPermission: () => true,
  needsLocationServices: () => false,
  async startScan() {
    throw new Error('A browser does not scan for devices.');
  },
  stopScan() {},

  async requestDevice() {
    try {
      const device = await bluetooth()?.requestDevice({ acceptAllDevices: true, optionalServices: [...USED_SERVICES] });
      if (!device) return null;
      picked.set(device.id, device);
      const name = device.name ?? '';
      return { address: device.id, name, rssi: 0, hasKiss: false, offers: offeredService(name, []) };
    } catch (error) {
      if (hasClosedChooser(error)) return null;
      throw error;
    }
  },

  async connect(address, mode) {
    const device = await knownDevice(address);
    wanted = device;
    const server = await device.gatt?.connect().catch(rethrowWithWayOut);
    if (!server) throw new Error('This device cannot be connected to.');
    const closed = () => {
      if (link?.device !== device) return;
      link = null;
      listeners.onClose.tell({ reason: 'The device has disconnected.' });
    };
    device.addEventListener('gattserverdisconnected', closed, { once: true });
    const gatt = await openGattLink(await servicesOf(server), {
      mode,
      name: device.name ?? '',
      maxWriteBytes: null,
      onData: (bytes) => listeners.onData.tell({ data: bytesToBase64(bytes) }),
      onVendorData: (message) => listeners.onVendorData.tell({ data: bytesToBase64(message) }),
    });
    link = { device, gatt };
    return gatt.service;
  },
  async disconnect() {
    const device = wanted;
    const gone = link;
    link = null;
    await gone?.gatt.end();
    // Also when no link came about: the browser keeps such a device, and tells the next link to it everything twice.
    device?.gatt?.disconnect();
  },
  write: async (data) => openLink().write(base64ToBytes(data)),
  writeVendor: async (data) => openLink().writeVendor(base64ToBytes(data)),
  maxWriteBytes: () => link?.gatt.maxWriteBytes ?? 0,
  addListener(name, listener) {
    return { remove: listeners[name].add(listener) };
  },
};

/** By the same name, Chromium says why it could not even open the chooser. On iPhones, Bluefy throws a bare number. */
function hasClosedChooser(error: unknown): boolean {
  if (!(error instanceof Error)) return true;
  return error.name === 'NotFoundError' && /cancel/i.test(error.message);
}

/** Chromium forgets a device that was away for minutes. Once back, it is found only for a user who chooses it again. */
function rethrowWithWayOut(error: unknown): never {
  if (!asError(error).message.includes('no longer in range')) throw error;
  throw new Error('The browser does not find the device. If it is switched on and close, choose it again.');
}

function bluetooth(): Bluetooth | null {
  return globalThis.navigator?.bluetooth ?? null;
}

function openLink(): GattLink {
  if (!link) throw new Error('The device is not connected.');
  return link.gatt;
}

async function knownDevice(id: string): Promise<BluetoothDevice> {
  // Only some browsers remember the choice when the page is opened again.
  const remembered = (await bluetooth()?.getDevices?.()) ?? [];
  const device = picked.get(id) ?? remembered.find((one) => one.id === id);
  if (!device) throw new Error('This browser has forgotten the device. Choose it again.');
  return device;
}

async function servicesOf(server: BluetoothRemoteGATTServer) {
  const services = await server.getPrimaryServices();
  const described = services.map(async (service) => {
    const characteristics = await service.getCharacteristics();
    return [service.uuid, new Map(characteristics.map((one) => [one.uuid, asGatt(one)]))] as const;
  });
  return new Map(await Promise.all(described));
}

function asGatt(characteristic: BluetoothRemoteGATTCharacteristic): GattCharacteristic {
  const { notify, indicate, write } = characteristic.properties;
  return {
    canNotify: notify || indicate,
    async write(bytes) {
      const value = Uint8Array.from(bytes);
      await (write ? characteristic.writeValueWithResponse(value) : characteristic.writeValueWithoutResponse(value));
    },
    async listen(listener) {
      characteristic.addEventListener('characteristicvaluechanged', () => {
        const { value } = characteristic;
        if (value) listener(new Uint8Array(value.buffer, value.byteOffset, value.byteLength));
      });
      await characteristic.startNotifications();
    },
  };
}

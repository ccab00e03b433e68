import { setTimeout as sleep } from 'node:timers/promises';
import { bytesToBase64 } from '../../foundation/base64';
import { ATT_HEADER_BYTES, MAX_WRITE_BYTES, offeredService } from '../../links/ble-services';
import type { ConnectedBleDevice } from '../../links/desktop-ble';
import { type GattLink, openGattLink } from '../../links/gatt-link';
import { type BluetoothDevice, BlueZ } from '../bluez';
import { type CommandGroup, type EmitEvent, forStation, forWindows } from '../command';

const SCAN_LOOK_MS = 1000;
/** Whoever began a scan may be gone before it is over. */
const LONGEST_SCAN_MS = 30_000;
/** How long a device that the computer doesn't know yet is looked for. */
const FIND_MS = 20_000;
const SERVICES_MS = 15_000;
const SERVICES_LOOK_MS = 200;

interface OpenDevice {
  readonly device: BluetoothDevice;
  readonly bluez: BlueZ;
  readonly gatt: GattLink;
}

/** Bluetooth LE: one scan at a time, for windows too, and one link, which is the station's. Only Linux has it. */
export function bleCommands(emit: EmitEvent): CommandGroup {
  let connecting: Promise<BlueZ> | null = null;
  let scan: AbortController | null = null;
  let link: OpenDevice | null = null;

  function bluetooth(): Promise<BlueZ> {
    if (process.platform !== 'linux') throw new Error('Bluetooth LE is not available on this device.');
    connecting ??= BlueZ.connect().catch((error: unknown) => {
      connecting = null;
      throw error;
    });
    return connecting;
  }

  async function startScan(): Promise<void> {
    const bluez = await bluetooth();
    if (scan && !scan.signal.aborted) return;
    const own = new AbortController();
    await bluez.startDiscovery();
    scan = own;
    const end = setTimeout(() => own.abort(), LONGEST_SCAN_MS);
    tellOfDevices(bluez, own.signal)
      .catch(() => emit('ble-scan-failed', { code: 0 }))
      .finally(async () => {
        clearTimeout(end);
        if (scan !== own) return;
        scan = null;
        await bluez.stopDiscovery().catch(() => {});
      });
  }

  async function tellOfDevices(bluez: BlueZ, over: AbortSignal): Promise<void> {
    while (!over.aborted) {
      for (const device of await bluez.devices()) {
        if (device.rssi !== null) emit('ble-device', described(device));
      }
      await sleep(SCAN_LOOK_MS, null, { signal: over }).catch(() => {});
    }
  }

  async function find(bluez: BlueZ, address: string): Promise<BluetoothDevice> {
    const look = async () => (await bluez.devices()).find((device) => device.address === address.toUpperCase());
    const known = await look();
    if (known) return known;
    await startScan();
    for (let waited = 0; waited < FIND_MS; waited += SCAN_LOOK_MS) {
      await sleep(SCAN_LOOK_MS);
      const found = await look();
      if (found) return found;
    }
    throw new Error('The device was not heard. Switch it on and bring it close.');
  }

  async function connect(address: string, name: string, mode: string): Promise<ConnectedBleDevice> {
    await disconnect();
    const bluez = await bluetooth();
    const device = await find(bluez, address);
    // Many adapters can't scan and connect at once.
    scan?.abort();
    await bluez.connectDevice(device);
    try {
      const { services, maxWriteBytes: mtu } = await servicesOf(bluez, device);
      const gatt = await openGattLink(services, {
        mode,
        name: name || device.name,
        maxWriteBytes: mtu === null ? null : Math.min(MAX_WRITE_BYTES, mtu - ATT_HEADER_BYTES),
        onData: (bytes) => emit('ble-data', { data: bytesToBase64(bytes) }),
        onVendorData: (message) => emit('ble-vendor-data', { data: bytesToBase64(message) }),
      });
      link = { device, bluez, gatt };
      bluez.watch(device.path, (changed) => {
        if (changed.Connected?.value !== false || link?.device !== device) return;
        link = null;
        emit('ble-closed', { reason: 'The device has disconnected.' });
      });
      return { service: gatt.service, maxWriteBytes: gatt.maxWriteBytes, companyId: device.companyId ?? -1 };
    } catch (error) {
      await bluez.disconnectDevice(device).catch(() => {});
      throw error;
    }
  }

  async function disconnect(): Promise<void> {
    const gone = link;
    link = null;
    await gone?.bluez.disconnectDevice(gone.device);
  }

  function openLink(): GattLink {
    if (!link) throw new Error('The device is not connected.');
    return link.gatt;
  }

  return {
    commands: {
      ble_start_scan: forWindows(startScan),
      ble_stop_scan: forWindows(() => scan?.abort()),
      ble_connect: forStation((args) => connect(args.text('address'), args.text('name'), args.text('mode'))),
      ble_disconnect: forStation(disconnect),
      ble_write: forStation((args) => openLink().write(args.bytes('data'))),
      ble_write_vendor: forStation((args) => openLink().writeVendor(args.bytes('data'))),
    },
    windowEvents: ['ble-device', 'ble-scan-failed'],
    async stop() {
      scan?.abort();
      await disconnect().catch(() => {});
      (await connecting?.catch(() => null))?.disconnect();
    },
  };
}

async function servicesOf(bluez: BlueZ, device: BluetoothDevice) {
  for (let waited = 0; waited < SERVICES_MS; waited += SERVICES_LOOK_MS) {
    const known = await bluez.services(device);
    if (known) return known;
    await sleep(SERVICES_LOOK_MS);
  }
  throw new Error('The device did not say what it offers.');
}

function described({ address, name, rssi, services, companyId }: BluetoothDevice) {
  const offers = offeredService(name, services);
  return { address, name, rssi, hasKiss: offers === 'kiss', offers, ...(companyId !== null && { companyId }) };
}

import { invoke, listen } from '../../foundation/desktop';
import type { BleEvents, BleModule } from '../../native/link-modules/api';

/** The host's names for what its Bluetooth LE tells; it doesn't know when the system is pairing a device. */
const HOST_EVENTS: Readonly<Record<keyof BleEvents, string | null>> = {
  onDevice: 'ble-device',
  onScanFailed: 'ble-scan-failed',
  onPairing: null,
  onData: 'ble-data',
  onVendorData: 'ble-vendor-data',
  onClose: 'ble-closed',
};

/** What the host answers when a device is connected. */
export interface ConnectedBleDevice {
  readonly service: string;
  readonly maxWriteBytes: number;
  /** -1 when the device told none. */
  readonly companyId: number;
}

let connected: ConnectedBleDevice | null = null;

/** The Bluetooth LE of the desktop host. What keeps it from working is told when it is used. */
export const desktopBle: BleModule = {
  isSupported: () => true,
  isEnabled: () => true,
  hasPermission: () => true,
  needsLocationServices: () => false,
  startScan: async () => {
    await invoke('ble_start_scan');
  },
  stopScan: () => invoke('ble_stop_scan').catch(() => {}),
  connect: (address, mode) => connect(address, '', mode),
  connectNamed: connect,
  disconnect: async () => {
    await invoke('ble_disconnect');
  },
  write: async (data) => {
    await invoke('ble_write', { data });
  },
  writeVendor: async (data) => {
    await invoke('ble_write_vendor', { data });
  },
  maxWriteBytes: () => connected?.maxWriteBytes ?? 0,
  advertisedCompany: () => connected?.companyId ?? -1,
  addListener(name, listener) {
    const event = HOST_EVENTS[name];
    if (event === null) return { remove() {} };
    const ending = listen(event, (payload) => listener(payload as BleEvents[typeof name]));
    return { remove: () => void ending.then((end) => end()) };
  },
};

async function connect(address: string, name: string, mode: string): Promise<string> {
  connected = null;
  connected = (await invoke('ble_connect', { address, name, mode })) as ConnectedBleDevice;
  return connected.service;
}

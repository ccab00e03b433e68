import { isRecord, parseJson } from '../../foundation/json';
import type { BluetoothRadio } from '../../links/streams/desktop-serial';
import { outputOf } from '../program-output';
import { BlueZ } from './bluez';

const SERIAL_PORT_PROFILE = '00001101-0000-1000-8000-00805f9b34fb';
const WINDOWS_DEVICES = 'HKLM\\SYSTEM\\CurrentControlSet\\Services\\BTHPORT\\Parameters\\Devices';

/** The radios that are paired with this computer, among other devices. None on a computer without Bluetooth. */
export async function pairedRadios(): Promise<readonly BluetoothRadio[]> {
  try {
    switch (process.platform) {
      case 'darwin':
        return macRadios(await outputOf('system_profiler', ['SPBluetoothDataType', '-json']));
      case 'win32':
        return windowsRadios(await outputOf('reg.exe', ['query', WINDOWS_DEVICES, '/s', '/v', 'Name']));
      default:
        return await linuxRadios();
    }
  } catch {
    return [];
  }
}

async function linuxRadios(): Promise<readonly BluetoothRadio[]> {
  const bluez = await BlueZ.open();
  try {
    const devices = await bluez.devices();
    return devices
      .filter(({ isPaired, services }) => isPaired && services.includes(SERIAL_PORT_PROFILE))
      .map(({ address, name }) => ({ btAddress: address, btName: name }));
  } finally {
    bluez.stop();
  }
}

/** The system's report on Bluetooth lists devices by name, deeper or less deep with every other release. */
export function macRadios(report: string): readonly BluetoothRadio[] {
  const radiosIn = (value: unknown): readonly BluetoothRadio[] => {
    if (Array.isArray(value)) return value.flatMap(radiosIn);
    if (!isRecord(value)) return [];
    return Object.entries(value).flatMap(([name, inner]) => {
      const address = isRecord(inner) && (inner.device_address ?? inner.device_addr);
      return typeof address === 'string' ? [radio(address, name)] : radiosIn(inner);
    });
  };
  return radiosIn(parseJson(report));
}

/** The registry has a key for each device, called by its address, and in it the bytes of its name. */
export function windowsRadios(registry: string): readonly BluetoothRadio[] {
  const radios: BluetoothRadio[] = [];
  let address = '';
  for (const line of registry.split(/\r?\n/)) {
    if (line.startsWith('HKEY_')) address = /\\([0-9a-f]{12})$/i.exec(line)?.[1] ?? '';
    const bytes = /^\s+Name\s+REG_BINARY\s+([0-9A-F]+)$/i.exec(line)?.[1];
    if (address === '' || bytes === undefined) continue;
    radios.push(radio(address, Buffer.from(bytes, 'hex').toString('utf8').replace(/\0.*$/s, '')));
  }
  return radios;
}

/** Each system writes addresses in its own way. */
function radio(address: string, btName: string): BluetoothRadio {
  return { btAddress: bluetoothAddress(address), btName };
}

export function bluetoothAddress(digits: string): string {
  return digits
    .replace(/[^0-9A-F]/gi, '')
    .replace(/(..)(?=.)/g, '$1:')
    .toUpperCase();
}

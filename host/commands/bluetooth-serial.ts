import { readdir, readFile } from 'node:fs/promises';
import type { BluetoothRadio, LinuxBluetoothList } from '../../links/desktop-serial';
import { BlueZ } from '../bluez';
import { type CommandGroup, forStation } from '../command';

const SERIAL_PORT_PROFILE = '00001101-0000-1000-8000-00805f9b34fb';

export function bluetoothSerialCommands(): CommandGroup {
  return { commands: { bluetooth_serial_list: forStation(listBluetoothSerial) } };
}

/** Linux gives a paired radio a serial port only when somebody binds one to it. */
async function listBluetoothSerial(): Promise<Omit<LinuxBluetoothList, 'supported'>> {
  const [bound, paired] = await Promise.all([boundPorts(), pairedRadios()]);
  const nameOf = (address: string) => paired.find(({ btAddress }) => btAddress === address)?.btName;
  const ports = bound.map(({ number, btAddress }) => {
    const btName = nameOf(btAddress);
    return { port: `/dev/rfcomm${number}`, kind: 'bluetooth', btAddress, ...(btName !== undefined && { btName }) };
  });
  const hasPort = new Set(bound.map(({ btAddress }) => btAddress));
  return {
    ports,
    unbound: paired.filter(({ btAddress }) => !hasPort.has(btAddress)),
    taken: bound.map(({ number }) => number),
  };
}

async function boundPorts(): Promise<readonly { readonly number: number; readonly btAddress: string }[]> {
  const terminals = await readdir('/sys/class/tty').catch(() => []);
  const numbers = terminals.flatMap((name) => /^rfcomm([0-9]+)$/.exec(name)?.[1] ?? []).map(Number);
  return Promise.all(
    numbers.map(async (number) => {
      const address = await readFile(`/sys/class/tty/rfcomm${number}/address`, 'utf8').catch(() => '');
      return { number, btAddress: address.trim().toUpperCase() };
    }),
  );
}

/** None on a computer without Bluetooth. */
async function pairedRadios(): Promise<readonly BluetoothRadio[]> {
  const bluez = await BlueZ.connect().catch(() => null);
  if (!bluez) return [];
  try {
    const devices = await bluez.devices();
    return devices
      .filter(({ isPaired, services }) => isPaired && services.includes(SERIAL_PORT_PROFILE))
      .map(({ address, name }) => ({ btAddress: address, btName: name }));
  } catch {
    return [];
  } finally {
    bluez.disconnect();
  }
}

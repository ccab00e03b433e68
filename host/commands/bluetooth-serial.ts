/*
 * Answers a station command with the serial ports that Linux has bound to Bluetooth devices, the
 * paired radios that have none, and the port numbers in use. Ports come from sysfs and radios from
 * the pairing list. The two are joined by comparing addresses as exact strings.
 */
import { readdir, readFile } from 'node:fs/promises';
import type { LinuxBluetoothList } from '../../links/streams/desktop-serial';
import { pairedRadios } from '../bluetooth/paired-radios';
import { type CommandGroup, forStation } from '../command';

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
  // `rfcomm12` gives 12; any other name gives an empty list, which `flatMap` drops.
  const numbers = terminals.flatMap((name) => /^rfcomm([0-9]+)$/.exec(name)?.[1] ?? []).map(Number);
  return Promise.all(
    numbers.map(async (number) => {
      // A port whose address can't be read stays in the list, so that its number still counts as
      // taken.
      const address = await readFile(`/sys/class/tty/rfcomm${number}/address`, 'utf8').catch(() => '');
      return { number, btAddress: address.trim().toUpperCase() };
    }),
  );
}

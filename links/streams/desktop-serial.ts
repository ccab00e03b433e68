import { bytesToBase64 } from '../../foundation/base64';
import { desktopOs, invoke } from '../../foundation/desktop';
import type { ByteStream, StreamNote } from './byte-stream';
import { connectionStream } from './connection-stream';
import { type HostLinkHandlers, HostLinks } from './desktop-links';

/** A serial port of the computer. */
export interface DesktopSerialEntry {
  /** The system's name for it. */
  readonly port: string;
  /** "usb", "bluetooth", or another word for a plain port. */
  readonly kind: string;
  readonly vendorId?: number;
  readonly productId?: number;
  readonly product?: string;
  readonly manufacturer?: string;
  readonly btAddress?: string;
  readonly btName?: string;
}

export interface DesktopSerialHandle {
  readonly id: number;
  write(bytes: Uint8Array): Promise<void>;
  /** What is left out stays as it is. */
  setSignals(dtr?: boolean, rts?: boolean): Promise<void>;
  close(): Promise<void>;
}

const MOST_WAITING = 256;
const BLUETOOTH_BAUD = 9600;

const serialLinks = new HostLinks('serial', MOST_WAITING);

/** The ports that the station has open, by the ids of their links. */
const openPorts = new Map<number, string>();

/** Whether a port is open by another link than this one. */
export function isPortTaken(port: string, ownId: number | null): boolean {
  return [...openPorts].some(([id, name]) => name === port && id !== ownId);
}

export async function listDesktopSerial(): Promise<readonly DesktopSerialEntry[]> {
  return (await invoke('serial_list')) as readonly DesktopSerialEntry[];
}

/** "/dev/ttyUSB0 · FTDI FT232R" */
export function serialPortLabel({ port, manufacturer = '', product = '' }: DesktopSerialEntry): string {
  const device = [manufacturer, product].filter((text) => text.trim() !== '').join(' ');
  return device === '' ? port : `${port} · ${device}`;
}

/** Opens a port with DTR and RTS off. */
export async function openDesktopSerial(
  port: string,
  baudRate: number,
  handlers: HostLinkHandlers,
): Promise<DesktopSerialHandle> {
  await serialLinks.listen();
  const id = (await invoke('serial_open', { port, baudRate, dtr: false, rts: false })) as number;
  openPorts.set(id, port);
  serialLinks.claim(id, {
    data: handlers.data,
    closed(error) {
      openPorts.delete(id);
      handlers.closed(error);
    },
  });
  return {
    id,
    write: async (bytes) => {
      await invoke('serial_write', { id, data: bytesToBase64(bytes) });
    },
    setSignals: async (dtr, rts) => {
      await invoke('serial_set_signals', { id, dtr: dtr ?? null, rts: rts ?? null });
    },
    close: async () => {
      await invoke('serial_close', { id });
    },
  };
}

export interface BluetoothRadio {
  readonly btAddress: string;
  readonly btName?: string;
}

export interface LinuxBluetoothList {
  /** Radios that have a serial port. */
  readonly ports: readonly DesktopSerialEntry[];
  /** Paired radios that have none yet. */
  readonly unbound: readonly BluetoothRadio[];
  /** The numbers of the serial ports for Bluetooth that are in use. */
  readonly taken: readonly number[];
  /** False in a host that can't tell any of this. */
  readonly supported: boolean;
}

export async function listLinuxBluetooth(): Promise<LinuxBluetoothList> {
  try {
    const answer = await invoke('os_invoke', { name: 'bluetooth_serial_list', args: {} });
    const { ports, unbound, taken } = answer as Omit<LinuxBluetoothList, 'supported'>;
    return { ports: ports.filter(({ btAddress }) => btAddress), unbound, taken, supported: true };
  } catch (error) {
    if (!isMissingCommand(error)) throw error;
    return { ports: [], unbound: [], taken: [], supported: false };
  }
}

export async function listDesktopBluetoothPorts(): Promise<readonly DesktopSerialEntry[]> {
  if (desktopOs() === 'linux') return (await listLinuxBluetooth()).ports;
  return (await listDesktopSerial()).filter(({ kind, btAddress }) => kind === 'bluetooth' && btAddress);
}

/** The line that gives a radio a serial port on Linux. The channel is the one on which the radio has its TNC. */
export function rfcommBindCommand({ btAddress, btName = '' }: BluetoothRadio, taken: readonly number[]): string {
  const channel = /th-?d7[45]/i.test(btName) ? 2 : 1;
  return `sudo rfcomm bind ${freeNumber(taken)} ${btAddress} ${channel}`;
}

function freeNumber(taken: readonly number[]): number {
  let number = 0;
  while (taken.includes(number)) number++;
  return number;
}

/** For each radio that has no serial port yet its name and its line. Several of them can be run one after another. */
export function rfcommBindLines({ unbound, taken }: Pick<LinuxBluetoothList, 'unbound' | 'taken'>): readonly string[] {
  const numbers = [...taken];
  return unbound.map((radio) => {
    const line = `${radio.btName || radio.btAddress}: ${rfcommBindCommand(radio, numbers)}`;
    numbers.push(freeNumber(numbers));
    return line;
  });
}

/** A radio that was paired with the computer, over the serial port that the system gave it. */
export function createDesktopBluetoothStream(address: string, note: StreamNote = () => {}): ByteStream {
  const radio = address.toUpperCase();
  return connectionStream(async (events, unwanted) => {
    const ports = await listDesktopBluetoothPorts();
    const found = ports.find(({ btAddress }) => btAddress?.toUpperCase() === radio);
    if (!found) throw new Error(await noPortText(radio));
    note('I', `opening ${found.port} for ${radio}`);
    let isClosing = false;
    const handle = await openDesktopSerial(found.port, BLUETOOTH_BAUD, {
      data: (bytes) => {
        note('D', `rx ${bytes.length} bytes`);
        events.data(bytes);
      },
      closed: (error) => {
        note(isClosing || unwanted.aborted ? 'I' : 'W', error === null ? 'closed' : `closed: ${error}`);
        events.closed(new Error(error ?? 'The Bluetooth link closed.'));
      },
    });
    note('I', 'open');
    return {
      async write(bytes) {
        note('D', `tx ${bytes.length} bytes`);
        await handle.write(bytes);
      },
      close() {
        isClosing = true;
        return handle.close();
      },
    };
  }, 'The Bluetooth link is not open.');
}

async function noPortText(radio: string): Promise<string> {
  switch (desktopOs()) {
    case 'linux': {
      const { unbound, taken } = await listLinuxBluetooth();
      const paired = unbound.find(({ btAddress }) => btAddress === radio) ?? { btAddress: radio };
      const command = rfcommBindCommand(paired, taken);
      return `That radio has no Bluetooth serial port on this computer. Give it one in a terminal with sudo rfcomm bind (for example: ${command}), then reconnect.`;
    }
    case 'macos':
      return 'That radio is not paired with this computer, or macOS has no serial port for it. Pair it in the Bluetooth settings.';
    default:
      return 'That radio is not paired with this computer, or Windows has no serial port for it. Pair it in Windows Bluetooth settings.';
  }
}

/** The host's way to say that it is older than what it is asked for. */
export function isMissingCommand(error: unknown): boolean {
  return error instanceof Error && error.message.includes('no command called');
}

import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { accessSync, constants, readdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { usbAddress } from '../../links/streams/usb-devices';
import type { Cm108Device } from '../../native/link-modules/api';
import { answered } from '../answered';
import { outputOf } from '../program-output';

const HIDRAW = '/sys/class/hidraw';

/** C-Media makes the CM108 and its like. */
const C_MEDIA = 0x0d8c;
/** Interfaces of other makers that key a radio in the same way, as "vendor:product". */
const ALIKE = new Set(['1209:7388', '0c76:1605', '0c76:1607', '0c76:160b']);

/** Linux has a file for each such device, which it needs no library for. */
const hidLibrary = () => (process.platform === 'linux' ? null : createRequire(import.meta.url).resolve('node-hid'));

/** The USB sound cards with pins that can key a radio. */
export async function listCm108Devices(folder = HIDRAW, library = hidLibrary()): Promise<readonly Cm108Device[]> {
  const devices = library === null ? devicesIn(folder) : await devicesBy(library);
  return devices.filter((device) => device.vendorId === C_MEDIA || ALIKE.has(usbAddress(device)));
}

interface HidDevice {
  readonly vendorId: number;
  readonly productId: number;
  readonly path?: string;
  readonly product?: string;
}

/** By a program of its own, since the library asks every device for its name. */
async function devicesBy(library: string): Promise<readonly Cm108Device[]> {
  const list = 'console.log(JSON.stringify(require(process.argv[1]).devices()))';
  const listed: readonly HidDevice[] = JSON.parse(await outputOf(process.execPath, ['-e', list, library]));
  // A device with several functions is listed once for each.
  const byPath = new Map(listed.map((device) => [device.path, device]));
  return [...byPath].map(([path = '', { vendorId, productId, product: name = '' }]) => {
    return { vendorId, productId, name, path, accessible: path !== '' };
  });
}

function devicesIn(folder: string): readonly Cm108Device[] {
  return entriesOf(folder).flatMap((entry) => {
    const facts = readFileSync(`${folder}/${entry}/device/uevent`, 'utf8');
    const ids = /^HID_ID=\w+:0{4}(\w{4}):0{4}(\w{4})$/m.exec(facts);
    if (!ids) return [];
    const [vendorId = 0, productId = 0] = ids.slice(1).map((id) => Number.parseInt(id, 16));
    const name = /^HID_NAME=(.*)$/m.exec(facts)?.[1] ?? '';
    const path = `/dev/${entry}`;
    return [{ vendorId, productId, name, path, accessible: isWritable(path) }];
  });
}

function entriesOf(folder: string): readonly string[] {
  try {
    return readdirSync(folder);
  } catch {
    // A computer without such devices may have no such folder.
    return [];
  }
}

function isWritable(path: string): boolean {
  try {
    accessSync(path, constants.R_OK | constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/**
 * The pin stays as it was set last, whoever set it. So a small program of its own holds the card: it releases the pin
 * when the host is gone, however that ended, and when a transmission takes too long.
 */
const KEEPER = `
  const { openSync, writeSync } = require('node:fs');
  const [path, pin, longest, library] = process.argv.slice(1);
  const card = library ? new (require(library).HID)(path) : openSync(path, 'r+');
  const write = (report) => (library ? card.write(report) : writeSync(card, report));
  const mask = 1 << (pin - 1);
  // The report's number, the register that leaves the pins to us, their levels, their directions, and one not used.
  const set = (isOn) => write(Buffer.from([0, 0, isOn ? mask : 0, mask, 0]));
  const release = () => { set(false); process.exit(); };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, release);
  let limit;
  set(false);
  process.stdout.write('0');
  process.stdin.on('data', (orders) => {
    for (const order of orders.toString()) {
      clearTimeout(limit);
      set(order === '1');
      if (order === '1') limit = setTimeout(release, longest);
      process.stdout.write(order);
    }
  });
  process.stdin.on('end', release);
`;

interface KeyedPin {
  /** Completes when the pin is set. */
  set(isOn: boolean): Promise<void>;
  release(): Promise<void>;
}

export async function holdCm108Pin(
  path: string,
  pin: number,
  longestMs: number,
  library = hidLibrary(),
): Promise<KeyedPin> {
  // A group of its own: Ctrl-C in the terminal reaches every program of the host's group at once.
  const keeper = spawn(process.execPath, ['-e', KEEPER, path, `${pin}`, `${longestMs}`, library ?? ''], {
    stdio: ['pipe', 'pipe', 'ignore'],
    detached: true,
    windowsHide: true,
  });
  const ended = once(keeper, 'exit').catch(() => undefined);
  keeper.stdin.on('error', () => {
    // It has ended, which the missing answer tells.
  });
  const answer = async () => {
    // Whatever waits for the keeper's end stays in the memory until then, and it lives through weeks of transmissions.
    const over = new AbortController();
    const told = once(keeper.stdout, 'data', over).then(() => true);
    const hasEnded = keeper.exitCode !== null || keeper.signalCode !== null;
    const gone = hasEnded ? false : once(keeper, 'exit', over).then(() => false);
    const isDone = await answered(Promise.race([told, gone])).finally(() => over.abort());
    if (!isDone) throw new Error('The sound card does not let its pin be set. Another program may use it.');
  };
  await answer().catch((error: unknown) => {
    keeper.stdin.end();
    throw error;
  });
  return {
    async set(isOn) {
      const set = answer();
      keeper.stdin.write(isOn ? '1' : '0');
      await set;
    },
    async release() {
      // One that hangs isn't killed: it releases the pin as soon as its card answers.
      keeper.stdin.end();
      await answered(ended);
    },
  };
}

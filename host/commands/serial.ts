/*
 * Opens, writes to and closes serial ports, and passes on what they receive as events. Each opened
 * port gets a number, by which later commands find it in a shared map; its 'close' event takes it
 * out again, whether it was closed on request or the device went away. The exported functions
 * below work on a port directly, without number or events.
 */
import { read } from 'node:fs';
import { promisify } from 'node:util';
import { WindowsPortBinding } from '@serialport/bindings-cpp';
import { unixRead } from '@serialport/bindings-cpp/dist/unix-read.js';
import { SerialPort } from 'serialport';
import { bytesToBase64 } from '../../foundation/base64';
import { type CommandGroup, type EmitEvent, forStation, forWindows } from '../command';
import { listSerialPorts } from '../serial-ports';

/** The computer's serial ports. Windows may list them; only the station opens one. */
export function serialCommands(emit: EmitEvent, listPorts = listSerialPorts): CommandGroup {
  const ports = new Map<number, SerialPort>();
  // Numbers count up and are not used again, so a late write to a closed port fails in portOf
  // instead of reaching a newer one.
  let lastId = 0;

  function portOf(id: number): SerialPort {
    const port = ports.get(id);
    if (!port) throw new Error('the serial port is closed');
    return port;
  }

  async function open(path: string, baudRate: number, dtr: boolean, rts: boolean): Promise<number> {
    const port = await openSerialPort(path, baudRate);
    const id = ++lastId;
    ports.set(id, port);
    // Attached before the signals are set: bytes that come meanwhile are passed on, perhaps before
    // the caller has learnt the id.
    port.on('data', (bytes: Buffer) => emit('serial-data', { id, data: bytesToBase64(bytes) }));
    port.on('close', (error: Error | null) => {
      ports.delete(id);
      // A close on request carries no error, so null goes out; any error becomes the one sentence
      // about unplugging.
      emit('serial-closed', { id, error: error && 'The device was unplugged.' });
    });
    // Some adapters have neither line.
    await setSignals(port, dtr, rts).catch(() => {});
    return id;
  }

  return {
    commands: {
      serial_list: forWindows(() => listPorts()),
      serial_open: forStation((args) =>
        open(args.text('port'), args.integer('baudRate', 50, 4_000_000), args.flag('dtr'), args.flag('rts')),
      ),
      serial_write: forStation(async (args) => {
        const port = portOf(args.integer('id', 1, lastId));
        await promisify<void>((done) => port.write(args.bytes('data'), done))();
      }),
      serial_set_signals: forStation((args) =>
        setSignals(portOf(args.integer('id', 1, lastId)), args.flagOrNull('dtr'), args.flagOrNull('rts')),
      ),
      serial_close: forStation((args) => closeSerialPort(ports.get(args.integer('id', 1, lastId)))),
    },
    async stop() {
      // Works on a copy of the values, because each close removes its entry from the map.
      await Promise.all([...ports.values()].map(closeSerialPort));
    },
  };
}

export async function openSerialPort(path: string, baudRate: number): Promise<SerialPort> {
  // With autoOpen off, a failure to open arrives in the callback below, where it can be put into
  // words.
  const port = new SerialPort({ path, baudRate, autoOpen: false });
  await promisify<void>((done) => port.open(done))().catch((error: Error) => {
    throw inWords(error, path);
  });
  // Without a listener, Node would throw an 'error' event as an uncaught exception.
  port.on('error', () => {
    // Told to whoever wrote; a port that is of no use any more closes by itself.
  });
  // Has to come after the opening, since the port has no binding before that.
  noticeUnplugging(port);
  return port;
}

const readFile = promisify(read);

/**
 * A device that is pulled out while it talks leaves an empty file behind, which the library would read for ever.
 * An error makes it close the port.
 */
function noticeUnplugging({ port: binding }: SerialPort): void {
  if (!binding || binding instanceof WindowsPortBinding) return;
  binding.read = (buffer: Buffer, offset: number, length: number) =>
    unixRead({
      binding,
      buffer,
      offset,
      length,
      async fsReadAsync(...args: Parameters<typeof readFile>) {
        const result = await readFile(...args);
        // ENXIO is among the codes that unixRead takes for a disconnection.
        if (result.bytesRead === 0) throw Object.assign(new Error('The device is gone.'), { code: 'ENXIO' });
        return result;
      },
    });
}

/**
 * Turns the system's text into a sentence with the path; "No such file or directory, cannot open
 * /dev/ttyUSB0" gives "There is no serial port /dev/ttyUSB0." An error that fits no pattern is
 * returned unchanged.
 */
function inWords(error: Error, path: string): Error {
  if (/permission denied/i.test(error.message)) {
    return new Error(
      `This account may not open ${path}. Add it to the group of the port, which is "dialout" on most systems, and log in again.`,
    );
  }
  // Windows denies the access to a port that somebody else has.
  if (/cannot lock|busy|access denied/i.test(error.message)) {
    return new Error(`${path} is in use already. Another program may have it open.`);
  }
  if (/no such file|file not found/i.test(error.message)) return new Error(`There is no serial port ${path}.`);
  return error;
}

/**
 * Does nothing for a missing or closed port, so closing twice is harmless.
 */
export async function closeSerialPort(port: SerialPort | undefined): Promise<void> {
  if (port?.isOpen) await promisify<void>((done) => port.close(done))();
}

export async function setSignals(port: SerialPort, dtr: boolean | null, rts: boolean | null): Promise<void> {
  // Spreading false adds no key, so a null line is left out: true and null give { dtr: true }.
  const signals = { ...(dtr !== null && { dtr }), ...(rts !== null && { rts }) };
  await promisify<void>((done) => port.set(signals, done))();
}

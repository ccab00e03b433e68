/*
 * Runs the desktop serial, Bluetooth and audio modem streams against a fake host. Each test puts
 * its answers into `commands`, and `emit` raises host events, also from inside a command, so that
 * they come before its answer. The links and open ports of the tested modules outlive a test,
 * which is why the serial tests use link ids that don't repeat.
 */
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { type Arguments, type CommandGroup, type EmitEvent, forStation } from '../../host/command';
import { lendHostCommands } from '../../test/host-bridge';
import { createDesktopAudioModemStream, desktopModemStats } from '../sound/desktop-modem';
import {
  createDesktopBluetoothStream,
  listLinuxBluetooth,
  openDesktopSerial,
  rfcommBindCommand,
} from './desktop-serial';
import { desktopSerialApi } from './desktop-serial-port';
import { createSerialPortStream } from './serial-port';

/** A host whose ports say something before the command that opened them has answered. */
let emit: EmitEvent;
let modem = { id: 0, modemMode: 'vhf1200', pttKind: 'vox', inputName: 'Mic', outputName: 'Speaker' };
let commands: Record<string, (args: Arguments) => unknown>;
/**
 * The names of the commands in the order of the calls, noted before the lookup, so that those
 * without an answer count too.
 */
const asked: string[] = [];

function fakeHost(emitEvent: EmitEvent): CommandGroup {
  emit = emitEvent;
  const names = ['serial_list', 'serial_open', 'serial_close', 'os_invoke', 'modem_start', 'modem_stop', 'modem_stats'];
  const run = (name: string) =>
    forStation((args) => {
      asked.push(name);
      // Looked up at each call, because the tests replace the answers long after the host was
      // lent.
      const command = commands[name];
      // isMissingCommand looks for these words: a test plays an older host by leaving a command
      // out.
      if (!command) throw new Error(`no command called "${name}"`);
      return command(args);
    });
  return { commands: Object.fromEntries(names.map((name) => [name, run(name)])) };
}
afterAll(lendHostCommands(fakeHost));

beforeEach(() => {
  asked.length = 0;
  commands = {};
  // On Linux the radios are listed through os_invoke; on other systems they would come from
  // serial_list.
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'linux' });
});

const bytes = (...values: number[]) => Buffer.from(values).toString('base64');

test('what a port says before it is open waits, 256 pieces of it, and its end after them', async () => {
  const heard: string[] = [];
  commands.serial_open = () => {
    // Nobody claims link 8. Its piece must neither reach the handlers of link 7 nor use up one of
    // that link's 256 places.
    emit('serial-data', { id: 8, data: bytes(8) });
    for (let piece = 0; piece < 300; piece++) emit('serial-data', { id: 7, data: bytes(piece) });
    return 7;
  };
  await openDesktopSerial('/dev/ttyUSB0', 9600, { data: ([byte]) => heard.push(`${byte}`), closed: () => {} });
  // Pieces 0 to 255 were kept in order and the last 44 dropped: a full queue refuses what is new
  // and keeps what is old.
  expect(heard).toEqual(Array.from({ length: 256 }, (_, piece) => `${piece}`));

  heard.length = 0;
  commands.serial_open = () => {
    emit('serial-data', { id: 9, data: bytes(1) });
    emit('serial-closed', { id: 9, error: 'unplugged' });
    return 9;
  };
  const handlers = { data: () => heard.push('data'), closed: (error: string | null) => heard.push(`${error}`) };
  await openDesktopSerial('/dev/ttyUSB0', 9600, handlers);
  // The end has removed the handlers of link 9, so this piece is put aside and not heard.
  emit('serial-data', { id: 9, data: bytes(2) });
  expect(heard).toEqual(['data', 'unplugged']);
});

test('a TNC is told from a GPS receiver with the same chip by what the station has open', async () => {
  const ids = { kind: 'usb', vendorId: 0x10c4, productId: 0xea60 };
  const opened: string[] = [];
  commands.serial_list = () => ['COM3', 'COM4', 'COM5'].map((port) => ({ port, ...ids }));
  // push returns the new length, so the links get the ids 31, 32, 33 and 34.
  commands.serial_open = (args) => 30 + opened.push(args.text('port'));
  // The host is slow to say that a port is closed.
  commands.serial_close = () => {};
  await openDesktopSerial('COM3', 9600, { data() {}, closed() {} });
  const tnc = createSerialPortStream(desktopSerialApi, ids, 9600, false, 'Not plugged in.');
  await tnc.open();
  await tnc.close();
  // Link 32 still counts as open on COM4, but it is this port's own last link, so COM4 is taken
  // again and not COM5.
  await tnc.open();
  const chosenThere = { ...ids, at: 'COM3' };
  // COM3 is held by link 31, and COM4 still by link 32, whose end was never reported while the
  // port's last id is now 33. That leaves COM5, although COM3 was chosen.
  await createSerialPortStream(desktopSerialApi, chosenThere, 9600, false, 'Not plugged in.').open();
  expect(opened).toEqual(['COM3', 'COM4', 'COM4', 'COM5']);
});

test('a link that found all ports of its model in use takes the first that is let go', async () => {
  const open = new Map<number, string>();
  let lastId = 40;
  commands.serial_list = () =>
    ['COM6', 'COM7'].map((port) => ({ port, kind: 'usb', vendorId: 0x0403, productId: 0x6001 }));
  commands.serial_open = (args) => {
    if ([...open.values()].includes(args.text('port'))) throw new Error('It is in use.');
    open.set(++lastId, args.text('port'));
    return lastId;
  };
  commands.serial_close = (args) => {
    open.delete(args.integer('id', 1, lastId));
    // This report takes the port off the list of open ones. Without it COM7 would still count as
    // taken by link 42.
    emit('serial-closed', { id: args.integer('id', 1, lastId), error: null });
  };
  const wanted = { vendorId: 0x0403, productId: 0x6001 };
  const dial = () => createSerialPortStream(desktopSerialApi, wanted, 9600, false, 'Not plugged in.').open();
  const handlers = { data() {}, closed() {} };
  await openDesktopSerial('COM6', 9600, handlers);
  const other = await openDesktopSerial('COM7', 9600, handlers);
  // With both ports taken one is tried all the same, so the host's own reason comes through and
  // not "Not plugged in."
  await expect(dial()).rejects.toThrow('It is in use.');
  await other.close();
  await dial();
  expect([...open.values()]).toEqual(['COM6', 'COM7']);
});

describe('Bluetooth on Linux', () => {
  test('a radio gets the next free number, and the channel of its model', () => {
    const btAddress = '00:11:22:33:44:55';
    // 0 and 1 are in use, so the gap at 2 is filled before 4 is considered; the name TH-D75
    // selects channel 2.
    expect(rfcommBindCommand({ btAddress, btName: 'TH-D75' }, [0, 1, 3])).toBe(`sudo rfcomm bind 2 ${btAddress} 2`);
    expect(rfcommBindCommand({ btAddress }, [])).toBe(`sudo rfcomm bind 0 ${btAddress} 1`);
  });

  test('a host that can’t list radios is told from one that fails', async () => {
    // os_invoke has no answer yet, which gives an empty list marked as unsupported. Other failures
    // are passed on.
    expect(await listLinuxBluetooth()).toEqual({ ports: [], unbound: [], taken: [], supported: false });
    commands.os_invoke = () => {
      throw new Error('Bluetooth is broken');
    };
    await expect(listLinuxBluetooth()).rejects.toThrow('Bluetooth is broken');
  });

  test('a radio is reached over its port, and says how to get one', async () => {
    commands.os_invoke = () => ({
      ports: [
        { port: '/dev/rfcomm0', kind: 'bluetooth', btAddress: 'AA:BB' },
        { port: '/dev/rfcomm1', kind: 'bluetooth' },
      ],
      unbound: [{ btAddress: 'CC', btName: 'TH-D75' }],
      taken: [0, 1],
    });
    commands.serial_open = () => 20;
    // The end is reported while close is still under way. By then the stream has let go of the
    // dial, so its onClose listeners hear nothing, and the note is "I" and not "W".
    commands.serial_close = () => emit('serial-closed', { id: 20, error: null });
    const notes: string[] = [];
    const closed = vi.fn();
    const stream = createDesktopBluetoothStream('aa:bb', (level, text) => notes.push(`${level} ${text}`));
    stream.onClose(closed);
    await stream.open();
    await stream.close();
    expect(notes).toEqual(['I opening /dev/rfcomm0 for AA:BB', 'I open', 'I closed']);
    expect(closed).not.toHaveBeenCalled();
    await expect(stream.write(Uint8Array.of(1))).rejects.toThrow('The Bluetooth link is not open.');
    // The address is compared in capitals, so "cc" finds the unbound radio CC and, by its name,
    // channel 2. Numbers 0 and 1 are taken, which gives 2.
    await expect(createDesktopBluetoothStream('cc').open()).rejects.toThrow(
      'sudo rfcomm bind 2 CC 2), then reconnect.',
    );
  });
});

describe('the audio modem', () => {
  const start = (options: Parameters<typeof createDesktopAudioModemStream>[0]) => {
    // Counts on, so that no two starts in these tests answer with the same id.
    modem = { ...modem, id: modem.id + 1 };
    commands.modem_start = () => modem;
    commands.modem_stop = () => {};
    return createDesktopAudioModemStream(options);
  };

  test('is missed in a host that has none', async () => {
    const opening = createDesktopAudioModemStream({}).open();
    await expect(opening).rejects.toThrow('The audio modem is not available on this computer.');
  });

  test('is stopped again when it can’t do what the channel wants', async () => {
    // The fake modem answers vhf1200 and vox whatever was asked for, so the mismatch shows after
    // it has started. Each of the two refused starts must therefore be followed by a stop.
    await expect(start({ modemMode: 'hf300' }).open()).rejects.toThrow('has no HF modem');
    const cm108 = { pin: 3, vendorId: 1, productId: 1, name: '', path: '' };
    await expect(start({ cm108 }).open()).rejects.toThrow('cannot key a radio through a CM108');
    expect(asked.filter((name) => name === 'modem_stop')).toHaveLength(2);
    await start({ modemMode: 'vhf1200' }).open();
  });

  test('answers the last readings and asks for one at a time', async () => {
    const stream = start({});
    await stream.open();
    let answer = (_stats: unknown) => {};
    // Leaves the question open until the test calls `answer`, so that both readings below fall
    // into the time of one request.
    commands.modem_stats = () =>
      new Promise((resolve) => {
        answer = resolve;
      });
    expect([desktopModemStats(), desktopModemStats()]).toMatchObject([{ inputName: 'Mic' }, { framesDecoded: 0 }]);
    expect(asked.filter((name) => name === 'modem_stats')).toHaveLength(1);
    answer({ running: true, framesDecoded: 5 });
    // The new readings arrive through promises, some turns after the answer, so they are polled
    // for.
    await vi.waitFor(() => expect(desktopModemStats()).toMatchObject({ running: true, framesDecoded: 5 }));
    await stream.close();
    expect(desktopModemStats()).toMatchObject({ running: false, framesDecoded: 0 });
  });
});

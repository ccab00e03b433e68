/*
 * Runs the streams of the desktop and the phone against real sockets and serial ports, mostly
 * through a KissTransport or a whole link. The desktop's streams reach the host's commands, which
 * are lent to this process for as long as the tests run. One shared variable holds the TNC whose
 * ports the host lists, so a test has to set it before it dials a serial port.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { afterAll, describe, expect, test, vi } from 'vitest';
import { serialCommands } from '../../host/commands/serial';
import { tcpCommands } from '../../host/commands/tcp';
import { frameOf } from '../../test/frame-of';
import { lendHostCommands } from '../../test/host-bridge';
import { HAS_SOCAT } from '../../test/serial-cable';
import { SerialTnc } from '../../test/serial-tnc';
import { keepsTransportContract, QUICK_RECONNECT, tncOnBench } from '../../test/transport-contract';
import { normalizeChannel } from '../channels/stored-channels';
import { KissTransport } from '../kiss-transport';
import { buildLink } from '../link-kinds';
import { createSerialPortStream, type SerialPortLike } from './serial-port';
import { DESKTOP_STREAMS } from './stream-factories';
import { createTcpByteStream } from './tcp';

const options = { reconnect: QUICK_RECONNECT };
let serialTnc: Pick<SerialTnc, 'listPorts'>;

// The commands are lent at once, while the file loads, and what that returns runs at the end.
// `serialTnc` is read only when ports are listed, since it has no value yet at this point.
afterAll(lendHostCommands(tcpCommands, (emit) => serialCommands(emit, () => serialTnc.listPorts())));

keepsTransportContract('A TNC in the network, over a socket of the desktop host', () =>
  tncOnBench(
    (port) => new KissTransport('tnc', () => DESKTOP_STREAMS.tcp({ host: 'localhost', port }, 'KISS'), options),
  ),
);

// The phone's TCP client has the sockets of Node.js.
const client = { createConnection: connect };

keepsTransportContract('A TNC in the network, over a socket of the phone', () =>
  tncOnBench((port) => {
    // The third argument takes the place of the phone's native module, so the stream's own code
    // runs over sockets of Node.js.
    const stream = () => createTcpByteStream({ host: '127.0.0.1', port }, 'KISS', () => client);
    return new KissTransport('tnc', stream, options);
  }),
);

test('a server waits while a connection is paused, and then goes on where it was', async () => {
  const server = createServer((socket) => socket.write('hello')).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const connectTo = async () => {
    const stream = DESKTOP_STREAMS.tcp({ host: '127.0.0.1', port: (server.address() as AddressInfo).port }, 'KISS');
    let heard = 0;
    stream.onData((bytes) => {
      heard += bytes.length;
    });
    // Listened for before the stream opens: the server may accept first, and the event would be
    // missed.
    const accepted = once(server, 'connection');
    await stream.open();
    const [socket] = (await accepted) as [Socket];
    // The greeting has to be in before anything is paused, so that its 5 bytes are surely part of
    // the later sum.
    await vi.waitFor(() => expect(heard).toBe('hello'.length));
    return { stream, socket, heard: () => heard };
  };
  const { stream, socket, heard } = await connectTo();
  stream.pause?.(true);
  // More than the system takes in for a program that doesn't read.
  socket.write('x'.repeat(20_000_000));
  // A second connection that still gets its greeting shows that the pause holds up only the first.
  // It also gives bytes that wrongly got through time to arrive.
  const other = await connectTo();
  expect(heard()).toBeLessThan(1_000_000);
  stream.pause?.(false);
  // The 5 bytes of the greeting and the 20,000,000 after it: nothing was lost or told twice during
  // the pause.
  await vi.waitFor(() => expect(heard()).toBe(20_000_005), 60_000);
  await Promise.all([stream.close(), other.stream.close()]);
  server.close();
});

test('a TNC that fell out is found at its new port, and another one of its model is never taken for it', async () => {
  const opened: string[] = [];
  const port = (usbPortName: string): SerialPortLike => {
    let readable: ReadableStream<Uint8Array> | null = null;
    return {
      getInfo: () => ({ usbVendorId: 0x0403, usbProductId: 0x6001, usbPortName }),
      async open() {
        opened.push(usbPortName);
        // A port counts as free only while `readable` is null. This stream never yields anything,
        // so the reading simply stays pending.
        readable = new ReadableStream();
      },
      close: async () => {},
      setSignals: async () => {},
      get readable() {
        return readable;
      },
      writable: null,
    };
  };
  // One record for all the dials: the ports of its twins are remembered by the identity of this
  // object, and a copy would begin anew.
  const wanted = { vendorId: 0x0403, productId: 0x6001, at: 'ttyUSB1' };
  const dial = async (...names: readonly string[]) => {
    // Each dial makes new port objects, so only their names can tell the devices apart.
    const service = { getPorts: async () => names.map(port), requestPort: async () => port('') };
    await createSerialPortStream(service, wanted, 9600, false, 'Not plugged in.').open();
  };
  // Opens ttyUSB1, the port asked for, and remembers ttyUSB0 as that of a twin.
  await dial('ttyUSB0', 'ttyUSB1');
  // The only port left is the twin's, so there is no candidate. The failed dial keeps ttyUSB0 on
  // record for the next one.
  await expect(dial('ttyUSB0')).rejects.toThrow('Not plugged in.');
  // ttyUSB0 is still known as the twin's, which leaves ttyUSB2 as the new place of the device.
  await dial('ttyUSB0', 'ttyUSB2');
  expect(opened).toEqual(['ttyUSB1', 'ttyUSB2']);
});

describe.skipIf(!HAS_SOCAT)('With socat, which this machine may lack', () => {
  keepsTransportContract('A TNC on a serial port that is pulled out', async () => {
    const tnc = new SerialTnc();
    await tnc.start();
    serialTnc = tnc;
    return {
      link: new KissTransport(
        'tnc',
        () => DESKTOP_STREAMS.usbSerial!({ vendorId: 0x1209, productId: 1 }, 9600, false),
        options,
      ),
      say: (packet) => tnc.hear(packet),
      heard: () => tnc.packets,
      connections: () => tnc.clientCount,
      drop: () => tnc.dropClients(),
      vanish: async () => tnc.pullOut(),
      comeBack: () => tnc.plugIn(),
      tearDown: () => tnc.stop(),
    };
  });

  test.each([
    ['that isn’t USB goes by the name of the port', 'serial', {}],
    ['beside one of the same model is the one that was chosen', 'usb', { vendorId: 0x0403, productId: 0x6001 }],
  ])('A TNC on a port %s', async (_, kind, ids) => {
    const tnc = new SerialTnc();
    await tnc.start();
    const [{ port } = { port: '' }] = await tnc.listPorts();
    // The decoy comes first and has the same ids, so a link that took the first match would open
    // the wrong port.
    serialTnc = {
      listPorts: async () => [
        { port: '/dev/ttyS9', kind, ...ids },
        { port, kind, ...ids },
      ],
    };
    // Without ids both are 0, and the channel's `usbPort` is then the device's identity. With ids
    // it only tells which one of the model is meant.
    const { vendorId: usbVendorId, productId: usbProductId } = { vendorId: 0, productId: 0, ...ids };
    const channel = normalizeChannel({ id: 'tnc', type: 'usb', usbPort: port, usbVendorId, usbProductId });
    const link = buildLink(channel!, { callsign: 'N1CALL', usbDtrByDevice: {} }, DESKTOP_STREAMS);
    await link?.connect();
    await link?.send(frameOf('N1CALL>APRS:>here'));
    // Only the port of this TNC leads here, so the packet proves which one was opened.
    await vi.waitFor(() => expect(tnc.packets).toEqual(['N1CALL>APRS:>here']));
    await link?.close();
    await tnc.stop();
  });
});

import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';
import { networkInterfaces } from 'node:os';
import { promisify } from 'node:util';
import { bytesToBase64 } from '../../foundation/base64';
import { type CommandGroup, type EmitEvent, forStation, forWindows } from '../command';
import { DeliveryWatch, NO_ANSWER } from '../delivery-watch';

/** So long nothing may come from a connection before the system asks whether the other side still exists. */
const IDLE_MS = 60_000;

/** So many bytes may wait for the other side. One that has stopped reading would otherwise fill the memory. */
const MOST_UNSENT = 1_000_000;

const MAX_SERVER = Number.MAX_SAFE_INTEGER;

/** What the system's codes say to somebody who has mistyped an address, or not started the program there. */
const FAILURES = new Map([
  ['ECONNREFUSED', 'nothing listens at'],
  ['ENOTFOUND', 'could not find'],
  ['EAI_AGAIN', 'could not look up'],
  ['EHOSTUNREACH', 'could not reach'],
  ['ENETUNREACH', 'could not reach'],
  ['ETIMEDOUT', 'timed out connecting to'],
]);

/** The same for a connection that was up. */
const LOSSES = new Map([
  ['ECONNRESET', 'The other side has broken off.'],
  ['EPIPE', 'The other side has broken off.'],
  ['EHOSTUNREACH', NO_ANSWER],
  ['ETIMEDOUT', NO_ANSWER],
]);

/** A server of the station, with the connections that came in by it. */
interface Listening {
  readonly server: Server;
  readonly accepted: Set<Socket>;
}

/** TCP connections of the station: servers on the internet, TNCs in the network, and programs that use the station. */
export function tcpCommands(emit: EmitEvent, deliveries = new DeliveryWatch()): CommandGroup {
  const sockets = new Map<number, Socket>();
  const servers = new Map<number, Listening>();
  let lastId = 0;

  async function open(host: string, port: number, timeoutMs: number): Promise<number> {
    const socket = connect({ host, port, noDelay: true });
    await connected(socket, `${host}:${port}`, timeoutMs);
    return hold(socket);
  }

  function hold(socket: Socket): number {
    socket.setKeepAlive(true, IDLE_MS);
    const id = ++lastId;
    sockets.set(id, socket);
    let failure: string | null = null;
    socket.on('data', (bytes) => emit('tcp-data', { id, data: bytesToBase64(bytes) }));
    socket.on('error', (error: NodeJS.ErrnoException) => {
      failure = LOSSES.get(error.code ?? '') ?? error.message;
    });
    socket.on('close', () => {
      sockets.delete(id);
      emit('tcp-closed', { id, error: failure });
    });
    return id;
  }

  /** The caller numbers its servers, so that it knows whose the first connection is. */
  async function listenOn(number: number, port: number, wholeNetwork: boolean) {
    const accepted = new Set<Socket>();
    const server = createServer({ noDelay: true }, (socket) => {
      accepted.add(socket);
      socket.on('close', () => accepted.delete(socket));
      const peer = `${socket.remoteAddress}:${socket.remotePort}`;
      emit('tcp-accepted', { server: number, id: hold(socket), peer });
    });
    server.listen({ port, host: wholeNetwork ? '0.0.0.0' : '127.0.0.1' });
    await once(server, 'listening').catch((error: NodeJS.ErrnoException) => {
      throw error.code === 'EADDRINUSE' ? new Error(`port ${port} is in use by another program`) : error;
    });
    server.on('error', () => {
      // It couldn't take one connection; the next one may come in.
    });
    servers.set(number, { server, accepted });
    const { address, port: opened } = server.address() as AddressInfo;
    return { port: opened, addresses: [`${address}:${opened}`] };
  }

  async function endListening(number: number): Promise<void> {
    const listening = servers.get(number);
    if (!listening) return;
    servers.delete(number);
    const closed = once(listening.server, 'close');
    listening.server.close();
    for (const socket of listening.accepted) socket.destroy();
    await closed;
  }

  return {
    commands: {
      tcp_connect: forStation((args) =>
        open(args.text('host'), args.integer('port', 1, 65535), args.integer('timeoutMs', 1, 600_000)),
      ),
      tcp_write: forStation(async (args) => {
        const socket = sockets.get(args.integer('id', 1, lastId));
        if (!socket) throw new Error('the connection is closed');
        if (socket.writableLength > MOST_UNSENT) {
          socket.destroy(new Error('The other side has stopped reading.'));
          throw new Error('the other side has stopped reading');
        }
        deliveries.follow(socket);
        await promisify<void>((done) => socket.write(args.bytes('data'), done))();
      }),
      tcp_pause: forStation((args) => {
        const socket = sockets.get(args.integer('id', 1, lastId));
        if (args.flag('isPaused')) socket?.pause();
        else socket?.resume();
      }),
      tcp_close: forStation((args) => {
        sockets.get(args.integer('id', 1, lastId))?.destroy();
      }),
      tcp_listen: forStation((args) =>
        listenOn(args.integer('server', 1, MAX_SERVER), args.integer('port', 0, 65535), args.flag('wholeNetwork')),
      ),
      tcp_end_listening: forStation((args) => endListening(args.integer('server', 1, MAX_SERVER))),
      local_addresses: forWindows(localAddresses),
    },
    async stop() {
      await Promise.all([...servers.keys()].map(endListening));
      for (const socket of sockets.values()) socket.destroy();
    },
  };
}

/** Where other computers of the network find this one. */
function localAddresses(): readonly string[] {
  return Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => address);
}

function connected(socket: Socket, place: string, timeoutMs: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = (error: Error) => {
      settle();
      socket.destroy();
      reject(error);
    };
    const succeed = () => {
      settle();
      resolve();
    };
    const refused = (error: Error) => fail(inWords(firstOf(error), place));
    const ended = () => fail(new Error(`${place} closed the connection`));
    const timer = setTimeout(() => fail(new Error(`timed out connecting to ${place}`)), timeoutMs);
    const settle = () => {
      clearTimeout(timer);
      socket.off('connect', succeed).off('error', refused).off('close', ended);
    };
    socket.on('connect', succeed).on('error', refused).on('close', ended);
  });
}

function inWords(error: NodeJS.ErrnoException, place: string): Error {
  const words = FAILURES.get(error.code ?? '');
  return words === undefined ? error : new Error(`${words} ${place} (${error.code})`);
}

/** A host with several addresses fails with one error for each of them, and the whole has no text of its own. */
function firstOf(error: Error): Error {
  return error instanceof AggregateError && error.errors[0] instanceof Error ? error.errors[0] : error;
}

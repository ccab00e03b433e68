import { connect, type Socket } from 'node:net';
import { promisify } from 'node:util';
import { bytesToBase64 } from '../../foundation/base64';
import { type CommandGroup, type EmitEvent, forStation } from '../command';

/** So long nothing may come from a connection before the system asks whether the other side still exists. */
const IDLE_MS = 60_000;

/** TCP connections of the station: servers on the internet and TNCs in the network. */
export function tcpCommands(emit: EmitEvent): CommandGroup {
  const sockets = new Map<number, Socket>();
  let lastId = 0;

  async function open(host: string, port: number, timeoutMs: number): Promise<number> {
    const socket = connect({ host, port, noDelay: true });
    await connected(socket, `${host}:${port}`, timeoutMs);
    socket.setKeepAlive(true, IDLE_MS);
    const id = ++lastId;
    sockets.set(id, socket);
    let failure: string | null = null;
    socket.on('data', (bytes) => emit('tcp-data', { id, data: bytesToBase64(bytes) }));
    socket.on('error', (error) => {
      failure = error.message;
    });
    socket.on('close', () => {
      sockets.delete(id);
      emit('tcp-closed', { id, error: failure });
    });
    return id;
  }

  return {
    commands: {
      tcp_connect: forStation((args) =>
        open(args.text('host'), args.integer('port', 1, 65535), args.integer('timeoutMs', 1, 600_000)),
      ),
      tcp_write: forStation(async (args) => {
        const socket = sockets.get(args.integer('id', 1, lastId));
        if (!socket) throw new Error('the connection is closed');
        await promisify<void>((done) => socket.write(args.bytes('data'), done))();
      }),
      tcp_close: forStation((args) => {
        sockets.get(args.integer('id', 1, lastId))?.destroy();
      }),
    },
    stop() {
      for (const socket of sockets.values()) socket.destroy();
    },
  };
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
    const refused = (error: Error) => fail(firstOf(error));
    const ended = () => fail(new Error(`${place} closed the connection`));
    const timer = setTimeout(() => fail(new Error(`timed out connecting to ${place}`)), timeoutMs);
    const settle = () => {
      clearTimeout(timer);
      socket.off('connect', succeed).off('error', refused).off('close', ended);
    };
    socket.on('connect', succeed).on('error', refused).on('close', ended);
  });
}

/** A host with several addresses fails with one error for each of them, and the whole has no text of its own. */
function firstOf(error: Error): Error {
  return error instanceof AggregateError && error.errors[0] instanceof Error ? error.errors[0] : error;
}

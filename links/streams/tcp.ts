import { bytesToLatin1, latin1ToBytes } from '../../core';
import { bytesToBase64 } from '../../foundation/base64';
import { linkModules } from '../../native/link-modules';
import type { TcpClient } from '../../native/link-modules/api';
import type { LineStream } from '../aprs-is/aprs-is-transport';
import { ListenerSet } from '../listener-set';
import type { ByteStream, StreamNote } from './byte-stream';
import { connectionStream } from './connection-stream';
import { LineSplitter } from './line-splitter';

export interface HostPort {
  readonly host: string;
  readonly port: number;
}

export const TCP_CONNECT_MS = 20_000;

/** Real packets end long before this. */
const LONGEST_LINE = 4096;

/** In brackets an IPv6 address can't be taken for a host with a port, but no system looks it up like that. */
export function hostAddress(host: string): string {
  return host.replace(/^\[(.*)\]$/, '$1');
}

export function isTcpAvailable(): boolean {
  return linkModules.tcp() !== null;
}

/** A TCP connection of the phone. The label names it where a write comes too late: "KISS", "APRS-IS". */
export function createTcpByteStream(
  address: HostPort,
  label = 'KISS',
  findClient: () => TcpClient | null = linkModules.tcp,
): ByteStream {
  const place = `${address.host}:${address.port}`;
  return connectionStream(async (events, unwanted) => {
    const client = findClient();
    if (!client) {
      throw new Error('TCP sockets need a development build. The preview app cannot open raw sockets.');
    }
    return new Promise((resolve, reject) => {
      const timeout = setTimeout(() => fail(new Error(`timed out connecting to ${place}`)), TCP_CONNECT_MS);
      const socket = client.createConnection({ host: hostAddress(address.host), port: address.port }, () =>
        connected(),
      );
      const connected = () => {
        clearTimeout(timeout);
        resolve({
          write: async (bytes) => {
            socket.write(bytesToBase64(bytes), 'base64');
          },
          pause: (isPaused) => (isPaused ? socket.pause() : socket.resume()),
          close: () => socket.destroy(),
        });
      };
      const fail = (error: Error) => {
        clearTimeout(timeout);
        reject(error);
        socket.destroy();
      };
      unwanted.addEventListener('abort', () => fail(new Error('The connection was closed.')));
      socket.on('connect', connected);
      socket.on('data', (data) => {
        // Some platforms tell of the first bytes before they tell of the connection.
        connected();
        events.data(typeof data === 'string' ? latin1ToBytes(data) : data);
      });
      socket.on('error', (error) => {
        fail(error);
        events.closed(error);
      });
      socket.on('close', () => {
        fail(new Error(`${place} closed the connection`));
        events.closed();
      });
    });
  }, `${label} socket is not open`);
}

/** A connection read line by line, one character per byte. */
export function createTcpLineStream(bytes: ByteStream, note: StreamNote = () => {}): LineStream {
  const lines = new ListenerSet<[string]>();
  const splitter = new LineSplitter(LONGEST_LINE, () => {
    note('W', `dropped a line that had no end after ${LONGEST_LINE} bytes`);
  });
  bytes.onData((data) => {
    for (const line of splitter.push(bytesToLatin1(data))) lines.tell(line);
  });
  return {
    open: () => bytes.open(),
    async close() {
      splitter.reset();
      await bytes.close();
    },
    writeLine: (line) => bytes.write(latin1ToBytes(`${line}\r\n`)),
    onLine: (listener) => lines.add(listener),
    onClose: (listener) => bytes.onClose(listener),
    pause: (isPaused) => bytes.pause?.(isPaused),
  };
}

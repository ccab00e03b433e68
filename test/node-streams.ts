/*
 * Lets links talk over real TCP sockets of Node.js. `nodeByteStream` passes bytes on to its
 * listeners, and `nodeLineStream` wraps it, cutting what arrives into lines and ending what it
 * writes with CR LF. Listeners belong to the stream, not to the socket, so they stay when it is
 * opened again.
 */
import { connect, type Socket } from 'node:net';
import type { LineStream } from '../links/aprs-is/aprs-is-transport';
import { ListenerSet } from '../links/listener-set';
import type { ByteStream } from '../links/streams/byte-stream';
import { LineSplitter } from '../links/streams/line-splitter';
import { noteSocket } from './own-sockets';

/** A TCP connection of Node.js as a link uses it. */
export function nodeByteStream(port: number, host = '127.0.0.1'): ByteStream {
  const data = new ListenerSet<[Uint8Array]>();
  const closed = new ListenerSet<[Error?]>();
  let socket: Socket | null = null;
  return {
    async open() {
      const opening = connect({ host, port });
      socket = opening;
      noteSocket(opening);
      opening.on('data', (bytes) => data.tell(bytes));
      // Whichever event comes first decides; later ones no longer change the promise.
      await new Promise<void>((resolve, reject) => {
        opening.once('connect', resolve);
        opening.once('error', reject);
        opening.once('close', () => reject(new Error(`${host}:${port} closed the connection`)));
      });
      // Added after connecting, so a failed opening rejects `open` without telling the close
      // listeners. Later, an error is told first and the close that follows it once more.
      opening.on('error', (error) => closed.tell(error));
      opening.on('close', () => closed.tell());
    },
    async close() {
      socket?.destroy();
      socket = null;
    },
    async write(bytes) {
      if (socket === null) throw new Error('KISS socket is not open');
      socket.write(bytes);
    },
    onData: (listener) => data.add(listener),
    onClose: (listener) => closed.add(listener),
  };
}

/** The same connection, line by line. */
export function nodeLineStream(port: number, host = '127.0.0.1'): LineStream {
  const bytes = nodeByteStream(port, host);
  const lines = new ListenerSet<[string]>();
  const splitter = new LineSplitter(4096, () => {});
  bytes.onData((data) => {
    // Latin-1 turns each byte into one character, so a piece may end anywhere without spoiling a
    // character.
    for (const line of splitter.push(Buffer.from(data).toString('latin1'))) lines.tell(line);
  });
  return {
    open: () => bytes.open(),
    close: () => bytes.close(),
    writeLine: (line) => bytes.write(Buffer.from(`${line}\r\n`, 'latin1')),
    onLine: (listener) => lines.add(listener),
    onClose: bytes.onClose,
  };
}

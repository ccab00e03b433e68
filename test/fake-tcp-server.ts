import { once } from 'node:events';
import { createServer, type Socket } from 'node:net';
import { listenAgain } from './lasting-port';
import { noteSocket } from './own-sockets';

/** A TCP server on a loopback port, with the faults that servers have. */
export abstract class FakeTcpServer {
  protected readonly sockets = new Set<Socket>();
  private readonly server = createServer((socket) => {
    this.sockets.add(socket);
    noteSocket(socket);
    this.connections++;
    socket.on('close', () => this.sockets.delete(socket));
    // A client that breaks off is nothing to a server.
    socket.on('error', () => {});
    this.welcome(socket);
  });
  private lastPort = 0;
  /** How often somebody has connected so far. */
  connections = 0;

  /** Listens on a free port; after a `stop`, on the same one again. */
  async start(): Promise<void> {
    this.lastPort = await listenAgain(this.server, this.lastPort);
  }

  /** Ends every connection and takes no new one. */
  async stop(): Promise<void> {
    if (!this.server.listening) return;
    const closed = once(this.server, 'close');
    this.server.close();
    this.dropClients();
    await closed;
  }

  get port(): number {
    return this.lastPort;
  }

  get clientCount(): number {
    return this.sockets.size;
  }

  /** Breaks every connection off; clients may come back. */
  dropClients(): void {
    for (const socket of this.sockets) socket.destroy();
  }

  /** Sends bytes as they are, however little they mean, to every client. */
  sendBytes(bytes: Uint8Array | string): void {
    for (const socket of this.sockets) socket.write(typeof bytes === 'string' ? Buffer.from(bytes, 'latin1') : bytes);
  }

  protected abstract welcome(socket: Socket): void;
}

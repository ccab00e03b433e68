import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import { type Attachment, attachToStation } from '../seam/attach';
import { type Services, serveWindow } from '../seam/serve-window';

export interface AttachedWindow<S> extends Attachment<S> {
  close(): Promise<void>;
}

/** A window on services over a real socket, for tests that hold a station directly and from a window alike. */
export async function attachWindow<S extends Services<S>>(
  servicesFor: (gone: AbortSignal) => S,
): Promise<AttachedWindow<S>> {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  server.on('connection', (socket) => serveWindow(socket, servicesFor));
  await once(server, 'listening');
  const closing = new AbortController();
  const { port } = server.address() as AddressInfo;
  const attachment = await attachToStation<S>(() => openSocket(port), closing.signal);
  return {
    ...attachment,
    async close() {
      closing.abort();
      await new Promise((closed) => server.close(closed));
    },
  };
}

/** A socket like a browser's, where what one message sets off is done before the next one is told. */
export async function openSocket(port: number): Promise<WebSocket> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}`, { allowSynchronousEvents: false });
  await once(socket, 'open');
  return socket;
}

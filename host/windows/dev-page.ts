import { type ClientRequest, type IncomingMessage, request as send } from 'node:http';
import { text } from 'node:stream/consumers';
import type { DesktopHostInfo } from '../../foundation/desktop';
import { type Page, withHostInfo } from './page';

/**
 * While developing, the page comes from the bundler, which also tells open pages over sockets of its own what has
 * changed. Everything passes through the host, so that a window is as close to its station as in earnest.
 */
export function devPage(bundler: string, info: DesktopHostInfo): Page {
  return {
    answer(request, response) {
      const onward = forward(request, bundler);
      request.pipe(onward);
      onward.on('error', () => response.writeHead(502).end('The bundler does not answer.'));
      onward.on('response', async (answer) => {
        const isDocument = answer.headers['content-type']?.startsWith('text/html');
        response.writeHead(answer.statusCode ?? 502, isDocument ? { 'Content-Type': 'text/html' } : answer.headers);
        if (isDocument) response.end(withHostInfo(await text(answer), info));
        else answer.pipe(response);
      });
    },

    upgrade(request, socket) {
      const onward = forward(request, bundler);
      onward.end();
      onward.on('error', () => socket.destroy());
      onward.on('upgrade', ({ rawHeaders }, bundlerSocket) => {
        const lines = rawHeaders.map((text, i) => (i % 2 === 0 ? `${text}: ` : `${text}\r\n`));
        socket.write(`HTTP/1.1 101 Switching Protocols\r\n${lines.join('')}\r\n`);
        socket.pipe(bundlerSocket).pipe(socket);
        socket.on('error', () => bundlerSocket.destroy());
        bundlerSocket.on('error', () => socket.destroy());
      });
    },
  };
}

/** The bundler, too, answers only requests that look like its own. */
function forward({ method, url, headers }: IncomingMessage, bundler: string): ClientRequest {
  const { host, origin } = new URL(bundler);
  const own = { ...headers, host, 'accept-encoding': 'identity', ...(headers.origin && { origin }) };
  return send(new URL(url ?? '/', bundler), { method, headers: own });
}

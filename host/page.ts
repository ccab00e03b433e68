import { existsSync, readFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import sirv from 'sirv';
import type { DesktopHostInfo } from '../foundation/desktop';
import { CannotStart } from './cannot-start';

export interface Page {
  answer(request: IncomingMessage, response: ServerResponse): void;
  /** Takes over a socket of the page's own, beside the one to the station. */
  upgrade?(request: IncomingMessage, socket: Duplex): void;
}

/** The built page: its files, and for every address that a person can open its one document. */
export function builtPage(folder: string, info: DesktopHostInfo): Page {
  if (!existsSync(join(folder, 'index.html'))) throw new CannotStart(`There is no built page in ${folder}`);
  const serveFile = sirv(folder, { extensions: [], etag: true, setHeaders: keepNamedByContent });
  const document = withHostInfo(readFileSync(join(folder, 'index.html'), 'utf8'), info);
  return {
    answer: (request, response) => serveFile(request, response, () => answerDocument(request, response, document)),
  };
}

/** The bundle's own files carry a hash of their content in the name, so a browser need never ask for them again. */
function keepNamedByContent(response: ServerResponse, path: string): void {
  if (/[.-][0-9a-f]{32}[.@]/.test(path)) response.setHeader('Cache-Control', 'private, max-age=31536000, immutable');
}

function answerDocument(request: IncomingMessage, response: ServerResponse, document: string): void {
  // A person's browser asks for HTML, whatever screen the address names; a script or picture that is missing is missing.
  if (!request.headers.accept?.includes('text/html')) {
    response.writeHead(404).end();
    return;
  }
  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }).end(document);
}

/** The record has to be there before the first module of the page looks for it. */
export function withHostInfo(document: string, info: DesktopHostInfo): string {
  const record = JSON.stringify(info).replaceAll('<', '\\u003c');
  return document.replace('<head>', () => `<head><script>globalThis.__APRS_DESKTOP__ = ${record};</script>`);
}

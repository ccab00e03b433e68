import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { lookup } from 'mrmime';

export function fileHeaders(path: string): Record<string, string> {
  return { 'Content-Type': lookup(path) ?? 'application/octet-stream' };
}

/** The path that a request names, just as it was written; empty where it can't be read. */
export function requestedPath(request: IncomingMessage): string {
  try {
    return decodeURIComponent(request.url?.split('?', 1)[0] ?? '');
  } catch {
    return '';
  }
}

/**
 * Read whole before the answer begins: a file may be deleted at any moment, and a stream that then breaks off would end
 * the station with it.
 */
export async function answerFile(path: string, response: ServerResponse): Promise<void> {
  const body = await readFile(path).catch(() => null);
  if (body === null) response.writeHead(404).end();
  else response.writeHead(200, fileHeaders(path)).end(body);
}

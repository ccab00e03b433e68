import { open } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { importRegionFile, regionFilePath } from '../../native/map-regions/index.node';
import { MAP_REGIONS_ADDRESS } from '../../native/map-regions/region-file';
import { requestedPath } from '../windows/answer-file';
import type { Page } from '../windows/page';

/** The page, and beside it the station's map files: windows read pieces of them, and bring new ones. */
export function withMapRegions(page: Page): Page {
  return {
    ...page,
    answer(request, response) {
      if (!request.url?.startsWith(MAP_REGIONS_ADDRESS)) return page.answer(request, response);
      const name = requestedPath(request).slice(MAP_REGIONS_ADDRESS.length);
      void (request.method === 'PUT' ? takeFile(name, request, response) : answerPiece(name, request, response));
    },
  };
}

async function takeFile(name: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const outcome = await importRegionFile(name, Number(request.headers['content-length']), request);
  // A browser takes an answer for a broken connection while it is still sending.
  request.resume();
  response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(outcome));
}

async function answerPiece(name: string, { headers }: IncomingMessage, response: ServerResponse): Promise<void> {
  const path = regionFilePath(name);
  const file = path && (await open(path).catch(() => null));
  if (!file) {
    response.writeHead(404).end();
    return;
  }
  try {
    const { size, mtimeMs } = await file.stat();
    const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(headers.range ?? '') ?? [];
    const start = Number(from ?? 0);
    const end = Math.min(to ? Number(to) : size, size - 1);
    if (start > end) {
      response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end();
      return;
    }
    response.writeHead(from === undefined ? 200 : 206, {
      'Content-Type': 'application/octet-stream',
      'Content-Length': end - start + 1,
      'Accept-Ranges': 'bytes',
      // It lies on this machine already.
      'Cache-Control': 'no-store',
      ETag: `"${size}-${Math.round(mtimeMs)}"`,
      ...(from !== undefined && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    });
    await pipeline(file.createReadStream({ start, end, autoClose: false }), response);
  } catch {
    // The window has lost interest, or the disk fails.
    response.destroy();
  } finally {
    await file.close();
  }
}

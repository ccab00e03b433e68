import { insideFolder } from '../files/path';
import type { KeptFiles } from './api';

/** A page shows kept bytes by an address that holds for this page alone. */
const shown = new Map<string, string>();

export const keptFiles: KeptFiles = {
  address: (path) => shown.get(path) ?? null,

  async open(path) {
    const kept = shown.has(path) ? null : await (await openCache()).match(locate(path));
    return kept ? show(path, await kept.blob()) : keptFiles.address(path);
  },

  async read(path) {
    const kept = await (await openCache()).match(locate(path));
    return kept ? new Uint8Array(await kept.arrayBuffer()) : null;
  },

  async fetch(address) {
    // The address of a file that was deleted meanwhile leads nowhere, and in a browser alone that is an exception.
    const answer = await fetch(address).catch(() => null);
    return answer?.ok ? new Uint8Array(await answer.arrayBuffer()) : null;
  },

  async write(path, bytes) {
    await (await openCache()).put(locate(path), new Response(new Uint8Array(bytes)));
    hide(path);
  },

  async download(url, headers, path) {
    const answer = await fetch(url, { headers });
    if (!answer.ok) throw new Error(`The download was answered with status ${answer.status}`);
    const bytes = await answer.blob();
    await (await openCache()).put(locate(path), new Response(bytes));
    return show(path, bytes);
  },

  async delete(path) {
    await (await openCache()).delete(locate(path));
    hide(path);
  },

  async list(folder) {
    const start = new URL(`${locate(folder)}/`, location.href).href;
    const files = await (await openCache()).keys();
    return files.filter(({ url }) => url.startsWith(start)).map(({ url }) => url.slice(start.length));
  },
};

/** The browser's store for answers of servers takes whole files. They are never asked for under these addresses. */
function openCache(): Promise<Cache> {
  return caches.open('quilvane-kept');
}

function locate(path: string): string {
  return `/kept/${insideFolder(path)}`;
}

function show(path: string, bytes: Blob): string {
  const address = URL.createObjectURL(bytes);
  shown.set(path, address);
  return address;
}

/** The next who asks for the file gets what it holds by then. */
function hide(path: string): void {
  URL.revokeObjectURL(shown.get(path) ?? '');
  shown.delete(path);
}

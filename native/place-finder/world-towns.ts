import type { Region } from './gazetteer';

let regions: Promise<readonly Region[]> | null = null;

/** The list of the world's towns that the page brings. It is loaded once, and again if that failed. */
export function worldTowns(): Promise<readonly Region[]> {
  regions ??= load().catch((error: unknown) => {
    regions = null;
    throw error;
  });
  return regions;
}

async function load(): Promise<readonly Region[]> {
  const { ok, status, body } = await fetch('/places.bin');
  if (!ok || !body) throw new Error(`The list of towns can't be had: ${status}`);
  return new Response(body.pipeThrough(new DecompressionStream('gzip'))).json();
}

import { bytesToBase64 } from '../../foundation/base64';
import { type HostResponse, isBelow } from '../../foundation/desktop-fetch';
import { type Arguments, type CommandGroup, forWindows } from '../command';

/** Requests to the station's own back-end, in the name of a window whose browser may not send them. */
export function backEndCommands(base: string): CommandGroup {
  return { commands: { api_fetch: forWindows((args) => askBackEnd(base, args.record('request'))) } };
}

// The bridge that stands in front of the global one leads here.
const { fetch } = globalThis;

async function askBackEnd(base: string, request: Arguments): Promise<HostResponse> {
  const url = new URL(request.text('url')).href;
  // Any other address would lend out whatever this machine can reach in its network.
  if (base === '' || !isBelow(base, url)) throw new Error(`${new URL(url).origin} is not the back-end of this station`);
  const body = request.value('body') === null ? null : request.bytes('body');
  const headers = request.list('headers').map(pair);
  try {
    const response = await fetch(url, { method: request.text('method'), headers, body, redirect: 'error' });
    return {
      status: response.status,
      statusText: response.statusText,
      headers: [...response.headers],
      body: bytesToBase64(new Uint8Array(await response.arrayBuffer())),
    };
  } catch (error) {
    // Node.js says "fetch failed" and keeps the reason inside.
    const cause = error instanceof Error && error.cause instanceof Error ? error.cause : error;
    throw new Error(`the back-end could not be reached: ${cause instanceof Error ? cause.message : cause}`);
  }
}

function pair(header: unknown): [string, string] {
  if (Array.isArray(header) && typeof header[0] === 'string' && typeof header[1] === 'string')
    return [header[0], header[1]];
  throw new Error('"headers" holds something else than pairs of texts');
}

import { base64ToBytes, bytesToBase64 } from './base64';
import { type HostBridge, invoke, isDesktop } from './desktop';

/**
 * Requests to the station's own back-end go through the host: to the browser that shows a window, the back-end is a
 * foreign server. Both records cross with their bodies as Base64 and their headers as pairs.
 */
export interface HostRequest {
  readonly method: string;
  readonly url: string;
  readonly headers: readonly (readonly [name: string, value: string])[];
  readonly body: string | null;
}

export interface HostResponse {
  readonly status: number;
  readonly statusText: string;
  readonly headers: readonly (readonly [name: string, value: string])[];
  readonly body: string;
}

type Fetch = typeof globalThis.fetch;

let installed = false;

/** Puts the bridge in front of `fetch`, once, where there is a host and a back-end to reach through it. */
export function installDesktopFetch(base: string): void {
  if (installed || base === '' || !isDesktop()) return;
  installed = true;
  globalThis.fetch = createDesktopFetch(base, globalThis.fetch.bind(globalThis));
}

export function createDesktopFetch(base: string, fallback: Fetch, invokeHost: HostBridge['invoke'] = invoke): Fetch {
  return async (input, init) => {
    // Making a request from a request takes away its body, so the address is read without making one.
    const url = input instanceof Request ? input.url : new Request(input).url;
    if (!isBelow(base, url)) return fallback(input, init);
    const request = new Request(input, init);
    return Promise.race([throughHost(request, invokeHost), whenAborted(request.signal)]);
  };
}

/** Whether an address is the base itself or lies below it; a longer host name with the same beginning does not. */
export function isBelow(base: string, url: string): boolean {
  const root = base.replace(/\/+$/, '');
  return url === root || url.startsWith(`${root}/`);
}

async function throughHost(request: Request, invokeHost: HostBridge['invoke']): Promise<Response> {
  const { method, url, headers, signal } = request;
  const hasBody = method !== 'GET' && method !== 'HEAD';
  const body = hasBody && !signal.aborted ? bytesToBase64(new Uint8Array(await request.arrayBuffer())) : null;
  if (signal.aborted) throw abortError();
  const hostRequest: HostRequest = { method, url, headers: [...headers], body };
  try {
    return asResponse((await invokeHost('api_fetch', { request: hostRequest })) as HostResponse);
  } catch (error) {
    if (error instanceof Error && error.name === 'AbortError') throw error;
    // What `fetch` itself throws when a server can't be reached.
    throw new TypeError((error instanceof Error && error.message) || String(error));
  }
}

/** The host's own request goes on; its late answer finds nobody waiting. */
function whenAborted(signal: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    if (signal.aborted) reject(abortError());
    else signal.addEventListener('abort', () => reject(abortError()), { once: true });
  });
}

function abortError(): DOMException {
  return new DOMException('The operation was aborted.', 'AbortError');
}

/** `Response` refuses any body with these, even an empty one. */
const WITHOUT_BODY = new Set([204, 205, 304]);

function asResponse({ status, statusText, headers, body }: HostResponse): Response {
  return new Response(WITHOUT_BODY.has(status) ? null : base64ToBytes(body), {
    status,
    statusText,
    headers: headers.map(([name, value]): [string, string] => [name, value]),
  });
}

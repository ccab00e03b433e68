import { API_BASE_URL } from '../build-settings';

const TIMEOUT_MS = 15_000;

/** The headers that name this install to the back-end; null while it isn't registered. */
export type InstallAuth = () => InstallHeaders | null | Promise<InstallHeaders | null>;
export type InstallHeaders = Readonly<Record<string, string>>;

export interface BackEndRequest {
  readonly headers?: Readonly<Record<string, string>>;
  /** Sent as JSON by POST; without it the request is a GET. */
  readonly json?: unknown;
  /** For a request that is neither. */
  readonly method?: 'DELETE';
  readonly base?: string;
  /** How long to wait for the answer; 15 seconds unless given. */
  readonly timeoutMs?: number;
}

export interface BackEndAnswer {
  readonly status: number;
  /** A status from 200 to 299. */
  readonly ok: boolean;
  /** The JSON of the body, undefined when it is none. */
  readonly body: unknown;
  /** What tells this content from later ones, for who asks again. */
  readonly etag: string | null;
}

/** No answer in time. */
export class BackEndTimeout extends Error {
  override readonly name = 'BackEndTimeout';
}

/** Sends one request, "/api/crash", to the back-end. Fails when it can't be reached, and in a build that has none. */
export async function askBackEnd(path: string, request: BackEndRequest = {}): Promise<BackEndAnswer> {
  const { headers = {}, json, method, base = API_BASE_URL, timeoutMs = TIMEOUT_MS } = request;
  if (base === '') throw new Error('This build has no back-end');
  const posted = json === undefined ? {} : { method: 'POST', body: JSON.stringify(json) };
  const type: Record<string, string> = json === undefined ? {} : { 'content-type': 'application/json' };
  const canceller = new AbortController();
  const timer = setTimeout(() => canceller.abort(), timeoutMs);
  try {
    const response = await fetch(base.replace(/\/+$/, '') + path, {
      ...posted,
      ...(method && { method }),
      headers: { ...type, ...headers },
      signal: canceller.signal,
    });
    const { status, ok, headers: told } = response;
    return { status, ok, body: asJson(await response.text()), etag: told.get('etag') };
  } catch (error) {
    throw canceller.signal.aborted ? new BackEndTimeout('The back-end did not answer in time') : error;
  } finally {
    clearTimeout(timer);
  }
}

function asJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

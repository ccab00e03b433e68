import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface ReceivedRequest {
  readonly method: string;
  /** The path alone; what follows the "?" is in `query`. */
  readonly path: string;
  readonly query: Readonly<Record<string, string>>;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Buffer;
  /** The body as JSON, or undefined where it is none. */
  readonly json: unknown;
}

export interface ScriptedAnswer {
  /** 200 where nothing is said. */
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  readonly json?: unknown;
  readonly body?: string | Uint8Array;
}

/** Faults of a network: the connection breaks off, or nothing ever comes. */
export type Fault = 'break' | 'silence';

type Script = ScriptedAnswer | Fault | ((request: ReceivedRequest) => ScriptedAnswer | Fault);

/**
 * The station's back-end as a real HTTP server on a loopback port. It answers what a test has scripted, 404 to the rest,
 * and keeps every request.
 *
 *     backEnd.answer('POST /api/crash', { status: 503 });
 *     backEnd.answer('GET /api/feature-flags', ({ query }) => ({ json: { flags: { cw: query.platform === 'linux' } } }));
 */
export class FakeBackEnd {
  readonly requests: ReceivedRequest[] = [];
  private readonly scripts = new Map<string, Script>();
  private readonly server = createServer((request, response) => void this.take(request, response));

  async start(): Promise<void> {
    this.server.listen(0, '127.0.0.1');
    await once(this.server, 'listening');
  }

  async stop(): Promise<void> {
    const closed = once(this.server, 'close');
    this.server.close();
    this.server.closeAllConnections();
    await closed;
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  get url(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  /** From now on, requests of this method and path get this answer. A later one replaces it. */
  answer(methodAndPath: string, script: Script): void {
    this.scripts.set(methodAndPath, script);
  }

  /** The requests of one method and path, oldest first. */
  requestsFor(methodAndPath: string): readonly ReceivedRequest[] {
    return this.requests.filter(({ method, path }) => `${method} ${path}` === methodAndPath);
  }

  private async take(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const request = await read(incoming);
    this.requests.push(request);
    const script = this.scripts.get(`${request.method} ${request.path}`) ?? { status: 404 };
    const answer = typeof script === 'function' ? script(request) : script;
    if (answer === 'silence') return;
    if (answer === 'break') {
      incoming.socket.destroy();
      return;
    }
    const { status = 200, headers = {}, json, body = '' } = answer;
    if (json === undefined) response.writeHead(status, headers).end(body);
    else response.writeHead(status, { 'content-type': 'application/json', ...headers }).end(JSON.stringify(json));
  }
}

async function read(incoming: IncomingMessage): Promise<ReceivedRequest> {
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk);
  const body = Buffer.concat(chunks);
  const { pathname, searchParams } = new URL(incoming.url ?? '/', 'http://back-end');
  return {
    method: incoming.method ?? '',
    path: pathname,
    query: Object.fromEntries(searchParams),
    headers: Object.fromEntries(Object.entries(incoming.headers).map(([name, value]) => [name, String(value)])),
    body,
    json: parseJson(body.toString()),
  };
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

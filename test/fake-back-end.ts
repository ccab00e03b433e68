import { createServer, type IncomingMessage, type Server } from 'node:http';
import { text } from 'node:stream/consumers';
import { listenAgain } from './lasting-port';

export interface BackEndRequest {
  readonly method: string;
  readonly path: string;
  readonly query: Readonly<Record<string, string>>;
  readonly headers: IncomingMessage['headers'];
  /** The JSON of the body, or its text; null without one. */
  readonly body: unknown;
}

/** An answer, or a fault of the network: "silence" never answers, "break" closes the connection instead. */
export type BackEndReply =
  | { readonly status?: number; readonly headers?: Readonly<Record<string, string>>; readonly body?: unknown }
  | 'silence'
  | 'break';

export type BackEndHandler = (request: BackEndRequest) => BackEndReply | Promise<BackEndReply>;

/** The app's own back-end on the loopback address. What a test hasn't scripted is answered with 404. */
export class FakeBackEnd {
  readonly requests: BackEndRequest[] = [];
  port = 0;
  private readonly replies = new Map<string, BackEndReply | BackEndHandler>();
  protected readonly server: Server;

  constructor() {
    this.server = createServer(async (incoming, response) => {
      const request = await received(incoming);
      this.requests.push(request);
      const scripted = this.replies.get(request.path) ?? { status: 404 };
      const reply = typeof scripted === 'function' ? await scripted(request) : scripted;
      if (reply === 'break') incoming.socket.destroy();
      if (reply === 'break' || reply === 'silence') return;
      response.writeHead(reply.status ?? 200, { 'content-type': 'application/json', ...reply.headers });
      response.end(reply.body === undefined ? '' : JSON.stringify(reply.body));
    });
  }

  get url(): string {
    return `http://127.0.0.1:${this.port}`;
  }

  async start(): Promise<void> {
    this.port = await listenAgain(this.server, this.port);
  }

  async stop(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise((closed) => this.server.close(closed));
  }

  /** From now on this path is answered so. */
  reply(path: string, reply: BackEndReply | BackEndHandler): void {
    this.replies.set(path, reply);
  }

  /** The requests to one path, oldest first. */
  to(path: string): readonly BackEndRequest[] {
    return this.requests.filter((request) => request.path === path);
  }
}

async function received(incoming: IncomingMessage): Promise<BackEndRequest> {
  const { pathname, searchParams } = new URL(incoming.url ?? '/', 'http://localhost');
  const { method = 'GET', headers } = incoming;
  return {
    method,
    path: pathname,
    query: Object.fromEntries(searchParams),
    headers,
    body: asBody(await text(incoming)),
  };
}

function asBody(sent: string): unknown {
  if (sent === '') return null;
  try {
    return JSON.parse(sent);
  } catch {
    return sent;
  }
}

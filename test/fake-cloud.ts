import { isRecord } from '../foundation/json';
import type { SyncRecord } from '../storage/record-sync';
import { type BackEndReply, type BackEndRequest, FakeBackEnd } from './fake-back-end';
import type { RecordServer } from './record-server';

/** An install that has registered. */
export interface CloudInstall {
  readonly id: string;
  readonly token: string;
  /** What it said of itself. */
  readonly facts: unknown;
  /** The account that it is signed in to. */
  account: RecordServer | null;
  /** What is watched for it; null while nothing is. */
  watch: CloudWatch | null;
}

export interface CloudWatch {
  readonly calls: readonly string[];
  readonly quiet: readonly string[];
}

export interface KeptMessage {
  readonly line: string;
  readonly at: number;
  readonly acked?: boolean;
}

const BEARER = 'Bearer ';

/** The back-end with its installs, accounts and watches, spoken to over HTTP. */
export class FakeCloud extends FakeBackEnd {
  readonly installs: CloudInstall[] = [];
  /** What it has heard on the internet for the stations that it watches. */
  readonly heard: KeptMessage[] = [];
  /** The newest messages of a page; the rest waits for the next one. */
  pageSize = 100;
  now: () => number = () => Date.now();

  constructor() {
    super();
    this.reply('/api/installs/register', ({ body }) => this.register(body));
    this.forInstalls('/api/account', () => ({ status: 'ok' }));
    for (const collection of ['settings', 'threads', 'messages', 'pins', 'blocks', 'coverage', 'stats']) {
      this.forInstalls(`/api/sync/${collection}`, (install, request) => exchange(install, collection, request));
    }
    this.forInstalls('/api/watch', (install, request) => watch(install, request));
    this.forInstalls('/api/watch/missed', (install, request) => this.missed(install, request));
  }

  /** Answers a path with JSON to whoever has registered, and refuses everybody else. */
  forInstalls(path: string, answer: (install: CloudInstall, request: BackEndRequest) => unknown): void {
    this.reply(path, async (request) => {
      const install = this.installOf(request);
      return install ? { body: await answer(install, request) } : { status: 401 };
    });
  }

  private register(facts: unknown): BackEndReply {
    const id = `install-${this.installs.length + 1}`;
    const install = { id, token: `secret of ${id}`, facts, account: null, watch: null };
    this.installs.push(install);
    return { body: { installId: id, token: install.token } };
  }

  private installOf({ headers }: BackEndRequest): CloudInstall | undefined {
    return this.installs.find(({ token }) => headers.authorization === BEARER + token);
  }

  private missed(install: CloudInstall, { query }: BackEndRequest): unknown {
    if (!install.watch) return { status: 'not-watching' };
    const waiting = this.heard.filter(({ at }) => at > Number(query.since ?? 0));
    const messages = waiting.slice(0, this.pageSize);
    const more = waiting.length > messages.length;
    return { status: 'ok', messages, more, until: more ? messages.at(-1)!.at : this.now() };
  }
}

async function exchange(
  { account }: CloudInstall,
  collection: string,
  { method, query, body }: BackEndRequest,
): Promise<unknown> {
  if (!account) return { status: 'signed-out' };
  if (method === 'GET') return account.pull(collection, Number(query.since));
  return account.push(collection, isRecord(body) ? (body.items as readonly SyncRecord[]) : []);
}

function watch(install: CloudInstall, { method, body }: BackEndRequest): unknown {
  install.watch = method === 'DELETE' ? null : (body as CloudWatch);
  return { status: 'ok' };
}

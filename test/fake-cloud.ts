import { type WebSocket, WebSocketServer } from 'ws';
import type { AuthSource } from '../engine/features/cloud';
import { isRecord } from '../foundation/json';
import type { SyncRecord } from '../storage/sync/record-ledger';
import { type BackEndRequest, FakeBackEnd } from './fake-back-end';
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

interface CloudWatch {
  readonly calls: readonly string[];
  readonly quiet: readonly string[];
}

export interface KeptMessage {
  readonly line: string;
  readonly at: number;
  readonly acked?: boolean;
}

/** Which install is on the air as a station, and what it has said of itself. */
interface CloudLease {
  holder: CloudInstall | null;
  rf: boolean;
  report: unknown;
  beaconRequested: boolean;
}

const BEARER = 'Bearer ';

/** The back-end with its installs, accounts and watches, spoken to over HTTP. */
export class FakeCloud extends FakeBackEnd {
  readonly installs: CloudInstall[] = [];
  /** Installs that register from now on are signed in to it. */
  account: RecordServer | null = null;
  /** What it has heard on the internet for the stations that it watches. */
  readonly heard: KeptMessage[] = [];
  /** The answers to the stations' own messages that it has heard. */
  acks: readonly object[] = [];
  /** Of the messages that were missed; the rest waits for the next page. */
  pageSize = 100;
  now: () => number = () => Date.now();
  /** Why live lines are turned away; null while they are served. */
  lineRefusal: string | null = null;
  private readonly lines: WebSocketServer;
  /** Who holds each live line that is ready. */
  private readonly listeners = new Map<WebSocket, CloudInstall>();
  /** By account and callsign. */
  private readonly leases = new Map<string, CloudLease>();

  constructor() {
    super();
    this.lines = new WebSocketServer({ server: this.server, path: '/api/sync/live' });
    // Told of a port that is taken, it would end the test, and the server asks for the next one.
    this.lines.on('error', () => {});
    this.lines.on('connection', (socket) => this.serveLine(socket));
    this.reply('/api/installs/register', ({ body }) => {
      const { id, token } = this.register(body);
      return { body: { installId: id, token } };
    });
    this.forInstalls('/api/account', () => ({ status: 'ok' }));
    for (const collection of ['settings', 'threads', 'messages', 'pins', 'blocks', 'coverage', 'stats']) {
      this.forInstalls(`/api/sync/${collection}`, (install, request) => this.exchange(install, collection, request));
    }
    this.forInstalls('/api/sync/lease', (install, request) => this.lease(install, request));
    this.forInstalls('/api/push/token', () => ({}));
    this.forInstalls('/api/watch', (install, request) => watch(install, request));
    this.forInstalls('/api/watch/missed', (install, request) => this.missed(install, request));
    this.forInstalls('/api/watch/history', ({ watch }) =>
      watch ? { status: 'ok', messages: this.heard } : { status: 'not-watching' },
    );
    this.forInstalls('/api/watch/acks', () => ({ status: 'ok', acks: this.acks }));
    for (const report of ['listening', 'have']) this.forInstalls(`/api/watch/${report}`, () => ({ status: 'ok' }));
  }

  /** Answers a path with JSON to whoever has registered, and refuses everybody else. */
  forInstalls(path: string, answer: (install: CloudInstall, request: BackEndRequest) => unknown): void {
    this.reply(path, async (request) => {
      const install = this.installOf(request);
      return install ? { body: await answer(install, request) } : { status: 401 };
    });
  }

  /** Tells the other devices of its account that something has changed. */
  tellOthers({ account, token }: CloudInstall, collection: string): void {
    for (const [socket, install] of this.listeners) {
      if (install.account === account && install.token !== token) {
        socket.send(JSON.stringify({ type: 'changed', collection }));
      }
    }
  }

  override async stop(): Promise<void> {
    for (const socket of this.lines.clients) socket.terminate();
    await super.stop();
  }

  private serveLine(socket: WebSocket): void {
    socket.on('close', () => this.listeners.delete(socket));
    socket.on('message', (frame) => {
      const text = String(frame);
      if (text === 'ping') return socket.send('pong');
      const install = this.installs.find(({ token }) => token === text);
      const reason = this.lineRefusal ?? (install?.account ? null : 'signed-out');
      if (!install || reason !== null) {
        socket.send(JSON.stringify({ type: 'refused', reason }));
        return socket.close();
      }
      this.listeners.set(socket, install);
      socket.send(JSON.stringify({ type: 'ready' }));
    });
  }

  private async exchange(
    install: CloudInstall,
    collection: string,
    { method, query, body }: BackEndRequest,
  ): Promise<unknown> {
    const { account } = install;
    if (!account) return { status: 'signed-out' };
    if (method === 'GET') return account.pull(collection, Number(query.since));
    const answer = await account.push(collection, isRecord(body) ? (body.items as readonly SyncRecord[]) : []);
    if (answer.stored.length > 0) this.tellOthers(install, collection);
    return answer;
  }

  /** The first device that asks for the station has it, until it gives it up or another one takes it. */
  private lease(install: CloudInstall, { query, body }: BackEndRequest): unknown {
    const { account } = install;
    if (!account) return { status: 'signed-out' };
    const { station = query.station, action, rf, report = null } = isRecord(body) ? body : {};
    const key = `${account.account} ${station}`;
    const lease = this.leases.get(key) ?? { holder: null, rf: false, report: null, beaconRequested: false };
    this.leases.set(key, lease);
    const before = lease.holder;

    if (action === 'take' || (action === 'hold' && !before)) lease.holder = install;
    if (action === 'release' && before === install) lease.holder = null;
    if (lease.holder === install) {
      lease.rf = typeof rf === 'boolean' ? rf : lease.rf;
      lease.report = report ?? lease.report;
    }
    if (action === 'beacon' && before && before !== install) lease.beaconRequested = true;
    const isNews = lease.holder !== before || action === 'report' || action === 'beacon';
    if (isNews) this.tellOthers(install, 'lease');

    const { holder } = lease;
    const beaconRequested = holder === install && lease.beaconRequested;
    if (beaconRequested) lease.beaconRequested = false;
    return {
      status: 'ok',
      holder: holder === null ? 'none' : holder === install ? 'you' : 'other',
      holderName: holder?.id,
      slot: this.installs.indexOf(install) % 4,
      beaconRequested,
      holderHasRf: lease.rf,
      holderSeenAt: this.now(),
      report: lease.report,
    };
  }

  /** Takes in another install, and answers what its clients are built with. */
  newInstall(): { readonly baseUrl: string; readonly auth: AuthSource } {
    const headers = { authorization: BEARER + this.register(null).token };
    return { baseUrl: this.url, auth: async () => headers };
  }

  private register(facts: unknown): CloudInstall {
    const id = `install-${this.installs.length + 1}`;
    const install = { id, token: `secret of ${id}`, facts, account: this.account, watch: null };
    this.installs.push(install);
    return install;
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

function watch(install: CloudInstall, { method, body }: BackEndRequest): unknown {
  install.watch = method === 'DELETE' ? null : (body as CloudWatch);
  return { status: 'ok' };
}

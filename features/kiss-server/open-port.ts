import { asError } from '../../foundation/as-error';
import type { TimerHandle, Timing } from '../../foundation/time/timing';
import type {
  listenTcp,
  TcpClient,
  TcpListener,
  TcpListenOptions,
  TcpServerHandlers,
} from '../../links/streams/tcp-server';
import type { KissServerState } from './kiss-server-state';

interface OpenPortDeps {
  readonly timing: Timing;
  readonly listen: typeof listenTcp;
  readonly note: (text: string) => void;
  readonly changed: () => void;
  readonly clients: TcpServerHandlers;
}

const FIRST_RETRY_MS = 2_000;
const RETRY_MS = 30_000;

/** Keeps a port open for clients, and tries again for as long as it can't. */
export class OpenPort {
  status: KissServerState['status'] = 'off';
  /** Why it can't listen. */
  problem: string | null = null;

  private readonly deps: OpenPortDeps;
  private wanted: TcpListenOptions | null = null;
  private listener: TcpListener | null = null;
  /** Counts the listeners, so that one that is no longer wanted finds out. */
  private generation = 0;
  /** Opens and closes listeners one after another: two can't have the same port. */
  private work: Promise<void> = Promise.resolve();
  private failures = 0;
  private notedProblem: string | null = null;
  private retryTimer: TimerHandle | null = null;

  constructor(deps: OpenPortDeps) {
    this.deps = deps;
  }

  /** The port that is open, or is to be; null while none is. */
  get port(): number | null {
    return this.listener?.port ?? this.wanted?.port ?? null;
  }

  /** Ends every connection and listens as wanted from now on; null for not at all. */
  open(wanted: TcpListenOptions | null): void {
    this.wanted = wanted;
    this.status = wanted ? 'starting' : 'off';
    this.problem = null;
    this.notedProblem = null;
    this.failures = 0;
    this.renew();
  }

  private renew(): void {
    if (this.retryTimer !== null) this.deps.timing.clearTimeout(this.retryTimer);
    this.retryTimer = null;
    const generation = ++this.generation;
    const isCurrent = () => generation === this.generation;
    const { wanted, listener: previous } = this;
    this.listener = null;
    this.work = this.work.then(async () => {
      await closed(previous);
      if (!wanted || !isCurrent()) return;
      try {
        const listener = await this.deps.listen(wanted, this.handlersFor(isCurrent));
        if (isCurrent()) this.opened(listener, wanted);
        else await closed(listener);
      } catch (error) {
        if (isCurrent()) this.failed(asError(error).message);
      }
    });
  }

  private opened(listener: TcpListener, { reach }: TcpListenOptions): void {
    this.listener = listener;
    this.status = 'listening';
    this.problem = null;
    this.notedProblem = null;
    this.failures = 0;
    const whom = reach === 'device' ? 'this computer only' : 'open to the network';
    this.deps.note(`listening on port ${listener.port}, ${whom} (${listener.addresses.join(', ')})`);
    this.deps.changed();
  }

  private failed(problem: string): void {
    this.status = /in use/i.test(problem) ? 'port-in-use' : 'failed';
    this.problem = problem;
    if (problem !== this.notedProblem) {
      this.deps.note(`could not listen: ${problem}. Trying again until it opens.`);
      this.notedProblem = problem;
    }
    this.failures += 1;
    const wait = this.failures === 1 ? FIRST_RETRY_MS : RETRY_MS;
    this.retryTimer = this.deps.timing.setTimeout(() => this.renew(), wait);
    this.deps.changed();
  }

  /** Nothing is heard any more of clients that came in by an earlier listener. */
  private handlersFor(isCurrent: () => boolean): TcpServerHandlers {
    const { clients } = this.deps;
    return {
      onConnect: (client: TcpClient) => {
        if (isCurrent()) clients.onConnect(client);
        else client.close();
      },
      onData: (client, bytes) => {
        if (isCurrent()) clients.onData(client, bytes);
      },
      onDisconnect: (client, error) => {
        if (isCurrent()) clients.onDisconnect(client, error);
      },
    };
  }
}

async function closed(listener: TcpListener | null): Promise<void> {
  await listener?.close().catch(() => {
    // The next attempt to listen says what is wrong.
  });
}

import { timeOfDay } from '../foundation/time/timing';
import { applyChange } from './changes';
import type { AnyFunction } from './packing';
import type { DescribedMember, Description, Services, WindowEars } from './serve-window';
import { Announced, Published, type Snapshot } from './service';
import { ConnectionLost, type Socket, SocketEnd } from './socket-end';

/** Whether a window has its station. Until it has it again, snapshots stay as they were and functions fail. */
export type StationLink = { readonly kind: 'attached' } | { readonly kind: 'lost'; readonly since: number };

/** Acts at once, or as soon as the window has its station again. */
export function onceAttached(link: Snapshot<StationLink>, act: () => void): void {
  if (link.get().kind === 'attached') {
    act();
    return;
  }
  const end = link.subscribe(() => {
    if (link.get().kind === 'lost') return;
    end();
    act();
  });
}

export interface Attachment<S> {
  readonly services: S;
  readonly link: Snapshot<StationLink>;
}

const RETRY_MS = 500;
/** How often the station is asked for a sign of life, and how long it may take over that. */
const ASK_MS = 10_000;
const ANSWER_MS = 5000;

/**
 * Attaches a window to its station, and attaches it again whenever it has lost it, until the signal ends that. Answers
 * when the window holds the state of every service, so that no screen ever has to show itself without.
 */
export function attachToStation<S extends Services<S>>(
  connect: () => Promise<Socket>,
  signal: AbortSignal,
): Promise<Attachment<S>> {
  const link = new Published<StationLink>({ kind: 'attached' });
  const over = raised(signal);
  const regained = () => link.update((before) => (before.kind === 'attached' ? before : { kind: 'attached' }));
  const lost = () => link.update((before) => (before.kind === 'lost' ? before : { kind: 'lost', since: timeOfDay() }));
  return new Promise((resolve) => {
    const likeness = new Likeness(() => {
      regained();
      resolve({ services: likeness.services as S, link });
    });
    const keepAttached = async () => {
      while (!signal.aborted) {
        try {
          const socket = await connect();
          const end = new SocketEnd(socket, likeness.hear);
          noticeSilence(end, lost, regained).catch(() => {
            // The socket has closed.
          });
          await Promise.race([raised(end.closed), over]);
          socket.close();
        } catch (error) {
          if (!(error instanceof ConnectionLost)) console.error('Not attached to the station', error);
        }
        lost();
        await new Promise((retry) => setTimeout(retry, RETRY_MS));
      }
    };
    void keepAttached();
  });
}

/** A station that hangs, or was halted in its terminal, keeps its sockets. Ends with the socket. */
async function noticeSilence({ offered }: SocketEnd, lost: () => void, regained: () => void): Promise<never> {
  for (;;) {
    const patience = setTimeout(lost, ANSWER_MS);
    await offered().finally(() => clearTimeout(patience));
    regained();
    await new Promise((askAgain) => setTimeout(askAgain, ASK_MS));
  }
}

/** Opens the socket of this window. */
export function connectWebSocket(address: string): Promise<Socket> {
  const socket = new WebSocket(address);
  return new Promise((resolve, reject) => {
    socket.addEventListener('open', () => resolve(socket));
    socket.addEventListener('close', () => reject(new ConnectionLost()));
  });
}

/** A socket that was open before anybody could listen, and what has come since. */
export interface EarlySocket {
  readonly socket: WebSocket;
  readonly heard: MessageEvent[];
}

/** Whoever listens first is told what came before. */
export function takeUpSocket({ socket, heard }: EarlySocket): Socket {
  return {
    send: (text) => socket.send(text),
    close: () => socket.close(),
    addEventListener(event: 'message' | 'close', handler: (message: MessageEvent) => void) {
      socket.addEventListener(event as 'message', handler);
      if (event === 'close') return;
      socket.onmessage = null;
      for (const message of heard) handler(message);
    },
  };
}

/** The services of a station that lives elsewhere, as a window holds them. They outlive the socket that feeds them. */
class Likeness {
  readonly services: Record<string, Record<string, unknown>> = {};
  private readonly snapshots = new Map<string, Published<unknown>>();
  private readonly events = new Map<string, Announced<unknown>>();
  private readonly functions = new Map<string, AnyFunction>();

  private readonly whenDescribed: () => void;

  constructor(whenDescribed: () => void) {
    this.whenDescribed = whenDescribed;
  }

  readonly hear = (ear: keyof WindowEars, ...args: [never, never]): void => this.ears[ear](...args);

  private readonly ears: WindowEars = {
    described: (description) => {
      this.adopt(description);
      this.whenDescribed();
    },
    changed: (changes) => {
      for (const [name, change] of changes) this.snapshots.get(name)?.update((state) => applyChange(state, change));
    },
    happened: (name, event) => this.events.get(name)?.announce(event),
  };

  private adopt(description: Description): void {
    for (const [name, described] of description) {
      const [service, member] = name.split('.') as [string, string];
      this.services[service] ??= {};
      this.services[service][member] ??= this.memberFor(name, described);
      if (described.kind === 'snapshot') this.snapshots.get(name)?.set(described.state);
      if (described.kind === 'function') this.functions.set(name, described.call);
    }
  }

  private memberFor(name: string, described: DescribedMember): unknown {
    switch (described.kind) {
      case 'snapshot': {
        const snapshot = new Published(described.state);
        this.snapshots.set(name, snapshot);
        return snapshot;
      }
      case 'events': {
        const events = new Announced<unknown>();
        this.events.set(name, events);
        return events;
      }
      case 'function':
        return (...args: unknown[]) => this.functions.get(name)?.(...args);
    }
  }
}

function raised(signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (signal.aborted) resolve();
    signal.addEventListener('abort', () => resolve());
  });
}

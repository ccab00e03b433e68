import { nextTurn } from '../foundation/next-turn';
import { type Change, changeBetween } from './changes';
import type { AnyFunction } from './packing';
import type { Events, Snapshot } from './service';
import { ConnectionLost, type Socket, SocketEnd } from './socket-end';

/** A record of services, each checked: a function that answered at once here couldn't do so in a window. */
export type Services<S> = { readonly [Name in keyof S]: Service<S[Name]> };
type Service<S> = { readonly [Name in keyof S]: Member<S[Name]> };
type Member<M> = M extends AnyFunction ? (ReturnType<M> extends Promise<unknown> ? M : never) : M;

/** What a window is told of each member when it attaches, by "service.member". */
export type Description = ReadonlyMap<string, DescribedMember>;
export type DescribedMember =
  | { readonly kind: 'snapshot'; readonly state: unknown }
  | { readonly kind: 'events' }
  | { readonly kind: 'function'; readonly call: AnyFunction };

/** What the window gives in return, to hear what happens from then on. */
export interface WindowEars {
  readonly changed: (changes: ReadonlyMap<string, Change>) => Promise<unknown>;
  readonly happened: (name: string, event: unknown) => Promise<unknown>;
}

/** Screens don't show more than this, and a busy station changes a thousand times a second. */
const PAUSE_MS = 20;

/**
 * Serves the window at the other end of a socket for as long as the socket lasts. The services are made for this one
 * window, so that the station can know what each of them looks at; the signal tells when it has gone.
 */
export function serveWindow<S extends Services<S>>(socket: Socket, servicesFor: (gone: AbortSignal) => S): void {
  const end: SocketEnd = new SocketEnd(socket, async (ears: WindowEars): Promise<Description> => {
    const window = new AttachedWindow(socket, ears, end.closed);
    const members = membersOf(servicesFor(end.closed));
    // A change that came before the description would find nothing that it could change.
    setTimeout(() => window.beginSending());
    return new Map(members.map(([name, member]) => [name, window.attach(name, member)]));
  });
}

function membersOf(services: object): [string, unknown][] {
  return Object.entries(services).flatMap(([service, members]) =>
    Object.entries(members as object).map(([name, member]): [string, unknown] => [`${service}.${name}`, member]),
  );
}

class AttachedWindow {
  private readonly socket: Socket;
  private readonly ears: WindowEars;
  private readonly gone: AbortSignal;
  private readonly snapshots = new Map<string, Snapshot<unknown>>();
  /** The states that the window holds, or is about to. */
  private readonly sent = new Map<string, unknown>();
  private readonly changed = new Set<string>();
  private readonly subscriptions: (() => void)[] = [];
  private described = false;
  private sending = false;

  constructor(socket: Socket, ears: WindowEars, gone: AbortSignal) {
    this.socket = socket;
    this.ears = ears;
    this.gone = gone;
    gone.addEventListener('abort', () => {
      for (const end of this.subscriptions) end();
    });
  }

  attach(name: string, member: unknown): DescribedMember {
    if (typeof member === 'function') return { kind: 'function', call: this.answering(member as AnyFunction) };
    if (isEvents(member)) {
      const end = member.listen((event) => {
        void this.sendChanges();
        void this.ears.happened(name, event);
      });
      this.subscriptions.push(end);
      return { kind: 'events' };
    }
    if (!isSnapshot(member)) throw new Error(`"${name}" is neither a snapshot nor events nor a function`);
    this.snapshots.set(name, member);
    this.sent.set(name, member.get());
    const end = member.subscribe(() => {
      this.changed.add(name);
      void this.keepSending();
    });
    this.subscriptions.push(end);
    return { kind: 'snapshot', state: member.get() };
  }

  /** Whoever has called a function finds its effect in the snapshots as soon as it answers. */
  private answering(call: AnyFunction): AnyFunction {
    return async (...args: unknown[]) => {
      // Whoever calls has got the description, also where the timer behind it is late.
      this.described = true;
      try {
        return await call(...args);
      } finally {
        void this.sendChanges();
      }
    };
  }

  beginSending(): void {
    this.described = true;
    void this.keepSending();
  }

  /** One message for all that changes together, and the next when the window has taken it: a slow one skips states. */
  private async keepSending(): Promise<void> {
    if (this.sending || !this.described) return;
    this.sending = true;
    // Readying long lists takes its time, and so has whatever changed them: links and timers get their turn in between.
    await nextTurn();
    while (this.changed.size > 0 && !this.gone.aborted) {
      await this.sendChanges();
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    }
    this.sending = false;
  }

  private async sendChanges(): Promise<void> {
    if (this.changed.size === 0 || !this.described) return;
    const changes = new Map<string, Change>();
    for (const name of this.changed) {
      const state = this.snapshots.get(name)!.get();
      changes.set(name, changeBetween(this.sent.get(name), state));
      this.sent.set(name, state);
    }
    this.changed.clear();
    try {
      await this.ears.changed(changes);
    } catch (error) {
      if (error instanceof ConnectionLost) return;
      console.error('A window failed to take a change; it attaches again, which gives it everything anew', error);
      this.socket.close();
    }
  }
}

function isEvents(member: unknown): member is Events<unknown> {
  return typeof member === 'object' && member !== null && 'listen' in member;
}

function isSnapshot(member: unknown): member is Snapshot<unknown> {
  return typeof member === 'object' && member !== null && 'get' in member && 'subscribe' in member;
}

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

/** What a window is told, in the order in which it happens at the station. */
export interface WindowEars {
  /** Comes first, unasked: a window need not have loaded its scripts to be told. */
  readonly described: (description: Description) => void;
  readonly changed: (changes: ReadonlyMap<string, Change>) => void;
  readonly happened: (name: string, event: unknown) => void;
}

/** Screens don't show more than this, and a busy station changes a thousand times a second. */
const PAUSE_MS = 20;

/**
 * Serves the window at the other end of a socket for as long as the socket lasts. The services are made for this one
 * window, so that the station can know what each of them looks at; the signal tells when it has gone.
 */
export function serveWindow<S extends Services<S>>(socket: Socket, servicesFor: (gone: AbortSignal) => S): void {
  const end = new SocketEnd(socket, () => undefined);
  const window = new AttachedWindow(socket, end);
  window.describe(membersOf(servicesFor(end.closed)));
}

function membersOf(services: object): [string, unknown][] {
  return Object.entries(services).flatMap(([service, members]) =>
    Object.entries(members as object).map(([name, member]): [string, unknown] => [`${service}.${name}`, member]),
  );
}

class AttachedWindow {
  private readonly socket: Socket;
  private readonly end: SocketEnd;
  private readonly snapshots = new Map<string, Snapshot<unknown>>();
  /** The states that the window holds, or is about to. */
  private readonly sent = new Map<string, unknown>();
  private readonly changed = new Set<string>();
  private readonly subscriptions: (() => void)[] = [];
  private sending = false;

  constructor(socket: Socket, end: SocketEnd) {
    this.socket = socket;
    this.end = end;
    end.closed.addEventListener('abort', () => {
      for (const end of this.subscriptions) end();
    });
  }

  describe(members: readonly [string, unknown][]): void {
    void this.tell('described', new Map(members.map(([name, member]) => [name, this.attach(name, member)])));
  }

  private async tell<Ear extends 'described' | 'changed'>(
    ear: Ear,
    ...args: Parameters<WindowEars[Ear]>
  ): Promise<void> {
    try {
      await this.end.offered(ear, ...args);
    } catch (error) {
      if (error instanceof ConnectionLost) return;
      console.error('A window failed to take a state; it attaches again, which gives it everything anew', error);
      this.socket.close();
    }
  }

  private attach(name: string, member: unknown): DescribedMember {
    if (typeof member === 'function') return { kind: 'function', call: this.answering(member as AnyFunction) };
    if (isEvents(member)) {
      const end = member.listen((event) => {
        void this.sendChanges();
        // Where a listener fails, the window has missed this event and nothing else.
        void this.end.offered('happened' satisfies keyof WindowEars, name, event);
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
      try {
        return await call(...args);
      } finally {
        void this.sendChanges();
      }
    };
  }

  /** One message for all that changes together, and the next when the window has taken it: a slow one skips states. */
  private async keepSending(): Promise<void> {
    if (this.sending) return;
    this.sending = true;
    // Readying long lists takes its time, and so has whatever changed them: links and timers get their turn in between.
    await nextTurn();
    while (this.changed.size > 0 && !this.end.closed.aborted) {
      await this.sendChanges();
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    }
    this.sending = false;
  }

  private async sendChanges(): Promise<void> {
    if (this.changed.size === 0) return;
    const changes = new Map<string, Change>();
    for (const name of this.changed) {
      const state = this.snapshots.get(name)!.get();
      changes.set(name, changeBetween(this.sent.get(name), state));
      this.sent.set(name, state);
    }
    this.changed.clear();
    await this.tell('changed', changes);
  }
}

function isEvents(member: unknown): member is Events<unknown> {
  return typeof member === 'object' && member !== null && 'listen' in member;
}

function isSnapshot(member: unknown): member is Snapshot<unknown> {
  return typeof member === 'object' && member !== null && 'get' in member && 'subscribe' in member;
}

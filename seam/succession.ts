import type { AnyFunction } from './packing';
import { Announced, type Events, type Snapshot } from './service';

type Members = Readonly<Record<string, unknown>>;

/**
 * Services whose provider may give way to another one. Whoever holds them goes on with those of the successor, and sees
 * no more of it than a change of state.
 */
export class Succession<S extends object> {
  readonly services: S;
  private current: S;
  /** Does what is asked. */
  private called: S;
  private readonly replaced = new Announced<null>();

  constructor(first: S) {
    this.current = first;
    this.called = first;
    const services = Object.entries(first).map(([service, members]) => [service, this.membersOf(service, members)]);
    this.services = Object.fromEntries(services) as S;
  }

  /** For a successor that has yet to begin: what is asked from now on waits for it, and what is shown stays as it was. */
  callOn(successor: S): void {
    this.called = successor;
  }

  adopt(successor: S): void {
    this.called = successor;
    this.current = successor;
    this.replaced.announce(null);
  }

  private membersOf(service: string, members: Members): Members {
    const names = Object.keys(members);
    return Object.fromEntries(names.map((name) => [name, this.memberFor(service, name, members[name])]));
  }

  private memberFor(service: string, name: string, first: unknown): unknown {
    const memberOf = (services: S) => (services as Readonly<Record<string, Members>>)[service]?.[name];
    if (typeof first === 'function') return (...args: unknown[]) => (memberOf(this.called) as AnyFunction)(...args);
    const newest = () => memberOf(this.current);
    if ('listen' in (first as object)) {
      const listen: Events<unknown>['listen'] = (handler) =>
        this.follow(() => (newest() as Events<unknown>).listen(handler));
      return { listen };
    }
    const get = () => (newest() as Snapshot<unknown>).get();
    const subscribe: Snapshot<unknown>['subscribe'] = (changed) =>
      this.follow(() => (newest() as Snapshot<unknown>).subscribe(changed), changed);
    return { get, subscribe };
  }

  /** Subscribes with the present provider, and anew with each that succeeds it. */
  private follow(subscribe: () => () => void, changed: () => void = () => {}): () => void {
    let end = subscribe();
    const endFollowing = this.replaced.listen(() => {
      end();
      end = subscribe();
      changed();
    });
    return () => {
      endFollowing();
      end();
    };
  }
}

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
  private readonly replaced = new Announced<null>();

  constructor(first: S) {
    this.current = first;
    const services = Object.entries(first).map(([service, members]) => [service, this.membersOf(service, members)]);
    this.services = Object.fromEntries(services) as S;
  }

  adopt(successor: S): void {
    this.current = successor;
    this.replaced.announce(null);
  }

  private membersOf(service: string, members: Members): Members {
    const names = Object.keys(members);
    return Object.fromEntries(names.map((name) => [name, this.memberFor(service, name, members[name])]));
  }

  private memberFor(service: string, name: string, first: unknown): unknown {
    const newest = () => (this.current as Readonly<Record<string, Members>>)[service]?.[name];
    if (typeof first === 'function') return (...args: unknown[]) => (newest() as AnyFunction)(...args);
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

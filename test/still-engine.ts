/*
 * Gives screens an engine made of plain state. The starting state, the test's changes and the
 * values derived from them become one record, and a proxy adds an operation without effect for
 * each name the record lacks. `show` builds a new record and wakes the subscribers; the views are
 * filled once, at creation.
 */
import { isConfigured } from '../config/app-config';
import type { AppEngine, DerivedState, WindowOperations } from '../engine/app-engine';
import { stateAtStart, viewsAtStart } from '../engine/holdings';
import { stationIdentity } from '../engine/station-identity';
import type { WindowEngine } from '../engine/use-engine';
import { ATTACHED } from '../engine/window-engine';
import { serviceRegistry } from '../features/services/service-directory';
import { Published } from '../seam/service';
import { NO_FEATURES } from './no-features';

type Shown = Partial<AppEngine>;
type ShownViews = {
  readonly [View in keyof typeof viewsAtStart]?: Partial<(typeof viewsAtStart)[View]>;
};

/** An engine that is ready and doesn't run. Calling an operation that isn't given does nothing. */
export interface StillEngine extends WindowEngine {
  /** Changes what it shows. */
  show(changed: Shown): void;
}

/** For tests of screens that need no station behind them. */
export function stillEngine(shown: Shown = {}, views: ShownViews = {}): StillEngine {
  // Serves as the bell for subscribers. What they read is `record`, through `get` below.
  const engine = new Published<Shown>({});
  // Kept outside `complete`, so an operation stays the same function after `show`, and effects
  // that depend on it don't run again.
  const operations = new Map<string, unknown>();
  const complete = (changed: Shown): AppEngine => {
    // `changed` comes last, so a test can also show an engine with `ready: false`. The derived
    // values follow this state: a new `config` brings a new `identity`.
    const state = { ...stateAtStart(NO_FEATURES), ready: true, ...changed };
    const derived: Partial<DerivedState & WindowOperations> = {
      identity: stationIdentity(state.config),
      configured: isConfigured(state.config),
      backgroundRunning: state.config.backgroundRunning,
      leaseHolder: null,
      registry: serviceRegistry(state.userServices),
    };
    return new Proxy(
      { ...derived, ...state },
      {
        get(record, name: string) {
          // Asks for the key, not the value: a field given as undefined stays undefined instead of
          // turning into a function.
          if (name in record) return Reflect.get(record, name);
          if (!operations.has(name)) operations.set(name, async () => undefined);
          return operations.get(name);
        },
      },
    ) as AppEngine;
  };
  let record = complete(shown);
  return {
    engine: { get: () => record, subscribe: engine.subscribe },
    threads: new Published({ ...viewsAtStart.threads, ...views.threads }),
    stations: new Published({ ...viewsAtStart.stations, ...views.stations }),
    packets: new Published({ ...viewsAtStart.packets, ...views.packets }),
    linkStatus: new Published({ ...viewsAtStart.linkStatus, ...views.linkStatus }),
    blocked: new Published({ ...viewsAtStart.blocked, ...views.blocked }),
    link: ATTACHED,
    show(changed) {
      // Adds to earlier changes, one level deep: a second `config` replaces the first entirely.
      shown = { ...shown, ...changed };
      // Must come before `set`, as a subscriber that is woken reads `record` and would otherwise
      // find the old one.
      record = complete(shown);
      engine.set(shown);
    },
  };
}

import { Composer } from './composer';
import { Configuration } from './configuration';
import { HeardWatches } from './heard-watches';
import type { Holdings } from './holdings';
import { InstallAccount } from './install-account';
import { IssPasses } from './iss-passes';
import type { EngineModules } from './modules';
import { Preferences } from './preferences';
import { ServerFilter } from './server-filter';
import { Views } from './views';

export function buildModules(engine: Holdings): EngineModules {
  return {
    views: new Views(engine),
    configuration: new Configuration(engine),
    serverFilter: new ServerFilter(engine),
    heardWatches: new HeardWatches(engine),
    issPasses: new IssPasses(engine),
    installAccount: new InstallAccount(engine),
    preferences: new Preferences(engine),
    composer: new Composer(engine),
    eventRouting: unbuilt(),
    messagingConfig: unbuilt(),
    receiveHealth: unbuilt(),
    messagingTick: unbuilt(),
    cloudWiring: unbuilt(),
    appState: unbuilt(),
    runtimes: unbuilt(),
    leaseWiring: unbuilt(),
    sending: unbuilt(),
    relays: unbuilt(),
    threads: { ...unbuilt(), screenOf: () => async () => {}, isOnScreen: () => false },
    queries: unbuilt(),
    captures: unbuilt(),
    beaconing: unbuilt(),
    account: unbuilt(),
    linkUpkeep: unbuilt(),
  };
}

/** Stands in for a module whose file isn't there yet; whoever writes it puts its class in this one's place. */
// biome-ignore lint/suspicious/noExplicitAny: it stands in for every module
function unbuilt(): any {
  return new Proxy({}, { get: (_, name) => (name === 'start' ? undefined : () => undefined) });
}

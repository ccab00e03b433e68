import { Beaconing } from './beaconing';
import { Captures } from './captures';
import { Composer } from './composer';
import { Configuration } from './configuration';
import { EventRouting } from './event-routing';
import { HeardWatches } from './heard-watches';
import type { Holdings } from './holdings';
import { InstallAccount } from './install-account';
import { IssPasses } from './iss-passes';
import { LinkUpkeep } from './link-upkeep';
import { MessagingSettings } from './messaging-config';
import { MessagingTick } from './messaging-tick';
import type { EngineModules } from './modules';
import { Preferences } from './preferences';
import { Queries } from './queries';
import { ReceiveHealth } from './receive-health';
import { Relays } from './relays';
import { Runtimes } from './runtimes';
import { Sending } from './sending';
import { ServerFilter } from './server-filter';
import { Threads } from './threads';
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
    eventRouting: new EventRouting(engine),
    messagingConfig: new MessagingSettings(engine),
    receiveHealth: new ReceiveHealth(engine),
    messagingTick: new MessagingTick(engine),
    cloudWiring: unbuilt(),
    appState: unbuilt(),
    runtimes: new Runtimes(engine),
    leaseWiring: unbuilt(),
    sending: new Sending(engine),
    relays: new Relays(engine),
    threads: new Threads(engine),
    queries: new Queries(engine),
    captures: new Captures(engine),
    beaconing: new Beaconing(engine),
    account: unbuilt(),
    linkUpkeep: new LinkUpkeep(engine),
  };
}

/** Stands in for a module whose file isn't there yet; whoever writes it puts its class in this one's place. */
// biome-ignore lint/suspicious/noExplicitAny: it stands in for every module
function unbuilt(): any {
  return new Proxy({}, { get: (_, name) => (name === 'start' ? undefined : () => undefined) });
}

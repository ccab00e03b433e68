import { AppState } from '../background/app-state';
import { Account } from '../cloud/account';
import { CloudWiring } from '../cloud/cloud-wiring';
import { InstallAccount } from '../cloud/install-account';
import { LeaseWiring } from '../cloud/lease-wiring';
import { Relays } from '../cloud/relays';
import { EventRouting } from '../heard/event-routing';
import { Views } from '../heard/views';
import type { Holdings } from '../holdings';
import { LinkUpkeep } from '../links/link-upkeep';
import { ReceiveHealth } from '../links/receive-health';
import { ServerFilter } from '../links/server-filter';
import { HeardWatches } from '../messages/heard-watches';
import { Sending } from '../messages/sending';
import { Threads } from '../messages/threads';
import type { EngineModules } from '../modules';
import { Backups } from '../operations/backups';
import { Beaconing } from '../operations/beaconing';
import { Captures } from '../operations/captures';
import { Composer } from '../operations/composer';
import { Configuration } from '../operations/configuration';
import { PacketSessions } from '../operations/packet-sessions';
import { Preferences } from '../operations/preferences';
import { Queries } from '../operations/queries';
import { Runtimes } from '../operations/runtimes';
import { Housekeeping } from '../timers/housekeeping';
import { IssPasses } from '../timers/iss-passes';
import { MessagingTick } from '../timers/messaging-tick';

export function buildModules(engine: Holdings): EngineModules {
  return {
    views: new Views(engine),
    housekeeping: new Housekeeping(engine),
    configuration: new Configuration(engine),
    serverFilter: new ServerFilter(engine),
    heardWatches: new HeardWatches(engine),
    issPasses: new IssPasses(engine),
    installAccount: new InstallAccount(engine),
    preferences: new Preferences(engine),
    composer: new Composer(engine),
    eventRouting: new EventRouting(engine),
    receiveHealth: new ReceiveHealth(engine),
    messagingTick: new MessagingTick(engine),
    cloudWiring: new CloudWiring(engine),
    appState: new AppState(engine),
    runtimes: new Runtimes(engine),
    leaseWiring: new LeaseWiring(engine),
    sending: new Sending(engine),
    relays: new Relays(engine),
    threads: new Threads(engine),
    queries: new Queries(engine),
    packetSessions: new PacketSessions(engine),
    captures: new Captures(engine),
    backups: new Backups(engine),
    beaconing: new Beaconing(engine),
    account: new Account(engine),
    linkUpkeep: new LinkUpkeep(engine),
  };
}

import { APP_TOCALL } from '../config/app-tocall';
import { acknowledgesAs } from '../config/identities';
import { retryPolicyFrom, routeAckPolicy, routeStages } from '../config/message-settings';
import { formatCallsign } from '../core';
import { stationPath } from '../features/beacon/beacon-profile';
import { noteApp } from '../foundation/app-log';
import { buildFacts } from '../foundation/build-facts';
import type { RetryPolicy } from '../messaging/delivery-tracker';
import type { DirectedQuery, MessagingConfig } from '../messaging/messaging-service';
import { heldRoute } from '../messaging/relay-ids';
import { appThreadId } from '../storage';
import { aprsIsReport } from './aprs-is-report';
import type { Holdings } from './holdings';
import { commandsFor, sendTargetOf, sendViaOf } from './message-routing';
import type { MessagingConfigModule } from './modules';
import { QueryAnswers } from './query-answers';
import { stationIdentity } from './station-identity';

const APP_MAIL_THREADS = ['support', 'news'];

/** What the messaging service and the app mail ask of the settings: anew each time, so that a change holds at once. */
export class MessagingSettings implements MessagingConfigModule {
  private readonly engine: Holdings;
  private readonly queryAnswers: QueryAnswers;

  constructor(engine: Holdings) {
    this.engine = engine;
    this.queryAnswers = new QueryAnswers(engine);
  }

  messagingConfig(): MessagingConfig {
    const { engine } = this;
    const { config, registry, features, hub } = engine;
    return {
      identity: stationIdentity(config),
      path: stationPath(config),
      tocall: APP_TOCALL,
      heldTo: (id) => heldRoute(engine.heldMessages, id)?.heldTo ?? null,
      // Services are programs that may not know this kind of acknowledgement.
      replyAckCapable: (to) =>
        config.messageIdMode === 'reply-ack' && registry.byCallsign(formatCallsign(to)).length === 0,
      numberMessages: config.messageIdMode !== 'none',
      sendPolicy: (message) =>
        hub ? sendTargetOf({ config, registry, services: features.services, links: hub }, message) : 'all',
      ackPolicy: routeAckPolicy(config.messageRoute),
      sendVia: (to) => sendViaOf(config, to),
      acknowledgeAs: (own) => acknowledgesAs(config, own),
    };
  }

  retryPolicy(): RetryPolicy {
    const { config, registry, features } = this.engine;
    return {
      ...retryPolicyFrom(config),
      stagesFor({ to, text, heldTo }) {
        const hasOneWay =
          heldTo || commandsFor({ registry, services: features.services }, to, text).some((c) => c.requiresRf);
        return hasOneWay ? 1 : routeStages(config.messageRoute);
      },
    };
  }

  onDirectedQuery(query: DirectedQuery): Promise<void> {
    return this.queryAnswers.handle(query);
  }

  readonly appMail: MessagingConfigModule['appMail'] = {
    onScope: (change) => {
      const said =
        change === 'clear'
          ? 'left an account, so its mail is dropped here and this device’s own is fetched again'
          : 'showing the account’s, fetched again from the top';
      noteApp('message', `developer mail: ${said}`);
      this.engine.modules.views.refresh();
    },
    onReadElsewhere: (count) => {
      noteApp('message', `developer mail: ${count} read on another device, marked read here`);
      this.engine.modules.views.refresh();
      for (const name of APP_MAIL_THREADS) {
        this.engine.detach('mail.readElsewhere', () => this.dismissRead(appThreadId(name)));
      }
    },
    device: () => this.deviceFacts(),
    diagnostics: () => {
      const { appVersion, buildNumber, updateId, channel, platform, osVersion, distribution } = buildFacts();
      return JSON.stringify({ appVersion, buildNumber, updateId, channel, platform, osVersion, distribution });
    },
  };

  private async dismissRead(threadId: string): Promise<void> {
    const thread = await this.engine.store?.messages.getThread(threadId);
    if (!thread || thread.unreadCount === 0) await this.engine.notifications.dismissThreadNotifications(threadId);
  }

  /** What the makers learn about this install with each exchange of mail. */
  private deviceFacts(): Readonly<Record<string, unknown>> {
    const { config, hub, features } = this.engine;
    const { appVersion, osVersion, updateId, buildNumber, distribution } = buildFacts();
    const { sessions, beacons, lastUsedAt } = config.carUsage;
    const facts = {
      appVersion,
      osVersion,
      otaUpdateId: updateId,
      buildNumber,
      distribution,
      ...aprsIsReport(hub?.list() ?? []),
      ...(sessions > 0 && {
        carSessions: sessions,
        carBeacons: beacons,
        carLastUsedUtc: lastUsedAt === null ? null : new Date(lastUsedAt).toISOString(),
      }),
      ...features.reports.experimentFields(config),
      ...features.reports.configFields(config),
    };
    return Object.fromEntries(Object.entries(facts).filter(([, fact]) => fact !== null));
  }
}

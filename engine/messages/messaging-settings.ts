import { APP_TOCALL } from '../../config/app-tocall';
import { acknowledgesAs } from '../../config/identities';
import { retryPolicyFrom, routeAckPolicy, routeStages } from '../../config/message-settings';
import { formatCallsign } from '../../core';
import { stationPath } from '../../features/beacon/beacon-profile';
import { WINLINK_SERVICE } from '../../features/services/winlink-address';
import type { RetryPolicy } from '../../messaging/delivery-tracker';
import type { MessagingConfig } from '../../messaging/messaging-types';
import { heldRoute } from '../../messaging/relay-ids';
import type { Holdings } from '../holdings';
import { linkStatusRow } from '../links/link-status';
import { stationIdentity } from '../station-identity';
import { lastingMs } from './for-now';
import { commandsFor, linkPathsOf, sendTargetOf, sendViaOf } from './message-routing';

// What the messaging service is told of the settings. It asks anew each time, so that a change holds at once.

export function messagingConfig(engine: Holdings): MessagingConfig {
  const { config, registry, hub } = engine;
  return {
    identity: stationIdentity(config),
    path: stationPath(config),
    tocall: APP_TOCALL,
    heldTo: (id) => heldRoute(engine.heldMessages, id)?.heldTo ?? null,
    // Services are programs that may not know this kind of acknowledgement.
    replyAckCapable: (to) =>
      config.messageIdMode === 'reply-ack' && registry.byCallsign(formatCallsign(to)).length === 0,
    // Mail to Winlink goes on with its next line when the one before has been acknowledged.
    numberMessages: (to) =>
      config.messageIdMode !== 'none' ||
      registry.byCallsign(formatCallsign(to)).some(({ id }) => id === WINLINK_SERVICE),
    sendPolicy(message) {
      // One that did not take the last copy carries this message as little as one that is down.
      const missed = engine.state.get().missedLinks.get(message.id);
      const links = hub.list().filter(({ id, isUnanswered }) => !isUnanswered && !missed?.has(id));
      return sendTargetOf({ config, registry, links: linkPathsOf(links.map(linkStatusRow)) }, message);
    },
    ackPolicy: routeAckPolicy(config.messageRoute),
    sendVia: (to) => sendViaOf(config, to),
    acknowledgeAs: (own) => acknowledgesAs(config, own),
  };
}

export function retryPolicy(engine: Holdings): RetryPolicy {
  const { config, registry } = engine;
  return {
    ...retryPolicyFrom(config),
    stagesFor({ to, text, heldTo }) {
      const hasOneWay = heldTo || commandsFor(registry, to, text).some((c) => c.requiresRf);
      return hasOneWay ? 1 : routeStages(config.messageRoute);
    },
    lastsFor: ({ id, to, text }) => lastingMs(engine, { id, peer: formatCallsign(to), text }),
  };
}

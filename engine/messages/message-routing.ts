import type { AppConfig } from '../../config/app-config';
import { groupSendVia, routePolicy } from '../../config/message-settings';
import { type Callsign, formatCallsign, pathBlocksInternet } from '../../core';
import { stationPath } from '../../features/beacon/beacon-profile';
import { commandForText } from '../../features/services/command-text';
import type { ServiceCommand } from '../../features/services/manifest';
import type { ServiceRegistry } from '../../features/services/service-directory';
import { isFeatureOn } from '../../foundation/remote/feature-flags';
import type { SendTarget } from '../../links/transport-hub';
import { groupThreadName, type Message } from '../../storage';
import type { LinkStatusRow } from '../app-engine';

/** Which kinds of links are up among those with the given ids; without ids, among all. */
interface LinkPaths {
  hasPathVia(ids?: readonly string[]): boolean;
  hasRfPath(ids?: readonly string[]): boolean;
  hasInternetPath(ids?: readonly string[]): boolean;
}

export function linkPathsOf(rows: readonly LinkStatusRow[]): LinkPaths {
  const ready = (ids: readonly string[] = []) =>
    rows.filter(
      ({ id, state, canTransmit }) => state === 'connected' && canTransmit && (ids.length === 0 || ids.includes(id)),
    );
  return {
    hasPathVia: (ids) => ready(ids).length > 0,
    hasRfPath: (ids) => ready(ids).some(({ isLocalRF }) => isLocalRF),
    hasInternetPath: (ids) => ready(ids).some(({ isLocalRF }) => !isLocalRF),
  };
}

/** What decides by which links a message goes. The station asks it of its own links, a window of those that it shows. */
interface MessageRouting {
  readonly config: AppConfig;
  readonly registry: ServiceRegistry;
  readonly links: LinkPaths;
}

interface RoutedMessage {
  readonly to: Callsign;
  readonly text: string;
  readonly attempts: number;
  readonly heldTo?: 'rf' | 'internet' | null;
}

/** The channels on which a group's messages go out; null for a callsign that is no group's name. */
export function groupChannelsOf({ messageGroups }: AppConfig, to: Callsign): readonly string[] | null {
  return groupSendVia(messageGroups, to, isFeatureOn('group-messages'));
}

/** Whether a message was written in the room of a group, be it listed by now or not. */
export function isToGroup({ threadId }: Message): boolean {
  return groupThreadName(threadId) !== null;
}

/** The ids of the channels that a message may use; none means all. */
export function sendViaOf(config: AppConfig, to?: Callsign | null): readonly string[] {
  return (to && groupChannelsOf(config, to)) ?? config.messageSendVia;
}

export function sendTargetOf(routing: MessageRouting, { to, text, attempts, heldTo }: RoutedMessage): SendTarget {
  const { config, links } = routing;
  const command = (wanted: (command: ServiceCommand) => boolean) =>
    commandsFor(routing.registry, to, text).some(wanted);
  if (heldTo === 'rf' || command(({ requiresRf }) => requiresRf === true)) return 'rf';
  if (heldTo === 'internet') return 'internet-only';
  if (groupChannelsOf(config, to)) return 'all';

  const hasInternet = !pathBlocksInternet(stationPath(config)) && links.hasInternetPath(config.messageSendVia);
  if (config.messageRoute === 'all') {
    return hasInternet && command(({ prefersInternet }) => prefersInternet === true) ? 'internet' : 'all';
  }
  return routePolicy({
    route: config.messageRoute,
    attempts,
    perStage: config.messageRetryAttempts,
    hasRf: links.hasRfPath(config.messageSendVia),
    hasInternet,
  });
}

/** The commands of the services at this address that the text is one of. */
export function commandsFor(registry: ServiceRegistry, to: Callsign, text: string): readonly ServiceCommand[] {
  return registry.byCallsign(formatCallsign(to)).flatMap((manifest) => commandForText(manifest, text) ?? []);
}

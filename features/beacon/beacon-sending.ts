/*
 * Picks the links a beacon frame goes out on, hands it to the hub, and turns the result into text
 * for the operator. `sendVia` chooses and sends, and `beaconOutcome` condenses what the hub
 * answers. The describing functions work from that outcome later, and `describeFailure` also asks
 * the hub for its state at that moment. Nothing is remembered between calls.
 */
import { type Frame, frameBlocksInternet } from '../../core';
import { t } from '../../foundation/locale/language';
import { problemText } from '../../foundation/locale/problem-text';
import type { SendOutcome, TransportFailure } from '../../links/transport-hub';
import type { BeaconControllerDeps } from './beacon-controller';
import type { BeaconRoute } from './beacon-profile';

type Hub = BeaconControllerDeps['hub'];

export interface BeaconSendOutcome {
  /** How many links took the frame. */
  readonly accepted: number;
  /**
   * May be filled although `accepted` is above zero, so only `accepted` tells whether the frame
   * went out at all.
   */
  readonly failures: readonly TransportFailure[];
  readonly overRf: boolean;
  readonly overInternet: boolean;
}

const NOT_SENT: BeaconSendOutcome = { accepted: 0, failures: [], overRf: false, overInternet: false };
const FAILURES_NAMED = 2;

/** Sends on the named channels alone where any are named, and never on others in their place. */
export async function sendVia(
  hub: Hub,
  frame: Frame,
  route: BeaconRoute,
  channelIds: readonly string[] = [],
): Promise<BeaconSendOutcome> {
  // Ends with neither links nor failures, which lets `describeFailure` get past its first check
  // and name the hold instead.
  if (hub.transmitHeld !== null) return NOT_SENT;
  const links = hub.list().filter(({ id, kind, capabilities }) => {
    // Named channels override the route: with 'rf' and one named internet channel, that channel is
    // still used. An id the hub doesn't list drops out, and if none is left nothing is sent.
    if (channelIds.length > 0) return channelIds.includes(id);
    return route === 'all' || (route === 'rf' ? capabilities.isLocalRF : kind === 'aprs-is');
  });
  if (links.length === 0) return NOT_SENT;
  const ids = links.map(({ id }) => id);
  return beaconOutcome(hub, await hub.send(frame, 'all', ids));
}

export function beaconOutcome(hub: Hub, { accepted, failed }: SendOutcome): BeaconSendOutcome {
  // One frame can set both flags, since each asks whether at least one accepting link is of its
  // sort.
  const took = hub.list().filter(({ id }) => accepted.includes(id));
  return {
    accepted: accepted.length,
    failures: failed,
    overRf: took.some(({ capabilities }) => capabilities.isLocalRF),
    overInternet: took.some(({ capabilities }) => !capabilities.isLocalRF),
  };
}

/** Why no link took the frame. */
export function describeFailure(hub: Hub, frame: Frame, route: BeaconRoute, outcome: BeaconSendOutcome): string {
  const { failures } = outcome;
  if (failures.length > 0) return t('beaconSend.nothingAccepted', nameFailures(hub, failures));
  const heldReason = hub.transmitHeld ?? hub.transmitBlockedReason();
  if (heldReason !== null) return problemText(heldReason);
  // Matters only where the route could have used the internet; for 'rf' the cause is simply that
  // no radio link was there.
  if (frameBlocksInternet(frame) && route !== 'rf') return t('beaconSend.pathOffInternet');
  return routeEmptyMessage(route);
}

/** Which links failed to take the frame that others took; null where all did. */
export function describeMissed(hub: Hub, { failures }: BeaconSendOutcome): string | null {
  return failures.length === 0 ? null : t('beaconSend.notEverywhere', nameFailures(hub, failures));
}

/** The first failures, for a sentence that has little room, and how many more there are. */
export function nameFailures(
  hub: Pick<Hub, 'nameOf'>,
  failures: readonly TransportFailure[],
): { readonly named: string; readonly more: string } {
  const named = failures
    .slice(0, FAILURES_NAMED)
    .map(({ transportId, error }) => `${hub.nameOf(transportId)}: ${error.message}`);
  // With five failures two are named and `others` is 3; with one or two it is 0 and `more` stays
  // empty.
  const others = failures.length - named.length;
  return { named: named.join('; '), more: others > 0 ? t('beaconSend.moreFailures', { count: others }) : '' };
}

export function routeEmptyMessage(route: BeaconRoute): string {
  if (route === 'all') return t('beaconSend.allEmpty');
  return t(route === 'rf' ? 'beaconSend.rfEmpty' : 'beaconSend.isEmpty');
}

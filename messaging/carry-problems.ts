import { type Callsign, type Frame, frameBlocksInternet, parseCallsign } from '../core';
import type { SendTarget, TransportHub } from '../links/transport-hub';
import { type HeldTo, newRecord } from './delivery-tracker';
import type { CarryProblem, MessagingConfig } from './messaging-types';
import { buildFrame, linksFor, policyFor } from './settings-per-message';

/** Why no link may take a frame now, as the user reads it; null when one may. The first reason that holds is told. */
export function sendRefusal(
  hub: TransportHub,
  frame: Frame,
  target: SendTarget,
  links: readonly string[],
): string | null {
  const blocked = hub.transmitBlockedReason();
  if (blocked !== null) return blocked;
  if (!hub.hasPathVia(links)) {
    return 'None of the channels your Messages setting names is connected. This message stays queued until one is.';
  }
  if (target === 'rf' && !hub.hasRfPath(links)) {
    return 'This message only goes out over the air — a command that only counts on RF, or your Messages setting — and no radio is connected. It stays queued until one is.';
  }
  const offInternet = offInternetProblem(hub, frame, target, links);
  if (offInternet !== null) return offInternet;
  if (target === 'internet-only' && !hub.hasInternetPath(links)) {
    return 'Your Messages setting sends over APRS-IS only, and APRS-IS is not connected. This message stays queued until it is.';
  }
  return null;
}

/** Why this device could not send such a message now; null when it could. */
export function carryProblem(
  hub: TransportHub,
  config: MessagingConfig,
  to: Callsign | string,
  text: string,
  heldTo?: HeldTo | null,
): CarryProblem | null {
  const addressee = typeof to === 'string' ? parseCallsign(to) : to;
  if (!addressee) return 'address';
  if (!hub.hasPathVia()) return 'no-link';
  if (hub.transmitBlockedReason() !== null) return 'held';

  const links = linksFor(config, addressee);
  /** Links of the kind are up, but not among those that the settings name. */
  const missing = (isUpElsewhere: boolean, otherwise: CarryProblem) =>
    links.length > 0 && isUpElsewhere ? 'send-via' : otherwise;
  if (!hub.hasPathVia(links)) return missing(true, 'no-link');

  const from = config.identity;
  const message = { id: 'probe', to: addressee, from, text, messageId: '', heldTo: heldTo ?? undefined };
  const target = policyFor(config, newRecord(message, 0));
  if (target === 'rf' && !hub.hasRfPath(links)) return missing(hub.hasRfPath(), 'no-radio');
  if (offInternetProblem(hub, buildFrame(config, from, ''), target, links) !== null) return 'path';
  if (target !== 'internet-only' || hub.hasInternetPath(links)) return null;
  return missing(hub.hasInternetPath(), 'no-internet');
}

/** The user's path may keep packets off the internet, where no other link would take them. */
function offInternetProblem(
  hub: TransportHub,
  frame: Frame,
  target: SendTarget,
  links: readonly string[],
): string | null {
  if (!frameBlocksInternet(frame)) return null;
  if (target === 'internet-only') {
    return 'Your path says NOGATE or RFONLY, which keeps your traffic off APRS-IS, and your Messages setting sends over APRS-IS only. This message stays queued until one of the two changes.';
  }
  if (hub.hasRfPath(links)) return null;
  return 'Your path says NOGATE or RFONLY, which keeps your traffic off APRS-IS, and no radio is connected. This message stays queued until one is.';
}

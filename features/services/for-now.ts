import type { Message } from '../../storage';
import { WLNK } from './built-in/gateways';
import { ANSRVR, APRS_THURSDAY, APRSPH, CQSRVR, QRX } from './built-in/groups-and-mailboxes';
import { QUORVIK } from './built-in/on-the-air';
import type { ServiceRegistry } from './service-directory';

const FOR_NOW: ReadonlySet<string> = new Set([QUORVIK, ANSRVR, APRS_THURSDAY, APRSPH, CQSRVR, QRX].map(({ id }) => id));

/** A mail that fits into one message to Winlink. */
const WHOLE_MAIL = /^SMS \S+ \S/i;

/**
 * Whether what a service at this address is told holds for the moment. Later, a spot would put an operator on the air who
 * has gone, and the number of a mail that is to be deleted would mean another one.
 */
export function isToldForNow(registry: ServiceRegistry, { peer, text }: Pick<Message, 'peer' | 'text'>): boolean {
  return registry
    .byCallsign(peer)
    .some(({ id, category }) =>
      id === WLNK.id ? !WHOLE_MAIL.test(text.trim()) : category === 'activation' || FOR_NOW.has(id),
    );
}

/*
 * Turns an op from the history into the people to show on a map, and reads an op's number out of
 * an address. A hosted op yields the host and the counted contacts, with their remembered places;
 * any other op yields its host and the station itself.
 */
import type { OtaHistoryOp, OtaHostedOp } from '../bot/history';
import { countedContacts } from '../bot/session';
import { isAcknowledged } from '../hosting/own-op';
import type { OtaOpPlace } from './op-places';
import type { OtaPerson } from './placed-people';

// Who was on an op that the conversation with the bot tells of.

export interface OpPeople {
  /** Whose op it was. */
  readonly callsign: string;
  /**
   * The host comes first.
   */
  readonly people: readonly OtaPerson[];
  /** Those whose contact counts. */
  readonly worked: readonly string[];
}

export function peopleOfOp(op: OtaHistoryOp, own: string, remembered: readonly OtaOpPlace[]): OpPeople {
  if (op.role === 'hosted') return peopleOfHosted(op, own, remembered);
  const isWorked = op.outcome === 'worked';
  return {
    callsign: op.host,
    people: [
      { callsign: op.host, role: 'host', grid: op.grid },
      { callsign: own, role: isWorked ? 'worked' : 'chasing', grid: null },
    ],
    worked: isWorked ? [own] : [],
  };
}

function peopleOfHosted(op: OtaHostedOp, own: string, remembered: readonly OtaOpPlace[]): OpPeople {
  // Keyed by the whole callsign in upper case, SSID included: a place kept for N1CALL isn't found
  // for N1CALL-7.
  const places = new Map(remembered.map((place) => [place.callsign.toUpperCase(), place]));
  const fix = (callsign: string) => places.get(callsign.toUpperCase()) ?? null;
  const callsign = op.station ?? own;
  // Both `people` and `worked` are drawn from this list, so they can't disagree.
  const contacts = countedContacts(op.contacts);
  return {
    callsign,
    people: [
      { callsign, role: 'host', grid: op.from, fix: fix(callsign) },
      ...contacts.map(
        (contact): OtaPerson => ({
          callsign: contact.callsign,
          role: isAcknowledged(contact) ? 'worked' : 'chasing',
          grid: contact.grid,
          fix: fix(contact.callsign),
        }),
      ),
    ],
    worked: contacts.filter(isAcknowledged).map((contact) => contact.callsign),
  };
}

/** The number of an op stands in the address of its page. */
export function opNumberIn(url: string | null): number | null {
  // The digits must end the path part: "/ops/12?a" gives 12, "/ops/12a" gives null.
  const [, digits] = /\/ops\/(\d+)(?:[/?#]|$)/.exec(url ?? '') ?? [];
  return digits === undefined ? null : Number(digits);
}

import type { Transport } from '../../links/transport';
import type { TransportHub } from '../../links/transport-hub';

// What the gateways have in common: each sends on a link that it has chosen itself, and tells what it did lately.

const MOST_EVENTS = 50;

export function canSend({ capabilities, state }: Transport): boolean {
  return capabilities.canTransmit && state === 'connected';
}

/** The radio with this id, while the station may transmit on it. */
export function transmittable(hub: TransportHub, id: string): Transport | null {
  const link = hub.transmitHeld === null ? hub.get(id) : undefined;
  return link?.capabilities.isLocalRF && canSend(link) ? link : null;
}

/** Whether a link took the frame. Why it didn't, its own journal tells. */
export function isTaken(sending: Promise<void>): Promise<boolean> {
  return sending.then(
    () => true,
    () => false,
  );
}

export function withNewest<Event>(event: Event, events: readonly Event[]): readonly Event[] {
  return [event, ...events].slice(0, MOST_EVENTS);
}

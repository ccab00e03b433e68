import type { Channel } from '../../links/channels/channel';
import type { Transport } from '../../links/transport';
import type { TransportHub } from '../../links/transport-hub';

/** The settings that all three are started and changed with. */
export interface RuntimeOptions<Settings> {
  readonly config: Settings;
  readonly stationCallsign: string;
  readonly channels: readonly Channel[];
}

export interface GatewayRuntime<Settings> {
  start(settings: RuntimeOptions<Settings>): void;
  reconfigure(settings: RuntimeOptions<Settings>): void;
  stop(): void;
}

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

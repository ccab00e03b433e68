/*
 * Sets up a messaging service with its hub and delivery tracker on driven time, and collects what
 * it reports. The links are added and connected first, then the service starts on top of them. The
 * returned `events` and `queries` are live arrays that keep growing while the test goes on.
 */
import { parseCallsign } from '../core';
import type { Transport } from '../links/transport';
import { TransportHub } from '../links/transport-hub';
import { DeliveryTracker, type RetryPolicy } from '../messaging/delivery-tracker';
import { MessagingService } from '../messaging/messaging-service';
import type { DirectedQuery, MessagingConfig, MessagingEvent } from '../messaging/messaging-types';
import type { AprsStore } from '../storage';
import type { DrivenTime } from './driven-time';

export interface TestStationOptions {
  readonly callsign: string;
  readonly store: AprsStore;
  readonly time: DrivenTime;
  readonly links: readonly Transport[];
  readonly config?: Partial<MessagingConfig>;
  readonly policy?: RetryPolicy;
  readonly random?: () => number;
}

/** What the engine builds around the messaging service, running. */
export async function startStation(options: TestStationOptions) {
  // Chance is fixed at 0 unless a test brings its own, so runs repeat.
  const { store, time, links, policy, random = () => 0 } = options;
  const hub = new TransportHub({ timing: time });
  for (const link of links) hub.add(link);
  await hub.connectAll();
  const tracker = new DeliveryTracker({ timing: time, random, policy: policy && (() => policy) });
  // The callsign has to be one that parses. `config` comes last and can replace even the identity.
  const config = { identity: parseCallsign(options.callsign)!, path: ['WIDE1-1'], tocall: 'APZ001', ...options.config };
  const queries: DirectedQuery[] = [];
  const onDirectedQuery = (query: DirectedQuery) => queries.push(query);
  const messaging = new MessagingService({ store, hub, tracker, config: () => config, timing: time, onDirectedQuery });
  const events: MessagingEvent[] = [];
  // Listening begins before the start, so that events told during it are caught too.
  messaging.onEvent((event) => events.push(event));
  await messaging.start();
  return { store, hub, tracker, messaging, events, queries };
}

export type TestStation = Awaited<ReturnType<typeof startStation>>;

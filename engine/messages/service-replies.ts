import { formatCallsign, parseCallsign } from '../../core';
import { commandForText } from '../../features/services/command-text';
import type { ServiceManifest } from '../../features/services/manifest';
import { serviceThreadName } from '../../storage';
import type { Holdings } from '../holdings';

const USUAL_REPLY_SECONDS = 30;
const SHORTEST_WAIT_SECONDS = 60;
const LONGEST_WAIT_SECONDS = 600;

/** Remembers which services were asked something lately: their answers come as no surprise. */
export class ServiceReplies {
  private readonly engine: Holdings;
  /** Until when a service may answer, by its thread. */
  private readonly expected = new Map<string, number>();

  constructor(engine: Holdings) {
    this.engine = engine;
  }

  isExpected(threadId: string): boolean {
    return (this.expected.get(threadId) ?? 0) > this.engine.uptime();
  }

  noteSent(to: string, text: string): void {
    const { registry, features } = this.engine;
    const callsign = parseCallsign(to);
    const address = callsign && formatCallsign(callsign);
    const services = address === null ? [] : registry.byCallsign(address);
    if (address === null || services.length === 0) return;
    const commandOf = (service: ServiceManifest) => commandForText(service, text);

    const used = services.find(commandOf) ?? services[0]!;
    features.reports.trackService(used.id, commandOf(used)?.id ?? 'message');

    const replies = services.flatMap((service) => commandOf(service) ?? []).filter(({ expectsReply }) => expectsReply);
    if (replies.length === 0) return;
    const longest = Math.max(...replies.map(({ typicalReplySeconds }) => typicalReplySeconds ?? USUAL_REPLY_SECONDS));
    const seconds = Math.min(Math.max(2 * longest, SHORTEST_WAIT_SECONDS), LONGEST_WAIT_SECONDS);
    this.expected.set(`service:${serviceThreadName(address)}`, this.engine.uptime() + seconds * 1000);
  }
}

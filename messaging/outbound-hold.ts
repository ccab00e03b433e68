/*
 * Boils a message list down to one answer: resolved and cancelled messages drop out, and a single
 * queued one outranks those awaiting an acknowledgement.
 */
import { isResolved } from './delivery-status';
import type { TrackedMessage } from './delivery-tracker';

/** Which messages a restart of the app would hold up. */
export type OutboundHold = 'queued' | 'awaiting-ack';

export function outboundHold(
  messages: readonly Pick<TrackedMessage, 'state' | 'cancelledAt' | 'unnumbered'>[],
): OutboundHold | null {
  const open = messages.filter(({ state, cancelledAt }) => cancelledAt === null && !isResolved(state));
  if (open.some(({ state }) => state === 'queued')) return 'queued';
  // Unnumbered messages count only while they are queued.
  return open.some(({ unnumbered }) => !unnumbered) ? 'awaiting-ack' : null;
}

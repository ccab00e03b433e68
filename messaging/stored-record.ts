/*
 * Turns a message read from the store into the record that a delivery tracker takes up again,
 * parsing its callsigns and filling in what the store leaves null.
 */
import { parseCallsign } from '../core';
import { type Message, wireTextFor } from '../storage';
import type { TrackedMessage } from './delivery-tracker';

/** A stored message as it is followed, with all that is known of it; null when its callsigns can't be read. */
export function storedRecord(message: Message): TrackedMessage | null {
  const { kind, peer, wireId, groupId, partIndex, partTotal } = message;
  const from = parseCallsign(message.own);
  // A bulletin's or announcement's peer is taken as it stands, with SSID 0, so it can't cause the
  // null below.
  const to = kind === 'bulletin' || kind === 'announcement' ? { call: peer, ssid: 0 } : parseCallsign(peer);
  if (!from || !to) return null;
  // A null wireId becomes an empty messageId, so unnumbered is what tells the two cases apart.
  return {
    id: message.id,
    to,
    from,
    text: wireTextFor(message),
    messageId: wireId ?? '',
    unnumbered: wireId === null,
    ...(groupId !== null && { groupId }),
    ...(partIndex !== null && partTotal !== null && { part: { index: partIndex, total: partTotal } }),
    state: message.state ?? 'queued',
    attempts: message.attempts,
    nextRetryAt: null,
    createdAt: message.createdAt,
    lastSentAt: message.transmittedAt,
    digipeatedAt: message.digipeatedAt,
    resolvedAt: message.resolvedAt,
    cancelledAt: message.cancelledAt,
    transmittedVia: message.transmittedVia,
    digipeatedVia: message.digipeatedVia,
    resolvedVia: message.resolvedVia,
  };
}

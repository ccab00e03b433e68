/** How far an outbound message has come; "acked", "rejected" and "failed" are final. */
export type DeliveryState = 'queued' | 'transmitted' | 'digipeated' | 'acked' | 'rejected' | 'failed';

/** The route by which a message went out or was confirmed: radio, internet, or both. */
export type DeliveryVia = 'rf' | 'is' | 'both';

/** What another device or this one's receivers learnt about a message that somebody else of the account sent. */
export interface DeliveryEvidence {
  readonly digipeated?: { readonly at: number; readonly via: DeliveryVia | null };
  readonly resolved?: { readonly state: 'acked' | 'rejected'; readonly at: number; readonly via: DeliveryVia | null };
}

/** The route a message has gone out by; none while it still waits. */
export function deliverySentVia(message: {
  readonly state: DeliveryState | null;
  readonly transmittedVia?: DeliveryVia | null;
}): DeliveryVia | null {
  return message.state === null || message.state === 'queued' ? null : (message.transmittedVia ?? null);
}

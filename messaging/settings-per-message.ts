import { APP_TOCALL } from '../config/app-tocall';
import { type Callsign, type Frame, formatTnc2, parseCallsign, parseRfCallsign } from '../core';
import type { SendTarget } from '../links/transport-hub';
import type { TrackedMessage } from './delivery-tracker';
import type { MessagingConfig } from './messaging-types';

// What the settings mean for one message, with the defaults for what they leave open.

/** Where the next copy of a message goes. */
export function policyFor({ sendPolicy = 'all' }: MessagingConfig, message: TrackedMessage): SendTarget {
  if (message.heldTo === 'rf') return 'rf';
  if (message.heldTo === 'internet') return 'internet-only';
  return typeof sendPolicy === 'function' ? sendPolicy(message) : sendPolicy;
}

/** Where a frame goes that is sent once, like an acknowledgement. */
export function singleTarget({ ackPolicy, sendPolicy = 'all' }: MessagingConfig): SendTarget {
  if (ackPolicy === undefined) return typeof sendPolicy === 'function' ? 'all' : sendPolicy;
  return typeof ackPolicy === 'function' ? ackPolicy() : ackPolicy;
}

/** The ids of the links that may be used; none means all. */
export function linksFor({ sendVia = [] }: MessagingConfig, addressee?: Callsign): readonly string[] {
  return typeof sendVia === 'function' ? sendVia(addressee) : sendVia;
}

export function numberFor({ numberMessages = true }: MessagingConfig, addressee: Callsign): boolean {
  return typeof numberMessages === 'function' ? numberMessages(addressee) : numberMessages;
}

export function replyAckFor({ replyAckCapable = false }: MessagingConfig, addressee: Callsign): boolean {
  return typeof replyAckCapable === 'function' ? replyAckCapable(addressee) : replyAckCapable;
}

export function acknowledgeFor({ acknowledgeAs }: MessagingConfig, own: string): boolean {
  const callsign = parseCallsign(own);
  return !acknowledgeAs || !callsign || acknowledgeAs(callsign);
}

export function buildFrame({ path, tocall }: MessagingConfig, source: Callsign, payload: string): Frame {
  const frame = {
    source,
    destination: parseCallsign(tocall ?? APP_TOCALL) ?? { call: APP_TOCALL, ssid: 0 },
    path: path.flatMap((hop) => parseRfCallsign(hop) ?? []),
    payload,
  };
  return { ...frame, raw: formatTnc2(frame) };
}

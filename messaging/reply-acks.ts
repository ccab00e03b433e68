import { type Callsign, formatCallsign, type Packet } from '../core';
import { MINUTE_MS } from '../foundation/durations';

/** Nobody waits longer for the acknowledgement of a message. */
const REMEMBERED_MS = 30 * MINUTE_MS;
/** Whoever doesn't know acknowledgements inside messages takes both numbers for one, which has room for five characters. */
const LONGEST_NUMBER = 2;

interface Acknowledged {
  readonly messageId: string;
  readonly at: number;
}

/**
 * The newest message that each station has been told of having arrived. An acknowledgement is sent once and may get
 * lost, so whatever is written to that station says it again.
 */
export class ReplyAcks {
  private readonly newest = new Map<string, Acknowledged>();

  note(own: string, { message, frame }: Packet, at: number): void {
    for (const [key, known] of this.newest) if (at - known.at > REMEMBERED_MS) this.newest.delete(key);
    const { messageId = '', supportsReplyAck = false } = message ?? {};
    const key = `${own}>${formatCallsign(frame.source)}`;
    if (supportsReplyAck && messageId.length <= LONGEST_NUMBER) this.newest.set(key, { messageId, at });
    else this.newest.delete(key);
  }

  /** What a message between them acknowledges on its way. */
  get(own: Callsign, peer: Callsign, now: number): string | undefined {
    const known = this.newest.get(`${formatCallsign(own)}>${formatCallsign(peer)}`);
    return known && now - known.at <= REMEMBERED_MS ? known.messageId : undefined;
  }
}

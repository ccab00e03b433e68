import { encodeAck, formatCallsign, type Packet, type PacketMessage, parseCallsign } from '../core';
import { detached } from '../foundation/detached';
import { TaskQueue } from '../foundation/task-queue';
import { dedupKey, type FrameMeta } from '../links/transport';
import type { HeardCopy } from '../links/transport-hub';
import { GROUP_THREAD_PREFIX, type Message, parseThreadId } from '../storage';
import type { AskedBy } from './answer-allowance';
import { type MessagingContext, reportError } from './messaging-context';
import { acknowledgeFor, linksFor } from './settings-per-message';
import { type AnswerOutcome, sendOnce } from './transmitting';

const REPEAT_GAP_MS = 5_000;
const MEMORY_MS = 300_000;
const NOT_SENT: AnswerOutcome = { accepted: [], failed: [], heldBack: false };

interface AnsweredMessage {
  /** The callsign that it was addressed to. */
  readonly own: string;
  /** The latest copy. */
  packet: Packet;
  seenAt: number;
  /** When a link last took an acknowledgement. */
  ackedAt: number | null;
  /** A radio has yet to send it, should the message be heard on the air as well. */
  heldBack: boolean;
}

interface LateMessage {
  readonly packet: Packet;
  readonly own: string;
  readonly filedAt: number;
}

/** Tells the senders of messages to this station that they have arrived, once they are filed. */
export class Acknowledger {
  private readonly context: MessagingContext;
  /** The messages acknowledged lately, by what makes two copies the same packet, whichever gate wrapped them. */
  private readonly answered = new Map<string, AnsweredMessage>();
  /** After a start, what the back-end kept may be here before the first link is up. */
  private waiting: readonly LateMessage[] = [];
  /** Apart from the write queue: a radio that hangs holds up its own acknowledgements, and not the filing of packets. */
  private readonly queue = new TaskQueue();

  constructor(context: MessagingContext) {
    this.context = context;
  }

  /** Takes what was heard, with the message that it brought. */
  filed({ meta }: HeardCopy, packet: Packet, message: Message | undefined): void {
    if (message && wantsAnswer(packet, message)) {
      this.answerSoon(this.remember(packet, addressedOf(packet, message)), meta);
    } else {
      this.answered.delete(dedupKey(packet.frame));
    }
  }

  /** Whoever repeats a message has not heard its acknowledgement. */
  repeated({ meta }: HeardCopy, packet: Packet): void {
    const answered = this.answered.get(dedupKey(packet.frame));
    if (answered) this.answerSoon(answered, meta);
  }

  /** Takes a message that the back-end kept while the station was away. */
  filedLate(packet: Packet, message: Message): void {
    const own = addressedOf(packet, message);
    if (!wantsAnswer(packet, message) || !acknowledgeFor(this.context.config(), own)) return;
    this.waiting = [...this.waiting, { packet, own, filedAt: this.context.timing.uptime() }];
    this.answerLate();
  }

  /** Acknowledges what has waited for a link. */
  answerLate(): void {
    const { waiting, context } = this;
    if (waiting.length === 0 || !context.hub.hasPathVia(linksFor(context.config()))) return;
    this.waiting = [];
    const oldest = context.timing.uptime() - MEMORY_MS;
    for (const { packet, own, filedAt } of waiting) {
      if (filedAt >= oldest) this.soon(() => this.acknowledge(packet, own, 'internet'));
    }
  }

  /** Runs something when the acknowledgements so far are sent. */
  afterwards(run: () => void): void {
    this.soon(async () => run());
  }

  /** Acknowledges a message that another of the user's devices received; true when a link took it. */
  async answerForAnotherDevice({ own, peer, wireId, direction, threadId }: Message): Promise<boolean> {
    const kind = parseThreadId(threadId)?.kind;
    if (direction !== 'in' || wireId === null || kind === 'group' || kind === 'bulletin') return false;
    if (!acknowledgeFor(this.context.config(), own)) return false;
    const { accepted } = await this.send(own, wireId, encodeAck(peer, wireId), 'internet');
    return accepted.length > 0;
  }

  private remember(packet: Packet, own: string): AnsweredMessage {
    const seenAt = this.context.timing.uptime();
    for (const [key, entry] of this.answered) {
      if (seenAt - entry.seenAt > MEMORY_MS) this.answered.delete(key);
    }
    const key = dedupKey(packet.frame);
    const earlier = this.answered.get(key);
    // A further copy has the same entry: what waits for a radio by then is answered once.
    const known = earlier?.own === own ? earlier : { own, ackedAt: null, heldBack: false };
    const entry: AnsweredMessage = Object.assign(known, { packet, seenAt });
    this.answered.set(key, entry);
    return entry;
  }

  private answerSoon(entry: AnsweredMessage, meta: FrameMeta): void {
    this.soon(() => this.answer(entry, meta));
  }

  private soon(task: () => Promise<unknown>): void {
    detached('messaging.acknowledge', this.queue.run(task));
  }

  private async answer(entry: AnsweredMessage, { isLocalRF }: FrameMeta): Promise<void> {
    const at = this.context.timing.uptime();
    if (!acknowledgeFor(this.context.config(), entry.own)) return;
    const isOwedByRadio = isLocalRF && entry.heldBack;
    if (!isOwedByRadio && entry.ackedAt !== null && at - entry.ackedAt < REPEAT_GAP_MS) return;
    const { accepted, heldBack } = await this.acknowledge(entry.packet, entry.own, isLocalRF ? 'radio' : 'internet');
    if (accepted.length > 0) entry.ackedAt = this.context.timing.uptime();
    entry.heldBack = heldBack;
  }

  private async acknowledge({ message, frame }: Packet, own: string, askedBy: AskedBy): Promise<AnswerOutcome> {
    if (message?.messageId === undefined) return NOT_SENT;
    const { messageId, supportsReplyAck } = message;
    return this.send(own, messageId, encodeAck(formatCallsign(frame.source), messageId, supportsReplyAck), askedBy);
  }

  /** The acknowledgement comes from the callsign that was addressed. */
  private async send(own: string, messageId: string, payload: string, askedBy: AskedBy): Promise<AnswerOutcome> {
    const { hub, config, store } = this.context;
    if (hub.transmitHeld !== null) return NOT_SENT;
    try {
      const source = parseCallsign(own) ?? config().identity;
      // Whoever is told that his message has arrived sends it no more.
      await store.db.sync();
      return await sendOnce(this.context, source, payload, askedBy);
    } catch (error) {
      reportError(this.context, `acknowledging ${messageId}`, error);
      return NOT_SENT;
    }
  }
}

/** What is said to everybody is nobody's to answer, or all stations would answer at once. */
export function isDirected(received: PacketMessage | undefined, filed: Message): boolean {
  return (
    (received?.kind === 'message' || received?.kind === 'query') && !filed.threadId.startsWith(GROUP_THREAD_PREFIX)
  );
}

/** Which of the station's callsigns the packet names. A post to a net comes for several, and is filed under the first. */
export function addressedOf({ message }: Packet, filed: Message): string {
  const callsign = parseCallsign(message?.addressee ?? '');
  return callsign ? formatCallsign(callsign) : filed.own;
}

function wantsAnswer({ message }: Packet, filed: Message): boolean {
  return message?.messageId !== undefined && isDirected(message, filed);
}

import {
  encodeAck,
  type Frame,
  formatCallsign,
  formatTnc2,
  type Packet,
  type PacketMessage,
  parseCallsign,
  parseLine,
  parsePacket,
} from '../core';
import { detached } from '../foundation/detached';
import { TaskQueue } from '../foundation/task-queue';
import { dedupKey, type FrameMeta, type Provenance } from '../links/transport';
import type { HeardCopy } from '../links/transport-hub';
import {
  GROUP_THREAD_PREFIX,
  type HandledMark,
  type HeardPacket,
  type IngestResult,
  type Message,
  parseThreadId,
} from '../storage';
import type { AskedBy } from './answer-allowance';
import { answerOf } from './delivery-tracker';
import type { ReadCopy } from './heard-packets';
import { type MessagingContext, reportError } from './messaging-context';
import type { DirectedQuery, HistoryEntry, MissedMessage } from './messaging-types';
import { acknowledgeFor } from './settings-per-message';
import { storedRecord } from './stored-record';
import { type AnswerOutcome, sendOnce } from './transmitting';
import type { Witness } from './witness';

const SERVER_TRANSPORT_ID = 'server';
/** Whoever sent a message longer ago has given up waiting for its acknowledgement. */
const SERVER_ACK_WINDOW_MS = 86_400_000;
/** A longer transaction would keep others waiting who read. */
const FILED_TOGETHER = 50;
const ACK_REPEAT_GAP_MS = 5_000;
const ANSWERED_MEMORY_MS = 300_000;

/** Files what is heard, and acknowledges the messages to this station. Its steps run on the write queue. */
export class Receiver {
  private readonly context: MessagingContext;
  private readonly witness: Witness;
  private readonly onDirectedQuery: (query: DirectedQuery) => unknown;
  /** The messages acknowledged lately, by what makes two copies the same packet. */
  private readonly answered = new Map<string, AnsweredMessage>();
  /** Apart from the write queue: a radio that hangs holds up its own acknowledgements, and not the filing of packets. */
  private readonly answering = new TaskQueue();

  constructor(context: MessagingContext, witness: Witness, onDirectedQuery: (query: DirectedQuery) => unknown) {
    this.context = context;
    this.witness = witness;
    this.onDirectedQuery = onDirectedQuery;
  }

  /**
   * Reads the first copy of a packet. Filing it may have to wait for the disk, and a message that it answers must not go
   * out again meanwhile, so that is noted at once.
   */
  read({ frame, meta }: HeardCopy): ReadCopy {
    const packet = parsePacket(frame, meta.receivedAt);
    const live = !meta.fromCapture;
    const tellsOfSent = live && this.context.tracker.observe(packet, meta.isLocalRF ? 'rf' : 'is');
    return { frame, meta, packet, live, tellsOfSent };
  }

  /** Takes packets that came in together. */
  async handleFrames(copies: readonly ReadCopy[]): Promise<void> {
    for (let start = 0; start < copies.length; start += FILED_TOGETHER) {
      const heard = copies.slice(start, start + FILED_TOGETHER);
      for (const { packet, meta, tellsOfSent } of heard) {
        if (meta.fromCapture) continue;
        const via = meta.isLocalRF ? 'rf' : 'is';
        if (!tellsOfSent) await this.observeLate(packet, via);
        this.witness.observe(packet, via);
      }
      const filed = await this.file(heard);
      for (const [place, copy] of heard.entries()) {
        const result = filed[place];
        if (result) await this.handleFiled(copy, copy.packet, result);
      }
    }
  }

  /** A mailbox may have kept a message, and brought it to its addressee long after the station gave it up. */
  private async observeLate(packet: Packet, via: 'rf' | 'is'): Promise<void> {
    const { store, tracker } = this.context;
    const answer = answerOf(packet);
    if (!answer?.addressee || !store.ownCalls().includes(answer.addressee.call)) return;
    try {
      const message = await store.outbound.findGivenUp(packet.frame.source, answer.messageId);
      const failed = message && storedRecord(message);
      if (failed) tracker.observeLate(failed, packet, via);
    } catch (error) {
      reportError(this.context, `looking for what ${answer.messageId} answers`, error);
    }
  }

  /** Null stands for a packet that couldn't be filed. It doesn't take along those that came with it. */
  private async file(heard: readonly HeardPacket[]): Promise<readonly (IngestResult | null)[]> {
    try {
      return await this.context.store.ingestAll(heard);
    } catch (error) {
      if (heard.length === 1) {
        reportError(this.context, 'ingesting packet', error);
        return [null];
      }
      const filed: (IngestResult | null)[] = [];
      for (const packet of heard) filed.push(...(await this.file([packet])));
      return filed;
    }
  }

  private async handleFiled({ frame, meta }: HeardCopy, packet: Packet, filed: IngestResult): Promise<void> {
    const { receivedAt, fromCapture = false, watched = !fromCapture } = meta;
    if (filed.emergency && watched) {
      this.context.emit({ type: 'emergency', callsign: filed.emergency.callsign, receivedAt });
    }
    const { inbound } = filed;
    const isToAcknowledge = !fromCapture && inbound !== undefined && shouldAcknowledge(packet.message, inbound.message);
    if (!isToAcknowledge && !fromCapture) this.answered.delete(dedupKey(frame));
    if (!inbound) return;
    const { message, isNew } = inbound;
    if (isToAcknowledge) this.answerSoon(this.remember(frame, packet, addressedOf(packet, message)), meta);
    if (isNew && !fromCapture && message.text.startsWith('?') && isDirected(packet.message, message)) {
      const query = { text: message.text, from: packet.frame.source, own: message.own, route: headerOf(frame) };
      // The acknowledgement goes first.
      this.soon(async () => void this.handOver(query));
    }
    const receivedVia = fromCapture ? null : meta.isLocalRF ? 'rf' : 'is';
    this.context.emit({ type: 'inbound', message, notify: isNew && watched, receivedVia });
  }

  /** Takes a further copy of a packet, together with the records of all its copies. */
  async handleCopy(copy: HeardCopy, provenance: Provenance): Promise<void> {
    const { frame, meta } = copy;
    const packet = parsePacket(frame, meta.receivedAt);
    const via = meta.isLocalRF ? 'rf' : 'is';
    const isOwn = provenance.some(({ sentByUs }) => sentByUs);
    if (isOwn) this.context.tracker.observe(packet, via);
    this.witness.observe(packet, via);
    const firstHeardAt = Math.min(...provenance.map(({ receivedAt }) => receivedAt));
    try {
      const filed = await this.context.store.addProvenance(packet, meta, firstHeardAt);
      if (filed?.inbound?.isNew) await this.handleFiled(copy, packet, filed);
    } catch (error) {
      reportError(this.context, 'recording packet provenance', error);
    }
    // Whoever repeats a message has not heard its acknowledgement.
    const answered = isOwn ? undefined : this.answered.get(dedupKey(frame));
    if (answered) this.answerSoon(answered, meta);
  }

  /**
   * Files what the back-end kept while the station was away, and answers the messages that are new. Fails at the end when
   * the disk had no room for one: whoever passes over it now never gets it again.
   */
  async fileFromServer(items: readonly MissedMessage[], announce: boolean): Promise<readonly Message[]> {
    const now = this.context.now();
    const missed = items.flatMap((item) => {
      const packet = messagePacket(item);
      return packet ? [{ item, packet, key: messageKey(packet) }] : [];
    });
    // A sender repeats a message until it is acknowledged, and the last copy tells whether it still waits.
    const lastCopies = new Map(missed.map((copy) => [copy.key, copy]));
    const newKeys = new Set<string>();
    const filed: Message[] = [];
    const failures: unknown[] = [];
    for (const copy of missed) {
      const { item, packet, key } = copy;
      const filing = await this.context.store.fileFromServer(packet, serverMeta(item)).catch((error: unknown) => {
        reportError(this.context, 'filing a missed message', error);
        failures.push(error);
        return null;
      });
      if (!filing) continue;
      const { message, isNew } = filing;
      const own = addressedOf(packet, message);
      if (isNew) filed.push(message);
      // A post to a net that is filed already still waits for the answer of a further callsign.
      if (isNew || own !== message.own) newKeys.add(key);
      const isAwaited = !item.acked && now - item.receivedAt < SERVER_ACK_WINDOW_MS && newKeys.has(key);
      if (isAwaited && copy === lastCopies.get(key) && shouldAcknowledge(packet.message, message)) {
        if (acknowledgeFor(this.context.config(), own)) this.soon(() => this.acknowledge(packet, own, 'internet'));
      }
      if (isNew) {
        const event = { type: 'inbound', message, notify: true, receivedVia: SERVER_TRANSPORT_ID } as const;
        this.context.emit(announce ? { ...event, announce } : event);
      }
    }
    if (failures.length > 0) throw failures[0];
    return filed;
  }

  /** Files messages of the back-end's history, quietly; answers how many were new. Fails at the end like the above. */
  async fileHistory(items: readonly HistoryEntry[]): Promise<number> {
    let filed = 0;
    const failures: unknown[] = [];
    for (const item of items) {
      const packet = messagePacket(item);
      if (!packet) continue;
      try {
        if (await this.context.store.fileHistory(packet, serverMeta(item), item)) filed++;
      } catch (error) {
        reportError(this.context, 'filing message history', error);
        failures.push(error);
      }
    }
    if (failures.length > 0) throw failures[0];
    return filed;
  }

  /** Notes on a logged packet what the station did with it; null when there is no such packet. */
  async noteHandled(frame: Frame, mark: HandledMark, since: number): Promise<number | null> {
    try {
      return await this.context.store.noteHandled(frame, mark, since);
    } catch {
      // The packet itself is filed; it only lacks a remark.
      return null;
    }
  }

  /** Acknowledges a message that another of the user's devices received. */
  async acknowledgeForAnotherDevice(message: Message): Promise<boolean> {
    const { own, peer, wireId, direction, threadId } = message;
    const kind = parseThreadId(threadId)?.kind;
    if (direction !== 'in' || wireId === null || kind === 'group' || kind === 'bulletin') return false;
    if (!acknowledgeFor(this.context.config(), own)) return false;
    const { accepted } = await this.sendAck(own, wireId, encodeAck(peer, wireId), 'internet');
    return accepted.length > 0;
  }

  private remember(frame: Frame, packet: Packet, own: string): AnsweredMessage {
    const seenAt = this.context.timing.uptime();
    for (const [key, entry] of this.answered) {
      if (seenAt - entry.seenAt > ANSWERED_MEMORY_MS) this.answered.delete(key);
    }
    const key = dedupKey(frame);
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

  private soon(answer: () => Promise<unknown>): void {
    detached('messaging.acknowledge', this.answering.run(answer));
  }

  private async answer(entry: AnsweredMessage, { isLocalRF }: FrameMeta): Promise<void> {
    const at = this.context.timing.uptime();
    if (!acknowledgeFor(this.context.config(), entry.own)) return;
    const isOwedByRadio = isLocalRF && entry.heldBack;
    if (!isOwedByRadio && entry.ackedAt !== null && at - entry.ackedAt < ACK_REPEAT_GAP_MS) return;
    const { accepted, heldBack } = await this.acknowledge(entry.packet, entry.own, isLocalRF ? 'radio' : 'internet');
    if (accepted.length > 0) entry.ackedAt = this.context.timing.uptime();
    entry.heldBack = heldBack;
  }

  private async acknowledge({ message, frame }: Packet, own: string, askedBy: AskedBy): Promise<AnswerOutcome> {
    if (message?.messageId === undefined) return NOT_SENT;
    const { messageId, supportsReplyAck } = message;
    const payload = encodeAck(formatCallsign(frame.source), messageId, supportsReplyAck);
    return this.sendAck(own, messageId, payload, askedBy);
  }

  /** The acknowledgement comes from the callsign that was addressed. */
  private async sendAck(own: string, messageId: string, payload: string, askedBy: AskedBy): Promise<AnswerOutcome> {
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

  /** Nothing waits for the answer to a query, which takes its time on a slow link. */
  private async handOver(query: DirectedQuery): Promise<void> {
    try {
      await this.onDirectedQuery(query);
    } catch (error) {
      reportError(this.context, 'handling directed query', error);
    }
  }
}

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

const NOT_SENT: AnswerOutcome = { accepted: [], failed: [], heldBack: false };

function shouldAcknowledge(received: PacketMessage | undefined, filed: Message): boolean {
  return received?.messageId !== undefined && isDirected(received, filed);
}

/** What is said to everybody is nobody's to answer, or all stations would answer at once. */
function isDirected(received: PacketMessage | undefined, filed: Message): boolean {
  return (
    (received?.kind === 'message' || received?.kind === 'query') && !filed.threadId.startsWith(GROUP_THREAD_PREFIX)
  );
}

/** Which of the station's callsigns the packet names. A post to a net comes for several, and is filed under the first. */
function addressedOf({ message }: Packet, filed: Message): string {
  const callsign = parseCallsign(message?.addressee ?? '');
  return callsign ? formatCallsign(callsign) : filed.own;
}

function headerOf(frame: Frame): string {
  const end = frame.raw.indexOf(':', frame.raw.indexOf('>') + 1);
  if (end >= 0) return frame.raw.slice(0, end);
  const line = formatTnc2(frame);
  return line.slice(0, line.indexOf(':'));
}

function messagePacket({ line, receivedAt }: MissedMessage): Packet | null {
  const packet = parseLine(line, receivedAt);
  return packet?.message ? packet : null;
}

function messageKey({ frame, message }: Packet): string {
  return [formatCallsign(frame.source), message?.addressee, message?.messageId].join(' ');
}

function serverMeta({ receivedAt }: MissedMessage) {
  return { transportId: SERVER_TRANSPORT_ID, isLocalRF: false, onInternet: true, receivedAt };
}

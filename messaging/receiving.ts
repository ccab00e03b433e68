import { type Frame, formatCallsign, formatTnc2, type Packet, parseLine, parsePacket } from '../core';
import type { Provenance } from '../links/transport';
import type { HeardCopy } from '../links/transport-hub';
import type { HandledMark, HeardPacket, IngestResult, Message } from '../storage';
import { type Acknowledger, addressedOf, isDirected } from './acknowledging';
import { answerOf } from './delivery-tracker';
import type { ReadCopy } from './heard-packets';
import { type MessagingContext, reportError } from './messaging-context';
import type { DirectedQuery, HistoryEntry, MissedMessage } from './messaging-types';
import { storedRecord } from './stored-record';
import type { Witness } from './witness';

const SERVER_TRANSPORT_ID = 'server';
/** Whoever sent a message longer ago has given up waiting for its acknowledgement. */
const SERVER_ACK_WINDOW_MS = 86_400_000;
/** A longer transaction would keep others waiting who read. */
const FILED_TOGETHER = 50;

interface ReceiverDeps {
  readonly witness: Witness;
  readonly acknowledger: Acknowledger;
  readonly onDirectedQuery: (query: DirectedQuery) => unknown;
}

/** Files what is heard, and passes on what follows from it. Its steps run on the write queue. */
export class Receiver {
  private readonly context: MessagingContext;
  private readonly deps: ReceiverDeps;
  /** By callsign, whether the station's last report told of an emergency, where the database lacks that report. */
  private readonly unfiledEmergencies = new Map<string, boolean>();

  constructor(context: MessagingContext, deps: ReceiverDeps) {
    this.context = context;
    this.deps = deps;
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
        this.deps.witness.observe(packet, via);
      }
      const filed = await this.file(heard);
      for (const [place, copy] of heard.entries()) {
        const result = filed[place] ?? null;
        await this.announceEmergency(copy, result);
        if (result) this.handleFiled(copy, copy.packet, result);
      }
    }
  }

  /** A mailbox may have kept a message, and brought it to its addressee long after the station gave it up. */
  private async observeLate(packet: Packet, via: 'rf' | 'is'): Promise<void> {
    const { store, tracker } = this.context;
    const answer = answerOf(packet);
    if (!answer?.addressee || !store.ownCalls().includes(answer.addressee.call)) return;
    try {
      const message = await store.outbound.findGivenUp(packet.frame.source, answer.addressee, answer.messageId);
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

  /** Each is announced once, also when the disk takes nothing. */
  private async announceEmergency({ packet, meta }: ReadCopy, filed: IngestResult | null): Promise<void> {
    const { receivedAt, fromCapture = false, watched = !fromCapture } = meta;
    const { type, position, micEStatus } = packet;
    if (!watched || !position || type === 'object' || type === 'item') return;
    const callsign = formatCallsign(packet.frame.source);
    const isEmergency = micEStatus === 'Emergency';
    const before = this.unfiledEmergencies.get(callsign);
    if (filed) this.unfiledEmergencies.delete(callsign);
    else this.unfiledEmergencies.set(callsign, isEmergency);
    if (!isEmergency) return;
    const isKnown = before ?? (filed ? !filed.emergency : await this.isStoredEmergency(callsign));
    if (!isKnown) this.context.emit({ type: 'emergency', callsign, receivedAt });
  }

  private async isStoredEmergency(callsign: string): Promise<boolean> {
    // Where the disk can't even be read, every emergency is news.
    const station = await this.context.store.stations.get(callsign).catch(() => undefined);
    return station?.micEStatus === 'Emergency';
  }

  private handleFiled(copy: HeardCopy, packet: Packet, filed: IngestResult): void {
    const { frame, meta } = copy;
    const { acknowledger } = this.deps;
    const { fromCapture = false, watched = !fromCapture } = meta;
    const { inbound } = filed;
    if (!fromCapture) acknowledger.filed(copy, packet, inbound?.message);
    if (!inbound) return;
    const { message, isNew } = inbound;
    if (isNew && !fromCapture && message.text.startsWith('?') && isDirected(packet.message, message)) {
      const query = { text: message.text, from: packet.frame.source, own: message.own, route: headerOf(frame) };
      acknowledger.afterwards(() => void this.handOver(query));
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
    this.deps.witness.observe(packet, via);
    const firstHeardAt = Math.min(...provenance.map(({ receivedAt }) => receivedAt));
    try {
      const filed = await this.context.store.addProvenance(packet, meta, firstHeardAt);
      if (filed?.inbound?.isNew) this.handleFiled(copy, packet, filed);
    } catch (error) {
      reportError(this.context, 'recording packet provenance', error);
    }
    if (!isOwn) this.deps.acknowledger.repeated(copy, packet);
  }

  /**
   * Files what the back-end kept while the station was away, and answers the messages that are new. Fails at the end when
   * the disk had no room for one: whoever passes over it now never gets it again.
   */
  async fileFromServer(items: readonly MissedMessage[], announce: boolean): Promise<readonly Message[]> {
    const { acknowledger } = this.deps;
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
      // A post to a net that is filed already still waits for the answer of a further callsign.
      if (isNew || addressedOf(packet, message) !== message.own) newKeys.add(key);
      const isAwaited = !item.acked && now - item.receivedAt < SERVER_ACK_WINDOW_MS;
      if (isAwaited && newKeys.has(key) && copy === lastCopies.get(key)) acknowledger.filedLate(packet, message);
      if (!isNew) continue;
      filed.push(message);
      const event = { type: 'inbound', message, notify: true, receivedVia: SERVER_TRANSPORT_ID } as const;
      this.context.emit(announce ? { ...event, announce } : event);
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

  /** Nothing waits for the answer to a query, which takes its time on a slow link. */
  private async handOver(query: DirectedQuery): Promise<void> {
    try {
      await this.deps.onDirectedQuery(query);
    } catch (error) {
      reportError(this.context, 'handling directed query', error);
    }
  }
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

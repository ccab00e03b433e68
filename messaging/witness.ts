import { type Packet, parseLine, utf8Encode } from '../core';
import { REPLAY_TRANSPORT_ID } from '../links/replay';
import { type DeliveryEvidence, type Message, type PacketCopy, type StoredPacket, wireTextFor } from '../storage';
import { DeliveryTracker, type DeliveryTrackerEvent, type TrackedMessage } from './delivery-tracker';
import { type MessagingContext, reportError, writeLater } from './messaging-context';
import { storedRecord } from './stored-record';

/** Messages of other devices are followed for a day. */
const WITNESS_WINDOW_MS = 86_400_000;
/** Clocks of two devices differ, and a message may be heard before this device learns of it. */
const LOOK_BACK_MARGIN_MS = 120_000;
const LOOK_BACK_PACKETS = 20;

/**
 * Listens for the messages that the user's other devices sent. What this device hears of one, that it was repeated or
 * answered, goes into the store, and from there to the device that waits for it.
 */
export class Witness {
  private readonly context: MessagingContext;
  private tracker: DeliveryTracker;
  /** The messages for which the packet log has been searched. */
  private lookedBack: ReadonlySet<string> = new Set();

  constructor(context: MessagingContext) {
    this.context = context;
    this.tracker = this.newWitness();
  }

  observe(packet: Packet, via: 'rf' | 'is', heardAt?: number): void {
    this.tracker.observe(packet, via, heardAt);
  }

  /** Reads from the store whom to listen for. Runs on the write queue. */
  async rebuild(): Promise<void> {
    let listed: readonly Message[];
    try {
      listed = await this.context.store.outbound.listWitnessable(this.context.now() - WITNESS_WINDOW_MS);
    } catch (error) {
      reportError(this.context, 'listing the messages other devices sent', error);
      return;
    }
    const tracker = this.newWitness();
    const followed = listed.filter((message) => {
      const entry = witnessEntry(message);
      if (entry) tracker.adopt(entry);
      return entry !== null;
    });
    this.tracker = tracker;
    const lookedBack = this.lookedBack;
    this.lookedBack = new Set(followed.map(({ id }) => id));
    for (const message of followed) {
      if (!lookedBack.has(message.id)) await this.lookBack(message);
    }
  }

  private newWitness(): DeliveryTracker {
    const tracker = new DeliveryTracker({ timing: this.context.timing, random: () => 0 });
    tracker.onEvent((event) => this.record(event));
    return tracker;
  }

  private record({ type, message }: DeliveryTrackerEvent): void {
    const now = this.context.now();
    if (type === 'digipeat-confirmed') {
      const via = message.digipeatedVia;
      this.store(message.id, 'digipeated', via, { digipeated: { at: message.digipeatedAt ?? now, via } });
    } else if (type === 'ack-received' || type === 'rej-received') {
      const state = type === 'ack-received' ? 'acked' : 'rejected';
      const via = message.resolvedVia;
      this.store(message.id, state, via, { resolved: { state, at: message.resolvedAt ?? now, via } });
    }
  }

  private store(
    messageId: string,
    state: 'digipeated' | 'acked' | 'rejected',
    via: TrackedMessage['resolvedVia'],
    evidence: DeliveryEvidence,
  ): void {
    writeLater(this.context, async () => {
      try {
        const isNews = await this.context.store.outbound.recordWitnessed(messageId, evidence);
        if (isNews) this.context.emit({ type: 'witnessed', messageId, state, via });
      } catch (error) {
        reportError(this.context, `recording what was heard of ${messageId}`, error);
      }
    });
  }

  /** Searches the packet log for what was heard of a message before this device knew of it. */
  private async lookBack(message: Message): Promise<void> {
    const { packets } = this.context.store;
    const { id, own, peer, wireId } = message;
    const since = message.createdAt - LOOK_BACK_MARGIN_MS;
    const searches =
      wireId === null
        ? [{ source: own, rawContains: utf8Encode(wireTextFor(message)) }]
        : [
            { source: own, rawContains: `{${wireId}` },
            ...['ack', 'rej', '}'].map((mark) => ({ source: peer, rawContains: mark + wireId })),
          ];
    try {
      for (const search of searches) {
        const found = await packets.list({ ...search, since, limit: LOOK_BACK_PACKETS });
        for (const packet of [...found].reverse()) await this.witnessLogged(packet);
      }
    } catch (error) {
      reportError(this.context, `searching the log for what was heard of ${id}`, error);
    }
  }

  private async witnessLogged(stored: StoredPacket): Promise<void> {
    if (stored.sentByUs) return;
    const observeLine = (line: string, { transportId, isLocalRF, receivedAt }: StoredPacket | PacketCopy) => {
      // A recording tells nothing of what is on the air now.
      const packet = transportId === REPLAY_TRANSPORT_ID ? null : parseLine(line, receivedAt);
      if (packet) this.observe(packet, isLocalRF ? 'rf' : 'is', receivedAt);
    };
    observeLine(stored.raw, stored);
    if (!stored.copies) return;
    const payload = stored.raw.slice(stored.raw.indexOf(':', stored.raw.indexOf('>')));
    for (const copy of await this.context.store.packets.copiesOf(stored.id)) {
      observeLine(`${stored.source}>${stored.destination}${copy.path && `,${copy.path}`}${payload}`, copy);
    }
  }
}

/** The message as its own device follows it; null when its callsigns can't be read. */
function witnessEntry(message: Message): TrackedMessage | null {
  const record = storedRecord(message);
  // One that still waits on its device may be sent before this one hears of it.
  const state = message.digipeatedAt === null ? 'transmitted' : 'digipeated';
  return record && { ...record, state, resolvedAt: null, resolvedVia: null };
}

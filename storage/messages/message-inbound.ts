import { type Callsign, formatCallsign, MAX_MESSAGE_TEXT, type Packet, type PacketMessage } from '../../core';
import type { CopyMeta } from '../heard/packet-log';
import { stationKey } from '../heard/station-key';
import type { SqlDatabase } from '../sql';
import { queryOne, textOf } from '../sql-values';
import type { ThreadFiling } from '../threads/thread-filing';
import { groupThreadId, makeMessageId, netRouting, netThreadGroup, smsRouting } from '../threads/thread-ids';
import type { Thread } from '../threads/thread-rows';
import { liveTime, noteActivity } from '../threads/thread-summary';
import { isCopyOfDeleted } from './deleted-messages';
import {
  insertMessage,
  type Message,
  type MessageColumns,
  type MessageVia,
  messageOf,
  readBack,
  readMessages,
  readMessagesOfThreads,
} from './message-rows';
import { maySayAgain, type ReceivedMessage, sameMessage } from './same-message';

export interface InboundFiling {
  readonly message: Message;
  /** False when the message was filed before. */
  readonly isNew: boolean;
}

export interface InboundOptions {
  /** The message group that it was sent to. */
  readonly group?: string;
  /** It was addressed to an extra identity, whose conversations may be kept apart. */
  readonly separateThread?: boolean;
  readonly via?: MessageVia;
  /** It has just been heard. */
  readonly live?: boolean;
  /** File it as already read. */
  readonly readAt?: number;
}

const OWN_POST_RETURNS_MS = 300_000;

/** Files what other stations write to this one. */
export class InboundMessages {
  private readonly database: SqlDatabase;
  private readonly filing: ThreadFiling;

  constructor(filing: ThreadFiling) {
    this.database = filing.database;
    this.filing = filing;
  }

  /** Files a received message once; null for a packet that is none. `own` is the callsign that it is filed under. */
  async recordInbound(
    packet: Packet,
    meta: Pick<CopyMeta, 'receivedAt'>,
    own: Callsign,
    packetId: number | null,
    options: InboundOptions = {},
  ): Promise<InboundFiling | null> {
    const { message } = packet;
    if (!message || message.kind === 'ack' || message.kind === 'rej') return null;
    const { source, destination } = packet.frame;
    const { receivedAt } = meta;
    const { text, openThread } = this.placeOf(message, source, receivedAt, own, options);
    const packetColumns = {
      direction: 'in',
      kind: message.kind,
      peer_call: source.call,
      peer_ssid: source.ssid,
      own_call: own.call,
      own_ssid: own.ssid,
      text,
      wire_id: message.messageId ?? null,
      packet_id: packetId,
      tocall: formatCallsign(destination),
      via: options.via ?? null,
      read_at: options.readAt ?? null,
    } as const;
    const group = options.group === undefined ? null : groupThreadId(options.group);
    const copy = messageOf({ ...packetColumns, thread_id: group, created_at: receivedAt });
    if (await isCopyOfDeleted(this.database, copy)) return { message: copy, isNew: false };

    const thread = await openThread();
    const received = {
      threadId: thread.id,
      kind: message.kind,
      ownCall: own.call,
      ownSsid: own.ssid,
      wireId: message.messageId ?? null,
      text,
      createdAt: receivedAt,
    };
    const { live = false } = options;
    const earlier = (await this.findInboundDuplicate(source, received)) ?? (await this.findOwnPost(source, received));
    const isCopy = earlier !== undefined && !(live && (await this.isNextAnswer(received, earlier)));
    if (isCopy) return { message: earlier, isNew: false };

    const createdAt = live ? await liveTime(this.database, thread.id, receivedAt) : receivedAt;
    const id = makeMessageId(this.filing.installId, receivedAt, source, message, packetId);
    const columns: MessageColumns = { id, thread_id: thread.id, created_at: createdAt, ...packetColumns };
    // A gateway may have garbled the copy that came in the same moment.
    const isNew = await insertMessage(this.database, columns, { ifNew: true });
    if (isNew) {
      await noteActivity(this.database, thread.id, {
        at: createdAt,
        preview: text,
        previewIfNewest: !live,
        live,
        unread: options.readAt === undefined,
      });
    }
    return {
      message: await readBack(this.database, id, `inbound message ${id} vanished immediately after insert`),
      isNew,
    };
  }

  /** The thread in which a logged message packet was filed. */
  async threadIdForPacket(query: {
    readonly packetId: number;
    readonly peer: string;
    readonly wireId: string | null;
  }): Promise<string | null> {
    const byPacket = await queryOne(
      this.database,
      "SELECT thread_id FROM messages WHERE packet_id = ? AND thread_id NOT GLOB 'app:*' LIMIT 1",
      [query.packetId],
    );
    if (byPacket) return textOf(byPacket.thread_id);
    if (query.wireId === null) return null;
    const peer = stationKey(query.peer);
    const byNumber = await queryOne(
      this.database,
      `SELECT thread_id FROM messages
       WHERE direction IN ('in', 'out') AND peer_call = ? AND peer_ssid = ? AND wire_id = ? AND thread_id NOT GLOB 'app:*'
       ORDER BY created_at DESC LIMIT 1`,
      [peer.call, peer.ssid, query.wireId],
    );
    return byNumber ? textOf(byNumber.thread_id) : null;
  }

  /** What other devices received that this one may still have to acknowledge on the air. */
  listSyncedInbound(since: number): Promise<readonly Message[]> {
    return readMessagesOfThreads(
      this.database,
      `threads.kind NOT IN ('app', 'group', 'bulletin')
        AND messages.direction = 'in' AND messages.origin = 'sync' AND messages.wire_id IS NOT NULL`,
      since,
    );
  }

  /** Whether a station has sent a message longer than the common limit, and so takes such ones itself. */
  async sendsLongMessages(callsign: Callsign): Promise<boolean> {
    const row = await queryOne(
      this.database,
      `SELECT 1 FROM messages
       WHERE direction = 'in' AND peer_call = ? AND peer_ssid = ? AND kind = 'message'
         AND length(CAST(text AS BLOB)) > ? LIMIT 1`,
      [callsign.call.toUpperCase(), callsign.ssid, MAX_MESSAGE_TEXT],
    );
    return row !== undefined;
  }

  private placeOf(
    message: PacketMessage,
    source: Callsign,
    at: number,
    own: Callsign,
    options: InboundOptions,
  ): { readonly text: string; readonly openThread: () => Promise<Thread> } {
    const { filing } = this;
    const { text } = message;
    const { group } = options;
    if (group !== undefined) return { text, openThread: () => filing.ensureGroupThread(group, at) };
    const sms = smsRouting(formatCallsign(source), message.text);
    if (sms) return { text: sms.body, openThread: () => filing.ensureSmsThread(sms.who, at) };
    const net = netRouting(source, message.text, false);
    if (net) return { text: net.body, openThread: () => filing.ensureNetThread(net.group, at) };
    const separate = options.separateThread ? own : null;
    return { text, openThread: () => filing.ensureThreadFor(message, source, at, separate) };
  }

  /** The copy of a message that was filed before, or nothing. */
  private async findInboundDuplicate(source: Callsign, message: ReceivedMessage): Promise<Message | undefined> {
    const { window, condition, params } = sameMessage(message);
    const { createdAt } = message;
    // Once a clock was ahead, all that was said until that time is dated after it. The packets tell when they were heard.
    const [earlier] = await readMessages(
      this.database,
      `WHERE direction = 'in' AND peer_call = ? AND peer_ssid = ? AND created_at >= ? AND ${condition}
         AND abs(coalesce((SELECT received_at FROM packets WHERE packets.id = packet_id), created_at) - ?) <= ?
       ORDER BY created_at DESC LIMIT 1`,
      [source.call, source.ssid, createdAt - window, ...params, createdAt, window],
    );
    return earlier;
  }

  /** People who repeat themselves have only not heard their answer. */
  private async isNextAnswer(message: ReceivedMessage, earlier: Message): Promise<boolean> {
    if (!maySayAgain(message)) return false;
    const asked = "SELECT 1 FROM messages WHERE thread_id = ? AND direction = 'out' AND created_at > ? LIMIT 1";
    return (await queryOne(this.database, asked, [message.threadId, earlier.createdAt])) !== undefined;
  }

  /** The station's own post that a net's server passes on to another callsign of the operator, who is a member as well. */
  private async findOwnPost(
    source: Callsign,
    { threadId, text, createdAt }: ReceivedMessage,
  ): Promise<Message | undefined> {
    if (netThreadGroup(threadId) === null) return undefined;
    const [post] = await readMessages(
      this.database,
      `WHERE thread_id = ? AND created_at >= ? AND direction = 'out' AND own_call = ? AND own_ssid = ? AND text = ?
       ORDER BY created_at DESC LIMIT 1`,
      [threadId, createdAt - OWN_POST_RETURNS_MS, source.call, source.ssid, text],
    );
    return post;
  }
}

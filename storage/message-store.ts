import type { Callsign, Packet, PacketMessage } from '../core';
import type { DeliveryEvidence, DeliveryState, DeliveryVia } from './delivery-states';
import type { FailureReason, Message, MessageVia, Thread } from './message-rows';
import type { CopyMeta } from './packet-log';
import type { SqlDatabase } from './sql';
import type { ThreadKind } from './thread-ids';

/** How an extra identity holds its direct conversations; null for the station's own callsign. */
export type IdentityThreading = (own: Callsign) => 'separate' | 'merged' | null;
export interface InboundFiling {
  readonly message: Message;
  /** False when the message was filed before. */
  readonly isNew: boolean;
}
export interface InboundOptions {
  readonly group?: string;
  readonly separateThread?: boolean;
  readonly via?: MessageVia;
  readonly readAt?: number;
}
export interface OutboundRecord {
  readonly id: string;
  readonly to: Callsign;
  readonly from: Callsign;
  readonly text: string;
  readonly wireId: string | null;
  readonly createdAt: number;
  readonly separateThread?: boolean;
  readonly groupId?: string;
  readonly part?: { readonly index: number; readonly total: number };
  readonly relay?: boolean;
  readonly replaces?: string;
}
export interface HistoryOutbound {
  readonly to: Callsign;
  readonly from: Callsign;
  readonly text: string;
  readonly wireId: string | null;
  readonly createdAt: number;
  readonly ackedAt: number | null;
}
export interface DeliveryUpdate {
  readonly state: DeliveryState;
  readonly at: number;
  readonly attempts?: number;
  readonly transmittedVia?: DeliveryVia | null;
  readonly digipeatedVia?: DeliveryVia | null;
  readonly resolvedVia?: DeliveryVia | null;
}

export declare class MessageStore {
  constructor(database: SqlDatabase);
  bound(transaction: SqlDatabase): MessageStore;
  setInstallId(installId: string): void;
  setMessageGroups(names: readonly string[]): void;
  setGroupPeerSsids(on: boolean): void;
  setIdentityThreading(threading: IdentityThreading): void;
  getThread(id: string): Promise<Thread | undefined>;
  getMessage(id: string): Promise<Message | undefined>;
  ensureThread(
    id: string,
    kind: ThreadKind,
    peer: string,
    displayName: string | null,
    at: number,
    options?: { readonly muted?: boolean },
  ): Promise<Thread>;
  recordInbound(
    packet: Packet,
    meta: Pick<CopyMeta, 'receivedAt'>,
    own: Callsign,
    packetId: number | null,
    options?: InboundOptions,
  ): Promise<InboundFiling | null>;
  findInboundDuplicate(
    source: Callsign,
    own: Callsign,
    message: PacketMessage,
    storedText: string,
    receivedAt: number,
    threadId: string,
  ): Promise<Message | undefined>;
  recordOutbound(record: OutboundRecord): Promise<Message>;
  recordHistoryOutbound(record: HistoryOutbound): Promise<Message | null>;
  recordWitnessed(id: string, evidence: DeliveryEvidence): Promise<boolean>;
  markMessagesRead(ids: readonly string[], at: number): Promise<void>;
  markThreadRead(id: string, at: number): Promise<void>;
  deleteMessage(id: string): Promise<void>;
  deleteThread(id: string): Promise<void>;
  refreshThreadSummary(threadId: string): Promise<void>;
  rebuildThreadCounters(): Promise<void>;
}
export type { FailureReason };

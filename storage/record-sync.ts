import type { BlockStore } from './block-store';
import type { DeliveryEvidence } from './delivery-states';
import type { MessageStore } from './message-store';
import type { PinStore } from './pin-store';
import type { RecordCollection, SyncRecord } from './record-ledger';
import type { SettingsStore } from './settings-store';
import type { SqlDatabase } from './sql';

export { DEVICE_COLLECTIONS, RECORD_COLLECTIONS, type RecordCollection, type SyncRecord } from './record-ledger';

export const RECORD_SYNC_STATE_KEY = 'sync.records.v1';

export interface RecordPage {
  readonly status: 'ok';
  readonly cursor: number;
  readonly more: boolean;
  readonly items: readonly SyncRecord[];
  readonly account?: string;
}

export interface RecordReceipt {
  readonly status: 'ok';
  /** The keys that the server stored. */
  readonly stored: readonly string[];
  /** What the server holds in place of records that were pushed. */
  readonly conflicts: readonly SyncRecord[];
}

/** Why a round got no answer that it could use. */
export type RecordRefusal = { readonly status: 'signed-out' | 'error' };

/** The way to the user's other devices: the cloud client, or in tests a server in memory. */
export interface RecordTransport {
  pull(collection: RecordCollection, cursor: number): Promise<RecordPage | RecordRefusal>;
  push(collection: RecordCollection, records: readonly SyncRecord[]): Promise<RecordReceipt | RecordRefusal>;
}

export interface RecordRoundOptions {
  readonly sends: (collection: RecordCollection) => boolean;
  readonly receives: (collection: RecordCollection) => boolean;
  /** Messages created before this time are not offered to the other devices; null offers all. */
  readonly historySince: number | null;
  readonly now: number;
  /** False for a round that only sends. */
  readonly pull?: boolean;
  readonly pushOnly?: readonly RecordCollection[];
}

/** What another device heard about one of this device's messages. */
export interface HeardElsewhere {
  /** The message's id on this device. */
  readonly id: string;
  readonly evidence: DeliveryEvidence;
}

export interface SyncRoundResult {
  readonly status: 'ok' | RecordRefusal['status'];
  /** Something changed on this device. */
  readonly applied: boolean;
  /** Another round is wanted at once. */
  readonly more: boolean;
  /** Unread messages that other devices received. */
  readonly arrived?: readonly string[];
  /** Relay requests of this device that another device carried out, with the message that replaced each. */
  readonly relayed?: readonly { readonly request: string; readonly sentAs: string }[];
  readonly heardElsewhere?: readonly HeardElsewhere[];
  /** Threads of which another device read messages. */
  readonly readElsewhere?: readonly string[];
  /** How many pieces of other devices' statistics came in. */
  readonly statsPieces?: number;
}

export interface RecordSyncDeps {
  readonly db: SqlDatabase;
  readonly messages: MessageStore;
  readonly pins: PinStore;
  readonly blocks: BlockStore;
  readonly settings: SettingsStore;
  readonly installId: () => string;
  readonly deviceLabel: () => string | null;
}

export declare class RecordSync {
  constructor(deps: RecordSyncDeps);
  round(transport: RecordTransport, options: RecordRoundOptions): Promise<SyncRoundResult>;
  pendingCount(except?: readonly RecordCollection[]): Promise<number>;
  pendingKeys(collection: RecordCollection, localKeys: readonly string[]): Promise<ReadonlySet<string>>;
  reset(db?: SqlDatabase): Promise<void>;
  reseed(collection: RecordCollection): Promise<void>;
}

import { parseCallsign } from '../../core';
import type { BlockStore } from '../block-store';
import { stationKey } from '../heard/station-key';
import type { DeliveryEvidence } from '../messages/delivery-states';
import type { Message } from '../messages/message-rows';
import type { PinStore } from '../pin-store';
import type { SqlDatabase } from '../sql';
import { fromSqlBool, numberOf, numberOrNull, queryOne, textOrNull, toSqlBool } from '../sql-values';
import { APP_THREAD_PREFIX } from '../threads/thread-ids';
import { deleteThreadIfEmpty, insertThread } from '../threads/thread-rows';
import type { ExchangedRecord } from './record-ledger';

/** What record sync has to know about one kind of thing: how it is written, and what a received record changes. */
export interface RecordRules {
  /**
   * What the thing's record carries, or null when the thing isn't here. It becomes JSON, and every device has to write
   * the same text for the same thing: the members stand in a fixed order and nothing else is among them.
   */
  currentValue(localKey: string): Promise<object | null>;
  /** Null for a record that can't be read. */
  apply(record: ReceivedRecord, news: RoundNews): Promise<AppliedRecord | null>;
  /** True when something was deleted. */
  remove(record: { readonly key: string; readonly localKey: string }, news: RoundNews): Promise<boolean>;
}

export interface ReceivedRecord {
  readonly key: string;
  /** The record's value, parsed. */
  readonly value: Members;
  /** What was last exchanged under the key. */
  readonly known: ExchangedRecord | undefined;
}

type Members = Readonly<Record<string, unknown>>;

export interface AppliedRecord {
  /** Something on this device is different now. */
  readonly changed: boolean;
  /** The thing here that the record stands for, when it has another key than the record. */
  readonly localKey?: string;
  /** Remembered in place of the value's hash. */
  readonly hash?: string;
}

/** What another device heard about one of this device's messages. */
export interface HeardElsewhere {
  /** The message's id on this device. */
  readonly id: string;
  readonly evidence: DeliveryEvidence;
}

/** What a round brought that the rest of the station wants to know. */
export class RoundNews {
  /** Something on this device is different now. */
  changed = false;
  /** Unread messages that other devices received. */
  readonly arrived: string[] = [];
  /** Relay requests of this device that another one carried out, with the message that replaced each. */
  readonly relayed: { readonly request: string; readonly sentAs: string }[] = [];
  readonly heardElsewhere: HeardElsewhere[] = [];
  /** Threads of which another device read messages. */
  readonly readElsewhere = new Set<string>();
  /** How many pieces of other devices' statistics came in. */
  statsPieces = 0;
  /** Messages that went because another device deleted them, until they are remembered as such. */
  readonly deleted: Message[] = [];
  /** Threads whose counters have to follow. */
  readonly touchedThreads = new Set<string>();
}

/** App mail has a server of its own and never goes through sync. The schema's triggers ignore the case as well. */
export function isAppThread(threadId: string): boolean {
  return threadId.toLowerCase().startsWith(APP_THREAD_PREFIX);
}

export function threadRules(database: SqlDatabase): RecordRules {
  const threadRow = (id: string) => queryOne(database, 'SELECT * FROM threads WHERE id = ?', [id]);
  return {
    async currentValue(id) {
      const row = await threadRow(id);
      return row
        ? {
            kind: row.kind,
            peer: row.peer,
            displayName: textOrNull(row.display_name),
            muted: fromSqlBool(row.muted),
            archivedAt: numberOrNull(row.archived_at),
          }
        : null;
    },

    async apply({ key, value }, news) {
      const { kind, peer } = value;
      if (isAppThread(key) || typeof kind !== 'string' || typeof peer !== 'string') return null;
      const muted = toSqlBool(value.muted === true);
      const archivedAt = Number.isFinite(value.archivedAt) ? (value.archivedAt as number) : null;
      const row = await threadRow(key);
      const displayName = typeof value.displayName === 'string' ? value.displayName : (textOrNull(row?.peer) ?? peer);
      news.touchedThreads.add(key);
      if (!row) {
        await insertThread(database, {
          id: key,
          kind,
          peer,
          displayName,
          at: 0,
          muted: value.muted === true,
          archivedAt,
        });
        return { changed: true };
      }
      const changed = row.display_name !== displayName || row.muted !== muted || row.archived_at !== archivedAt;
      if (changed) {
        await database.execute('UPDATE threads SET display_name = ?, muted = ?, archived_at = ? WHERE id = ?', [
          displayName,
          muted,
          archivedAt,
          key,
        ]);
      }
      return { changed };
    },

    async remove({ localKey }) {
      // A thread that still holds messages goes once the deletions of those have arrived.
      return !isAppThread(localKey) && deleteThreadIfEmpty(database, localKey);
    },
  };
}

export function pinRules(database: SqlDatabase, pins: PinStore): RecordRules {
  const pinnedAt = async (station: string) => {
    const { call, ssid } = stationKey(station);
    return queryOne(database, 'SELECT created_at FROM pinned WHERE call = ? AND ssid = ?', [call, ssid]);
  };
  return {
    async currentValue(station) {
      const row = await pinnedAt(station);
      return row ? { createdAt: row.created_at } : null;
    },

    /** The earliest pin of a station holds. */
    async apply({ key, value: { createdAt } }) {
      if (!parseCallsign(key) || typeof createdAt !== 'number') return null;
      const row = await pinnedAt(key);
      if (!row) return { changed: await pins.pin(key, createdAt) };
      if (numberOf(row.created_at) <= createdAt) return { changed: false };
      const { call, ssid } = stationKey(key);
      await database.execute('UPDATE pinned SET created_at = ? WHERE call = ? AND ssid = ?', [createdAt, call, ssid]);
      return { changed: true };
    },

    async remove({ localKey }) {
      if (!(await pins.isPinned(localKey))) return false;
      await pins.unpin(localKey);
      return true;
    },
  };
}

export function blockRules(database: SqlDatabase, blocks: BlockStore): RecordRules {
  const blockRow = async (station: string) => {
    const { call, ssid } = stationKey(station);
    return queryOne(database, 'SELECT note, created_at FROM blocked WHERE call = ? AND ssid = ?', [call, ssid]);
  };
  return {
    async currentValue(station) {
      const row = await blockRow(station);
      return row ? { note: textOrNull(row.note), createdAt: row.created_at } : null;
    },

    /** The newest record's note and time hold. */
    async apply({ key, value }) {
      const { createdAt } = value;
      if (!parseCallsign(key) || typeof createdAt !== 'number') return null;
      const note = typeof value.note === 'string' ? value.note : null;
      const row = await blockRow(key);
      if (!row) return { changed: await blocks.block(key, createdAt, note) };
      if (row.note === note && row.created_at === createdAt) return { changed: false };
      const { call, ssid } = stationKey(key);
      await database.execute('UPDATE blocked SET note = ?, created_at = ? WHERE call = ? AND ssid = ?', [
        note,
        createdAt,
        call,
        ssid,
      ]);
      return { changed: true };
    },

    async remove({ localKey }) {
      if (!blocks.isBlocked(localKey)) return false;
      await blocks.unblock(localKey);
      return true;
    },
  };
}

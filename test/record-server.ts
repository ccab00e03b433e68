/*
 * Keeps synced records in memory and serves them to several devices. A push files each accepted
 * record under a cursor taken from a running count, and a pull returns what lies above the
 * caller's cursor. A device that hands back the cursor it got therefore goes on where it stopped.
 */
import type { SyncRecord } from '../storage/sync/record-ledger';
import type { RecordTransport } from '../storage/sync/record-sync';

/** Keeps the newest version of every record, as the back-end does. */
export class RecordServer implements RecordTransport {
  account = 'account-1';
  /** How many records the devices have sent. */
  pushed = 0;
  /**
   * Awaited before any record is compared, so a test can slip in another device's push first.
   */
  onPush: (() => Promise<unknown>) | undefined;
  private readonly kept = new Map<string, { collection: string; record: SyncRecord; cursor: number }>();

  async pull(collection: string, cursor: number) {
    const newer = [...this.kept.values()]
      .filter((kept) => kept.collection === collection && kept.cursor > cursor)
      .sort((a, b) => a.cursor - b.cursor);
    // With 25 newer records, three pulls bring 10, 10 and 5, and `more` is false on the last.
    const page = newer.slice(0, 10);
    return {
      status: 'ok' as const,
      cursor: page.at(-1)?.cursor ?? cursor,
      more: newer.length > page.length,
      items: page.map(({ record }) => record),
      account: this.account,
    };
  }

  async push(collection: string, records: readonly SyncRecord[]) {
    await this.onPush?.();
    const stored: string[] = [];
    const conflicts: SyncRecord[] = [];
    for (const record of records) {
      this.pushed++;
      const id = `${collection} ${record.key}`;
      const known = this.kept.get(id)?.record;
      // An equal version is a conflict too: 3 against a stored 3 returns the stored record, while
      // 4 replaces it.
      if (known && known.version >= record.version) {
        conflicts.push(known);
        continue;
      }
      // A replaced record moves to a new cursor, so devices that already have the old version pull
      // it again. Conflicts raise the count as well, which leaves gaps but keeps the order.
      this.kept.set(id, { collection, record, cursor: this.pushed });
      stored.push(record.key);
    }
    return { status: 'ok' as const, stored, conflicts };
  }
}

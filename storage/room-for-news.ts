import { diskRoom } from '../native/disk-room';
import { deleteFirstInBatches } from './batched-deletes';
import type { SqlDatabase } from './sql';
import { queryNumber } from './sql-values';

/** Takes in the journal, and what a busy station hears in some minutes. */
const WANTED_BYTES = 32 * 1024 * 1024;
/** Where others have filled the disk, the log gives no more than this share of itself. */
const LARGEST_SHARE = 1 / 4;
const PACKETS_PER_STEP = 500;
/** Takes what a quiet station hears and says in some hours. */
const OWN_BYTES = 4 * 1024 * 1024;
/** More than it takes to file a packet: on a full disk there may still be a gap for less. */
const TRIED_BYTES = 64 * 1024;

/** Sees to it that the station can file what it hears and says, whatever fills its disk. */
export class RoomForNews {
  private readonly database: SqlDatabase;
  /** It begins short with each start. */
  private isJournalLong = false;

  constructor(database: SqlDatabase) {
    this.database = database;
  }

  /** Answers how many packets of the log went for it. */
  async make(freeOnDisk: number): Promise<number> {
    const deleted = await this.deleteOldest(freeOnDisk);
    if (freeOnDisk > 2 * OWN_BYTES) await this.keepOwn();
    return deleted;
  }

  /** On a full disk the journal can't grow, and takes more only once it begins anew: what was refused may go in then. */
  async take<T>(write: () => Promise<T>): Promise<T> {
    try {
      return await write();
    } catch (error) {
      if (!isRefusal(error)) throw error;
      await this.database.query('PRAGMA wal_checkpoint(PASSIVE)');
      return write();
    }
  }

  /** Fails while the disk takes nothing. */
  async tryOut(): Promise<void> {
    await this.take(() => this.fill(TRIED_BYTES));
  }

  /**
   * Whether the disk takes so many times what the database holds. An index or a copy that just fits would leave no room for
   * news.
   */
  async isThereFor(times: number): Promise<boolean> {
    if (!diskRoom) return true;
    const held = (await this.bytesIn('page_count')) - (await this.bytesIn('freelist_count'));
    return (await diskRoom()) > times * held;
  }

  /**
   * On a disk that is nearly full, the oldest packets of the log make room, whatever their age. Otherwise a busy station
   * would one day have filled it with packets and had no room for the messages to its operator. The file gets no smaller:
   * SQLite writes what is new where the old ones were.
   */
  private async deleteOldest(freeOnDisk: number): Promise<number> {
    const fileSize = await this.bytesIn('page_count');
    const wanted = Math.min(WANTED_BYTES, fileSize * LARGEST_SHARE);
    let deleted = 0;
    while (freeOnDisk + (await this.bytesIn('freelist_count')) < wanted) {
      const gone = await deleteFirstInBatches(this.database, 'packets', 'TRUE', [], 'received_at', PACKETS_PER_STEP);
      deleted += gone;
      if (gone < PACKETS_PER_STEP) break;
    }
    return deleted;
  }

  /**
   * Another program may fill the disk to the last byte within seconds. Nobody takes the empty pages of the file, nor a
   * journal that was long once: SQLite writes it anew from its beginning.
   */
  private async keepOwn(): Promise<void> {
    if (this.isJournalLong && (await this.bytesIn('freelist_count')) > OWN_BYTES / 2) return;
    await this.fill(OWN_BYTES);
    await this.database.query('PRAGMA wal_checkpoint(PASSIVE)');
    this.isJournalLong = true;
  }

  private async fill(bytes: number): Promise<void> {
    await this.database.execute("INSERT OR REPLACE INTO meta (key, value) VALUES ('room', zeroblob(?))", [bytes]);
    await this.database.execute("DELETE FROM meta WHERE key = 'room'");
  }

  private async bytesIn(pages: 'page_count' | 'freelist_count'): Promise<number> {
    const pageSize = await queryNumber(this.database, 'PRAGMA page_size');
    return pageSize * (await queryNumber(this.database, `PRAGMA ${pages}`));
  }
}

/** True for what SQLite, and the files that browsers give it, say of a disk that is full or has become read-only. */
export function isRefusal(error: unknown): boolean {
  return /disk I\/O error|disk is full|readonly database|unable to open database file|QuotaExceeded|Failed to write to file/.test(
    String(error),
  );
}

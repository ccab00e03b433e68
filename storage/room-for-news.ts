import { deleteFirstInBatches } from './batched-deletes';
import type { SqlDatabase } from './sql';
import { queryNumber } from './sql-values';

/** Takes in the journal, and what a busy station hears in some minutes. */
const WANTED_BYTES = 32 * 1024 * 1024;
/** Where others have filled the disk, the log gives no more than this share of itself. */
const LARGEST_SHARE = 1 / 4;
const PACKETS_PER_STEP = 500;

/**
 * On a disk that is nearly full, the oldest packets of the log make room, whatever their age. Otherwise a busy station
 * would one day have filled it with packets and had no room for the messages to its operator. The file gets no smaller:
 * SQLite writes what is new where the old ones were. Answers how many packets went.
 */
export async function makeRoomForNews(database: SqlDatabase, freeOnDisk: number): Promise<number> {
  const pageSize = await queryNumber(database, 'PRAGMA page_size');
  const fileSize = pageSize * (await queryNumber(database, 'PRAGMA page_count'));
  const wanted = Math.min(WANTED_BYTES, fileSize * LARGEST_SHARE);
  let deleted = 0;
  while (freeOnDisk + pageSize * (await queryNumber(database, 'PRAGMA freelist_count')) < wanted) {
    const gone = await deleteFirstInBatches(database, 'packets', 'TRUE', [], 'received_at', PACKETS_PER_STEP);
    deleted += gone;
    if (gone < PACKETS_PER_STEP) break;
  }
  return deleted;
}

import { noteApp } from '../foundation/logs/app-log';
import { RoomForNews } from './room-for-news';
import type { SqlDatabase } from './sql';
import { queryOne, textOf } from './sql-values';

/**
 * Copies a database that a newer version has used, once, before this one writes what the newer may no longer understand.
 * Answers the copy's name; null when there was one.
 */
export async function keepNewerDatabase(database: SqlDatabase, version: number): Promise<string | null> {
  const { file } = (await queryOne(database, 'PRAGMA database_list')) ?? {};
  const copy = `${textOf(file)}.version-${version}`;
  try {
    if (!(await new RoomForNews(database).isThereFor(1.25))) {
      // Half a copy would stay, on a disk that takes nothing else any more. A whole one may be what has taken the room.
      noteApp('app', `database: the disk has no room to copy version ${version}, unless that was done before`);
      return null;
    }
    await database.execute('VACUUM INTO ?', [copy]);
  } catch (error) {
    // The station is needed all the same, also where the disk has no room for everything once more.
    if (!/already exists/.test(String(error))) noteApp('app', `database: not copied as ${copy}: ${String(error)}`);
    return null;
  }
  noteApp('app', `database: version ${version} is newer than this program, copied as ${copy}`);
  return copy.replace(/^.*[/\\]/, '');
}

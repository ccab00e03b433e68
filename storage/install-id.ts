import { timeOfDay } from '../foundation/timing';
import type { SqlDatabase } from './sql';
import { queryOne, textOf } from './sql-values';

/** Names this database among the user's devices. Made once; message ids and counts carry it for good. */
export async function ensureInstallId(database: SqlDatabase): Promise<string> {
  const stored = await readInstallId(database);
  if (stored !== '') return stored;
  const minted = mintInstallId();
  await database.execute("INSERT OR IGNORE INTO meta (key, value) VALUES ('install_id', ?)", [minted]);
  return (await readInstallId(database)) || minted;
}

async function readInstallId(database: SqlDatabase): Promise<string> {
  return textOf((await queryOne(database, "SELECT value FROM meta WHERE key = 'install_id'"))?.value);
}

function mintInstallId(): string {
  const random = () =>
    Math.floor(Math.random() * 36 ** 4)
      .toString(36)
      .padStart(4, '0');
  return timeOfDay().toString(36) + random() + random();
}

import { timeOfDay } from '../foundation/time/timing';
import { readMeta } from './meta';
import type { SqlDatabase } from './sql';

const INSTALL_ID_KEY = 'install_id';

/** Names this database among the user's devices. Made once; message ids and counts carry it for good. */
export async function ensureInstallId(database: SqlDatabase): Promise<string> {
  const stored = await readMeta(database, INSTALL_ID_KEY);
  if (stored) return stored;
  const minted = mintInstallId();
  await database.execute('INSERT OR IGNORE INTO meta (key, value) VALUES (?, ?)', [INSTALL_ID_KEY, minted]);
  return (await readMeta(database, INSTALL_ID_KEY)) || minted;
}

function mintInstallId(): string {
  const random = () =>
    Math.floor(Math.random() * 36 ** 4)
      .toString(36)
      .padStart(4, '0');
  return timeOfDay().toString(36) + random() + random();
}

import { Published, type Snapshot } from '../seam/service';
import { openDatabase } from '../storage/database';

/** What the runtime that holds the station says about itself. */
export interface StationFacts {
  /** The machine, by the name that its owner gave it. */
  readonly machine: string;
  /** Since when the station runs, in milliseconds since the epoch. */
  readonly since: number;
}

export interface StationFactsService {
  readonly facts: Snapshot<StationFacts>;
  /** Asks the database and answers the version of SQLite that it runs on. */
  databaseVersion(): Promise<string>;
}

export function stationFacts(machine: string): StationFactsService {
  const facts = new Published<StationFacts>({ machine, since: Date.now() });
  return {
    facts,
    async databaseVersion() {
      const database = await openDatabase();
      try {
        const [row] = await database.query('SELECT sqlite_version() AS version');
        return String(row?.version);
      } finally {
        await database.close();
      }
    },
  };
}

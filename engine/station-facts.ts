import { type DesktopHostInfo, desktopInfo } from '../foundation/desktop';
import { timeOfDay } from '../foundation/time/timing';
import { Published, type Snapshot } from '../seam/service';
import { openDatabase } from '../storage/database';

/** What the runtime that holds the station says about itself. */
interface StationFacts {
  /** The machine, by the name that its owner gave it; null where only its owner could tell. */
  readonly machine: string | null;
  /** Since when the station runs, in milliseconds since the epoch. */
  readonly since: number;
  /** What its windows are told of the desktop host when they open. */
  readonly host: DesktopHostInfo | null;
}

export interface StationFactsService {
  readonly state: Snapshot<StationFacts>;
  /** The station's time of day. */
  now(): Promise<number>;
  /** Asks the database and answers the version of SQLite that it runs on. */
  databaseVersion(): Promise<string>;
}

export function stationFacts(machine: string | null): StationFactsService {
  const state = new Published<StationFacts>({ machine, since: timeOfDay(), host: desktopInfo() });
  return {
    state,
    now: async () => timeOfDay(),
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

/*
 * Carries the SQLite database from whatever version it stands at to the present schema. `migrate`
 * makes sure of the meta table and the install id, reads the version, and runs every later step in
 * the order of the list; each step and its version number are committed together. The packet
 * indexes follow outside the numbered steps, because they depend on room on the disk and may fail
 * without stopping the start. Some steps also install triggers that fill `sync_changes`, and from
 * then on these fire for the updates of later steps too.
 */
import { noteApp } from '../foundation/logs/app-log';
import { PACKET_INDEXES } from './heard/packet-indexes';
import { backfillDefinitions } from './heard/telemetry-store';
import { ensureInstallId } from './install-id';
import { readMeta, writeMeta } from './meta';
import { RoomForNews } from './room-for-news';
import type { SqlDatabase } from './sql';

/**
 * Has to equal the version of the last step. `applySteps` goes by the list alone, so with a step
 * 36 and this still at 35 the step would run, but the next start would take the database for a
 * newer one and pass over the packet indexes.
 */
export const SCHEMA_VERSION = 35;
const SCHEMA_VERSION_KEY = 'schema_version';

/** The tables that can be made again from the packet log. */
export const PROJECTION_TABLES = ['stations', 'positions', 'telemetry_defs'] as const;

export interface MigrationProgress {
  readonly from: number;
  readonly to: number;
}

/**
 * `to` is the version of this code even when the database is newer: for one at 40 the result says
 * from 40 to 35, and nothing has been taken back. Whoever needs to know of a newer database
 * compares the two.
 */
export interface MigrationResult extends MigrationProgress {
  readonly installId: string;
}

/** Brings a database of any age to the present schema. `onProgress` is told once, and only when there is work to do. */
export async function migrate(
  database: SqlDatabase,
  onProgress?: (progress: MigrationProgress) => void,
): Promise<MigrationResult> {
  // Comes before everything else, since the install id and the version are both rows of this
  // table. In an empty file step 1 has not run yet.
  await database.execute(CREATE_META);
  // Needed before the steps run: step 12 writes it into the ids of messages and groups.
  const installId = await ensureInstallId(database);
  const from = await getSchemaVersion(database);
  if (from < SCHEMA_VERSION) onProgress?.({ from, to: SCHEMA_VERSION });
  // `applyStep` opens a transaction of its own inside this one, so the database that a transaction
  // hands out must allow nesting. If one step fails, the file is left without any of them and the
  // next start begins at 0 again.
  if (from === 0) {
    // An empty file has nothing that could be lost halfway, and in a browser every commit takes a tenth of a second.
    await database.transaction((transaction) => applySteps(transaction, from, installId));
  } else {
    // Here each step commits by itself. If step 18 fails on the way from 11, the database stays at
    // 17 and steps 12 to 17 are not repeated.
    await applySteps(database, from, installId);
  }
  // Runs at every start of a database at or below this version, so an index that found no room
  // earlier gets another chance. It has to follow the steps, which create the table and its
  // columns. A newer database keeps the indexes that its own version gave it.
  if (from <= SCHEMA_VERSION) await addPacketIndexes(database);
  return { from, to: SCHEMA_VERSION, installId };
}

/** A log of some million packets takes seconds for them, once. */
async function addPacketIndexes(database: SqlDatabase): Promise<void> {
  // The first index that fails ends the loop, and those after it wait for the next start as well.
  try {
    const room = new RoomForNews(database);
    // `share` is how many times the bytes in use have to be free on the disk. With a share of 0.1
    // and 1 GB in use, more than 100 MB must be free. Each index is judged by itself, so a small
    // one may be made while a larger one waits; one that is passed over for lack of room leaves no
    // line in the log.
    for (const [index, share] of PACKET_INDEXES) {
      if (await room.isThereFor(share)) await database.execute(`CREATE INDEX IF NOT EXISTS ${index}`);
    }
  } catch (error) {
    // The disk is full, perhaps. The log can be read without them, and the next start tries again.
    noteApp('app', `packet log: an index could not be made: ${String(error)}`);
  }
}

async function applySteps(database: SqlDatabase, from: number, installId: string): Promise<void> {
  // The list has to stay in ascending order. Each step overwrites the version, so a lower number
  // after a higher one would be what remains, and the next start would run the higher step a
  // second time. Gaps do no harm: a database at 33 goes straight to 35. For one that is newer than
  // the list no step qualifies.
  for (const step of SCHEMA_STEPS) if (step.version > from) await applyStep(database, step, installId);
}

export async function getSchemaVersion(database: SqlDatabase): Promise<number> {
  // Reads the digits at the start: '35' gives 35 and '40 beta' gives 40. A missing row, or a value
  // that begins with no digit, gives 0, which `migrate` takes for an empty file and answers with
  // all steps from the first.
  return Number(/^\d+/.exec((await readMeta(database, SCHEMA_VERSION_KEY)) ?? '')?.[0] ?? 0);
}

/**
 * A step is plain SQL, code, or both. The statements come first and `run` after them, so code may
 * count on the tables that its own step creates.
 */
export interface SchemaStep {
  readonly version: number;
  readonly statements: readonly string[];
  /**
   * For work that needs a bound value or has to look at the database first. It must write through
   * the transaction it is given, or its changes would not be undone with the step.
   */
  readonly run?: (transaction: SqlDatabase, context: { readonly installId: string }) => Promise<void>;
}

/** The version is written with the step that it names, so that a failed start goes on where it stopped. */
export function applyStep(database: SqlDatabase, step: SchemaStep, installId: string): Promise<void> {
  return database.transaction(async (transaction) => {
    // One after another, because later statements build on earlier ones, as an index does on its
    // table. The first that throws ends the step before its version is written.
    for (const statement of step.statements) await transaction.execute(statement);
    await step.run?.(transaction, { installId });
    await writeMeta(transaction, SCHEMA_VERSION_KEY, String(step.version));
  });
}

/**
 * Used by `migrate` and again by step 1. IF NOT EXISTS lets step 1 pass over the table that
 * `migrate` has just made. As a constant it has to stand above `SCHEMA_STEPS`, which reads it
 * while the module loads.
 */
const CREATE_META = 'CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL)';

/**
 * Steps 19 and 20 both use these statements, so an edit here would change two steps at once. Later
 * columns come with a step of their own, as `extra` does in step 24.
 */
const COVERAGE_STATEMENTS = [
  `CREATE TABLE coverage (
    cell_lat INTEGER NOT NULL,
    cell_lon INTEGER NOT NULL,
    mine INTEGER NOT NULL,
    digi TEXT NOT NULL DEFAULT '',
    hits INTEGER NOT NULL DEFAULT 0,
    sum_lat REAL NOT NULL DEFAULT 0,
    sum_lon REAL NOT NULL DEFAULT 0,
    first_at INTEGER NOT NULL,
    last_at INTEGER NOT NULL,
    PRIMARY KEY (cell_lat, cell_lon, mine, digi)
  )`,
  'CREATE INDEX idx_coverage_last_at ON coverage (last_at)',
  'CREATE INDEX idx_coverage_digi ON coverage (digi, cell_lat, cell_lon)',
];

/**
 * Databases in the field stand at any of these versions, so a step that has been released stays as it is and every
 * change is a new step.
 */
export const SCHEMA_STEPS: readonly SchemaStep[] = [
  {
    version: 1,
    statements: [
      CREATE_META,
      `CREATE TABLE packets (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        received_at INTEGER NOT NULL,
        raw TEXT NOT NULL,
        source_call TEXT NOT NULL,
        source_ssid INTEGER NOT NULL,
        dest_call TEXT NOT NULL,
        dest_ssid INTEGER NOT NULL,
        path TEXT NOT NULL,
        type TEXT NOT NULL,
        data_type_id TEXT NOT NULL,
        transport_id TEXT NOT NULL,
        is_local_rf INTEGER NOT NULL,
        digipeated INTEGER NOT NULL,
        q_construct TEXT,
        igate TEXT,
        forwarded_by TEXT,
        errors TEXT
      )`,
      'CREATE INDEX idx_packets_received_at ON packets (received_at DESC)',
      'CREATE INDEX idx_packets_source ON packets (source_call, source_ssid, received_at DESC)',
      'CREATE INDEX idx_packets_type ON packets (type, received_at DESC)',
      `CREATE TABLE stations (
        call TEXT NOT NULL,
        ssid INTEGER NOT NULL,
        symbol_table TEXT,
        symbol_code TEXT,
        latitude REAL,
        longitude REAL,
        ambiguity INTEGER,
        course REAL,
        speed REAL,
        altitude REAL,
        comment TEXT,
        status TEXT,
        mic_e_status TEXT,
        is_weather INTEGER NOT NULL DEFAULT 0,
        first_heard_at INTEGER NOT NULL,
        last_heard_at INTEGER NOT NULL,
        last_position_at INTEGER,
        packet_count INTEGER NOT NULL DEFAULT 0,
        heard_rf INTEGER NOT NULL DEFAULT 0,
        heard_internet INTEGER NOT NULL DEFAULT 0,
        PRIMARY KEY (call, ssid)
      )`,
      'CREATE INDEX idx_stations_last_heard ON stations (last_heard_at DESC)',
      `CREATE TABLE positions (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        call TEXT NOT NULL,
        ssid INTEGER NOT NULL,
        at INTEGER NOT NULL,
        latitude REAL NOT NULL,
        longitude REAL NOT NULL,
        course REAL,
        speed REAL,
        altitude REAL,
        packet_id INTEGER REFERENCES packets (id) ON DELETE CASCADE
      )`,
      'CREATE INDEX idx_positions_station ON positions (call, ssid, at DESC)',
      `CREATE TABLE threads (
        id TEXT PRIMARY KEY,
        kind TEXT NOT NULL,
        peer TEXT NOT NULL,
        display_name TEXT,
        last_activity_at INTEGER NOT NULL,
        last_message_text TEXT,
        unread_count INTEGER NOT NULL DEFAULT 0,
        muted INTEGER NOT NULL DEFAULT 0
      )`,
      'CREATE INDEX idx_threads_activity ON threads (last_activity_at DESC)',
      `CREATE TABLE messages (
        id TEXT PRIMARY KEY,
        thread_id TEXT NOT NULL REFERENCES threads (id) ON DELETE CASCADE,
        direction TEXT NOT NULL,
        kind TEXT NOT NULL,
        peer_call TEXT NOT NULL,
        peer_ssid INTEGER NOT NULL,
        own_call TEXT NOT NULL,
        own_ssid INTEGER NOT NULL,
        text TEXT NOT NULL,
        wire_id TEXT,
        state TEXT,
        attempts INTEGER NOT NULL DEFAULT 0,
        created_at INTEGER NOT NULL,
        transmitted_at INTEGER,
        digipeated_at INTEGER,
        resolved_at INTEGER,
        group_id TEXT,
        part_index INTEGER,
        part_total INTEGER,
        packet_id INTEGER REFERENCES packets (id) ON DELETE SET NULL,
        read_at INTEGER
      )`,
      'CREATE INDEX idx_messages_thread ON messages (thread_id, created_at)',
      `CREATE INDEX idx_messages_dedup
        ON messages (direction, peer_call, peer_ssid, wire_id, created_at DESC)`,
      'CREATE INDEX idx_messages_group ON messages (group_id)',
      'CREATE TABLE settings (key TEXT PRIMARY KEY, value TEXT NOT NULL, updated_at INTEGER NOT NULL)',
    ],
  },
  {
    version: 2,
    statements: ['ALTER TABLE stations ADD COLUMN last_tocall TEXT', 'ALTER TABLE stations ADD COLUMN last_path TEXT'],
  },
  {
    version: 3,
    statements: [
      'ALTER TABLE threads ADD COLUMN archived_at INTEGER',
      'CREATE INDEX idx_threads_archived ON threads (archived_at)',
      `CREATE TABLE blocked (
        call TEXT NOT NULL,
        ssid INTEGER NOT NULL,
        note TEXT,
        created_at INTEGER NOT NULL,
        PRIMARY KEY (call, ssid)
      )`,
    ],
  },
  {
    version: 4,
    statements: [
      `CREATE TABLE objects (
        name TEXT PRIMARY KEY,
        owner_call TEXT NOT NULL,
        owner_ssid INTEGER NOT NULL,
        symbol_table TEXT,
        symbol_code TEXT,
        latitude REAL,
        longitude REAL,
        course REAL,
        speed REAL,
        comment TEXT,
        live INTEGER NOT NULL DEFAULT 1,
        first_heard_at INTEGER NOT NULL,
        last_heard_at INTEGER NOT NULL,
        packet_count INTEGER NOT NULL DEFAULT 0,
        heard_rf INTEGER NOT NULL DEFAULT 0,
        heard_internet INTEGER NOT NULL DEFAULT 0
      )`,
      'CREATE INDEX idx_objects_last_heard ON objects (last_heard_at DESC)',
    ],
  },
  { version: 5, statements: ['ALTER TABLE messages ADD COLUMN cancelled_at INTEGER'] },
  {
    version: 6,
    statements: [
      `CREATE TABLE reception_gaps (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        started_at INTEGER NOT NULL,
        ended_at INTEGER NOT NULL,
        reason TEXT NOT NULL
      )`,
      'CREATE INDEX idx_reception_gaps_ended ON reception_gaps (ended_at DESC)',
    ],
  },
  { version: 7, statements: ['ALTER TABLE packets ADD COLUMN sent_by_us INTEGER NOT NULL DEFAULT 0'] },
  {
    version: 8,
    statements: [
      'ALTER TABLE positions ADD COLUMN ambiguity INTEGER',
      'ALTER TABLE positions ADD COLUMN reported_at INTEGER',
    ],
  },
  { version: 9, statements: ['ALTER TABLE objects ADD COLUMN ambiguity INTEGER'] },
  {
    version: 10,
    statements: [
      'ALTER TABLE packets ADD COLUMN on_internet INTEGER NOT NULL DEFAULT 0',
      'UPDATE packets SET on_internet = 1 WHERE is_local_rf = 0',
    ],
  },
  {
    version: 11,
    statements: [
      'ALTER TABLE messages ADD COLUMN transmitted_via TEXT',
      'ALTER TABLE messages ADD COLUMN digipeated_via TEXT',
      'ALTER TABLE messages ADD COLUMN resolved_via TEXT',
    ],
  },
  {
    version: 12,
    statements: [],
    // Ids that only counted on this device would meet those of the user's other devices.
    run: async (transaction, { installId }) => {
      // SQLite counts characters from 1, so `substr(id, 3)` begins at the colon: with the install
      // id abc, 'in:p2' becomes 'in:abc:p2'. The pattern asks for at least one character after the
      // colon. A second run would put the id in twice, which the version committed with the step
      // prevents.
      await transaction.execute("UPDATE messages SET id = 'in:' || ? || substr(id, 3) WHERE id GLOB 'in:?*'", [
        installId,
      ]);
      // 'out:' is one letter longer, so the rest begins at 4: 'out:2000:17' becomes
      // 'out:abc:2000:17'.
      await transaction.execute("UPDATE messages SET id = 'out:' || ? || substr(id, 4) WHERE id GLOB 'out:?*'", [
        installId,
      ]);
      // The parts of one message share their `group_id` and all get the same new one, so they stay
      // together. Messages without a group hold NULL, which GLOB doesn't match.
      await transaction.execute(
        "UPDATE messages SET group_id = 'g:' || ? || substr(group_id, 2) WHERE group_id GLOB 'g:?*'",
        [installId],
      );
    },
  },
  { version: 13, statements: ['ALTER TABLE messages ADD COLUMN edited_at INTEGER'] },
  {
    version: 14,
    statements: [
      'ALTER TABLE stations ADD COLUMN is_telemetry INTEGER NOT NULL DEFAULT 0',
      `CREATE TABLE telemetry_defs (
        call TEXT NOT NULL,
        ssid INTEGER NOT NULL,
        names TEXT,
        units TEXT,
        equations TEXT,
        bit_sense TEXT,
        project_title TEXT,
        names_at INTEGER,
        units_at INTEGER,
        equations_at INTEGER,
        bits_at INTEGER,
        PRIMARY KEY (call, ssid)
      )`,
    ],
  },
  {
    version: 15,
    statements: [],
    // At this point `packets` has the columns of steps 1 to 10 only. The backfill must not read
    // later ones, such as `sent_via` or `handled`, or databases older than 15 could no longer be
    // opened.
    run: async (transaction) => {
      await backfillDefinitions(transaction);
    },
  },
  { version: 16, statements: ['ALTER TABLE packets ADD COLUMN sent_via TEXT'] },
  {
    version: 17,
    statements: [
      'ALTER TABLE stations ADD COLUMN heard_on TEXT',
      'ALTER TABLE objects ADD COLUMN heard_on TEXT',
      `UPDATE stations SET heard_on = (
        SELECT group_concat(DISTINCT nullif(transport_id, '')) FROM packets
        WHERE source_call = stations.call AND source_ssid = stations.ssid
      )`,
    ],
  },
  {
    version: 18,
    statements: [
      // SQLite can't change a column's reference, and a track has to outlive the packets it was heard in.
      `CREATE TABLE positions_kept (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        call TEXT NOT NULL,
        ssid INTEGER NOT NULL,
        at INTEGER NOT NULL,
        latitude REAL NOT NULL,
        longitude REAL NOT NULL,
        course REAL,
        speed REAL,
        altitude REAL,
        packet_id INTEGER REFERENCES packets (id) ON DELETE SET NULL,
        ambiguity INTEGER,
        reported_at INTEGER
      )`,
      `INSERT INTO positions_kept
        SELECT id, call, ssid, at, latitude, longitude, course, speed, altitude,
          (SELECT packets.id FROM packets WHERE packets.id = positions.packet_id), ambiguity, reported_at
        FROM positions`,
      'DROP TABLE positions',
      'ALTER TABLE positions_kept RENAME TO positions',
      'CREATE INDEX idx_positions_station ON positions (call, ssid, at DESC)',
      'CREATE INDEX idx_positions_packet ON positions (packet_id)',
      'CREATE INDEX idx_messages_packet ON messages (packet_id)',
    ],
  },
  { version: 19, statements: COVERAGE_STATEMENTS },
  {
    version: 20,
    // The counts start afresh: without the marks of its progress the backfill reads the whole log again.
    statements: [
      'DROP TABLE coverage',
      ...COVERAGE_STATEMENTS,
      `DELETE FROM meta
        WHERE key IN ('coverage_backfilled', 'coverage_backfill_cutoff', 'coverage_backfill_after')`,
    ],
  },
  {
    version: 21,
    statements: [
      'ALTER TABLE positions ADD COLUMN is_local_rf INTEGER',
      'ALTER TABLE positions ADD COLUMN on_internet INTEGER',
      `UPDATE positions SET (is_local_rf, on_internet) =
        (SELECT packets.is_local_rf, packets.on_internet FROM packets WHERE packets.id = positions.packet_id)`,
      'CREATE INDEX idx_positions_origin ON positions (call, ssid, is_local_rf, at DESC)',
    ],
  },
  { version: 22, statements: ['ALTER TABLE packets ADD COLUMN handled TEXT'] },
  {
    version: 23,
    statements: [
      `CREATE TABLE pinned (
        call TEXT NOT NULL,
        ssid INTEGER NOT NULL,
        created_at INTEGER NOT NULL,
        PRIMARY KEY (call, ssid)
      )`,
    ],
  },
  {
    version: 24,
    statements: [
      `CREATE TABLE packet_copies (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        packet_id INTEGER NOT NULL REFERENCES packets (id) ON DELETE CASCADE,
        received_at INTEGER NOT NULL,
        transport_id TEXT NOT NULL,
        is_local_rf INTEGER NOT NULL,
        path TEXT NOT NULL,
        q_construct TEXT,
        igate TEXT
      )`,
      'CREATE INDEX idx_packet_copies_packet ON packet_copies (packet_id)',
    ],
    // Adding a NOT NULL column to a table that has rows needs a default in SQLite, so cells
    // counted before this step start with 0.
    run: (transaction) => addMissingColumns(transaction, 'coverage', { extra: 'INTEGER NOT NULL DEFAULT 0' }),
  },
  {
    version: 25,
    statements: [
      `CREATE TABLE sync_changes (
        collection TEXT NOT NULL,
        key TEXT NOT NULL,
        n INTEGER NOT NULL DEFAULT 1,
        PRIMARY KEY (collection, key)
      )`,
      `CREATE TABLE sync_records (
        collection TEXT NOT NULL,
        key TEXT NOT NULL,
        local_key TEXT NOT NULL,
        version INTEGER NOT NULL,
        hash TEXT NOT NULL,
        PRIMARY KEY (collection, key)
      )`,
      'CREATE INDEX idx_sync_records_local ON sync_records (collection, local_key)',
      ...changeTriggers({
        collection: 'messages',
        table: 'messages',
        key: (row) => `${row}.id`,
        // Threads whose id begins with 'app:' stay on this device. LIKE ignores the case of ASCII
        // letters, so 'App:news' is left out too.
        condition: (row) => `${row}.thread_id NOT LIKE 'app:%'`,
        columns:
          'thread_id, text, state, attempts, transmitted_at, digipeated_at, resolved_at, ' +
          'transmitted_via, digipeated_via, resolved_via, cancelled_at, read_at, edited_at',
      }),
      ...changeTriggers({
        collection: 'threads',
        table: 'threads',
        // `unread_count` and `last_activity_at` are not among the columns below. An update of
        // those two alone leaves the thread unmarked, and the message that caused it is noted as a
        // record of its own.
        key: (row) => `${row}.id`,
        condition: (row) => `${row}.id NOT LIKE 'app:%'`,
        columns: 'display_name, muted, archived_at',
      }),
      ...changeTriggers({ collection: 'pins', table: 'pinned', key: callsignColumns, columns: 'created_at' }),
      ...changeTriggers({ collection: 'blocks', table: 'blocked', key: callsignColumns, columns: 'note, created_at' }),
    ],
    // Adding a column fires no trigger, so the messages already here are not noted by this.
    run: (transaction) => addMissingColumns(transaction, 'messages', { origin: 'TEXT' }),
  },
  {
    version: 26,
    statements: [
      `CREATE TABLE coverage_remote (
        device TEXT NOT NULL,
        cell_lat INTEGER NOT NULL,
        cell_lon INTEGER NOT NULL,
        mine INTEGER NOT NULL,
        digi TEXT NOT NULL DEFAULT '',
        hits INTEGER NOT NULL,
        extra INTEGER NOT NULL DEFAULT 0,
        sum_lat REAL NOT NULL,
        sum_lon REAL NOT NULL,
        first_at INTEGER NOT NULL,
        last_at INTEGER NOT NULL,
        PRIMARY KEY (device, cell_lat, cell_lon, mine, digi)
      )`,
      'CREATE INDEX idx_coverage_remote_cell ON coverage_remote (cell_lat, cell_lon)',
      'CREATE INDEX idx_coverage_remote_digi ON coverage_remote (digi, cell_lat, cell_lon)',
      // Cells are exchanged by the tile: 200 by 200 of them, a tenth of a degree each way.
      ...changeTriggers({
        collection: 'coverage',
        table: 'coverage',
        // The offsets keep the numbers from going below zero. SQLite's integer division cuts
        // towards zero, so without them the cells from -199 to 199 would all fall into tile 0,
        // twice its proper width. With them, longitude cell -1 gives 359999 / 200 = 1799 and cell
        // 1 gives 1800. All cells of a tile share one row in `sync_changes`.
        key: (row) => `((${row}.cell_lat + 180000) / 200) || '/' || ((${row}.cell_lon + 360000) / 200)`,
        columns: 'hits, extra, sum_lat, sum_lon, first_at, last_at',
      }),
    ],
  },
  {
    version: 27,
    statements: [
      `CREATE TABLE world_tiles (
        z INTEGER NOT NULL,
        x INTEGER NOT NULL,
        y INTEGER NOT NULL,
        fetched_at INTEGER NOT NULL,
        etag TEXT,
        clusters TEXT NOT NULL DEFAULT '[]',
        used_at INTEGER NOT NULL,
        PRIMARY KEY (z, x, y)
      )`,
      `CREATE TABLE world_points (
        z INTEGER NOT NULL,
        x INTEGER NOT NULL,
        y INTEGER NOT NULL,
        id TEXT NOT NULL,
        lat REAL NOT NULL,
        lon REAL NOT NULL,
        symbol TEXT,
        reported_at INTEGER NOT NULL,
        object INTEGER NOT NULL DEFAULT 0,
        PRIMARY KEY (z, x, y, id)
      )`,
      'CREATE INDEX idx_world_points_id ON world_points (id)',
      `CREATE TABLE world_details (
        id TEXT PRIMARY KEY,
        body TEXT NOT NULL,
        heard_at INTEGER NOT NULL,
        fetched_at INTEGER NOT NULL,
        etag TEXT,
        weather TEXT,
        weather_fetched_at INTEGER,
        weather_etag TEXT,
        used_at INTEGER NOT NULL
      )`,
    ],
  },
  {
    version: 28,
    statements: [],
    // Nullable, as are the columns of steps 29, 30 and 33: messages from before the step hold
    // NULL, so readers have to expect it.
    run: (transaction) => addMissingColumns(transaction, 'messages', { sent_by: 'TEXT' }),
  },
  {
    version: 29,
    statements: [],
    run: (transaction) =>
      addMissingColumns(transaction, 'messages', {
        attachment_name: 'TEXT',
        attachment_kind: 'TEXT',
        attachment_text: 'TEXT',
        attachment_blob: 'TEXT',
        attachment_bytes: 'INTEGER',
      }),
  },
  {
    version: 30,
    statements: [],
    run: (transaction) => addMissingColumns(transaction, 'messages', { failure_reason: 'TEXT' }),
  },
  {
    version: 31,
    statements: [
      `CREATE TABLE stats_days (
        device TEXT NOT NULL,
        day TEXT NOT NULL,
        metric TEXT NOT NULL,
        value REAL NOT NULL,
        PRIMARY KEY (device, day, metric)
      )`,
      `CREATE TABLE stats_calls (
        device TEXT NOT NULL,
        kind TEXT NOT NULL,
        call TEXT NOT NULL,
        first_at INTEGER NOT NULL,
        last_at INTEGER NOT NULL,
        count INTEGER NOT NULL,
        max_m REAL,
        PRIMARY KEY (device, kind, call)
      )`,
      'CREATE INDEX idx_stats_calls_last ON stats_calls (device, kind, last_at)',
    ],
  },
  {
    version: 32,
    statements: [],
    run: async (transaction) => {
      // The column has to be there before the update below can name it.
      await addMissingColumns(transaction, 'messages', { tocall: 'TEXT' });
      // The destination APZ123 with ssid 0 gives 'APZ123', with ssid 7 'APZ123-7'. Messages whose
      // packet has been deleted lost their `packet_id` with it and keep NULL. No change trigger
      // lists `tocall`, so filling it doesn't send every received message to the other devices
      // again.
      await transaction.execute(
        `UPDATE messages SET tocall = (
          SELECT dest_call || CASE WHEN dest_ssid > 0 THEN '-' || dest_ssid ELSE '' END
          FROM packets WHERE packets.id = messages.packet_id
        ) WHERE direction = 'in' AND tocall IS NULL AND packet_id IS NOT NULL`,
      );
    },
  },
  { version: 33, statements: [], run: (transaction) => addMissingColumns(transaction, 'messages', { via: 'TEXT' }) },
  {
    version: 35,
    // Bulletin boards all start out heard again; the change triggers tell the user's other devices.
    statements: ["UPDATE threads SET muted = 0 WHERE kind = 'bulletin' AND muted <> 0"],
  },
];

/**
 * SQLite has no IF NOT EXISTS for columns, and adding one that exists would fail the whole step.
 * Looking first lets a step pass over those that are already there.
 */
async function addMissingColumns(
  transaction: SqlDatabase,
  table: string,
  columns: Readonly<Record<string, string>>,
): Promise<void> {
  // Names of tables and columns can't be bound as parameters, so they go into the SQL as text;
  // callers pass fixed names from this module. The comparison below minds upper and lower case
  // while SQLite doesn't, so names have to be written as the table has them.
  const present = new Set((await transaction.query(`PRAGMA table_info(${table})`)).map((column) => column.name));
  for (const [name, definition] of Object.entries(columns)) {
    if (!present.has(name)) await transaction.execute(`ALTER TABLE ${table} ADD COLUMN ${name} ${definition}`);
  }
}

/**
 * Gives SQL text and not a value: the expression is pasted into a trigger and evaluated there for
 * the row that changed. Inserts and updates ask for NEW, deletes for OLD.
 */
type RowExpression = (row: 'NEW' | 'OLD') => string;

/** Triggers that note every changed record for the exchange with the user's other devices. */
function changeTriggers(source: {
  /**
   * The name under which the exchange knows the records, which need not be that of the table: rows
   * of `pinned` are noted as 'pins'.
   */
  readonly collection: string;
  readonly table: string;
  /**
   * Must not come out as NULL. `sync_changes.key` is NOT NULL, so the trigger would fail, and with
   * it the write that fired it.
   */
  readonly key: RowExpression;
  /**
   * Rows for which this isn't true are not noted. Left out, the trigger has no WHEN and takes all
   * rows.
   */
  readonly condition?: RowExpression;
  /** The columns whose update counts as a change. */
  readonly columns: string;
}): readonly string[] {
  const { collection, table, key, condition, columns } = source;
  // Name, event and row of each trigger. A DELETE knows only OLD, so the key of a deleted record
  // is taken from there; an INSERT knows only NEW.
  const events = [
    ['insert', 'INSERT', 'NEW'],
    ['update', `UPDATE OF ${columns}`, 'NEW'],
    ['delete', 'DELETE', 'OLD'],
  ] as const;
  // For the table `pinned` the names are `sync_pinned_insert`, `sync_pinned_update` and
  // `sync_pinned_delete`. IF NOT EXISTS leaves a trigger of that name as it is, so a step that
  // wants other columns has to drop the old one first. The note is written in the same transaction
  // as the change and is undone with it. The first change of a record gives n = 1 and each further
  // one adds 1, so whoever has read the row can tell whether the record changed again since.
  return events.map(
    ([name, event, row]) => `CREATE TRIGGER IF NOT EXISTS sync_${table}_${name} AFTER ${event} ON ${table}
      ${condition ? `WHEN ${condition(row)}` : ''}
      BEGIN
        INSERT INTO sync_changes (collection, key, n) VALUES ('${collection}', ${key(row)}, 1)
        ON CONFLICT (collection, key) DO UPDATE SET n = n + 1;
      END`,
  );
}

function callsignColumns(row: 'NEW' | 'OLD'): string {
  // ('A', 7) gives 'A-7' and ('A', 0) gives plain 'A'. Since the ssid is part of the primary key
  // of both tables, two different rows of one call get two different keys.
  return `${row}.call || CASE WHEN ${row}.ssid <> 0 THEN '-' || ${row}.ssid ELSE '' END`;
}

/*
 * Builds databases as earlier schema versions left them, migrates them and compares what comes
 * out, then checks the triggers that the steps install. `databaseOfVersion` plays the real
 * `SCHEMA_STEPS` up to a given number and `fill` adds rows to the result, so no old schema is
 * written down a second time here. The install id that `migrate` returns goes into the ids that
 * are expected afterwards. Each database gets a file name of its own, so the tests share no rows.
 */
import { expect, test, vi } from 'vitest';
import { openDatabase } from './database';
import { PacketLog } from './heard/packet-log';
import { StationStore } from './heard/station-store';
import { TelemetryStore } from './heard/telemetry-store';
import { MessageStore } from './messages/message-store';
import { applyStep, getSchemaVersion, migrate, SCHEMA_STEPS } from './schema';
import type { SqlDatabase, SqlValue } from './sql';

let files = 0;
const freshDatabase = () => openDatabase(`schema-${++files}.db`);

async function databaseOfVersion(version: number): Promise<SqlDatabase> {
  const database = await freshDatabase();
  await database.execute('CREATE TABLE meta (key TEXT PRIMARY KEY, value TEXT NOT NULL)');
  // From version 12 on, message ids hold the install id. It has to be 'home' before `migrate` asks
  // for it, or the answer would differ from the ids that `fill` writes.
  if (version >= 12) await database.execute("INSERT INTO meta VALUES ('install_id', 'home')");
  for (const step of SCHEMA_STEPS) if (step.version <= version) await applyStep(database, step, 'home');
  return database;
}

async function insert(database: SqlDatabase, table: string, row: Record<string, SqlValue>): Promise<void> {
  const columns = Object.keys(row);
  await database.execute(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    Object.values(row),
  );
}

/** Rows as the versions of those days wrote them. */
async function fill(database: SqlDatabase, ids: string): Promise<void> {
  // Here and below stand only columns of version 1, so the same inserts work at every version
  // tested. Columns that later steps add are nullable or have a default.
  const packet = { dest_call: 'APZ123', dest_ssid: 0, path: '', data_type_id: ':', digipeated: 0, source_ssid: 7 };
  const lines = ['N0CALL-7>APZ123::N0CALL-7 :PARM.Battery,Temp', 'N0CALL-7>APZ123::N1OWN    :hello{01'];
  for (const [index, raw] of lines.entries()) {
    await insert(database, 'packets', {
      ...packet,
      id: index + 1,
      raw,
      received_at: 1000 + index,
      source_call: 'N0CALL',
      type: 'message',
      transport_id: index === 0 ? 'tnc' : 'aprs-is',
      is_local_rf: index === 0 ? 1 : 0,
    });
  }
  const heard = { first_heard_at: 1000, last_heard_at: 1001, packet_count: 2 };
  await insert(database, 'stations', { call: 'N0CALL', ssid: 7, ...heard });
  // Packet 1 came in by radio. Step 21 copies that mark to the position, and the check for 'rf'
  // further down depends on it.
  await insert(database, 'positions', { call: 'N0CALL', ssid: 7, at: 1000, latitude: 50, longitude: 8, packet_id: 1 });
  const thread = { last_activity_at: 1001, unread_count: 1 };
  await insert(database, 'threads', { ...thread, id: 'direct:N0CALL-7', kind: 'direct', peer: 'N0CALL-7', muted: 1 });
  await insert(database, 'threads', { ...thread, id: 'bulletin:WX', kind: 'bulletin', peer: 'WX', muted: 1 });
  const message = { thread_id: 'direct:N0CALL-7', kind: 'message', peer_call: 'N0CALL', peer_ssid: 7, own_ssid: 0 };
  await insert(database, 'messages', {
    ...message,
    id: `in:${ids}p2`,
    direction: 'in',
    own_call: 'N1OWN',
    text: 'hello',
    created_at: 1001,
    packet_id: 2,
  });
  await insert(database, 'messages', {
    ...message,
    id: `out:${ids}2000:17`,
    direction: 'out',
    own_call: 'N1OWN',
    text: 'hello yourself',
    created_at: 2000,
    group_id: `g:${ids}2000`,
    state: 'acked',
  });
}

// 11 is the last version whose ids lack the install id, 25 the first with change triggers, and 33
// leaves only step 35 to run.
test.each([1, 11, 19, 25, 33])('a database of version %i arrives with all that it holds', async (version) => {
  const database = await databaseOfVersion(version);
  await fill(database, version < 12 ? '' : 'home:');
  // The triggers of step 25 have noted the rows of `fill` by now. Left in place, they would stand
  // beside the one change that the migration itself makes.
  if (version >= 25) await database.execute('DELETE FROM sync_changes');
  const onProgress = vi.fn();
  const { from, to, installId } = await migrate(database, onProgress);
  expect({ from, to }).toEqual({ from: version, to: 35 });
  expect(onProgress.mock.calls).toEqual([[{ from: version, to: 35 }]]);

  const messages = await new MessageStore(database).listMessages('direct:N0CALL-7');
  // Step 32 takes `tocall` from the destination of packet 2. A database at 33 is past that step,
  // so its row keeps null.
  expect(messages).toMatchObject([
    { id: `in:${installId}:p2`, text: 'hello', packetId: 2, tocall: version < 32 ? 'APZ123' : null },
    { id: `out:${installId}:2000:17`, text: 'hello yourself', groupId: `g:${installId}:2000`, state: 'acked' },
  ]);
  const stations = new StationStore(database);
  if (version < 17) {
    // Step 17 gathers the transports of both packets. They are sorted here because group_concat
    // promises no order.
    expect((await stations.get('N0CALL-7'))?.heardOn.toSorted()).toEqual(['aprs-is', 'tnc']);
    expect((await new TelemetryStore(database).get('N0CALL-7'))?.names.slice(0, 2)).toEqual(['Battery', 'Temp']);
  }
  if (version < 21) expect((await stations.latestPositions(['N0CALL-7'], 'rf')).get('N0CALL-7')?.packetId).toBe(1);
  // Only the bulletins change on the way, and other devices hear of it.
  expect(await database.query('SELECT * FROM sync_changes')).toEqual([
    { collection: 'threads', key: 'bulletin:WX', n: 1 },
  ]);
  expect(await database.query('SELECT id FROM threads WHERE muted = 1')).toEqual([{ id: 'direct:N0CALL-7' }]);

  // Both packets, heard at 1000 and 1001, go. The position has to stay and lose only its
  // reference, which rests on the table that step 18 rebuilt.
  await new PacketLog(database).prune(5000);
  expect(await stations.track('N0CALL-7')).toMatchObject([{ at: 1000, packetId: null }]);
  expect(await database.query('PRAGMA foreign_key_check')).toEqual([]);
});

test('opens a database that is up to date, or newer than itself, as it is', async () => {
  const database = await freshDatabase();
  const first = await migrate(database);
  expect(first).toMatchObject({ from: 0, to: 35, installId: expect.stringMatching(/^[0-9a-z]{16}$/) });
  const onProgress = vi.fn();
  expect(await migrate(database, onProgress)).toEqual({ ...first, from: 35 });
  // Only the digits in front count, so this reads as 40. No step is newer than that, and `to`
  // still says 35.
  await database.execute("UPDATE meta SET value = '40 beta' WHERE key = 'schema_version'");
  expect(await migrate(database, onProgress)).toEqual({ ...first, from: 40 });
  expect(onProgress).not.toHaveBeenCalled();
});

test('a step that fails leaves the database at the step before', async () => {
  const database = await databaseOfVersion(5);
  // Step 6 wants this name for an index on its own new table, so it fails after that table has
  // been created.
  await database.execute('CREATE INDEX idx_reception_gaps_ended ON packets (id)');
  await expect(migrate(database)).rejects.toThrow('idx_reception_gaps_ended');
  expect(await getSchemaVersion(database)).toBe(5);
  await database.execute('DROP INDEX idx_reception_gaps_ended');
  // This passes only if the failed step took its table back with it. Otherwise `CREATE TABLE
  // reception_gaps` would meet one that exists.
  expect(await migrate(database)).toMatchObject({ from: 5 });
});

const THREAD = "INSERT INTO threads (id, kind, peer, last_activity_at) VALUES ('direct:A', 'direct', 'A', 0)";
const MESSAGE = `INSERT INTO messages (id, thread_id, direction, kind, peer_call, peer_ssid, own_call, own_ssid, text,
  created_at) VALUES ('m', 'direct:A', 'in', 'message', 'A', 0, 'B', 0, 'hi', 0)`;
/**
 * Latitude gives (103000 + 180000) / 200 = 1415 and longitude (-1000 + 360000) / 200 = 1795, which
 * make the key expected below.
 */
const COVERAGE = `INSERT INTO coverage (cell_lat, cell_lon, mine, hits, first_at, last_at)
  VALUES (103000, -1000, 0, 1, 0, 0)`;

// Each number is how often a trigger fired for that key. Deleting the thread deletes its message
// by cascade, which fires the message's trigger too, so both reach 2. Setting `hits` to itself
// counts as well, since SQLite goes by the columns named in the update and not by their values.
// 'App:news' is left out despite its capital, because LIKE ignores the case of ASCII letters.
test.each<[what: string, statements: readonly string[], changes: Readonly<Record<string, number>>]>([
  ['a new conversation', [THREAD, MESSAGE], { 'threads direct:A': 1, 'messages m': 1 }],
  [
    'reading, but not where a message came from',
    [THREAD, MESSAGE, 'UPDATE messages SET read_at = 5', "UPDATE messages SET tocall = 'X'"],
    { 'threads direct:A': 1, 'messages m': 2 },
  ],
  [
    'a deleted thread with its messages',
    [THREAD, MESSAGE, 'DELETE FROM threads'],
    { 'threads direct:A': 2, 'messages m': 2 },
  ],
  ['nothing of app mail', [THREAD.replace('direct:A', 'App:news'), 'DELETE FROM threads'], {}],
  [
    'pins and blocks by callsign',
    ["INSERT INTO pinned VALUES ('A', 0, 1), ('A', 7, 1)", "INSERT OR IGNORE INTO blocked VALUES ('A', 7, 'rude', 1)"],
    { 'pins A': 1, 'pins A-7': 1, 'blocks A-7': 1 },
  ],
  ['coverage by the tile', [COVERAGE, 'UPDATE coverage SET hits = hits'], { 'coverage 1415/1795': 2 }],
])('notes for other devices: %s', async (_, statements, changes) => {
  const database = await freshDatabase();
  await migrate(database);
  for (const statement of statements) await database.execute(statement);
  const rows = await database.query('SELECT * FROM sync_changes');
  expect(Object.fromEntries(rows.map((row) => [`${row.collection} ${row.key}`, row.n]))).toEqual(changes);
});

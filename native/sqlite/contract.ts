/*
 * Holds the checks by title; each takes a driver and throws when it answers otherwise than
 * expected. Most go through `withFile`, which opens the file, drops the table `t` left by an
 * earlier check, runs the body and closes the file again; `same` and `fails` do the throwing. All
 * that open a file share one name, so the checks must run one after another.
 */
import { dequal } from 'dequal';
import type { Sqlite, SqliteFile, SqlValue } from './api';

/**
 * What every SQLite driver has to do alike. Plain functions that throw, because one driver is a browser's,
 * and runs there without the test runner.
 */
export const SQLITE_CONTRACT: Readonly<Record<string, (sqlite: Sqlite) => Promise<void>>> = {
  'answers changes and the row id of inserts': withFile(async (file) => {
    await file.exec('CREATE TABLE t (id INTEGER PRIMARY KEY, text TEXT)');
    same(await file.run('INSERT INTO t (id, text) VALUES (?, ?)', [41, 'a']), { changes: 1, lastInsertRowId: 41 });
    // The id column is the row id itself, so SQLite goes on from 41 to 42. With RETURNING the
    // insert also yields a row, and `run` must count the change all the same.
    same(await file.run('INSERT INTO t (text) VALUES (?) RETURNING id', ['b']), { changes: 1, lastInsertRowId: 42 });
    same((await file.run('UPDATE t SET text = ?', ['c'])).changes, 2);
    same(await file.all('SELECT id, text AS word FROM t ORDER BY id', []), [
      { id: 41, word: 'c' },
      { id: 42, word: 'c' },
    ]);
  }),

  'keeps values and their types': withFile(async (file) => {
    // Among them are integers beyond 32 bits, a character outside the 16-bit range and bytes with
    // a zero.
    const values = [5, -1, 1_700_000_000_123, 2 ** 40, 0.25, 'Grüße 73 📻', '', null, new Uint8Array([0, 255, 7])];
    const [row] = await file.all(`SELECT ${values.map((_, i) => `? AS c${i}`).join(', ')}`, values);
    same(Object.values(row!).map(asArray), values.map(asArray));
    // A 5 bound as a real number would give 2.5 for the half.
    same(await file.all('SELECT typeof(?) AS a, typeof(?) AS b, ? / 2 AS half', [5, 0.5, 5]), [
      { a: 'integer', b: 'real', half: 2 },
    ]);
  }),

  'runs pragmas whichever way they are asked, with rows or without': withFile(async (file) => {
    await file.exec('PRAGMA journal_mode = WAL');
    await file.run('PRAGMA journal_size_limit = 8388608', []);
    await file.run('PRAGMA wal_checkpoint(TRUNCATE)', []);
    same(await file.all('PRAGMA user_version = 7', []), []);
    same(await file.all('PRAGMA user_version', []), [{ user_version: 7 }]);
  }),

  'reads a changed table with a statement it has used before': withFile(async (file) => {
    await file.exec('CREATE TABLE t (a)');
    await file.run('INSERT INTO t VALUES (?)', [1]);
    same(await file.all('SELECT * FROM t', []), [{ a: 1 }]);
    await file.exec("ALTER TABLE t ADD COLUMN b DEFAULT 'new'");
    // The same text as before: a driver that kept the old column list would leave out b.
    same(await file.all('SELECT * FROM t', []), [{ a: 1, b: 'new' }]);
  }),

  "goes on after a failed statement, with SQLite's own words": withFile(async (file) => {
    await file.exec('CREATE TABLE t (a UNIQUE)');
    await file.run('INSERT INTO t VALUES (?)', [1]);
    await fails(file.run('INSERT INTO t VALUES (?)', [1]), /UNIQUE constraint failed/);
    await fails(file.all('SELECT * FROM nowhere', []), /no such table: nowhere/);
    same(await file.all('SELECT count(*) AS n FROM t', []), [{ n: 1 }]);
  }),

  'runs statements in the order given, also without waiting for each': withFile(async (file) => {
    const asked = [
      file.exec('CREATE TABLE t (a)'),
      file.exec('BEGIN IMMEDIATE'),
      file.run('INSERT INTO t VALUES (?)', [1]),
      file.exec('ROLLBACK'),
      file.run('INSERT INTO t VALUES (?)', [2]),
    ];
    // A 1 here would mean that its insert slipped out of the transaction; a missing 2, that it was
    // rolled back as well.
    same(await file.all('SELECT a FROM t', []), [{ a: 2 }]);
    await Promise.all(asked);
  }),

  'keeps what was written when it is closed and opened again': async (sqlite) => {
    // Not through `withFile`, since the file has to be closed and opened midway.
    const first = await sqlite.open(NAME);
    await first.exec('DROP TABLE IF EXISTS t');
    await first.exec('CREATE TABLE t (a)');
    await first.run('INSERT INTO t VALUES (?)', ['kept']);
    await first.close();
    const second = await sqlite.open(NAME);
    same(await second.all('SELECT a FROM t', []), [{ a: 'kept' }]);
    await second.close();
  },

  'refuses names that could lead out of its folder': async (sqlite) => {
    // None may get as far as a file: a leading dot, a slash, a backslash, a colon, a zero byte and
    // the empty name all fail the pattern.
    for (const name of ['../out.db', 'a/b.db', 'a\\b.db', '/tmp/out.db', '..', '', 'file:out.db', 'a\0.db'])
      await fails(sqlite.open(name), /not a database name/);
  },
};

// One name for all: a browser lends the databases of a page a handful of files altogether.
const NAME = 'contract.db';

function withFile(body: (file: SqliteFile) => Promise<void>) {
  return async (sqlite: Sqlite): Promise<void> => {
    const file = await sqlite.open(NAME);
    try {
      await file.exec('DROP TABLE IF EXISTS t');
      await body(file);
    } finally {
      await file.close();
    }
  };
}

// Node.js answers bytes as a Buffer, which is a Uint8Array of another class.
function asArray(value: SqlValue): SqlValue | readonly number[] {
  // Plain arrays compare by content alone, whatever the class of the bytes was.
  return value instanceof Uint8Array ? [...value] : value;
}

function same(found: unknown, expected: unknown): void {
  if (!dequal(found, expected)) throw new Error(`found ${JSON.stringify(found)}, expected ${JSON.stringify(expected)}`);
}

async function fails(asked: Promise<unknown>, expected: RegExp): Promise<void> {
  // A success becomes a text that no expected pattern matches, so it counts as a failure of the
  // check.
  const message = await asked.then(
    () => 'no failure',
    (error: unknown) => String(error),
  );
  if (!expected.test(message)) throw new Error(`found "${message}", expected ${expected}`);
}

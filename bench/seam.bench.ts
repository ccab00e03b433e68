/*
 * Measures what two layers add between a window and its data. First the same insert runs directly
 * in SQLite and through the host's command, and the difference is printed. Then a list of 10,000
 * rows is served over a local socket, to time how long a window waits for its first snapshot, for
 * a change and for the answer to a call. Both ends of the socket run in this one process, so the
 * times include the work of both.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import Database from 'better-sqlite3';
import { WebSocketServer } from 'ws';
import { CommandTable } from '../host/command-table';
import { databaseCommands } from '../host/commands/database';
import { databasePath } from '../native/sqlite/index.node';
import { attachToStation } from '../seam/attach';
import { serveWindow } from '../seam/serve-window';
import { Published, type Snapshot } from '../seam/service';
import { openSocket } from '../test/attached-window';

interface StationRow {
  readonly callsign: string;
  readonly lastHeardAt: number;
  readonly latitude: number;
  readonly longitude: number;
  readonly comment: string;
  readonly symbol: { readonly table: string; readonly code: string };
  readonly heardOn: readonly string[];
}

interface ListService {
  readonly stations: Snapshot<{ readonly stations: readonly StationRow[] }>;
  ping(text: string): Promise<string>;
}

export default async function (): Promise<void> {
  await statementThroughHost();
  await windowOverSocket();
}

/** What a statement costs the station through the host's commands, beyond SQLite itself. */
async function statementThroughHost(): Promise<void> {
  const commands = new CommandTable();
  commands.add(databaseCommands());
  const { invoke } = commands.forStation;
  const name = 'bench.db';
  await invoke('db_open', { name });
  await invoke('db_execute', { name, sql: 'PRAGMA journal_mode = WAL', params: [] });
  await invoke('db_execute', { name, sql: 'CREATE TABLE t (id INTEGER PRIMARY KEY, text TEXT)', params: [] });

  const sql = 'INSERT INTO t (text) VALUES (?)';
  const count = 20_000;
  const text = 'OE1ABC>APRS,WIDE1-1:!4812.34N/01622.12E-';
  // A second connection to the file that the commands have opened. The statement can be prepared
  // only because table `t` exists by now.
  const direct = new Database(databasePath(name));
  const statement = direct.prepare(sql);

  // Both ways run in full in each round, but only the second round is printed, when the code has
  // already run 20,000 times.
  for (const round of ['warming up', 'measured']) {
    // One transaction around all inserts keeps the cost of a commit out of each. It must be
    // committed before the other connection begins to write, as SQLite lets only one write at a
    // time.
    direct.exec('BEGIN');
    const directly = await microseconds(count, () => statement.run(text));
    direct.exec('COMMIT');
    await invoke('db_execute', { name, sql: 'BEGIN', params: [] });
    const through = await microseconds(count, () => invoke('db_execute', { name, sql, params: [text] }));
    await invoke('db_execute', { name, sql: 'COMMIT', params: [] });
    if (round === 'measured')
      console.log(
        `db_execute: ${(through - directly).toFixed(1)} µs more than SQLite itself (${directly.toFixed(1)} µs)`,
      );
  }
  direct.close();
  await commands.stop();
}

async function windowOverSocket(): Promise<void> {
  const rows = Array.from({ length: 10_000 }, (_, i) => stationRow(i, 0));
  const stations = new Published<{ readonly stations: readonly StationRow[] }>({ stations: rows });
  const service: ListService = { stations, ping: async (text) => text };

  // Port 0 lets the system choose a free one, which is known only once the server listens.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  server.on('connection', (socket) => serveWindow(socket, () => ({ list: service })));
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const attach = (closed: AbortController) =>
    attachToStation<{ list: ListService }>(() => openSocket(port), closed.signal);

  for (const title of ['the first window, code still cold', 'the next one']) {
    const closed = new AbortController();
    console.log(`10,000 rows arrive in ${(await milliseconds(() => attach(closed))).toFixed(0)} ms (${title})`);
    closed.abort();
  }
  const closed = new AbortController();
  const { list } = (await attach(closed)).services;

  const changes: number[] = [];
  for (let round = 1; round <= 50; round++) {
    // This wait lies outside the measured time.
    await new Promise((resolve) => setTimeout(resolve, 40));
    // 97 shares no factor with 10,000, so the 100 numbers of a round all differ: round 1 takes 13,
    // 110, 207 and so on. The round also becomes the new `lastHeardAt`.
    const heard = Array.from({ length: 100 }, (_, i) => stationRow((i * 97 + round * 13) % 10_000, round));
    const calls = new Set(heard.map((row) => row.callsign));
    // The changed rows move to the front and their old versions drop out, so the list stays at
    // 10,000 rows. The others remain the same objects in the same order.
    const next = [...heard, ...stations.get().stations.filter((row) => !calls.has(row.callsign))];
    // Subscribed before the change is made, so that its arrival cannot be missed. The callback
    // unsubscribes itself, which works only if it is not called while `subscribe` is still
    // running.
    const arrived = new Promise<void>((resolve) => {
      const end = list.stations.subscribe(() => {
        end();
        resolve();
      });
    });
    changes.push(
      await milliseconds(() => {
        // Set inside the timed function, so the clock covers the way from the station's change to
        // the window's callback.
        stations.set({ stations: next });
        return arrived;
      }),
    );
  }
  console.log(`A change of 100 of them arrives in ${median(changes).toFixed(1)} ms (median)`);

  const calls: number[] = [];
  // One call at a time, each waiting for the last answer, so this is the time there and back
  // without a queue.
  for (let i = 0; i < 2000; i++) calls.push(await milliseconds(() => list.ping('73')));
  console.log(`A call from a window answers in ${median(calls).toFixed(2)} ms (median)`);

  closed.abort();
  server.close();
}

/**
 * The number alone decides the callsign, which makes it a key: 13 is always OE30013-9, whatever
 * the time.
 */
function stationRow(number: number, heardAt: number): StationRow {
  return {
    callsign: `OE${number % 10}${String(number).padStart(4, '0')}-9`,
    lastHeardAt: 1_700_000_000_000 + heardAt,
    latitude: 48 + number / 10_000,
    longitude: 16 + number / 10_000,
    comment: 'On the way to the hill, listening on 145.500',
    symbol: { table: '/', code: '>' },
    heardOn: ['aprs-is', 'tnc'],
  };
}

async function microseconds(count: number, run: () => unknown): Promise<number> {
  const started = performance.now();
  // Also awaits what a synchronous `run` returns. That small cost falls on both ways of inserting,
  // so it largely cancels out in their difference.
  for (let i = 0; i < count; i++) await run();
  return ((performance.now() - started) * 1000) / count;
}

async function milliseconds(run: () => Promise<unknown>): Promise<number> {
  const started = performance.now();
  await run();
  return performance.now() - started;
}

function median(values: readonly number[]): number {
  // Of an even count this takes the upper of the two middle values, the 26th of 50. The list must
  // not be empty.
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!;
}

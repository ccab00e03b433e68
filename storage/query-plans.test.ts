/*
 * Checks that the queries of the stores reach the large tables through indexes. The stores are
 * built on a wrapper that asks SQLite for the plan of a query, adds its steps to a shared array
 * and then runs the query. A test empties the array, calls one store method and examines the steps
 * that were gathered. All tests share one migrated database, so none may rely on having it to
 * itself.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ISS_DIGI_CALLS } from '../core';
import { openDatabase } from './database';
import { ObjectStore } from './heard/object-store';
import { PacketLog } from './heard/packet-log';
import { ReceptionLog } from './heard/reception-log';
import { StationStore } from './heard/station-store';
import { AppMailStore } from './messages/app-mail-store';
import { EmailStore } from './messages/email-store';
import { InboundMessages } from './messages/message-inbound';
import { OutboundMessages } from './messages/message-outbound';
import { MessageStore } from './messages/message-store';
import { PacketSessionStore } from './messages/packet-session-store';
import { migrate } from './schema';
import type { DatabaseLease, SqlDatabase } from './sql';
import { RecordLedger } from './sync/record-ledger';
import { ThreadFiling } from './threads/thread-filing';
import { ThreadStore } from './threads/thread-store';

/** Tables that grow without limit while the station runs. */
const LARGE_TABLES = ['packets', 'packet_copies', 'positions', 'messages', 'stations', 'objects'];

/**
 * Matches sorts for which SQLite must gather all rows first. A step such as "USE TEMP B-TREE FOR
 * LAST TERM OF ORDER BY" doesn't match: there an index gives most of the order and just the ties
 * are sorted.
 */
const WHOLE_INPUT = /^USE TEMP B-TREE FOR (?:ORDER BY|GROUP BY|DISTINCT)/;

let database: DatabaseLease;
/**
 * Tests replace this array rather than clear it; the wrapper looks the variable up at each push,
 * so it writes to the current one.
 */
let plan: string[] = [];

/** Notes how SQLite goes about each query instead of running it. */
const explained: SqlDatabase = {
  // Passed on without a plan, so the tests judge reads and not the statements that change rows.
  execute: (sql, params) => database.execute(sql, params),
  async query(sql, params) {
    const steps = await database.query(`EXPLAIN QUERY PLAN ${sql}`, params);
    plan.push(...steps.map((step) => String(step.detail)));
    // The real rows are needed too, since a store may build its next query from them.
    return database.query(sql, params);
  },
  // Hands the wrapper itself to the body, so that queries inside a transaction are noted as well.
  // No real transaction is opened.
  transaction: (body) => body(explained),
};

beforeAll(async () => {
  // The tables and indexes must exist before the first test, or SQLite couldn't plan the queries
  // at all.
  database = await openDatabase('query-plans.db');
  await migrate(database);
});
afterAll(() => database.close());

/**
 * The stores are made before the database is open. That works as long as their constructors don't
 * query, because the wrapper looks up the database at the time of a call.
 */
const packets = new PacketLog(explained);
const stations = new StationStore(explained);
const threads = new ThreadStore(explained);
const messages = new MessageStore(explained);
const inbound = new InboundMessages(new ThreadFiling(explained));
const outbound = new OutboundMessages(new ThreadFiling(explained));
const appMail = new AppMailStore(explained, messages, () => 'home');
const since = 1;

test.each<[what: string, list: () => Promise<unknown>]>([
  ['the newest packets', () => packets.list()],
  ['packets of a station', () => packets.list({ source: 'N0CALL', since, withErrorsOnly: true })],
  ['packets of a type', () => packets.list({ type: 'weather' })],
  ['copies of packets', () => packets.copiesFor([1, 2])],
  ['neighbours of a packet', () => packets.adjacent(1)],
  ['stations heard directly', () => packets.heardDirectSince(since)],
  ['stations', () => stations.list({ since, withPositionOnly: true })],
  ['SSIDs of a call', () => stations.ssids('N0CALL')],
  ['a track', () => stations.track('N0CALL', { since })],
  ['tracks', () => stations.tracks(['N0CALL', 'N0CALL-7'], { since, origin: 'rf' })],
  ['last positions by origin', () => stations.latestPositions(['N0CALL', 'N0CALL-7'], 'is')],
  ['objects', () => new ObjectStore(explained).list()],
  ['gaps in reception', () => new ReceptionLog(explained).list({ since })],
  ['threads', () => threads.listThreads()],
  ['archived threads', () => threads.listThreads({ archived: true })],
  ['messages of a thread', () => messages.listMessages('direct:N0CALL', { before: 5 })],
  ['parts of a message', () => messages.listGroup('g')],
  ['relay requests', () => outbound.listRelays()],
  ['what other devices received', () => inbound.listSyncedInbound(since)],
  ['what other devices sent', () => outbound.listWitnessable(since)],
  ['pending messages', () => outbound.listPendingOutbound()],
  ['pending app mail', () => appMail.listAppMailPending()],
  ['unread app mail', () => appMail.listAppMailUnread()],
  ['the thread of a packet', () => inbound.threadIdForPacket({ packetId: 1, peer: 'N0CALL', wireId: '1' })],
  ['whether a station sends long messages', () => inbound.sendsLongMessages({ call: 'N0CALL', ssid: 0 })],
])('an index leads to %s', async (_, list) => {
  plan = [];
  await list();
  // Without this, a method that returned before it queried would pass with an empty plan.
  expect(plan.length).toBeGreaterThan(0);
  // In the order of an index, SQLite reads a table only until the list is full, unless it sorts or groups what it read.
  const reads = plan.filter((step) => LARGE_TABLES.some((table) => new RegExp(`^SCAN ${table}\\b`).test(step)));
  // "SCAN packets" fails by itself. "SCAN packets USING INDEX" passes, unless a step for a full
  // sort stands beside it. A plan that only has "SEARCH" steps for the large tables passes even
  // with such a sort, as it reads a part of them.
  const isWhole = reads.some((step) => !step.includes(' USING ')) || plan.some((step) => WHOLE_INPUT.test(step));
  // Compares the plan itself with an empty list, so that a failure prints the steps.
  expect(reads.length > 0 && isWhole ? plan : []).toEqual([]);
});

// Stricter than the table above: here a particular index has to be chosen, not just one that
// avoids a full read.
test.each<[index: string, what: string, list: () => Promise<unknown>]>([
  ['idx_packets_heard_direct', 'whom the radio heard', () => packets.heardDirectSince(since)],
  ['idx_packets_repeated_by_ss', 'what came over the ISS', () => packets.list({ repeatedBy: ISS_DIGI_CALLS })],
  [
    'idx_packets_repeated_by_ss',
    'what came from a station over the ISS',
    () => packets.list({ source: 'N0CALL', repeatedBy: ISS_DIGI_CALLS }),
  ],
  [
    'idx_packets_source',
    'positions of a station',
    () => packets.list({ type: 'position', source: 'N0CALL', until: since }),
  ],
  ['idx_packets_messages_from', 'messages from a station', () => packets.list({ type: 'message', source: 'N0CALL' })],
  ['idx_packets_addressee', 'messages to a station', () => packets.list({ addresseeField: ':N0CALL   :' })],
  ['idx_messages_thread', 'mail that was being sent', () => new EmailStore(explained).failUnfinishedEmail(since)],
  [
    'idx_messages_thread',
    'lines that were being sent',
    () => new PacketSessionStore(explained).failUnfinishedPacket(since),
  ],
])('the index %s leads to %s, whatever else there is', async (index, _, list) => {
  plan = [];
  await list();
  // Looks at the first step of the first query alone. The word boundary keeps a longer index name
  // that begins the same from passing, since an underscore counts as part of a word.
  expect(plan[0]).toMatch(new RegExp(`USING (COVERING )?INDEX ${index}\\b`));
});

test('a round of record sync finds what it last exchanged of a message without reading of all the others', async () => {
  plan = [];
  await new RecordLedger(explained).recordsOf('messages', 'in:1');
  // Both columns must be in the search: with the collection alone, SQLite would still go through
  // the records of all messages. The index may have any name.
  expect(plan[0]).toMatch(/^SEARCH sync_records USING INDEX \w+ \(collection=\? AND local_key=\?\)/);
});

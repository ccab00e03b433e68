/*
 * Times the sync of two stores through one account that is held in memory, while simulated packets
 * flow into the store being measured. Both files are prepared before the first clock starts, so
 * the figures hold only sync rounds and the traffic beside them. The four measurements build on
 * each other: the second store finds records to take over only because the first has pushed its
 * own, and the last two fetch what the earlier ones left behind.
 */
import { loadavg } from 'node:os';
import { performance } from 'node:perf_hooks';
import { setTimeout as sleep } from 'node:timers/promises';
import { parseCallsign, parseLine } from '../core';
import { AprsStore, type RecordTransport } from '../storage';
import { openDatabase } from '../storage/database';
import type { RecordCollection, SyncRecord } from '../storage/sync/record-ledger';
import { traffic } from '../test/traffic';
import { describeLateness, watchTimers } from './late-timers';
import { fillStorage } from './storage-file';

const PACKETS_A_SECOND = 100;
const RECORDS_PER_PAGE = 500;
const ANSWER_MS = 5;

/**
 * A station with 50,000 messages signs in to an account, and a new device takes them over. Both hear 100 packets a
 * second meanwhile. Tells how long that takes, and how late timers and links are at most.
 */
export default async function (): Promise<void> {
  const account = new Account();
  const old = await openStore('account-old.db');
  const sizes = { packets: 100_000, stations: 50_000, threads: 2000, messages: 50_000 };
  await fillStorage(old.db, sizes, Date.now());
  await old.backfillCoverage();
  await old.backfillStats();
  const fresh = await openStore('account-new.db');

  await measure('the station sends everything', old, account);
  await measure('the new device takes it over', fresh, account);
  await measure('the station fetches what the new device counted', old, account);
  await measure('the new device has another look', fresh, account);
  console.log(`the machine's load was ${loadavg()[0]!.toFixed(1)}`);
  await old.close();
  await fresh.close();
}

async function openStore(database: string): Promise<AprsStore> {
  const store = new AprsStore(await openDatabase(database), { identities: [parseCallsign('Q0OWN')!] });
  await store.open();
  return store;
}

async function measure(what: string, store: AprsStore, account: Account): Promise<void> {
  const silence = new AbortController();
  const heard = hear(store, silence.signal);
  const lateness = watchTimers();
  const start = performance.now();
  const options = { sends: () => true, receives: () => true, historySince: null };
  // The body is empty because the condition does the work: it runs one round after another until a
  // round reports that nothing more is left. The time is read anew for each round.
  while ((await store.sync.round(account, { ...options, now: Date.now() })).more);
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  console.log(`${what}: ${seconds} s, timers late by ${describeLateness(lateness())}`);
  // The traffic loop looks at the signal only after its current pause or ingest. Awaiting its end
  // keeps a late packet out of the next measurement, and out of a store that has been closed.
  silence.abort();
  await heard;
}

async function hear(store: AprsStore, signal: AbortSignal): Promise<void> {
  for (const { line } of traffic(1)) {
    if (signal.aborted) return;
    const receivedAt = Date.now();
    const packet = parseLine(line, receivedAt);
    if (packet) await store.ingest(packet, { transportId: 'aprs-is', isLocalRF: false, receivedAt });
    // The pause is 1000 / 100 = 10 ms and comes on top of the time the ingest took, so the real
    // rate stays a little below the nominal one.
    await sleep(1000 / PACKETS_A_SECOND);
  }
}

/** Takes whatever comes, and answers soon: only the stations' own work is of interest. */
class Account implements RecordTransport {
  private readonly kept = new Map<RecordCollection, SyncRecord[]>();

  /**
   * The cursor is the number of records already taken from a collection. With 1200 kept and a
   * cursor of 1000, the page holds 200, the new cursor is 1200 and nothing more is announced. A
   * collection that was never pushed gives an empty page and leaves the cursor where it is.
   */
  async pull(collection: RecordCollection, cursor: number) {
    await sleep(ANSWER_MS);
    const kept = this.kept.get(collection) ?? [];
    const items = kept.slice(cursor, cursor + RECORDS_PER_PAGE);
    const reached = cursor + items.length;
    return { status: 'ok' as const, cursor: reached, more: reached < kept.length, items };
  }

  async push(collection: RecordCollection, records: readonly SyncRecord[]) {
    await sleep(ANSWER_MS);
    // Records are appended without a look at their keys, so positions that were handed out as
    // cursors stay valid.
    this.kept.set(collection, [...(this.kept.get(collection) ?? []), ...records]);
    return { status: 'ok' as const, stored: records.map(({ key }) => key), conflicts: [] };
  }
}

/*
 * Fills a database to the size of long use, then measures how many packets a second the store can
 * file and how long the queries behind the screens take. The order matters: the store is opened,
 * the file filled and the thread counters rebuilt before anything but the filling is timed. The
 * queries run last, so they also see the packets that were filed while measuring.
 */
import { ISS_DIGI_CALLS, parseCallsign, parseLine } from '../core';
import { AprsStore, rebuildThreadCounters, StationStore } from '../storage';
import { openDatabase } from '../storage/database';
import { trafficLines } from '../test/traffic';
import { fillStorage, YEARS_OF_USE } from './storage-file';

const RUNS = 20;
const PACKETS = 20_000;

/** How fast packets are filed, and what screens wait for, on a file after some months of use. */
export default async function (): Promise<void> {
  const database = await openDatabase('storage-bench.db');
  // The same call that the generated messages carry as their own.
  const store = new AprsStore(database, { identities: [parseCallsign('Q0OWN')!] });
  await store.open();
  // One moment for everything: the generated rows end at it, newly filed packets start at it, and
  // the queries look back from it.
  const now = Date.now();
  const start = performance.now();
  await fillStorage(database, YEARS_OF_USE, now);
  console.log(`file made in ${((performance.now() - start) / 1000).toFixed(1)} s`);

  const { packets, stations, objects, threads, messages, inbound, outbound } = store;
  // The rows were written past the store and their counters not filled in, so these are worked out
  // here, before threads are listed.
  await rebuildThreadCounters(database);
  console.log(`packets filed in a second: ${await ingestRate(store, now)}`);
  const callsigns = (await stations.list({ limit: 1000 })).map((station) => station.callsign);
  const hour = now - 3_600_000;
  // Functions rather than promises, as each is run many times. '10,000 stations' makes a new
  // `StationStore` for every run, while the entry after it asks the same one again and again.
  const lists: Readonly<Record<string, () => Promise<unknown>>> = {
    '100 threads': () => threads.listThreads({ limit: 100 }),
    '200 messages of a thread': () => messages.listMessages('direct:Q00007-7'),
    '150 newest packets': () => packets.list({ limit: 150 }),
    '150 newest packets of a station': () => packets.list({ source: 'Q00007-8', limit: 150 }),
    '150 newest packets with errors': () => packets.list({ withErrorsOnly: true, limit: 150 }),
    'words that no packet holds': () => packets.list({ rawContains: 'no such words', limit: 150 }),
    '150 newest messages on the air': () => packets.list({ type: 'message', limit: 150 }),
    '1,000 newest packets over the ISS': () => packets.list({ repeatedBy: ISS_DIGI_CALLS, limit: 1000 }),
    '100 newest messages to a station': () => packets.list({ addresseeField: ':Q00007-8 :', limit: 100 }),
    'the size of the log as a file': () => store.packetLogStats(),
    '10,000 stations': () => new StationStore(database).list({ limit: 10_000 }),
    '10,000 stations again': () => stations.list({ limit: 10_000 }),
    'the tracks of 1,000 stations in a day': () => stations.tracks(callsigns, { since: now - 86_400_000 }),
    'where radio last heard 1,000 stations': () => stations.latestPositions(callsigns, 'rf'),
    'stations heard directly in an hour': () => packets.heardDirectSince(hour),
    objects: () => objects.list(),
    'search over 100,000 messages': () => messages.searchMessages('meeting tonight'),
    'words that no message holds': () => messages.searchMessages('no such words'),
    'unread messages': () => threads.totalUnread(),
    'what to send after a start': () => outbound.listPendingOutbound(),
    'what to acknowledge for other devices': () => inbound.listSyncedInbound(hour),
  };
  for (const [name, list] of Object.entries(lists)) console.log(`${name}: ${await median(list)} ms`);
  await database.close();
}

async function ingestRate(store: AprsStore, now: number): Promise<number> {
  // Parsed before the clock starts, so only the filing is measured. Lines that yield no packet
  // drop out, and the rate counts just those that remain.
  const received = trafficLines(1, PACKETS).flatMap((line) => parseLine(line, now) ?? []);
  const start = performance.now();
  for (const [index, packet] of received.entries()) {
    // Filed one after the other, each received a millisecond after the last and so later than
    // everything generated.
    await store.ingest(packet, { transportId: 'aprs-is', isLocalRF: false, receivedAt: now + index });
  }
  return Math.round(received.length / ((performance.now() - start) / 1000));
}

async function median(run: () => Promise<unknown>): Promise<string> {
  const times: number[] = [];
  for (let i = 0; i < RUNS; i++) {
    const start = performance.now();
    await run();
    times.push(performance.now() - start);
  }
  // Without the comparison the times would be sorted as text, with 10 before 9.
  times.sort((a, b) => a - b);
  // The 11th of 20, so a few slow runs, such as a first one with cold caches, hardly count. `RUNS`
  // has to be even, or the index would be no whole number.
  return times[RUNS / 2]!.toFixed(1);
}

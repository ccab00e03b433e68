/*
 * Puts the station in a process of its own and plays the window in this one, so that the window's
 * work does not count as the station's. Both run the same exported function, which takes one role
 * or the other. The child first sends its port, and from then on answers every message with its
 * longest turn since the previous question. The backup taken in the first measurement is the input
 * of the next two.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { WebSocketServer } from 'ws';
import { DEFAULT_CONFIG } from '../config/app-config';
import { saveConfig } from '../config/load-config';
import { type EngineServices, engineServices } from '../engine/engine-services';
import { attachToStation } from '../seam/attach';
import { serveWindow } from '../seam/serve-window';
import { AprsStore, type PacketLogEntry, rebuildThreadCounters } from '../storage';
import { openDatabase } from '../storage/database';
import { openSocket } from '../test/attached-window';
import { bareEngine } from './bare-engine';
import { fillStorage } from './storage-file';

const DATABASE = 'documents-bench.db';
const PACKETS = 200_000;

/** How long the links of a station wait while a window takes a backup out of it, or brings a large file in. */
export default async function (): Promise<void> {
  // Only a process that was started with a message channel, as fork does, has this function. Its
  // presence tells the child from the parent.
  if (process.send) return serveStation();
  const station = fork(process.argv[1]!);
  // The port is sent last of all, after the file is filled and the server listens, so attaching
  // cannot come too early.
  const [port] = (await once(station, 'message')) as [number];
  const closing = new AbortController();
  const { engine } = (await attachToStation<EngineServices>(() => openSocket(port), closing.signal)).services;

  async function measure<T>(title: string, work: () => Promise<T>): Promise<T> {
    // The answer is dropped: asking resets the station's maximum, so turns from before the work
    // are not charged to it.
    await longestTurn();
    const start = performance.now();
    const result = await work();
    const took = Math.round(performance.now() - start);
    console.log(`${title}: ${took} ms, the station's links waited for ${Math.round(await longestTurn())} ms at most`);
    return result;
  }

  /** Since it was asked for the last time. */
  async function longestTurn(): Promise<number> {
    // The content does not matter, since any message is a question. Answers carry no mark of what
    // they belong to, so two questions must not be open at once.
    station.send('');
    const [longest] = (await once(station, 'message')) as [number];
    return longest;
  }

  const backup = await measure('100,000 messages as a backup', () => engine.exportBackup());
  await measure('the same merged', () => engine.applyBackup(backup, { mode: 'merge' }));
  await measure('the same restored', () => engine.applyBackup(backup, { mode: 'restore' }));
  // The senders repeat after 9000 packets, and at 100 ms apart the whole capture spans 20,000
  // seconds.
  const entries = Array.from({ length: PACKETS }, (_, i): PacketLogEntry => {
    const raw = `Q${i % 9000}ABC>APRS,WIDE1-1,WIDE2-1,qAR,Q0GATE:!4903.50N/07201.75W>on the road, packet ${i}`;
    return { at: 1_700_000_000_000 + i * 100, raw, rf: true, via: 'tnc' };
  });
  await measure('200,000 packets to replay', () => engine.startReplay(entries, { speed: 1, label: 'capture' }));
  await measure('the same to import, stopped at once', () => engine.importCapture(entries, { shouldStop: () => true }));
  closing.abort();
  // The child exits when its channel closes, so this is what ends it.
  station.disconnect();
}

async function serveStation(): Promise<void> {
  const store = new AprsStore(await openDatabase(DATABASE), { identities: [] });
  await store.open();
  await fillStorage(store.db, { packets: 1000, stations: 100, threads: 2000, messages: 100_000 }, Date.now());
  await rebuildThreadCounters(store.db);
  await store.backfillCoverage();
  await store.backfillStats();
  const keepAll = { packetLogDays: null, trackDays: null, coverageDays: null };
  await saveConfig(store.settings, { ...DEFAULT_CONFIG, ...keepAll, callsign: 'Q0OWN', onboardingCompleted: true });
  // The engine opens the same file by its name below, so the store that filled it is closed first.
  await store.close();

  const engine = bareEngine({ database: DATABASE });
  await new Promise<void>((resolve) => {
    engine.holdings.state.subscribe(() => engine.holdings.state.get().ready && resolve());
  });
  await engine.booted;
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  server.on('connection', (socket) => serveWindow(socket, (gone) => engineServices(engine.holdings, gone)));
  await once(server, 'listening');

  let longest = 0;
  let last = processorMs();
  // An immediate runs once per pass of the event loop, so the difference between two beats is the
  // processor time of one turn. Turns of 2, 40 and 5 ms leave 40. Long work that is split into
  // pieces counts by its longest piece.
  const beat = () => {
    const now = processorMs();
    longest = Math.max(longest, now - last);
    last = now;
    setImmediate(beat);
  };
  beat();
  process.on('message', () => {
    process.send?.(longest);
    longest = 0;
  });
  process.on('disconnect', () => process.exit());
  process.send?.((server.address() as AddressInfo).port);
}

/** On a busy machine a turn also waits for a processor, which is no work of the station's. */
function processorMs(): number {
  // The first number is the time spent on a processor in nanoseconds, so 2,500,000 becomes 2.5 ms.
  // The file exists only on Linux.
  return Number(readFileSync('/proc/self/schedstat', 'utf8').split(' ')[0]) / 1e6;
}

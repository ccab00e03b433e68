/*
 * Measures a station under a steady feed, with the server, the station and the window each on a
 * thread of its own. All three start from this module and keep in step by messages: the server
 * reports its port, waits for the word to begin and reports how many lines it sent, while the
 * window reports that it is attached and hands over its figures when told to end. The station's
 * own counts are then set against each other to find what was lost.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { loadavg } from 'node:os';
import { performance } from 'node:perf_hooks';
import { setTimeout as sleep } from 'node:timers/promises';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { WebSocketServer } from 'ws';
import { DEFAULT_CONFIG } from '../config/app-config';
import { saveConfig } from '../config/load-config';
import type { Engine } from '../engine/engine';
import { type EngineServices, engineServices } from '../engine/engine-services';
import { AprsIsTransport } from '../links/aprs-is/aprs-is-transport';
import { defaultChannel } from '../links/channels/channel';
import { attachToStation } from '../seam/attach';
import { serveWindow } from '../seam/serve-window';
import { AprsStore } from '../storage';
import { openDatabase } from '../storage/database';
import { openSocket } from '../test/attached-window';
import { FakeAprsIs } from '../test/fake-aprs-is';
import { nodeLineStream } from '../test/node-streams';
import { traffic } from '../test/traffic';
import { bareEngine } from './bare-engine';
import { describeLateness, watchTimers } from './late-timers';

const DATABASE = 'feed-bench.db';
/**
 * Rate and length can be set from the environment. By default 20,000 packets are sent.
 */
const PACKETS_A_SECOND = Number(process.env.PACKETS_A_SECOND ?? 1000);
const SECONDS = Number(process.env.SECONDS ?? 20);
const BEAT_MS = 10;

/**
 * A station on the world-wide feed with a window attached: whether it keeps up, how late its timers are, and whether its
 * memory grows. The server and the window have threads of their own, so that this one measures the station alone.
 */
export default async function (): Promise<void> {
  // A worker learns its role from its data: the word for the server, or else the port of the
  // station it attaches to.
  if (isMainThread) await measureStation();
  else if (workerData === 'server') await beServer();
  else await beWindow(workerData);
}

async function measureStation(): Promise<void> {
  const server = new Worker(new URL(import.meta.url), { workerData: 'server' });
  // The station's link needs this port, so the server has to be up before the station starts.
  const [port] = await once(server, 'message');
  const engine = await startStation(port);
  const windows = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(windows, 'listening');
  windows.on('connection', (socket) => serveWindow(socket, (gone) => engineServices(engine.holdings, gone)));
  const window = new Worker(new URL(import.meta.url), { workerData: (windows.address() as AddressInfo).port });
  // The feed begins only after the window is attached, so the station carries it for the whole
  // measurement.
  await once(window, 'message');

  let repeats = 0;
  engine.holdings.hub!.onRepeatHeard(() => repeats++);
  const lateness = watchTimers();
  const busy = performance.eventLoopUtilization();
  const memory: number[] = [];
  // Takes a sample every tenth of the duration, which is every 2 seconds by default.
  const measuring = setInterval(() => memory.push(heapMb()), (SECONDS * 1000) / 10);
  server.postMessage('begin');
  const [said] = await once(server, 'message');
  clearInterval(measuring);
  // Read before the settling below, so that the share covers the feed and the server's short pause
  // after it.
  const { utilization } = performance.eventLoopUtilization(busy);
  // Packets still being worked on are neither filed nor known as repeats. Counting before this
  // would show them as lost.
  await engine.holdings.messaging!.settle();

  const { framesReceived } = engine.holdings.hub!.get('is') as AprsIsTransport;
  const filed = await engine.holdings.store!.packets.count();
  console.log(`${said} packets sent in ${SECONDS} s, ${framesReceived} of them readable`);
  // Each readable packet should be either filed or a repeat. With 20,000 received, 18,000 filed
  // and 1,900 repeats, 100 are lost.
  console.log(`${filed} filed, ${repeats} were repeats, ${framesReceived - filed - repeats} lost`);
  console.log(`the station is busy for ${Math.round(utilization * 100)} % of the time`);
  console.log(`its timers are late by ${describeLateness(lateness())}`);
  console.log(`its heap in ten steps: ${memory.join(', ')} MB`);
  window.postMessage('end');
  const [{ changes, late, heap }] = await once(window, 'message');
  console.log(`the window took ${changes} changes; its timers are late by ${late}; its heap: ${heap} MB`);
  const [load] = loadavg();
  console.log(`the machine's load was ${load!.toFixed(1)}`);
  await engine.stop();
  windows.close();
  await Promise.all([server.terminate(), window.terminate()]);
}

async function beServer(): Promise<void> {
  const server = new FakeAprsIs();
  await server.start();
  parentPort!.postMessage(server.port);
  await once(parentPort!, 'message');
  const feed = traffic(1);
  const start = performance.now();
  const all = SECONDS * PACKETS_A_SECOND;
  let said = 0;
  while (said < all) {
    // Works out how many lines are due by the clock instead of sending a fixed number per beat, so
    // a late timer is made up for at once. At 1000 a second, 250 ms after the start 250 lines are
    // due, however many beats there were. The upper limit keeps the last beat from overshooting.
    const due = Math.min(((performance.now() - start) * PACKETS_A_SECOND) / 1000, all);
    for (; said < due; said++) server.say(feed.next().value.line);
    await sleep(BEAT_MS);
  }
  // Gives the station half a second to read what is still on its way, since this report ends the
  // measurement.
  await sleep(500);
  parentPort!.postMessage(said);
}

async function beWindow(port: number): Promise<void> {
  // Nothing aborts this signal: the window stays attached until its thread is terminated.
  const { services } = await attachToStation<EngineServices>(() => openSocket(port), new AbortController().signal);
  let changes = 0;
  services.engine.stations.subscribe(() => changes++);
  const lateness = watchTimers();
  parentPort!.postMessage('attached');
  await once(parentPort!, 'message');
  parentPort!.postMessage({ changes, late: describeLateness(lateness()), heap: heapMb() });
}

async function startStation(port: number): Promise<Engine> {
  const store = new AprsStore(await openDatabase(DATABASE), { identities: [] });
  await store.open();
  // The fixed id is what the link is looked up by in the hub later.
  const channels = [{ ...defaultChannel('aprs-is', { enabled: true }), id: 'is' }];
  await saveConfig(store.settings, { ...DEFAULT_CONFIG, callsign: 'Q0OWN', channels, onboardingCompleted: true });
  await store.close();
  const engine = bareEngine({
    buildLink: ({ id }, { callsign, aprsIsLogin: login }) =>
      new AprsIsTransport(id, () => nodeLineStream(port), { callsign, login }),
    database: DATABASE,
  });
  await engine.booted;
  const link = engine.holdings.hub!.get('is') as AprsIsTransport;
  // The login is over before the feed starts, so it is no part of the measurement.
  while (link.loginState !== 'verified') await sleep(BEAT_MS);
  return engine;
}

function heapMb(): number {
  // In a worker this is the heap of that thread alone. Nothing is collected beforehand, so garbage
  // is included and single samples go up and down.
  return Math.round(process.memoryUsage().heapUsed / 1e6);
}

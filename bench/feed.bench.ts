import { performance } from 'node:perf_hooks';
import { setTimeout as sleep } from 'node:timers/promises';
import { DEFAULT_CONFIG } from '../config/app-config';
import { saveConfig } from '../config/load-config';
import { NO_BACKGROUND_LINK } from '../engine/background/api';
import { Engine } from '../engine/engine';
import { NO_FEATURES } from '../engine/features';
import { NO_NOTIFICATIONS } from '../engine/notifications/api';
import { systemTiming } from '../foundation/timing';
import { AprsIsTransport } from '../links/aprs-is';
import { defaultChannel } from '../links/channel';
import { appFront } from '../native/app-front';
import { AprsStore } from '../storage';
import { openDatabase } from '../storage/database';
import { FakeAprsIs } from '../test/fake-aprs-is';
import { nodeLineStream } from '../test/node-streams';
import { traffic } from '../test/traffic';

const DATABASE = 'feed-bench.db';
const PACKETS_A_SECOND = 1000;
const SECONDS = Number(process.env.SECONDS ?? 20);
const BEAT_MS = 10;

/** A station on the world-wide feed: whether it keeps up, how late its timers are, and whether its memory grows. */
export default async function (): Promise<void> {
  const server = new FakeAprsIs();
  await server.start();
  const engine = await startStation(server.port);
  while (server.logins.length === 0) await sleep(10);

  const lateness = watchTimers();
  const busy = performance.eventLoopUtilization();
  const memory = [heapMb()];
  const feed = traffic(1);
  const start = performance.now();
  let said = 0;
  while (said < SECONDS * PACKETS_A_SECOND) {
    const due = Math.min(((performance.now() - start) * PACKETS_A_SECOND) / 1000, SECONDS * PACKETS_A_SECOND);
    for (; said < due; said++) server.say(`${feed.next().value!.line}`);
    if (said / PACKETS_A_SECOND >= memory.length * 10) memory.push(heapMb());
    await sleep(BEAT_MS);
  }
  await sleep(500);
  await engine.holdings.messaging!.settle();
  const { framesReceived } = engine.holdings.hub!.get('is') as AprsIsTransport;
  const { utilization } = performance.eventLoopUtilization(busy);
  const times = lateness();
  console.log(
    `${said} packets sent, ${framesReceived} readable, ${await engine.holdings.store!.packets.count()} filed`,
  );
  console.log(`the station is busy for ${Math.round(utilization * 100)} % of the time`);
  console.log(
    `timers are late by ${times.at(Math.floor(times.length * 0.99))} ms in one of 100 cases, at most ${times.at(-1)} ms`,
  );
  console.log(`heap every 10 s: ${memory.join(', ')} MB`);
  await engine.stop();
  await server.stop();
}

async function startStation(port: number): Promise<Engine> {
  const store = new AprsStore(await openDatabase(DATABASE), { identities: [] });
  await store.open();
  const channels = [{ ...defaultChannel('aprs-is', { enabled: true }), id: 'is' }];
  await saveConfig(store.settings, { ...DEFAULT_CONFIG, callsign: 'Q0OWN', channels, onboardingCompleted: true });
  await store.close();
  const engine = new Engine({
    timing: systemTiming,
    random: Math.random,
    features: NO_FEATURES,
    notifications: NO_NOTIFICATIONS,
    background: NO_BACKGROUND_LINK,
    front: appFront,
    windowless: false,
    startAgain: async () => {},
    buildTransport: ({ id }, { callsign }, _identities, login) =>
      new AprsIsTransport(id, () => nodeLineStream(port), { callsign, login }),
    database: DATABASE,
  });
  await engine.booted;
  return engine;
}

/** Notes how late timers run until the answered function is called, which gives the times in rising order. */
function watchTimers(): () => readonly number[] {
  const times: number[] = [];
  let due = performance.now() + BEAT_MS;
  const timer = setInterval(() => {
    times.push(Math.max(0, Math.round(performance.now() - due)));
    due = performance.now() + BEAT_MS;
  }, BEAT_MS);
  return () => {
    clearInterval(timer);
    return times.sort((a, b) => a - b);
  };
}

function heapMb(): number {
  return Math.round(process.memoryUsage().heapUsed / 1e6);
}

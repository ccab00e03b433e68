/*
 * Fills a database file, times an engine's start on it, then times how long the engine is busy
 * when it reads its views again after new packets. The steps depend on their order: the filling
 * store is closed before the engine opens the file, and the first reading of the views is over
 * before a refresh is timed. The engine and the made-up packets share a clock that can be put
 * forward, so the time between refreshes passes without waiting.
 */
import { performance } from 'node:perf_hooks';
import { DEFAULT_CONFIG } from '../config/app-config';
import { saveConfig } from '../config/load-config';
import { parseLine } from '../core';
import type { Engine } from '../engine/engine';
import { systemTiming, type Timing } from '../foundation/time/timing';
import { changeBetween } from '../seam/changes';
import { AprsStore, rebuildThreadCounters } from '../storage';
import { openDatabase } from '../storage/database';
import { bareEngine } from './bare-engine';
import { fillStorage, YEARS_OF_USE } from './storage-file';

const DATABASE = 'engine-bench.db';
const REFRESHES = 30;
const HEARD_BETWEEN = 100;
/** A quiet station reads its views anew this often. */
const REFRESH_EVERY_MS = 5400;
/** The store keeps no more. */
const OBJECTS = 5000;

/**
 * Added to the time of day and to the uptime alike, so that both clocks move by the same amount.
 * It only grows.
 */
let skippedMs = 0;
const timing: Timing = {
  ...systemTiming,
  now: () => systemTiming.now() + skippedMs,
  uptime: () => systemTiming.uptime() + skippedMs,
};

/** How soon a station with some months of use is up, and what it costs to keep the views like the store. */
export default async function (): Promise<void> {
  await makeFile();
  const engine = await measureBoot();
  await measureRefreshes(engine);
  await engine.stop();
}

async function makeFile(): Promise<void> {
  const store = new AprsStore(await openDatabase(DATABASE), { identities: [] });
  await store.open();
  await fillStorage(store.db, YEARS_OF_USE, Date.now());
  // Every object the refreshes hear later is already stored here, so they measure updates and not
  // a growing number of objects.
  for (let i = 0; i < OBJECTS; i++) await hearObject(store, i);
  await rebuildThreadCounters(store.db);
  // What the first start after an update counts in the background is no part of the daily round.
  await store.backfillCoverage();
  await store.backfillStats();
  const keepAll = { packetLogDays: null, trackDays: null, coverageDays: null };
  await saveConfig(store.settings, { ...DEFAULT_CONFIG, ...keepAll, callsign: 'Q0OWN', onboardingCompleted: true });
  await store.close();
}

async function measureBoot(): Promise<Engine> {
  const start = performance.now();
  const engine = bareEngine({ timing, database: DATABASE });
  await new Promise<void>((resolve) => {
    engine.holdings.state.subscribe(() => engine.holdings.state.get().ready && resolve());
  });
  console.log(`ready after ${Math.round(performance.now() - start)} ms, with a million packets`);
  // The start is timed up to readiness only. The rest of the boot is awaited here so that it does
  // not fall into the first refresh.
  await engine.booted;
  await viewsRead(engine);
  return engine;
}

async function measureRefreshes({ holdings }: Engine): Promise<void> {
  const store = holdings.store!;
  const times: number[] = [];
  for (let round = 0; round < REFRESHES; round++) {
    skippedMs += REFRESH_EVERY_MS;
    // Steps of 7 through 5000 objects meet none twice within a round, as the two numbers share no
    // factor. Round 1 hears 317, 324 and so on up to 1010.
    for (let i = 0; i < HEARD_BETWEEN; i++) await hearObject(store, (round * 317 + i * 7) % OBJECTS);
    const before = holdings.stations.get();
    const busy = performance.eventLoopUtilization();
    await holdings.modules.views.readNow();
    // Counts the milliseconds in which the event loop was not idle, so mere waiting is left out.
    // The comparison below comes after it and is not included.
    times.push(performance.eventLoopUtilization(busy).active);
    const sent = JSON.stringify(changeBetween(before, holdings.stations.get())).length;
    if (round === REFRESHES - 1) console.log(`a window is sent ${Math.round(sent / 1000)} KB of it`);
  }
  times.sort((a, b) => a - b);
  console.log(
    `a refresh keeps the station busy for ${times[REFRESHES / 2]!.toFixed(1)} ms, at most ${times.at(-1)!.toFixed(1)} ms`,
  );
}

function hearObject({ objects }: AprsStore, i: number): Promise<void> {
  const now = timing.now();
  // An object's name fills nine characters in APRS, so OBJ7 gets five spaces.
  const name = `OBJ${i}`.padEnd(9);
  // The remainder of 59 keeps the minutes of the position below 60: object 100 gives 41, and so
  // 4841.50N and 00841.75E. The number at the end varies with the clock, so that an object's text
  // changes between hearings.
  const packet = parseLine(
    `Q0OBJ>APRS:;${name}*092345z${4800 + (i % 59)}.50N/00${800 + (i % 59)}.75E>at ${now % 97}`,
    now,
  )!;
  return objects.apply(packet, { transportId: 'is', isLocalRF: false, receivedAt: now });
}

function viewsRead({ holdings }: Engine): Promise<void> {
  if (holdings.stations.get().stations.length > 0) return Promise.resolve();
  return new Promise((resolve) => {
    // The first change settles the wait, and the listener then removes itself.
    const end = holdings.stations.subscribe(() => {
      end();
      resolve();
    });
  });
}

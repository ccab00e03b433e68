import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser, Page } from 'playwright-core';
import { DEFAULT_CONFIG } from '../config/app-config';
import { openBrowser } from '../test/browser/browser';
import { DesktopHost } from '../test/browser/desktop-host';
import { FakeAprsIs } from '../test/fake-aprs-is';
import { type TrafficPacket, traffic, trafficLines } from '../test/traffic';
import { measureFirstScreens } from './first-screen';

const PACKETS_A_SECOND = Number(process.env.PACKETS_A_SECOND ?? 1000);
/** For each of the screens. */
const SECONDS = Number(process.env.SECONDS ?? 15);
/** Of 1,400 stations, heard before the first window opens. */
const PACKETS_BEFORE = 3000;
/** They all move, and have a trail on the map before its tasks are measured. */
const CROWD = { stations: 10_000, moving: 1 };
const PACKETS_OF_CROWD = 60_000;
const BEAT_MS = 10;
/** A click that waits longer is felt. */
const LONG_MS = 50;

/**
 * A window in a real browser: how soon it shows its first screen, and, while its station hears the world-wide feed, how
 * long each of its tasks keeps a click waiting.
 */
export default async function (): Promise<void> {
  const [host, server] = [new DesktopHost(), new FakeAprsIs()];
  await server.start();
  const [internet] = DEFAULT_CONFIG.channels.filter(({ type }) => type === 'aprs-is');
  const channel = { ...internet!, enabled: true, isHost: '127.0.0.1', isPort: server.port };
  await host.configure({ callsign: 'Q0OWN', channels: [channel], beaconNoticeDismissed: true });
  await host.start();
  await sleep(2000);
  for (const line of trafficLines(1, PACKETS_BEFORE)) server.say(line);
  await sleep(3000);
  await measureFirstScreens(host);

  const browser = await openBrowser();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await page.goto(host.address);
  await page.getByRole('heading', { name: 'Messages' }).waitFor();

  const packets = traffic(2, CROWD);
  await feed(server, packets, { perSecond: 3000, count: PACKETS_OF_CROWD });
  const measured = new AbortController();
  const fed = feed(server, packets, { perSecond: PACKETS_A_SECOND, end: measured.signal });
  const { value: one } = packets.next();
  const station = `/station/${one.line.split('>')[0]}`;
  for (const screen of ['/', '/map', '/stations', station, '/packets', '/radio']) {
    await page.goto(new URL(screen, host.address).href);
    await sleep(3000);
    await measure(browser, page, screen);
  }
  measured.abort();
  await fed;
  await browser.close();
  await host.stop();
  await server.stop();
}

interface Pace {
  readonly perSecond: number;
  /** Without it the feed goes on until its end is told. */
  readonly count?: number;
  readonly end?: AbortSignal;
}

async function feed(server: FakeAprsIs, packets: Generator<TrafficPacket, never>, pace: Pace): Promise<void> {
  const { perSecond, count = Number.POSITIVE_INFINITY, end } = pace;
  const start = performance.now();
  for (let said = 0; said < count && !end?.aborted; await sleep(BEAT_MS)) {
    const due = Math.min(count, ((performance.now() - start) * perSecond) / 1000);
    for (; said < due; said++) server.say(packets.next().value.line);
  }
}

async function measure(browser: Browser, page: Page, screen: string): Promise<void> {
  const before = await heapMb(page);
  await browser.startTracing(page, { categories: ['toplevel'] });
  await sleep(SECONDS * 1000);
  const tasks = tasksOf(await browser.stopTracing());
  const after = await heapMb(page);
  // On a busy machine a task also waits for a processor, which is no work of the page's.
  const summary = (times: readonly number[]) =>
    `${times.filter((time) => time > LONG_MS).length} over ${LONG_MS} ms, the longest ${Math.round(Math.max(...times))} ms`;
  console.log(`${screen}: of ${tasks.length} tasks in ${SECONDS} s, ${summary(tasks.map(({ dur }) => dur / 1000))}`);
  console.log(`  by processor time ${summary(tasks.map(({ tdur }) => tdur / 1000))}; heap ${before} to ${after} MB`);
}

interface TraceEvent {
  readonly name: string;
  readonly pid: number;
  readonly tid: number;
  /** In microseconds, as the clock and as the thread's own time went. */
  readonly dur: number;
  readonly tdur: number;
  readonly args: { readonly name?: string };
}

/** What the pages' main threads did, from one turn of the event loop to the next. */
function tasksOf(trace: Buffer): readonly TraceEvent[] {
  const { traceEvents }: { readonly traceEvents: readonly TraceEvent[] } = JSON.parse(trace.toString());
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid}/${tid}`;
  const pages = new Set(
    traceEvents.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain').map(threadOf),
  );
  return traceEvents.filter(
    (event) => event.name === 'ThreadControllerImpl::RunTask' && event.tdur > 0 && pages.has(threadOf(event)),
  );
}

async function heapMb(page: Page): Promise<number> {
  const client = await page.context().newCDPSession(page);
  await client.send('HeapProfiler.collectGarbage');
  const { usedSize } = await client.send('Runtime.getHeapUsage');
  await client.detach();
  return Math.round(usedSize / 1e6);
}

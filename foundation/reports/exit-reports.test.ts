/*
 * Checks how exits that the system remembers become crash reports, and how the app leaves its
 * screen and load with the system beforehand. A fake system module answers from a list that the
 * tests fill, and the reporter is loaded afresh for each start, with its files in a temporary
 * directory. The last tests call the functions for the summary line and the thread dump directly.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ExitInfo, ExitRecord } from '../../native/exit-info/api';
import { condenseAnrTrace } from './anr-trace';
import { encodeStateSummary, loadMoved, parseStateSummary } from './process-summary';

let exits: readonly ExitRecord[] = [];
/**
 * Cuts each trace to the size asked for. The reporter asks for 12,000 first and 1,000,000 for a
 * full dump, so traceTruncated is false only after the long query.
 */
const system = {
  isSupported: () => true,
  getExitReasons: vi.fn(async (bytes) =>
    exits.map((exit) => ({ ...exit, trace: exit.trace?.slice(0, bytes) ?? null, traceTruncated: bytes < 20_000 })),
  ),
  setStateSummary: vi.fn(() => true),
  getMemory: () => ({ nativeHeapBytes: 210 * 1_048_576, javaHeapBytes: 48 * 1_048_576 }),
} satisfies ExitInfo;

// The factory runs when the module is first imported, which start() does late. A static import of
// the reporter would run it before system has its value.
vi.mock('../../native/exit-info', () => ({ exitInfo: system }));

beforeEach(() => {
  process.env.QUILVANE_DATA = mkdtempSync(join(tmpdir(), 'quilvane-exits-'));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(process.env.QUILVANE_DATA ?? '', { recursive: true });
  delete process.env.QUILVANE_DATA;
});

/** The app as it starts anew, with only its files from before. */
async function start() {
  vi.resetModules();
  const [exitReports, crashReports] = await Promise.all([import('./exit-reports'), import('./crash-reports')]);
  return { ...exitReports, ...crashReports };
}

const NOW = Date.now();
const exit = (reasonName: string, secondsAgo: number, more: Partial<ExitRecord> = {}): ExitRecord => ({
  timestamp: NOW - secondsAgo * 1000,
  pid: 7,
  reason: 4,
  reasonName,
  description: null,
  wasForeground: true,
  importance: 100,
  status: 0,
  rssKb: 0,
  pssKb: 0,
  processName: null,
  traceKind: null,
  trace: null,
  traceTruncated: false,
  stateSummary: null,
  ...more,
});

test('exits that tell of a fault are reported once, after the user has agreed', async () => {
  const launchedAt = NOW - 600_000;
  // The 600 small threads have 25 characters each, 15,000 together, so the short query cuts the
  // dump and only the long one can count them all.
  const anr = `"main" prio=5 tid=1\n  at draw\n${'\n"other" tid=2\n  at wait\n'.repeat(600)}`;
  // Two of the five are reported. The crash 92 seconds ago came 8 seconds after the script error
  // captured below and counts as the same failure; the one 12 seconds before that error does not.
  exits = [
    exit('user-requested', 10),
    exit('crash', 92, { description: 'the same as the script error' }),
    exit('crash', 112, { description: 'another one' }),
    exit('low-memory', 200, { wasForeground: false }),
    exit('anr', 300, { traceKind: 'anr', trace: anr, stateSummary: `2|${launchedAt}|95|210|48|1500|20|1|/thread/:id` }),
  ];
  const app = await start();
  // Without consent the call ends before a watermark is written, so the same exits are still new
  // to the next call.
  expect(await app.reportNativeExits()).toBe(0);
  app.applyCrashConsent(true);
  vi.useFakeTimers({ toFake: ['Date'], now: NOW - 100_000 });
  app.captureCrash(new Error('script error'), 'fatal');
  vi.useRealTimers();

  expect(await app.reportNativeExits()).toBe(2);
  const [, stopped, other] = app.queuedCrashes();
  expect(other).toMatchObject({ kind: 'javacrash', errorMessage: 'another one', uptimeSeconds: null, screen: null });
  expect(stopped).toMatchObject({
    clientId: `x${(NOW - 300_000).toString(36)}-4-7`,
    errorName: 'ANR',
    errorMessage: 'The app stopped responding and Android killed it',
    stack: '--- Java heap ---\n(not in the dump)\n\n"main" prio=5 tid=1\n  at draw\n\n(600 other threads left out)',
    screen: '/thread/:id',
    uptimeSeconds: 300,
  });
  // Comparing entries also fixes the order of the keys. The summary was written 95 seconds after
  // launch and the app died at 300, hence a load age of 205.
  expect(Object.entries(stopped?.context ?? {})).toEqual([
    ['exitReason', 'anr'],
    ['exitReasonCode', '4'],
    ['wasForeground', 'true'],
    ['importance', '100'],
    ['exitStatus', '0'],
    ['stateFrom', 'parked by the app before it died'],
    ['nativeHeapMb', '210'],
    ['javaHeapMb', '48'],
    ['stations', '1500'],
    ['objects', '20'],
    ['radioConnected', 'true'],
    ['loadAgeSeconds', '205'],
    ['traceKind', 'anr'],
    ['traceTruncated', 'false'],
    ['trailFrom', 'none — the process died without writing one'],
  ]);

  const next = await start();
  next.applyCrashConsent(true);
  expect(await next.reportNativeExits()).toBe(0);
});

test('the trail of the last half hour is attached', async () => {
  const app = await start();
  app.applyCrashConsent(true);
  app.breadcrumb('nav', '/map');
  // The trail is 1,799 seconds old at the first exit and 1,801 at the second, on either side of
  // half an hour.
  vi.useFakeTimers({ toFake: ['Date'], now: NOW - 1_900_000 });
  app.persistTrail();
  vi.useRealTimers();
  exits = [exit('crash-native', 101), exit('initialization-failure', 99)];
  await app.reportNativeExits();
  expect(app.queuedCrashes().map(({ breadcrumbs, context }) => [breadcrumbs.length, context.trailAgeSeconds])).toEqual([
    [1, '1799'],
    [0, undefined],
  ]);
});

test('the system holds the screen and the load, anew when they have changed', async () => {
  const app = await start();
  system.setStateSummary.mockClear();
  app.rememberProcessState('/map');
  app.noteProcessLoad({ stations: 1500, objects: 20, radioConnected: true });
  // Ignored although the stations have changed: the radio has not, and the last check is less than
  // three minutes old.
  app.noteProcessLoad({ stations: 9999, objects: 20, radioConnected: true });
  const summaries = system.setStateSummary.mock.calls.map(([text]: readonly unknown[]) => String(text));
  expect(summaries.map((text) => text.split('|').slice(3))).toEqual([
    ['210', '48', '', '', '', '/map'],
    ['210', '48', '1500', '20', '1', '/map'],
  ]);
});

const load = { nativeHeapMb: 210, javaHeapMb: 48, stations: 1500, objects: 20, radioConnected: true };
// From 1,500 stations, 140 more are too few and 150 are enough. A fall counts too, as 32 MB less
// heap shows, and so does a value that becomes unknown.
test.each([
  [{ stations: 1640 }, false],
  [{ stations: 1650 }, true],
  [{ objects: 119 }, false],
  [{ objects: null }, true],
  [{ nativeHeapMb: 178 }, true],
  [{ radioConnected: null }, true],
])('a load with %j has moved: %s', (change, moved) => expect(loadMoved(load, { ...load, ...change })).toBe(moved));

test('a summary is read as it was written', () => {
  // The screen contains the separator itself, so it has to be the last field and be read whole.
  const summary = { screen: '/a|b', launchedAt: 1000, writtenAt: 96_000, load: { ...load, javaHeapMb: null } };
  expect(parseStateSummary(encodeStateSummary(summary))).toEqual(summary);
  expect(parseStateSummary('1|1000| /map ')).toEqual({ screen: '/map', launchedAt: 1000, writtenAt: null, load: null });
  expect(['3|1000|/map', '2|0|5', 'x', null].map(parseStateSummary)).toEqual([null, null, null, null]);
});

test('of the threads of an app that stopped responding, those are kept that can hold it up', () => {
  // With its header this thread has 75 lines; 70 are kept, which leaves 69 frames and a note about
  // the other 5.
  const js = Array.from({ length: 74 }, (_, n) => `  at frame ${n}`);
  const dump = [
    'Cmd line: quilvane',
    'x'.repeat(400),
    'Heap: 3% free',
    '',
    '"worker" prio=5 tid=9 Waiting',
    '  at wait',
    '',
    '"mqt_v_js" prio=5 tid=12 Native',
    ...js,
    '',
    'between threads',
    '"main" prio=5 tid=1 Blocked',
    '  at draw',
  ];
  // The main thread leads although it stands last in the dump.
  expect(condenseAnrTrace(dump.join('\n'))).toBe(
    [
      `Cmd line: quilvane\n${'x'.repeat(300)} …`,
      '--- Java heap ---\nHeap: 3% free',
      '"main" prio=5 tid=1 Blocked\n  at draw',
      ['"mqt_v_js" prio=5 tid=12 Native', ...js.slice(0, 69), '  … 5 more lines'].join('\n'),
      '(1 other threads left out)',
    ].join('\n\n'),
  );
  expect(condenseAnrTrace('no threads\nin here')).toBe('no threads\nin here');
});

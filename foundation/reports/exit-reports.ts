import { exitInfo } from '../../native/exit-info';
import type { ExitRecord } from '../../native/exit-info/api';
import { isRecord } from '../json';
import { loadState, saveState } from '../state/state-file';
import { timeOfDay } from '../time/timing';
import { appLaunchedAt, crashReportingAllowed, enqueueCrash, loadPersistedTrail, queuedCrashes } from './crash-reports';
import { exitClientId, exitToCrash, nextWatermark, selectReportableExits, wantsFullAnrTrace } from './process-exits';
import { encodeStateSummary, loadMoved, type ProcessLoad } from './process-summary';

/**
 * Some failures end the process before any of our code can run. The system remembers them, together with a line that we
 * leave with it while the app runs; after the next start they become crash reports like any other.
 */
const MAX_TRACE_BYTES = 12_000;
const FULL_ANR_TRACE_BYTES = 1_000_000;
const LOAD_CHECK_MS = 180_000;
const BYTES_PER_MB = 1_048_576;
const WATERMARK_FILE = 'crash-exit-watermark.json';

type StationLoad = Pick<ProcessLoad, 'stations' | 'objects' | 'radioConnected'>;

let screen: string | null = null;
let stationLoad: StationLoad = { stations: null, objects: null, radioConnected: null };
/** What the system holds. */
let parked: ProcessLoad | null = null;
let checkedAt = 0;

/** The pattern of the route on the screen. */
export function rememberProcessState(path: string): void {
  screen = path;
  if (isAvailable()) park(currentLoad());
}

/** Told every few seconds; only what has moved is left with the system. */
export function noteProcessLoad({ stations, objects, radioConnected }: StationLoad): void {
  if (!isAvailable()) return;
  stationLoad = { stations, objects, radioConnected };
  const now = timeOfDay();
  if (radioConnected === (parked?.radioConnected ?? null) && now - checkedAt < LOAD_CHECK_MS) return;
  checkedAt = now;
  const load = currentLoad();
  if (loadMoved(parked, load)) park(load);
}

function isAvailable(): boolean {
  return guarded(() => exitInfo?.isSupported()) === true;
}

function currentLoad(): ProcessLoad {
  const { nativeHeapBytes, javaHeapBytes } = guarded(() => exitInfo?.getMemory()) ?? {};
  const isKnown = Number.isFinite(nativeHeapBytes) && Number.isFinite(javaHeapBytes);
  const megabytes = (bytes = 0) => (isKnown ? Math.round(bytes / BYTES_PER_MB) : null);
  return { nativeHeapMb: megabytes(nativeHeapBytes), javaHeapMb: megabytes(javaHeapBytes), ...stationLoad };
}

function park(load: ProcessLoad): void {
  const summary = encodeStateSummary({ screen, launchedAt: appLaunchedAt(), writtenAt: timeOfDay(), load });
  if (guarded(() => exitInfo?.setStateSummary(summary)) === true) parked = load;
}

/** A platform without the module, or with one that fails, has no answer. */
function guarded<T>(ask: () => T): T | null {
  try {
    return ask();
  } catch {
    return null;
  }
}

/** Turns exits that weren't seen yet into crash reports, and answers how many. Never fails. */
export async function reportNativeExits(): Promise<number> {
  try {
    return isAvailable() && crashReportingAllowed() ? await report() : 0;
  } catch {
    // None of them is marked as seen, so the next start tries again.
    return 0;
  }
}

async function report(): Promise<number> {
  const exits = (await exitInfo?.getExitReasons(MAX_TRACE_BYTES)) ?? [];
  if (exits.length === 0) return 0;
  const seenUntil = loadWatermark();
  const selected = await withFullAnrTraces(selectReportableExits(exits, seenUntil, queuedCrashes()));
  const trail = loadPersistedTrail();
  for (const exit of selected) enqueueCrash(exitToCrash(exit, exitClientId(exit), trail));
  const newest = nextWatermark(exits, seenUntil);
  if (newest > seenUntil) saveState(WATERMARK_FILE, { at: newest });
  return selected.length;
}

function loadWatermark(): number {
  const at = loadState(WATERMARK_FILE, (value) => (isRecord(value) && typeof value.at === 'number' ? value.at : null));
  return Math.max(0, at ?? 0);
}

/** The threads that matter may stand anywhere in the long trace of an app that stopped responding. */
async function withFullAnrTraces(exits: readonly ExitRecord[]): Promise<readonly ExitRecord[]> {
  if (!exits.some(wantsFullAnrTrace)) return exits;
  const full = (await exitInfo?.getExitReasons(FULL_ANR_TRACE_BYTES).catch(() => [])) ?? [];
  return exits.map((exit) => {
    if (!wantsFullAnrTrace(exit)) return exit;
    return full.find(({ timestamp, pid, trace }) => timestamp === exit.timestamp && pid === exit.pid && trace) ?? exit;
  });
}

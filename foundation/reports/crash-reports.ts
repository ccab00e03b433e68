import { watchUncaughtErrors } from '../../native/uncaught-errors';
import { fromABrowserExtension } from '../browser-client';
import { type BuildFacts, buildFacts } from '../build-facts';
import { isRecord } from '../json';
import { noteApp } from '../logs/app-log';
import { isReleasedDatabase } from '../released-database-error';
import { askBackEnd } from '../remote/back-end';
import { deleteState, loadState, saveState } from '../state/state-file';
import { timeOfDay } from '../time/timing';
import { uptime } from '../time/uptime';
import {
  type Breadcrumb,
  buildCrashPayload,
  type CapturedCrash,
  type CrashContext,
  type CrashKind,
  describeError,
  isCapturedCrash,
  localKey,
  mergeIntoQueue,
  pushBreadcrumb,
} from './crash-record';

/**
 * Errors that nobody handled are kept in a small file, from the moment they happen and whatever the user has decided
 * about reports; the back-end gets them only while the user allows it, and a refusal deletes them.
 */
const QUEUE_FILE = 'crash-queue.json';
const TRAIL_FILE = 'crash-trail.json';

type Headers = Readonly<Record<string, string>>;
type TakeCrash = (crash: CapturedCrash) => Promise<unknown>;

const launchedAt = timeOfDay();
let trail: readonly Breadcrumb[] = [];
let queue: readonly CapturedCrash[] = [];
let isHydrated = false;
let isInstalled = false;
let isFlushing = false;
/** Null until the configuration is loaded. */
let consent: boolean | null = null;
/** Where a window of the desktop host delivers to; null in every other runtime. */
let stationOfWindow: TakeCrash | null = null;
let authHeaders: () => Headers = () => ({});
let contextOfApp: () => CrashContext = () => ({});
let screen: string | null = null;

/** When this run of the app began. */
export function appLaunchedAt(): number {
  return launchedAt;
}

/** From now on every error that escapes is captured. The platform does with it what it always did. */
export function installCrashReporter(): void {
  if (isInstalled) return;
  isInstalled = true;
  watchUncaughtErrors({
    thrown: (error, isFatal) => captureUncaught(error, isFatal ? 'fatal' : 'nonfatal'),
    rejected: (reason) => captureUncaught(reason, 'rejection'),
  });
}

function captureUncaught(error: unknown, kind: CrashKind): void {
  const { errorMessage, stack } = describeError(error);
  if (!fromABrowserExtension(errorMessage, stack)) captureCrash(error, kind);
}

/** Records an error before it returns, for the app may be about to end. Never throws. */
export function captureCrash(error: unknown, kind: CrashKind, extra: CrashContext = {}): void {
  if (notACrash(kind, error)) return;
  const now = timeOfDay();
  const described = describeError(error);
  const { errorName, errorMessage } = described;
  const crash: CapturedCrash = {
    clientId: `c${now.toString(36)}-${randomDigits()}`,
    kind,
    ...described,
    breadcrumbs: trail,
    context: { ...currentContext(), ...extra },
    screen,
    occurredAt: now,
    uptimeSeconds: Math.round(uptime() / 1000),
    repeatCount: 1,
    localKey: localKey(errorName, errorMessage),
  };
  if (queueCrash(crash)) noteApp('app', `${errorName} (${extra.where ?? kind}): ${errorMessage}`);
  if (stationOfWindow) void flushCrashes();
}

/**
 * The work of a stopped station that finishes late is refused on purpose, and a window that has lost its station says so
 * on the screen.
 */
export function notACrash(kind: CrashKind, error: unknown): boolean {
  const isExpected = isReleasedDatabase(error) || (error instanceof Error && error.name === 'ConnectionLost');
  return (kind === 'nonfatal' || kind === 'rejection') && isExpected;
}

function randomDigits(): string {
  let digits = '';
  while (digits.length < 16) digits += Math.random().toString(36).slice(2);
  return digits.slice(0, 16);
}

function currentContext(): CrashContext {
  try {
    return contextOfApp();
  } catch {
    return {};
  }
}

/** True when nothing like it was waiting already. */
function queueCrash(crash: CapturedCrash): boolean {
  hydrateCrashQueue();
  const isNew = !queue.some((queued) => queued.localKey === crash.localKey);
  holdQueue(mergeIntoQueue(queue, crash));
  return isNew;
}

function holdQueue(next: readonly CapturedCrash[]): void {
  queue = next;
  saveState(QUEUE_FILE, queue);
}

/** Reads what an earlier run has left; only the first call does. */
export function hydrateCrashQueue(): void {
  if (isHydrated) return;
  isHydrated = true;
  const stored = loadState(QUEUE_FILE, (value) => (Array.isArray(value) ? value.filter(isCapturedCrash) : null));
  queue = [...(stored ?? []), ...queue];
}

/** Adds a finished record, of a process that ended without a word. */
export function enqueueCrash(crash: CapturedCrash): void {
  if (crashReportingAllowed()) queueCrash(crash);
}

export function queuedCrashes(): readonly CapturedCrash[] {
  hydrateCrashQueue();
  return queue;
}

export function crashesWaiting(): number {
  return queue.length;
}

export function breadcrumb(category: string, message: string): void {
  trail = pushBreadcrumb(trail, { t: timeOfDay(), c: category, m: message });
}

/** The pattern of the route on the screen. */
export function setCrashScreen(path: string | null): void {
  screen = path;
}

/** What else is worth knowing when something fails. Asked for each crash. */
export function setCrashContextProvider(provider: () => CrashContext): void {
  contextOfApp = provider;
}

export function setCrashAuthHeaders(provider: () => Headers): void {
  authHeaders = provider;
}

interface PersistedTrail {
  readonly savedAt: number;
  readonly trail: readonly Breadcrumb[];
}

/** Saves the trail when the app leaves the front: the system may end it there without a word. */
export function persistTrail(): void {
  if (trail.length > 0 && crashReportingAllowed()) {
    saveState(TRAIL_FILE, { savedAt: timeOfDay(), trail } satisfies PersistedTrail, { mayBeLost: true });
  }
}

export function loadPersistedTrail(): PersistedTrail | null {
  return loadState(TRAIL_FILE, (value) => (isPersistedTrail(value) ? value : null));
}

function isPersistedTrail(value: unknown): value is PersistedTrail {
  return isRecord(value) && typeof value.savedAt === 'number' && Array.isArray(value.trail);
}

/** The user's decision, when the configuration is loaded and whenever it has changed. */
export function applyCrashConsent(allowed: boolean): void {
  consent = allowed;
  if (allowed) return;
  queue = [];
  trail = [];
  deleteState(QUEUE_FILE);
  deleteState(TRAIL_FILE);
}

export function crashReportingAllowed(): boolean {
  return consent === true;
}

/** Sends what waits, oldest first, until something can't be sent. Never fails. */
export async function flushCrashes(): Promise<void> {
  if (isFlushing || !mayDeliver()) return;
  isFlushing = true;
  try {
    hydrateCrashQueue();
    const facts = buildFacts();
    for (let next = queue[0]; next; next = queue[0]) {
      const outcome = await deliver(next, facts);
      // Refused meanwhile: the queue is gone, and must not be written again.
      if (outcome === 'retry' || !mayDeliver()) return;
      const { clientId } = next;
      holdQueue(queue.filter((crash) => crash.clientId !== clientId));
    }
  } catch (error) {
    noteApp('app', `crash reports could not be sent: ${String(error)}`);
  } finally {
    isFlushing = false;
  }
}

function mayDeliver(): boolean {
  return stationOfWindow !== null || crashReportingAllowed();
}

async function deliver(crash: CapturedCrash, facts: BuildFacts): Promise<'done' | 'retry'> {
  try {
    if (stationOfWindow) {
      await stationOfWindow(crash);
      return 'done';
    }
    return await uploadCrash(crash, facts);
  } catch {
    return 'retry';
  }
}

/** A record that the back-end refuses would be refused again. */
async function uploadCrash(crash: CapturedCrash, facts: BuildFacts): Promise<'done' | 'retry'> {
  const { status, ok } = await askBackEnd('/api/crash', {
    headers: currentHeaders(),
    json: buildCrashPayload(crash, facts),
  });
  return ok || (status >= 400 && status < 500) ? 'done' : 'retry';
}

function currentHeaders(): Headers {
  try {
    return authHeaders();
  } catch {
    return {};
  }
}

/** For a window of the desktop host: its crashes join those of its station, and wait here while it is out of reach. */
export function followStationCrashes(take: TakeCrash): void {
  stationOfWindow = take;
  void flushCrashes();
}

/** The station's side: a crash of one of its windows, which knows nothing of links and the store. */
export function takeWindowCrash(crash: CapturedCrash): void {
  if (isCapturedCrash(crash)) queueCrash({ ...crash, context: { ...currentContext(), ...crash.context } });
}

/*
 * Turns the system's records of how earlier processes ended into crash reports. Exits are first
 * filtered by reason, by a watermark and against script crashes that are already queued; each one
 * left can then be converted. The conversion adds what the app itself had put aside before it
 * died: a state summary inside the record and a trail of breadcrumbs saved separately. The
 * functions keep no state, so the caller has to hold the watermark and the trail.
 */
import type { ExitRecord } from '../../native/exit-info/api';
import { condenseAnrTrace } from './anr-trace';
import {
  type Breadcrumb,
  type CapturedCrash,
  type CrashContext,
  type CrashKind,
  localKey,
  trimStack,
} from './crash-record';
import { parseStateSummary, type StateSummary } from './process-summary';

/** An uncaught script error also ends the process from the platform's side, within this time. */
const SAME_CRASH_MS = 10_000;
/**
 * Half an hour. An older trail says too little about the moment of the exit.
 */
const MAX_TRAIL_AGE_MS = 1_800_000;

/**
 * The ends that tell of a fault, by the system's name for the reason; all others are its and the user's business. The
 * message is for an exit that has no description.
 */
const EXIT_KINDS: readonly (readonly [reason: string, kind: CrashKind, errorName: string, message: string])[] = [
  ['anr', 'anr', 'ANR', 'The app stopped responding and Android killed it'],
  ['crash-native', 'native', 'NativeCrash', 'The app crashed in native code'],
  ['crash', 'javacrash', 'JavaCrash', 'An uncaught exception on the Java side ended the process'],
  ['low-memory', 'lowmemory', 'LowMemoryKill', 'Android killed the app to reclaim memory'],
  ['initialization-failure', 'javacrash', 'InitializationFailure', 'The app failed to start'],
  [
    'excessive-resource-usage',
    'lowmemory',
    'ExcessiveResourceUsage',
    'Android killed the app for using too much of something',
  ],
];

function kindOf({ reasonName }: ExitRecord) {
  return EXIT_KINDS.find(([reason]) => reason === reasonName);
}

/** The system ends apps in the background for their memory as a matter of course. */
export function isReportableExit(exit: ExitRecord): boolean {
  // The empty list stands in for a reason that is not in the table, so that kind is undefined and
  // the exit is not reported.
  const [, kind] = kindOf(exit) ?? [];
  return kind !== undefined && (kind !== 'lowmemory' || exit.wasForeground);
}

/**
 * Gives the exits still to be reported, oldest first. An exit exactly at the watermark counts as
 * seen.
 */
export function selectReportableExits(
  exits: readonly ExitRecord[],
  watermark: number,
  queued: readonly CapturedCrash[],
): readonly ExitRecord[] {
  const scriptCrashes = queued.filter(({ kind }) => kind === 'fatal' || kind === 'boundary');
  // Only the reason "crash" can be the echo of a script error. With a fatal error queued at
  // 100,000 ms, a crash at 105,000 is dropped and one at 111,000 is kept. The distance counts in
  // both directions.
  const isKnown = ({ reasonName, timestamp }: ExitRecord) =>
    reasonName === 'crash' && scriptCrashes.some(({ occurredAt }) => Math.abs(occurredAt - timestamp) <= SAME_CRASH_MS);
  return exits
    .filter((exit) => exit.timestamp > watermark && isReportableExit(exit) && !isKnown(exit))
    .sort((a, b) => a.timestamp - b.timestamp);
}

/**
 * Moves over all exits given, also those that are not reported, and never goes back. An empty list
 * leaves the watermark as it is.
 */
export function nextWatermark(exits: readonly ExitRecord[], watermark: number): number {
  return exits.reduce((newest, { timestamp }) => Math.max(newest, timestamp), watermark);
}

export function wantsFullAnrTrace({ traceKind, traceTruncated }: ExitRecord): boolean {
  return traceKind === 'anr' && traceTruncated;
}

/**
 * Built only from the record, so reading the same exit again gives the same id. A timestamp of
 * 1296, reason 6 and pid 42 make "x100-6-42".
 */
export function exitClientId({ timestamp, reason, pid }: ExitRecord): string {
  return `x${timestamp.toString(36)}-${reason}-${pid}`;
}

interface Trail {
  readonly savedAt: number;
  readonly trail: readonly Breadcrumb[];
}

/** The report of a reportable exit. */
export function exitToCrash(exit: ExitRecord, clientId: string, saved: Trail | null): CapturedCrash {
  // Holds only for exits that isReportableExit has accepted. A reason outside the table would
  // throw here.
  const [, kind, errorName, message] = kindOf(exit)!;
  // A description of nothing but white space also falls back to the table's message, hence || and
  // not ??.
  const errorMessage = exit.description?.trim() || message;
  // Without a saved trail the age is -1 and fails the next test, as does a trail saved after the
  // exit. One saved 600,000 ms before is kept, one of 2,000,000 ms is not.
  const age = saved ? exit.timestamp - saved.savedAt : -1;
  const trail = age >= 0 && age <= MAX_TRAIL_AGE_MS ? saved : null;
  const summary = parseStateSummary(exit.stateSummary);
  const trace = exit.trace ?? '';
  return {
    clientId,
    kind,
    errorName,
    errorMessage,
    stack: trimStack(exit.traceKind === 'anr' ? condenseAnrTrace(trace) : trace),
    breadcrumbs: trail?.trail ?? [],
    context: contextOf(exit, summary, trail),
    screen: summary?.screen ?? null,
    occurredAt: exit.timestamp,
    uptimeSeconds: summary && secondsBetween(summary.launchedAt, exit.timestamp),
    repeatCount: 1,
    localKey: localKey(errorName, errorMessage),
  };
}

/**
 * Collects the facts around the exit as texts. Where summary or trail is absent, stateFrom and
 * trailFrom say so, which tells a gap from a value that was merely unknown.
 */
function contextOf(exit: ExitRecord, summary: StateSummary | null, trail: Trail | null): CrashContext {
  // Null marks a fact to be left out. That is why sizes of zero and empty names are turned into
  // null here.
  const facts: Readonly<Record<string, string | number | boolean | null>> = {
    exitReason: exit.reasonName,
    exitReasonCode: exit.reason,
    wasForeground: exit.wasForeground,
    importance: exit.importance,
    exitStatus: exit.status,
    rssKb: exit.rssKb > 0 ? exit.rssKb : null,
    pssKb: exit.pssKb > 0 ? exit.pssKb : null,
    stateFrom: summary ? 'parked by the app before it died' : 'none — no state was parked before the process died',
    ...(summary?.load && { ...summary.load, loadAgeSeconds: secondsBetween(summary.writtenAt, exit.timestamp) }),
    processName: exit.processName || null,
    traceKind: exit.traceKind || null,
    traceTruncated: exit.traceKind ? exit.traceTruncated : null,
    trailAgeSeconds: trail && secondsBetween(trail.savedAt, exit.timestamp),
    trailFrom: trail ? 'last time the app went to the background' : 'none — the process died without writing one',
  };
  return Object.fromEntries(
    Object.entries(facts).flatMap(([name, fact]) => (fact === null ? [] : [[name, String(fact)]])),
  );
}

/** Null where the order is wrong: then the clock was set meanwhile. */
function secondsBetween(from: number | null, to: number): number | null {
  // Rounds to whole seconds: from 1000 to 3600 gives 3. An unknown start gives null as well.
  return from === null || from > to ? null : Math.round((to - from) / 1000);
}

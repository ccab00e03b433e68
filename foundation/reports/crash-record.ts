import { thrownStack } from '../browser-client';
import type { BuildFacts } from '../build-facts';
import { isRecord } from '../json';

/** One step of what the user did before. */
export interface Breadcrumb {
  readonly t: number;
  /** Its category and message. */
  readonly c: string;
  readonly m: string;
}

/** "boundary" is an error while drawing; the last four are ends of the whole process. */
export type CrashKind = 'fatal' | 'nonfatal' | 'rejection' | 'boundary' | 'anr' | 'native' | 'javacrash' | 'lowmemory';

export type CrashContext = Readonly<Record<string, string>>;

export interface CapturedCrash {
  readonly clientId: string;
  readonly kind: CrashKind;
  readonly errorName: string;
  readonly errorMessage: string;
  readonly stack: string;
  readonly breadcrumbs: readonly Breadcrumb[];
  readonly context: CrashContext;
  readonly screen: string | null;
  readonly occurredAt: number;
  readonly uptimeSeconds: number | null;
  readonly repeatCount: number;
  /** Crashes with the same key are one that repeats. */
  readonly localKey: string;
}

const BREADCRUMB_LIMIT = 40;
const BREADCRUMB_MAX_LENGTH = 200;
const CRASH_QUEUE_LIMIT = 10;
const MAX_STACK_LENGTH = 16_000;
const MAX_MESSAGE_LENGTH = 1000;
const MAX_REPEAT_COUNT = 1000;
const MAX_CATEGORY_LENGTH = 24;
const MAX_NAME_LENGTH = 128;
const MAX_KEY_LENGTH = 300;
/** Room for the line that tells how many were left out. */
const LAST_LINE_LENGTH = 40;

/** What an error says of itself. Anything can be thrown, so anything is described. */
export function describeError(value: unknown): Pick<CapturedCrash, 'errorName' | 'errorMessage' | 'stack'> {
  return {
    errorName: (textOf(value, 'name') ?? nameOfThrown(value)).trim().slice(0, MAX_NAME_LENGTH) || 'Error',
    errorMessage: (textOf(value, 'message') ?? describeThrown(value)).trim().slice(0, MAX_MESSAGE_LENGTH),
    stack: trimStack(thrownStack(value)),
  };
}

function textOf(value: unknown, member: 'name' | 'message'): string | null {
  try {
    const text = (value as Readonly<Record<string, unknown>>)[member];
    return typeof text === 'string' && text !== '' ? text : null;
  } catch {
    return null;
  }
}

function nameOfThrown(value: unknown): string {
  if (value === null) return 'NullThrown';
  if (value === undefined) return 'UndefinedThrown';
  return typeof value === 'string' ? 'StringThrown' : 'UnknownThrown';
}

function describeThrown(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value === null || value === undefined) return `${value} was thrown`;
  try {
    const json: string | undefined = JSON.stringify(value);
    return json === undefined || json === '{}' ? `${typeof value} was thrown` : json;
  } catch {
    return 'a value that could not be described was thrown';
  }
}

/** Cuts a long stack at the end of a line: its first lines tell most. */
export function trimStack(stack: unknown, limit = MAX_STACK_LENGTH): string {
  const text = typeof stack === 'string' ? stack.trim() : '';
  if (text.length <= limit) return text;
  const lines = text.split('\n');
  let kept = 0;
  for (let length = 0; kept < lines.length; kept++) {
    length += lines[kept]!.length + 1;
    if (length > limit - LAST_LINE_LENGTH) break;
  }
  return [...lines.slice(0, kept), `… ${lines.length - kept} more frames dropped`].join('\n');
}

/** Messages that differ only in their numbers tell of the same fault. */
export function localKey(name: string, message: string): string {
  return `${name}\0${message.replace(/\d+/g, '#')}`.slice(0, MAX_KEY_LENGTH);
}

export function pushBreadcrumb(
  trail: readonly Breadcrumb[],
  { t, c, m }: Breadcrumb,
  limit = BREADCRUMB_LIMIT,
): readonly Breadcrumb[] {
  const crumb = { t, c: shortened(c, MAX_CATEGORY_LENGTH), m: shortened(m, BREADCRUMB_MAX_LENGTH) };
  return [...trail, crumb].slice(-limit);
}

function shortened(text: unknown, length: number): string {
  return typeof text === 'string' ? text.trim().slice(0, length) : '';
}

/** A crash that repeats stays the record it was first, and tells what led to it last. */
export function mergeIntoQueue(
  queue: readonly CapturedCrash[],
  crash: CapturedCrash,
  limit = CRASH_QUEUE_LIMIT,
): readonly CapturedCrash[] {
  const first = queue.find((queued) => queued.localKey === crash.localKey);
  if (!first) return [...queue, crash].slice(-limit);
  const { occurredAt, breadcrumbs, context } = crash;
  const repeatCount = clampRepeats(first.repeatCount + crash.repeatCount);
  const merged = { ...first, occurredAt, breadcrumbs, context, screen: crash.screen ?? first.screen, repeatCount };
  return queue.map((queued) => (queued === first ? merged : queued));
}

function clampRepeats(count: number): number {
  return Math.min(MAX_REPEAT_COUNT, Math.max(1, count || 1));
}

/** Whether a record of the queue's file can be sent. */
export function isCapturedCrash(value: unknown): value is CapturedCrash {
  return (
    isRecord(value) &&
    [value.clientId, value.errorName, value.errorMessage, value.stack].every((text) => typeof text === 'string') &&
    typeof value.occurredAt === 'number' &&
    Array.isArray(value.breadcrumbs)
  );
}

/** The body of one upload. */
export function buildCrashPayload(crash: CapturedCrash, facts: BuildFacts): Readonly<Record<string, unknown>> {
  const { appVersion, buildNumber, runtimeVersion, updateId, channel, isEmbedded, platform, osVersion } = facts;
  return {
    clientId: crash.clientId,
    kind: crash.kind,
    errorName: crash.errorName,
    errorMessage: crash.errorMessage,
    stack: crash.stack,
    breadcrumbs: asJson(crash.breadcrumbs, '[]'),
    context: asJson(crash.context, '{}'),
    screen: crash.screen,
    appVersion,
    buildNumber,
    runtimeVersion,
    updateId,
    channel,
    isEmbedded,
    platform,
    osVersion,
    uptimeSeconds: crash.uptimeSeconds,
    occurredAt: crash.occurredAt,
    repeatCount: clampRepeats(crash.repeatCount),
    distribution: facts.distribution,
  };
}

function asJson(value: unknown, fallback: string): string {
  try {
    return JSON.stringify(value) ?? fallback;
  } catch {
    return fallback;
  }
}

/*
 * Lets the page steer the map cache that its service worker keeps. Each request travels through
 * ask, which starts the worker on first use, sends one message and waits a limited time for the
 * reply. Events the worker sends unasked come in through the listener instead. Both ways end in
 * the functions that turn a message into a log line, where null means nothing worth noting.
 */
import { isRecord } from '../../foundation/json';
import { NOTIFY_WORKER_URL } from '../../foundation/page-worker';
import { soon } from '../../foundation/time/soon';
import { BYTES_PER_MB } from './api';

// What the page and its service worker say to each other; the worker's half is public/map-cache.js.
const MAP_CACHE_MESSAGE = 'aprs-map-cache';
const MAP_CACHE_EVENT = 'aprs-map-cache-event';

/** The longest wait for a worker that controls the page, and again for its answer. */
export const WORKER_ANSWER_MS = 8000;

interface BrowserMapCacheDeps {
  /** Undefined in a browser without service workers. */
  readonly container: ServiceWorkerContainer | undefined;
  readonly note: (line: string) => void;
  readonly channel: () => MessageChannel;
}

interface BrowserMapCache {
  setLimit(megabytes: number): Promise<boolean>;
  clear(): Promise<boolean>;
  measure(): Promise<number | null>;
}

type Answer = Readonly<Record<string, unknown>>;

/** Never fails: a worker that is missing or silent counts as no answer. */
export function createBrowserMapCache({ container, note, channel }: BrowserMapCacheDeps): BrowserMapCache {
  // Set before registering, so that later requests add no second listener, which would note each
  // event twice. A failed registration is therefore not tried again by this object.
  let hasStarted = false;

  function start(): void {
    if (!container || hasStarted) return;
    hasStarted = true;
    container.addEventListener('message', ({ data }) => {
      const line = eventLogLine(data);
      if (line !== null) note(line);
    });
    // Listeners added with addEventListener may get their messages only once the page has been
    // parsed, unless this is called.
    container.startMessages();
    container
      .register(NOTIFY_WORKER_URL, { scope: '/', updateViaCache: 'none' })
      .catch((error: Error) => note(`map cache: unavailable, the service worker did not start (${error.message})`));
  }

  async function ask(request: Answer): Promise<Answer | null> {
    if (!container) return null;
    start();
    const ready = container.ready.then(({ active }) => active);
    // A page loaded before its worker took over has no controller, so the active worker is asked.
    // Its promise stays pending if none ever starts, hence the limit. With the wait for the
    // answer, a request can take 16 seconds.
    const worker = container.controller ?? (await soon(ready, WORKER_ANSWER_MS));
    if (!worker) return null;
    // A channel for each request ties the answer to its question, even when several are under way.
    const { port1, port2 } = channel();
    const answered = new Promise<unknown>((answer) => {
      port1.onmessage = ({ data }) => answer(data);
    });
    worker.postMessage({ type: MAP_CACHE_MESSAGE, ...request }, [port2]);
    const answer = await soon(answered, WORKER_ANSWER_MS);
    // An answer that comes after the wait is dropped here.
    port1.close();
    return isRecord(answer) ? answer : null;
  }

  return {
    async setLimit(mb) {
      const answer = await ask({ op: 'limit', mb });
      if (!answer) return false;
      const line = answer.ok === true ? limitLogLine(answer) : `map cache: the limit was not taken (${reason(answer)})`;
      if (line !== null) note(line);
      return answer.ok === true;
    },
    async clear() {
      const answer = await ask({ op: 'clear' });
      const isDone = answer?.ok === true;
      const problem = answer?.error ?? 'the worker did not answer';
      note(isDone ? `map cache: cleared, ${inMb(answer.freed)} erased` : `map cache: clearing failed (${problem})`);
      return isDone;
    },
    async measure() {
      const answer = await ask({ op: 'measure' });
      // An empty cache gives 0, which callers must tell apart from null.
      return answer?.ok === true && typeof answer.bytes === 'number' ? answer.bytes : null;
    },
  };
}

/** What a change of the limit did; null for nothing. */
export function limitLogLine({ mb, previousMb, freed }: Answer): string | null {
  const [limit, erasedBytes] = [numberOf(mb), numberOf(freed)];
  const erased = erasedBytes > 0 ? `, ${inMb(freed)} erased` : '';
  // Without a previous limit, this is the first report, so it tells the state and not a change.
  if (previousMb === undefined) {
    const state = limit === 0 ? 'off in this browser' : `on in this browser, limit ${limit} MB`;
    return `map cache: ${state}${erased}`;
  }
  // The same limit again is worth a line only if something was erased. A change from 200 to 50
  // that freed 3145728 bytes reads "limit 200 MB to 50 MB, 3.0 MB erased".
  if (previousMb === limit) return erased === '' ? null : `map cache: over its ${limit} MB limit at start${erased}`;
  if (limit === 0) return `map cache: turned off${erased}`;
  return `map cache: limit ${previousMb} MB to ${limit} MB${erased}`;
}

/** Null for a message about something else. */
export function eventLogLine(message: unknown): string | null {
  if (!isRecord(message) || message.type !== MAP_CACHE_EVENT) return null;
  const { event, limitMb, freed, bytes } = message;
  switch (event) {
    case 'evicted':
      return `map cache: reached its ${numberOf(limitMb)} MB limit, ${inMb(freed)} of the least recently viewed map erased`;
    case 'refused': {
      const oldest = numberOf(freed) > 0 ? `, ${inMb(freed)} of the oldest erased to make room` : '';
      return `map cache: the browser refused to store more (${message.reason})${oldest}, ${inMb(bytes)} kept`;
    }
    case 'replaced':
      return `map cache: the basemap file changed on the server, ${inMb(freed)} kept from the old one erased`;
    default:
      return null;
  }
}

function reason({ error }: Answer): unknown {
  return error ?? 'no reason';
}

/**
 * Fields come from a message and may be missing or of another type; those count as 0.
 */
function numberOf(value: unknown): number {
  return typeof value === 'number' ? value : 0;
}

function inMb(bytes: unknown): string {
  // 1572864 bytes read as 1.5 MB, and a few kilobytes as 0.0 MB.
  return `${(numberOf(bytes) / BYTES_PER_MB).toFixed(1)} MB`;
}

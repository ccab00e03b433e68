/*
 * Checks how the browser's map cache copes with a silent worker, and which log lines its answers
 * and events become. Fake timers let the worker's waiting time pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createBrowserMapCache, eventLogLine, limitLogLine, WORKER_ANSWER_MS } from './browser-map-cache';

const MB = 1024 * 1024;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a worker that doesn’t answer is not waited for', async () => {
  const notes: string[] = [];
  const container = Object.assign(new EventTarget(), {
    controller: { postMessage() {} },
    ready: Promise.resolve({ active: null }),
    startMessages() {},
    register: async () => ({}),
  }) as unknown as ServiceWorkerContainer;
  const cache = createBrowserMapCache({
    container,
    note: (line) => notes.push(line),
    channel: () => new MessageChannel(),
  });
  // All three calls start before the clock moves, so one advance ends their waits together.
  // Awaiting them first would hang, because fake time stands still until the test moves it.
  const answers = Promise.all([cache.setLimit(250), cache.clear(), cache.measure()]);
  await vi.advanceTimersByTimeAsync(WORKER_ANSWER_MS);
  expect(await answers).toEqual([false, false, null]);
  // Only clearing leaves a note; the other two tell of the silence by their results alone.
  expect(notes).toEqual(['map cache: clearing failed (the worker did not answer)']);
});

// Without previousMb the line tells the state, with an equal one an overrun at start, with a
// different one the change. A freed of 0 adds nothing about erasing.
test.each([
  [{ mb: 0 }, 'off in this browser'],
  [{ mb: 250, freed: MB }, 'on in this browser, limit 250 MB, 1.0 MB erased'],
  [{ mb: 250, previousMb: 250, freed: MB }, 'over its 250 MB limit at start, 1.0 MB erased'],
  [{ mb: 0, previousMb: 250, freed: 3 * MB }, 'turned off, 3.0 MB erased'],
  [{ mb: 50, previousMb: 250, freed: 0 }, 'limit 250 MB to 50 MB'],
])('%j is logged as "%s"', (answer, line) => expect(limitLogLine(answer)).toBe(`map cache: ${line}`));

test('only what is worth a line is logged', () => {
  expect(limitLogLine({ mb: 250, previousMb: 250, freed: 0 })).toBeNull();
  const told = (event: object) => eventLogLine({ type: 'aprs-map-cache-event', ...event });
  expect(told({ event: 'refused', reason: 'QuotaExceededError', freed: MB, bytes: 2 * MB })).toBe(
    'map cache: the browser refused to store more (QuotaExceededError), 1.0 MB of the oldest erased to make room, 2.0 MB kept',
  );
  // An unknown event, one without the expected type and null itself all give null instead of
  // throwing.
  expect([told({ event: 'other' }), eventLogLine({ event: 'evicted' }), eventLogLine(null)]).toEqual([
    null,
    null,
    null,
  ]);
});

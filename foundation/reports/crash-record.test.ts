/*
 * Checks how a thrown value becomes a crash record, how records are merged in the queue, and what
 * is sent of them. The crash helper builds a record whose message is also its id and the source of
 * its key, so different letters stand for different crashes.
 */
import { expect, test } from 'vitest';
import { buildFacts } from '../build-facts';
import { ReleasedDatabaseError } from '../released-database-error';
import {
  buildCrashPayload,
  type CapturedCrash,
  describeError,
  localKey,
  mergeIntoQueue,
  trimStack,
} from './crash-record';
import { notACrash } from './crash-reports';

/**
 * An array that contains itself cannot be turned into JSON, which leads describeError to its last
 * resort.
 */
const loop: unknown[] = [];
loop.push(loop);

test.each([
  [new TypeError(' x is not a function '), 'TypeError', 'x is not a function'],
  ['just words', 'StringThrown', 'just words'],
  [null, 'NullThrown', 'null was thrown'],
  [undefined, 'UndefinedThrown', 'undefined was thrown'],
  [{ status: 503 }, 'UnknownThrown', '{"status":503}'],
  [{}, 'UnknownThrown', 'object was thrown'],
  [loop, 'UnknownThrown', 'a value that could not be described was thrown'],
  [{ name: '  ', message: 'm'.repeat(2000) }, 'Error', 'm'.repeat(1000)],
])('describes whatever was thrown: %s', (thrown, errorName, errorMessage) => {
  expect(describeError(thrown)).toMatchObject({ errorName, errorMessage });
});

test('describes an error that fails when it is read', () => {
  // Every read of a member throws, so name, message and the attempt at JSON all fail, and
  // describeError must still return.
  const hostile = new Proxy(
    {},
    {
      get() {
        throw new Error('hands off');
      },
    },
  );
  expect(describeError(hostile)).toEqual({
    errorName: 'UnknownThrown',
    errorMessage: 'a value that could not be described was thrown',
    stack: '',
  });
});

test('a long stack ends with a whole line and the number of those left out', () => {
  const lines = Array.from({ length: 200 }, (_, n) => `${n}`.padStart(99, '.'));
  const kept = trimStack(lines.join('\n')).split('\n');
  // Each line takes 100 characters with its line break, and 40 of the 16,000 are reserved for the
  // last line. 159 lines make 15,900, while one more would pass 15,960, so 41 are dropped.
  expect(kept).toEqual([...lines.slice(0, 159), '… 41 more frames dropped']);
});

const crash = (errorMessage: string, more: Partial<CapturedCrash> = {}): CapturedCrash => ({
  clientId: errorMessage,
  kind: 'fatal',
  errorName: 'Error',
  errorMessage,
  stack: '',
  breadcrumbs: [],
  context: {},
  screen: null,
  occurredAt: 1,
  uptimeSeconds: 5,
  repeatCount: 1,
  localKey: localKey('Error', errorMessage),
  ...more,
});

test('a crash that repeats stays where it is in the queue, and an eleventh drops the oldest', () => {
  const letters = [...'abcdefghij'];
  const full = letters.reduce<readonly CapturedCrash[]>((queue, letter) => mergeIntoQueue(queue, crash(letter)), []);
  expect(mergeIntoQueue(full, crash('k')).map(({ clientId }) => clientId)).toEqual([...letters.slice(1), 'k']);
  const again = crash('b', { clientId: 'later', occurredAt: 9, uptimeSeconds: 99, screen: '/map', repeatCount: 1000 });
  const merged = mergeIntoQueue(full, again);
  expect(merged).toHaveLength(10);
  // Id and uptime stay those of the first crash, time and screen come from the later one, and 1 +
  // 1000 repeats are capped at 1000.
  expect(merged[1]).toEqual(crash('b', { occurredAt: 9, screen: '/map', repeatCount: 1000 }));
});

test.each([
  [0, 1],
  [5000, 1000],
])('a stored count of %i goes out as %i', (repeatCount, sent) => {
  expect(buildCrashPayload(crash('x', { repeatCount }), buildFacts()).repeatCount).toBe(sent);
});

test('what is refused on purpose is no crash, unless it ends the app', () => {
  const refused = new ReleasedDatabaseError();
  expect((['nonfatal', 'rejection', 'fatal'] as const).map((kind) => notACrash(kind, refused))).toEqual([
    true,
    true,
    false,
  ]);
});

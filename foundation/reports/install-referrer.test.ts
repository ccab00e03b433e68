/*
 * Checks when an install's referrer is sent and when the matter is closed, by starting twice with
 * the same settings and counting the requests. A table for storeTestOf follows, which says what
 * counts as a store's test environment on which platform.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { appFacts } from '../../native/app-facts';
import { FakeBackEnd } from '../../test/fake-back-end';
import { INSTALL_REFERRER_KEY, reportInstallReferrer } from './install-referrer';
import { storeTestOf } from './store-test';

const PATH = '/api/install-referrer';
const backEnd = new FakeBackEnd();
beforeAll(() => backEnd.start());
afterAll(() => backEnd.stop());
beforeEach(() => {
  // Emptied in place, because the counts and the look at the first request below concern one case
  // only.
  backEnd.requests.length = 0;
});

/**
 * Settings in memory. They outlive the first report, which is what makes the second call a later
 * start.
 */
function settings() {
  const values = new Map<string, string>();
  return {
    values,
    get: async (key: string) => values.get(key),
    set: async (key: string, value: string) => values.set(key, value),
  };
}

// A 400 closes the matter like a 200, while a 503 leaves the key unset and so leads to a second
// request. An empty or failing referrer sends nothing, but is marked as dealt with.
test.each([
  ['a link', 200, 1, true],
  ['a link', 400, 1, true],
  ['a link', 503, 2, false],
  ['', 200, 0, true],
  [null, 200, 0, true],
])('referrer %j, answer %i: %i requests in two starts', async (referrer, status, requests, dealtWith) => {
  vi.spyOn(appFacts, 'installReferrer').mockImplementation(async () => {
    if (referrer === null) throw new Error('no store');
    return referrer;
  });
  backEnd.reply(PATH, { status });
  const store = settings();
  await reportInstallReferrer(store, `${backEnd.url}/`);
  await reportInstallReferrer(store, `${backEnd.url}/`);
  expect(backEnd.to(PATH)).toHaveLength(requests);
  expect(store.values.has(INSTALL_REFERRER_KEY)).toBe(dealtWith);
  if (requests > 0) expect(backEnd.requests[0]?.body).toEqual({ referrer, appVersion: appFacts.appVersion });
});

test.each([
  ['test-lab', 'android', 'sideload', 'test-lab'],
  ['sandbox', 'android', 'store', null],
  ['sandbox', 'ios', 'store', 'sandbox'],
  ['sandbox', 'ios', 'development', null],
  [null, 'web', 'web', null],
] as const)('"%s" on %s from %s is %s', (said, platform, distribution, environment) => {
  expect(storeTestOf(said, platform, distribution)).toBe(environment);
});

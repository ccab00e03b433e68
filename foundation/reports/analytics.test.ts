/*
 * Runs the usage analytics from tracking call to upload, against a fake back end and with real
 * files in a temporary directory. One back end serves the whole file, while directory, environment
 * and recorded requests are renewed before each test. A test starts the app through start, answers
 * the question of consent, tracks something, and then looks at the batches that arrived and the
 * files that were left. Starting twice within one test plays a restart, since the files stay and
 * the modules do not.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { FakeBackEnd } from '../../test/fake-back-end';

const PATH = '/collect';
const FREE_REGION = 'en_US.UTF-8';
const ASKING_REGION = 'de_DE.UTF-8';
const backEnd = new FakeBackEnd();
let data = '';

beforeAll(() => backEnd.start());
afterAll(() => backEnd.stop());
beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), 'quilvane-usage-'));
  vi.stubEnv('QUILVANE_DATA', data);
  vi.stubEnv('EXPO_PUBLIC_ANALYTICS_ENDPOINT', `${backEnd.url}${PATH}`);
  vi.stubEnv('LANGUAGE', '');
  vi.stubEnv('LC_ALL', FREE_REGION);
  vi.stubEnv('TZ', 'America/New_York');
  // The list is emptied in place, as the back end lives on from test to test and would otherwise
  // still show the batches of the one before.
  backEnd.requests.length = 0;
  backEnd.reply(PATH, { status: 204 });
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(data, { recursive: true });
});

/** The app as it starts anew, with only its files from before. */
async function start() {
  // Modules keep their state between imports, so without this a second start would go on with the
  // queue and the consent in memory instead of reading the files. Both modules are imported after
  // it, so that they share one new set of dependencies, the trail of breadcrumbs among them.
  vi.resetModules();
  const [analytics, { captureCrash, queuedCrashes }] = await Promise.all([
    import('./analytics'),
    import('./crash-reports'),
  ]);
  return { ...analytics, captureCrash, queuedCrashes };
}

interface Batch {
  readonly visitorId: string;
  readonly app: unknown;
  readonly events: readonly { readonly action: string; readonly path?: string; readonly value?: number }[];
}
const batches = () => backEnd.to(PATH).map(({ body }) => body as Batch);
const actions = () => batches().flatMap(({ events }) => events.map(({ action }) => action));
const kept = () => readdirSync(data, { recursive: true }).filter((name) => String(name).includes('analytics'));
/** Long enough for a request that must not come. */
const pause = () => new Promise((resolve) => setTimeout(resolve, 60));

test.each([
  [FREE_REGION, 'granted', ['early', 'late']],
  [FREE_REGION, 'unset', ['early', 'late']],
  [FREE_REGION, 'denied', []],
  [ASKING_REGION, 'granted', ['late']],
  [ASKING_REGION, 'unset', []],
] as const)('in %s a user whose answer is "%s" is counted: %j', async (region, consent, counted) => {
  // The region has to be set before the start, so that the modules are loaded with it in place.
  vi.stubEnv('LC_ALL', region);
  const app = await start();
  app.trackEvent('test', 'early');
  await pause();
  // Even where counting needs no question, nothing is sent until an answer, "unset" included, has
  // been handed over. Whether the early event then still counts depends on the region: with de_DE
  // it is lost even after a grant.
  expect(actions()).toEqual([]);
  app.setAnalyticsConsent(consent);
  app.trackEvent('test', 'late');
  // An empty list would match at once, before a wrong request had time to arrive, so this case
  // waits first.
  if (counted.length === 0) await pause();
  await vi.waitFor(() => expect(actions()).toEqual(counted));
  expect(kept().length > 0).toBe(counted.length > 0);
});

test('a refusal while events are on their way forgets them and who sent them', async () => {
  const app = await start();
  app.setAnalyticsConsent('granted');
  // The refusal is made while the back end is working out its reply, so the batch has been sent
  // but not yet acknowledged. The end of that request must not write the queue or the visitor back
  // to disk.
  backEnd.reply(PATH, () => {
    app.setAnalyticsConsent('denied');
    return { status: 204 };
  });
  app.trackEvent('test', 'before');
  await vi.waitFor(() => expect(actions()).toEqual(['before']));
  await pause();
  expect(kept()).toEqual([]);
  backEnd.reply(PATH, { status: 204 });
  app.setAnalyticsConsent('granted');
  app.trackEvent('test', 'after');
  await vi.waitFor(() => expect(actions()).toEqual(['before', 'after']));
  // Two batches with two ids: the refusal also dropped the old visitor, and the later grant began
  // a new one.
  expect(new Set(batches().map(({ visitorId }) => visitorId)).size).toBe(2);
});

test('what waits is sent in order and once, though more comes in meanwhile than can be kept', async () => {
  const offline = await start();
  backEnd.reply(PATH, { status: 503 });
  offline.setAnalyticsConsent('granted');
  for (let n = 0; n < 600; n++) offline.trackEvent('test', `${n}`);
  // With 600 events waiting and an answer of 503, a single attempt is expected. The next batch is
  // not tried right after a failure.
  await vi.waitFor(() => expect(batches()).toHaveLength(1));
  await pause();

  const app = await start();
  // Forgets the failed attempt of the first run, so that the counts of batches below begin with
  // the restarted app.
  backEnd.requests.length = 0;
  backEnd.reply(PATH, () => {
    if (batches().length === 1) for (let n = 600; n < 660; n++) app.trackEvent('test', `${n}`);
    // The back-end refuses a batch: it would do so again.
    return { status: batches().length === 3 ? 400 : 204 };
  });
  app.setAnalyticsConsent('granted');
  await vi.waitFor(() => expect(actions().at(-1)).toBe('659'));
  const all = Array.from({ length: 660 }, (_, n) => `${n}`);
  // Of 660 events ten are lost to the limit of the queue: 0 to 49 arrive, 50 to 59 are pushed out
  // by the 60 newcomers, and the rest follow in order. The events of the refused third batch
  // appear once, so that batch was not sent again.
  expect(actions()).toEqual([...all.slice(0, 50), ...all.slice(60)]);
  const file = join(data, 'documents', 'analytics-state.json');
  await vi.waitFor(() => expect(JSON.parse(readFileSync(file, 'utf8')).queue).toEqual([]));
  expect(batches()[0]).toMatchObject({
    v: 1,
    visitorId: expect.stringMatching(/^[0-9a-f]{16}$/),
    app: { version: expect.any(String), platform: 'web', screen: '0x0', distribution: 'web', language: 'en-US' },
  });
});

test('without a place to send them, events only tell the next crash report what led to it', async () => {
  vi.stubEnv('EXPO_PUBLIC_ANALYTICS_ENDPOINT', ' ');
  const app = await start();
  app.setAnalyticsConsent('granted');
  app.trackScreen('/thread/Q0ABC');
  app.trackMissedMessagesFiled(3);
  await pause();
  expect(kept()).toEqual([]);
  app.captureCrash(new Error('x'), 'fatal');
  expect(app.queuedCrashes()[0]?.breadcrumbs.map(({ c, m }) => [c, m])).toEqual([
    ['nav', '/thread/:id'],
    ['messages', 'missed_filed (3)'],
  ]);
});

test('a quiet day still tells how long the station ran', async () => {
  const app = await start();
  app.setAnalyticsConsent('granted');
  const none = { rxRf: 0, rxIs: 0, txRf: 0, txIs: 0, messagesSent: 0, messagesReceived: 0, gaps: 0, minutes: 0 };
  const rest = { connectedMinutes: 0, beaconKm: 0, rfKm: 0, rfLegs: 0, dxKm: 1.5, digipeated: 0, gated: 0 };
  const time = Math.floor(Date.now() / 1000) - 60;
  app.trackTrafficSummary({ ...none, ...rest }, time);
  // This summary is 31 days old, and none of its events may show up in the batch, which holds
  // those of the first summary alone.
  app.trackTrafficSummary({ ...none, ...rest }, time - 31 * 86_400);
  await vi.waitFor(() => expect(batches()).toHaveLength(1));
  expect(batches()[0]?.events).toEqual([
    { kind: 'event', t: time, category: 'traffic', action: 'minutes', value: 0 },
    { kind: 'event', t: time, category: 'traffic', action: 'connected_minutes', value: 0 },
    { kind: 'event', t: time, category: 'traffic', action: 'dx_km', value: 1.5 },
  ]);
});

test.each([
  ['', '/', 'Threads'],
  ['/thread/dm:Q0ABC/', '/thread/:id', 'Thread'],
  ['/onboarding/12-how', '/onboarding/12-how', 'Onboarding — How it works'],
  ['/radio/background', '/radio/background', 'Run in the background'],
  ['/unheard-of', '/unheard-of', '/unheard-of'],
  ['/station/Q0ABC/weather', '/station/*', '/station/*'],
])('the route "%s" is reported as "%s"', async (route, path, title) => {
  const { scrubRoute } = await start();
  expect(scrubRoute(route)).toEqual({ path, title });
});

test('a service is named without what a user may have added', async () => {
  const { serviceEvent } = await start();
  expect(serviceEvent('wxbot -1 {x}', 'asked')).toEqual({ category: 'service', action: 'asked', name: 'WXBOT-1X' });
});

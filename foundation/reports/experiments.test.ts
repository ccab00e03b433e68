/*
 * Tests the arithmetic that places an install in an arm, and the life of an enrolment from preview
 * to forgetting. The pure functions are imported directly, while the modules that hold state are
 * loaded anew through start(), so calling it twice in a test plays a restart. What passes from one
 * start to the next goes through files in a directory that each test gets for itself. A fake
 * back-end answers the question which experiments go on.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { FakeBackEnd } from '../../test/fake-back-end';
import { fnv1a32 } from '../fnv-hash';
import { assignArm, type ExperimentDefinition, mix32, resolveArm } from './experiment-arms';

/**
 * Both arms weigh 1, so the total is 2 and bucket 0 is "plain", bucket 1 "guided". "plain" comes
 * first and is therefore the control.
 */
const definition: ExperimentDefinition = {
  key: 'tour',
  hypothesis: 'People who were shown around stay',
  arms: [
    { name: 'plain', weight: 1 },
    { name: 'guided', weight: 1 },
  ],
  targetInstalls: 100,
};

// Vitest moves this call above the imports, but the factory runs only when the catalogue is first
// loaded. That happens inside start(), when the definition exists. A static import that reached
// the catalogue would run it too early.
vi.mock('./experiment-catalogue', () => ({ EXPERIMENTS: [definition] }));

const backEnd = new FakeBackEnd();
let data = '';

beforeAll(async () => {
  await backEnd.start();
  // Set before start() loads the app's modules, because primeExperimentControl is called here
  // without a base and falls back to API_BASE_URL.
  process.env.EXPO_PUBLIC_API_BASE_URL = backEnd.url;
});
afterAll(async () => {
  await backEnd.stop();
  delete process.env.EXPO_PUBLIC_API_BASE_URL;
});
beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), 'quilvane-experiments-'));
  process.env.QUILVANE_DATA = data;
});
afterEach(() => {
  // Done here and not at the end of a test, so that a failed expectation can't leave the fake
  // clock to the next one.
  vi.useRealTimers();
  rmSync(data, { recursive: true });
  delete process.env.QUILVANE_DATA;
});

/** The app as it starts anew, with only its files from before. */
async function start() {
  // Without this, the second import would return the same modules, with their held state, consent,
  // preview id and control promise still in memory.
  vi.resetModules();
  const [experiments, engagement, { appFront }] = await Promise.all([
    import('./experiments'),
    import('./engagement'),
    import('../../native/app-front'),
  ]);
  return { ...experiments, ...engagement, appFront };
}

const isKept = () => existsSync(join(data, 'documents/experiments-state.json'));

test('hashes as other programs do', () => {
  expect(['', 'a', 'foobar'].map((text) => fnv1a32(text))).toEqual([0x811c9dc5, 0xe40c292c, 0xbf9cf968]);
  // Zero stays zero, since shifting, XOR and multiplying leave it as it is.
  expect([0, 1, 0xffffffff].map(mix32)).toEqual([0, 0x514e28b7, 0x81f16f39]);
});

test('arms are taken by their weights', () => {
  const weighed = { ...definition, arms: [...definition.arms, { name: 'silent', weight: 2 }] };
  const counts = new Map<string, number>();
  for (let id = 0; id < 4000; id++) {
    const arm = assignArm(id.toString(16).padStart(16, '0'), weighed);
    counts.set(arm, (counts.get(arm) ?? 0) + 1);
  }
  // The weights 1, 1 and 2 let 4000 ids fall into about 1000, 1000 and 2000. Divided by 200 that
  // is 5, 5 and 10, and the rounding allows roughly 100 ids of deviation in each arm.
  expect([...counts.values()].sort((a, b) => a - b).map((count) => Math.round(count / 200))).toEqual([5, 5, 10]);
  const unweighed = { ...definition, arms: definition.arms.map(({ name }) => ({ name, weight: 0 })) };
  expect(assignArm('0123456789abcdef', unweighed)).toBe('plain');
});

const ID = '0123456789abcdef';
// A stored arm holds while the definition still has it, even in a stopped experiment. One that was
// dropped gives way to a new assignment, or to the control when stopped.
test.each([
  ['enrolling', 'guided', 'guided'],
  ['stopped', 'guided', 'guided'],
  ['stopped', 'dropped since', 'plain'],
  ['enrolling', 'dropped since', assignArm(ID, definition)],
  ['concluded', 'plain', 'winner'],
] as const)('an install in a %s experiment with the arm "%s" has "%s"', (status, stored, arm) => {
  // "winner" is not among the arms of the definition, and yet it must come back: a conclusion is
  // taken without looking it up.
  const state = status === 'concluded' ? { status, arm: 'winner' } : { status };
  expect(resolveArm(definition, state, ID, stored)).toBe(arm);
});

test('the arm that was shown is the one that is kept, once the user has agreed', async () => {
  const app = await start();
  app.setExperimentConsent('denied');
  // Must come before the commit, which does nothing as long as no preview id was made. The same id
  // later decides the arm, so the commit yields what was shown.
  const shown = app.previewArm('tour');
  app.commitEnrolment('tour');
  expect([app.armFor('tour'), app.reportableArms(), isKept()]).toEqual(['plain', {}, false]);

  app.setExperimentConsent('granted');
  app.commitEnrolment('tour');
  const next = await start();
  next.setExperimentConsent('granted');
  expect([next.armFor('tour'), next.reportableArms()]).toEqual([shown, { tour: shown }]);
  expect(next.currentExperimentId()).toBe(app.currentExperimentId());
  expect(next.armFor('unheard of')).toBe('control');

  next.forgetExperiments();
  expect([next.reportableArms(), next.currentExperimentId(), isKept()]).toEqual([{}, null, false]);
});

// "other" is concluded without an arm and "more" has an unknown status, so both are dropped while
// "tour" is taken. The two calls share one promise, hence the single request. The last start has
// no consent, but still reads the conclusion from the file.
test('the back-end ends experiments, and is asked once', async () => {
  const app = await start();
  app.setExperimentConsent('granted');
  const body = { tour: { status: 'concluded', arm: 'guided' }, other: { status: 'concluded' }, more: { status: 'x' } };
  backEnd.reply('/api/experiments/control', { body });
  await Promise.all([app.primeExperimentControl(), app.awaitExperimentControl()]);
  expect(backEnd.requests).toHaveLength(1);
  expect([app.armFor('tour'), app.previewArm('tour')]).toEqual(['guided', 'guided']);
  expect((await start()).armFor('tour')).toBe('guided');
});

test('the first run waits only a moment for a back-end that says nothing', async () => {
  const app = await start();
  backEnd.reply('/api/experiments/control', 'silence');
  await app.awaitExperimentControl(20);
  expect(app.armFor('tour')).toBe('plain');
});

test('three minutes in front of the app after the first run are engagement, also over a restart', async () => {
  // Only the clocks are faked. Real timers go on working for whatever else waits.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  const tick = (app: Awaited<ReturnType<typeof start>>, count: number, seconds = 5) => {
    for (let i = 0; i < count; i++) {
      vi.advanceTimersByTime(seconds * 1000);
      app.engagementTick(true);
    }
  };
  const app = await start();
  app.setExperimentConsent('granted');
  // These 100 seconds pass before the host says that the app is in front, and are not expected to
  // count. Nor is the single step of 180 seconds below enough to finish the three minutes.
  tick(app, 20);
  app.appFront.hostSays(true);
  tick(app, 18);
  tick(app, 1, 180);

  const next = await start();
  next.setExperimentConsent('granted');
  next.appFront.hostSays(true);
  // With the 18 ticks of the first run these make 36 ticks of 5 seconds, and the test expects that
  // it takes one more to be engaged.
  tick(next, 18);
  expect(next.engagedAfterSetup()).toBe(false);
  tick(next, 1);
  expect([next.engagedAfterSetup(), (await start()).engagedAfterSetup()]).toEqual([true, true]);
});

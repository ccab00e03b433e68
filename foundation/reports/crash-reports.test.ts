/*
 * Runs the crash reporter against a fake back-end and real state files, and checks which records
 * wait, which are sent and which are deleted. Each test gets its own data directory, while one
 * back-end serves them all and forgets its requests in between. A new launch is played by loading
 * the modules afresh, so that only the files carry anything over. One test lets a real child
 * process die and reads the queue it left.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { FakeBackEnd } from '../../test/fake-back-end';

const PATH = '/api/crash';
const backEnd = new FakeBackEnd();
let data = '';

beforeAll(async () => {
  await backEnd.start();
  process.env.EXPO_PUBLIC_API_BASE_URL = backEnd.url;
});
afterAll(async () => {
  await backEnd.stop();
  delete process.env.EXPO_PUBLIC_API_BASE_URL;
});
beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), 'quilvane-crashes-'));
  process.env.QUILVANE_DATA = data;
  backEnd.requests.length = 0;
  backEnd.reply(PATH, {});
});
afterEach(() => {
  rmSync(data, { recursive: true });
  delete process.env.QUILVANE_DATA;
});

/** The app as it starts anew, with only its files from before. */
async function start() {
  // Consent, queue and trail live in module variables; without the reset the import would hand
  // back the old run, and nothing would prove that the file was read.
  vi.resetModules();
  const [reports, { detached }] = await Promise.all([import('./crash-reports'), import('../detached')]);
  return { ...reports, detached, waiting: () => reports.queuedCrashes().map(({ errorMessage }) => errorMessage) };
}

const sent = () => backEnd.to(PATH).map(({ body }) => body as Readonly<Record<string, unknown>>);

test('a crash is sent once, after the user has agreed and never before', async () => {
  const app = await start();
  app.breadcrumb('nav', '/map');
  app.setCrashScreen('/map');
  app.detached('map.save', Promise.reject(new RangeError('tile 7 of 12')));
  app.detached('map.load', Promise.resolve('fine'));
  // Lets the rejection be noticed while the screen is still /map; cleared earlier, it would be
  // missing from the record.
  await new Promise((settled) => setTimeout(settled));
  app.setCrashScreen(null);
  // Differs from the first message only in a number, so the two merge: the first message stays,
  // the context is that of the second, and repeatCount becomes 2.
  app.captureCrash(new RangeError('tile 8 of 12'), 'nonfatal', { where: 'map.load' });
  await app.flushCrashes();

  const next = await start();
  await next.flushCrashes();
  expect(next.waiting()).toEqual(['tile 7 of 12']);
  expect(sent()).toEqual([]);

  next.setCrashAuthHeaders(() => ({ authorization: 'Bearer token' }));
  next.applyCrashConsent(true);
  // The second call returns at once because isFlushing is set, and the flush after both finds an
  // empty queue.
  await Promise.all([next.flushCrashes(), next.flushCrashes()]);
  await next.flushCrashes();
  expect(sent()).toEqual([
    expect.objectContaining({
      clientId: expect.stringMatching(/^c[0-9a-z]+-[0-9a-z]{16}$/),
      kind: 'nonfatal',
      errorName: 'RangeError',
      errorMessage: 'tile 7 of 12',
      breadcrumbs: expect.stringMatching(/^\[\{"t":\d+,"c":"nav","m":"\/map"\}\]$/),
      context: '{"where":"map.load"}',
      screen: '/map',
      repeatCount: 2,
      distribution: 'web',
    }),
  ]);
  expect(backEnd.requests[0]?.headers.authorization).toBe('Bearer token');
  expect((await start()).waiting()).toEqual([]);
});

// A 400 counts as done, like a 204, so both records go out. A 500 or a broken connection stops the
// loop at the first: one request, two still waiting.
test.each([
  [{ status: 204 }, []],
  [{ status: 400 }, []],
  [{ status: 500 }, ['first', 'second']],
  ['break' as const, ['first', 'second']],
])('after the answer %j these wait: %j', async (reply, waiting) => {
  const app = await start();
  app.applyCrashConsent(true);
  app.captureCrash(new Error('first'), 'fatal');
  app.captureCrash(new Error('second'), 'fatal');
  backEnd.reply(PATH, reply);
  await app.flushCrashes();
  expect(app.waiting()).toEqual(waiting);
  expect(sent()).toHaveLength(waiting.length === 0 ? 2 : 1);
});

test('a refusal deletes what was kept, also while a report is on its way', async () => {
  const app = await start();
  app.applyCrashConsent(true);
  app.breadcrumb('nav', '/map');
  app.persistTrail();
  app.captureCrash(new Error('first'), 'fatal');
  app.captureCrash(new Error('second'), 'fatal');
  const kept = () => readdirSync(join(data, 'documents'));
  expect(kept().sort()).toEqual(['crash-queue.json', 'crash-trail.json']);
  // Consent is withdrawn while the first report is under way. The flush must ask again after the
  // answer, or it would save its emptied queue and bring back the file just deleted.
  backEnd.reply(PATH, () => {
    app.applyCrashConsent(false);
    return {};
  });
  await app.flushCrashes();
  expect(sent()).toHaveLength(1);
  expect(kept()).toEqual([]);
  app.persistTrail();
  app.enqueueCrash({ ...CRASH, clientId: 'x1' });
  expect(kept()).toEqual([]);
});

test('the station outlives a promise that nobody waited for, and leaves a record of the error that ends it', async () => {
  const script = join(data, 'ending.mjs');
  await build({
    stdin: {
      contents: `
        import { installCrashReporter } from './foundation/reports/crash-reports';
        installCrashReporter();
        Promise.reject(new Error('nobody waited'));
        setTimeout(() => { throw new TypeError('the end'); }, 10);`,
      resolveDir: process.cwd(),
    },
    bundle: true,
    platform: 'node',
    format: 'esm',
    resolveExtensions: ['.node.ts', '.ts', '.json'],
    outfile: script,
  });
  // The child inherits QUILVANE_DATA, so it writes its queue where start() will read it.
  const station = spawn(process.execPath, [script], { stdio: 'ignore' });
  const [code] = await once(station, 'exit');
  expect(code).not.toBe(0);
  // Two records show that the rejection did not end the process: the TypeError came 10 ms later.
  expect((await start()).queuedCrashes()).toEqual([
    expect.objectContaining({ kind: 'rejection', errorMessage: 'nobody waited' }),
    expect.objectContaining({ kind: 'fatal', errorName: 'TypeError', stack: expect.stringContaining('ending.mjs') }),
  ]);
});

test('a crash of a window waits there until its station takes it', async () => {
  const window = await start();
  window.captureCrash(new Error('while loading'), 'nonfatal');
  const taken: string[] = [];
  let isLost = true;
  window.followStationCrashes(async ({ errorMessage }) => {
    if (isLost) throw new Error('no answer');
    taken.push(errorMessage);
  });
  window.captureCrash(new Error('later'), 'nonfatal');
  await window.flushCrashes();
  expect(window.waiting()).toEqual(['while loading', 'later']);
  isLost = false;
  // An earlier flush may still be running, and then a new call returns without sending, hence the
  // repeated attempts.
  await vi.waitFor(async () => {
    await window.flushCrashes();
    expect(window.waiting()).toEqual([]);
  });
  expect(taken).toEqual(['while loading', 'later']);
  expect(sent()).toEqual([]);
  // A delivered queue is saved as an empty list; only a refusal deletes the file.
  expect(existsSync(join(data, 'documents/crash-queue.json'))).toBe(true);
});

const CRASH = {
  kind: 'anr',
  errorName: 'ANR',
  errorMessage: '',
  stack: '',
  breadcrumbs: [],
  context: {},
  screen: null,
  occurredAt: 1,
  uptimeSeconds: null,
  repeatCount: 1,
  localKey: '',
} as const;

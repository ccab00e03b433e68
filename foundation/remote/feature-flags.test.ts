/*
 * Tests the flag checks and the service alerts that come in the same answer, with a fake back-end
 * shared by the whole file. Each test has a data folder of its own, and start() loads the modules
 * afresh, so what they held in memory is gone and what they saved in that folder is left. Calling
 * start() twice in one test therefore plays a restart of the app. Replies are set before a check,
 * and the tests then look at the flags, the log and the requests that arrived.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { FakeBackEnd } from '../../test/fake-back-end';

const PATH = '/api/feature-flags';
const backEnd = new FakeBackEnd();

beforeAll(async () => {
  await backEnd.start();
  // askBackEnd cuts trailing slashes from the base, so these two must not end up in the path that
  // is asked for.
  process.env.EXPO_PUBLIC_API_BASE_URL = `${backEnd.url}//`;
});
afterAll(async () => {
  await backEnd.stop();
  delete process.env.EXPO_PUBLIC_API_BASE_URL;
});
beforeEach(() => {
  process.env.QUILVANE_DATA = mkdtempSync(join(tmpdir(), 'quilvane-flags-'));
  // The list outlives a test; left full, requests[0] and the counts below would tell of earlier
  // tests.
  backEnd.requests.length = 0;
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(process.env.QUILVANE_DATA ?? '', { recursive: true });
  delete process.env.QUILVANE_DATA;
  delete globalThis.__APRS_DESKTOP__;
});

/** The app as it starts anew, with only its files from before. */
async function start() {
  // Without this, import would hand back the modules already loaded, with their last answer still
  // in memory.
  vi.resetModules();
  const [flags, alerts, { readAppLog }] = await Promise.all([
    import('./feature-flags'),
    import('./service-alerts'),
    import('../logs/app-log'),
  ]);
  return { ...flags, ...alerts, log: () => readAppLog().map((line) => line.slice(24).replace(/ +/, ' ')) };
}

const alert = (id: number, rev = 1) => ({ id, rev, place: 'service:winlink', text: 'Down until noon' });

test('the answer switches features, is told once, and holds offline after a restart', async () => {
  const app = await start();
  const changes = vi.fn();
  app.onFeatureFlagsChange(changes);
  expect(app.featureFlags()).toEqual(app.FLAG_DEFAULTS);
  // `unknown` is not a flag of ours and 'yes' is not a boolean, so both are dropped; sstv is on by
  // default, so cw alone changes. The second check finds no difference and announces nothing.
  backEnd.reply(PATH, { body: { flags: { cw: true, unknown: true, files: 'yes', sstv: true } } });
  expect(await app.checkFeatureFlags()).toBe(true);
  expect(await app.checkFeatureFlags()).toBe(true);
  expect(app.featureFlags()).toEqual({ ...app.FLAG_DEFAULTS, cw: true });
  expect(changes).toHaveBeenCalledTimes(1);
  expect(app.log()).toEqual(['flags checked without an install token', 'flags cw turned on by the server']);
  expect(backEnd.requests[0]?.query).toEqual({ platform: 'web', build: 'store', version: expect.any(String) });

  // With status 503 the flags in the body don't count, so cw stays on from the state file. There
  // sstv comes from the server although it equals its default, because the saved answer names it.
  backEnd.reply(PATH, { status: 503, body: { flags: {} } });
  const next = await start();
  expect(await next.checkFeatureFlags()).toBe(false);
  expect(next.isFeatureOn('cw')).toBe(true);
  expect(next.describeFeatureFlags()).toMatch(
    /^sstv on \(server\), cw on \(server\), files off \(default\), .*; web \S+ store; not checked yet$/,
  );
});

test('an answer with malformed flags changes neither flags nor alerts; one without alerts keeps them', async () => {
  const app = await start();
  backEnd.reply(PATH, { body: { flags: {}, alerts: [alert(7)] } });
  await app.checkFeatureFlags();
  // None of these has a record in `flags`, so the check ends before the alerts are noted, and the
  // empty lists must not clear alert 7.
  for (const body of [{ flags: [], alerts: [] }, { alerts: [] }, [], 'x']) {
    backEnd.reply(PATH, { body });
    expect(await app.checkFeatureFlags()).toBe(false);
  }
  backEnd.reply(PATH, { body: { flags: {} } });
  expect(await app.checkFeatureFlags()).toBe(true);
  expect(app.describeServiceAlerts()).toBe('1 listed: 7.1 service:winlink');
  backEnd.reply(PATH, { body: { flags: {}, alerts: [] } });
  await app.checkFeatureFlags();
  expect(app.describeServiceAlerts()).toBe('none listed');
  expect(app.log().filter((line) => line.startsWith('alerts'))).toEqual([
    'alerts alert 7.1 for service:winlink listed by the server',
    'alerts alert 7.1 for service:winlink is no longer listed by the server',
  ]);
});

test('a closed alert stays closed until it is revised', async () => {
  const app = await start();
  const open = (state: { get(): Parameters<typeof app.alertsAt>[0] }) =>
    app.alertsAt(state.get(), 'service:winlink').map(app.alertKey);
  app.noteAlertAnswer({ alerts: [alert(7, 2), alert(8)] });
  app.closeAlert(app.ownAlerts.get().alerts[0]!);
  const next = await start();
  expect(open(next.ownAlerts)).toEqual(['8.1']);
  // The closing held for revision 2 of alert 7, so revision 3 shows again.
  next.noteAlertAnswer({ alerts: [alert(7, 3), alert(8)] });
  expect(open(next.ownAlerts)).toEqual(['7.3', '8.1']);
});

test('asks every 15 minutes, on the way back to the front, and at once when the install can prove itself', async () => {
  // setTimeout stays real, because askBackEnd sets its time limit with it and the requests here
  // really run.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  const app = await start();
  const { appFront } = await import('../../native/app-front');
  const asked = async (count: number) => {
    await app.checkFeatureFlags(); // joins the one that runs
    expect(backEnd.requests.length).toBe(count);
  };
  backEnd.reply(PATH, { body: { flags: {} } });
  const stop = app.startFeatureFlagChecks();
  await asked(1);
  // Coming to the front right after the first check asks nothing. After exactly 5 minutes it does,
  // and 10 minutes later the interval fires, 15 after the start: the check in between did not move
  // it.
  appFront.hostSays(true);
  appFront.hostSays(false);
  vi.advanceTimersByTime(5 * 60_000);
  expect(backEnd.requests.length).toBe(1);
  appFront.hostSays(true);
  await asked(2);
  vi.advanceTimersByTime(10 * 60_000);
  await asked(3);
  app.setFeatureFlagAuth(() => ({ authorization: 'Bearer token' }));
  await asked(4);
  expect(backEnd.requests[3]?.headers.authorization).toBe('Bearer token');
  stop();
  vi.advanceTimersByTime(60 * 60_000);
  appFront.hostSays(false);
  appFront.hostSays(true);
  expect(backEnd.requests.length).toBe(4);
});

test("the operator's flags stand in until a back-end has answered", async () => {
  // Has to be set before start(), because the platform sent with a check is worked out once, while
  // the module loads.
  globalThis.__APRS_DESKTOP__ = { os: 'linux', flags: { packet: true, nonsense: true } };
  const app = await start();
  expect(app.featureFlags()).toEqual({ ...app.FLAG_DEFAULTS, packet: true });
  expect(app.describeFeatureFlags()).toContain('packet on (build)');
  backEnd.reply(PATH, { body: { flags: { packet: false } } });
  await app.checkFeatureFlags();
  expect(app.isFeatureOn('packet')).toBe(false);
  expect(backEnd.requests[0]?.query.platform).toBe('linux');
});

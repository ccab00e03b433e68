/*
 * Checks how a destination call or a Mic-E comment leads to a device name, with and without a
 * database, and how that database is downloaded, kept and renewed. The lookup tests share one
 * small parsed database. The download tests put a list of prepared answers in the place of the
 * global `fetch`, which is restored after each test, and use a plain object as the settings store.
 * The last test runs a whole station on a clock that the test moves.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { parseDeviceIdDatabase } from '../../core';
import { HOUR_MS } from '../../foundation/time/durations';
import { until } from '../../test/driven-station';
import { startStation } from '../../test/start-station';
import { DEVICE_ID_MAX_AGE_MS, DeviceIds, lookupDevice, lookupMicE } from './device-ids';
import { deviceLabel, OWN_VENDOR, stationDevice } from './device-label';

const FILE = JSON.stringify({
  meta: { generation_time: '2026-01-02T03:04:05Z' },
  classes: { ht: { shown: 'HT' } },
  mice: { _4: { vendor: 'Acme', model: 'Hand 1', class: 'ht' } },
  tocalls: { 'APX???': { vendor: 'Acme', model: 'X', class: 'ht' }, APHVXL: { vendor: 'Acme', model: 'Listed' } },
});
/**
 * Remembered answers belong to this object, so they carry over from one test to the next.
 */
const DATABASE = parseDeviceIdDatabase(JSON.parse(FILE));

/**
 * `values` is handed out next to the accessors, so a test can see what was stored, and two
 * `DeviceIds` on the same result share it as if the app had restarted.
 */
function kept(values: Record<string, string> = {}) {
  return {
    values,
    get: async (key: string) => values[key],
    async set(key: string, value: string) {
      values[key] = value;
      return true as const;
    },
  };
}

/** What the server answers, in order; the last answer again and again. */
function serve(...answers: readonly (Response | Error)[]) {
  // Counts the calls. With two answers, calls one, two and three read index 0, 1 and 1, because
  // the minimum stops at the last answer.
  let asked = 0;
  const server = vi.fn(async (_url: string) => {
    const answer = answers[Math.min(asked++, answers.length - 1)]!;
    if (answer instanceof Error) throw answer;
    // A response body can be read only once, so a repeated answer has to be a copy.
    return answer.clone();
  });
  vi.stubGlobal('fetch', server);
  return server;
}
afterEach(() => vi.unstubAllGlobals());

// Without a database only this app's own calls have a name. "aphvxw" fits neither pattern of the
// file, so it falls back to the built-in names once it is in capitals.
test.each([
  [' rudozu ', null, 'Quilvane (Android) · Mobile app'],
  ['APXABC', null, null],
  ['  ', null, null],
  [null, null, null],
  ['APXABC', DATABASE, 'Acme X · HT'],
  ['APHVXL', DATABASE, 'Acme Listed'],
  ['aphvxw', DATABASE, 'Quilvane (Windows) · Desktop software'],
])('the destination "%s" names its device (%#)', (tocall, database, label) => {
  // The second answer is remembered.
  expect(deviceLabel(lookupDevice(database, tocall))).toBe(label);
  expect(deviceLabel(lookupDevice(database, tocall))).toBe(label);
});

// The code at the end is cut off and the rest trimmed, so "Hello_4" leaves "Hello". An "A" alone
// is no code and gives null.
test.each([
  ['On the road ^A', null, { model: 'Quilvane', comment: 'On the road' }],
  ['On the road &A', null, { model: 'Quilvane', comment: 'On the road' }],
  ['A', null, null],
  ['Hello_4', DATABASE, { model: 'Hand 1', comment: 'Hello' }],
])('the Mic-E comment "%s" names its device', (comment, database, told) => {
  const match = lookupMicE(database, comment);
  expect(match && { model: match.info.model, comment: match.comment }).toEqual(told);
});

test('a Mic-E station without a code is known by its destination, and keeps its comment', () => {
  const lookups = {
    lookupDevice: (tocall: string | null) => lookupDevice(DATABASE, tocall),
    lookupMicEDevice: (comment: string | null) => lookupMicE(DATABASE, comment),
  };
  // The Mic-E status makes the comment the first place to look. "Hello" ends in no known code, so
  // APX123 is looked up and fits APX???.
  const station = { comment: 'Hello', lastTocall: 'APX123', micEStatus: 'En Route' };
  expect(stationDevice(station, lookups)).toMatchObject({ info: { model: 'X' }, comment: 'Hello' });
  expect(deviceLabel({ ...lookupDevice(null, 'RUDOZU')!, vendor: OWN_VENDOR, className: null })).toBe(
    'Quilvane (Android)',
  );
});

test('a download is kept for the next start, and a week later it is old', async () => {
  const settings = kept();
  const server = serve(new Response(FILE));
  const devices = new DeviceIds(settings);
  await devices.load();
  expect(devices.isStale(5)).toBe(true);
  // The second call starts while the first is still waiting, so it returns null without a request.
  // That is why the next check finds a single URL, the default one that stands in for a blank.
  expect(await Promise.all([devices.update('  ', 5), devices.update('', 6)])).toEqual([null, null]);
  expect(server.mock.calls.map(([url]) => url)).toEqual([expect.stringContaining('tocalls.dense.json')]);

  const next = new DeviceIds(settings);
  await next.load();
  expect(next.status()).toMatchObject({ generatedAt: '2026-01-02T03:04:05Z', fetchedAt: 5, entryCount: 2 });
  // Fetched at 5, the database is one millisecond short of the limit at the first time and exactly
  // at the limit at the second, which already counts as old.
  expect([DEVICE_ID_MAX_AGE_MS + 4, DEVICE_ID_MAX_AGE_MS + 5].map((now) => next.isStale(now))).toEqual([false, true]);
});

test('a download that brings no database leaves the one that is there', async () => {
  const settings = kept();
  serve(
    new Response(FILE),
    new Response('', { status: 404 }),
    new Response('{"tocalls":{}}'),
    new TypeError('fetch failed'),
  );
  const devices = new DeviceIds(settings);
  await devices.update('https://a.example', 1);
  // A copy, since `set` changes `values` in place and comparing that object with itself would
  // prove nothing.
  const stored = { ...settings.values };
  const unreachable = 'The server could not be reached. Check the internet connection.';
  // The problems follow the order of the answers above. Each attempt is made at time 2, yet
  // `fetchedAt` has to stay 1.
  for (const problem of ['Server returned 404.', 'That URL did not return a device database.', unreachable]) {
    expect(await devices.update('https://a.example', 2)).toBe(problem);
    expect(devices.status()).toMatchObject({ error: problem, entryCount: 2, fetchedAt: 1, updating: false });
  }
  expect(settings.values).toEqual(stored);
});

test('a station that runs on learns the names of devices when the network comes up, and again each week', async () => {
  const server = serve(new TypeError('fetch failed'), new Response(FILE));
  const station = await startStation({ config: { deviceIdAutoUpdate: true } });
  // The failure has to be in before the clock moves, because an update that is still running turns
  // the next one away.
  await until(() => station.app.deviceIds.error !== null);
  await station.time.advance(HOUR_MS);
  await until(() => station.app.deviceIds.entryCount === 2);
  station.time.sleep(DEVICE_ID_MAX_AGE_MS);
  await station.time.advance(HOUR_MS);
  // The three requests are the one that failed, the one that brought the file and the one a week
  // later.
  await until(() => server.mock.calls.length === 3);
});

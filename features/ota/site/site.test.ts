/*
 * Runs the site client, the points keeper, the points figures and the card style against a fake
 * back-end. The build settings are replaced by one shared object, into which the address of the
 * fake is written once it has started. Requests are recorded, so tests can check what was asked
 * and how often, and single replies can be overridden to play failures. The planning, merging and
 * counting of points are tested on hand-made logs without any request.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { unitsFor } from '../../../foundation/locale/format-measure';
import { smallFiles } from '../../../native/files';
import type { Station } from '../../../storage';
import { addDays, dayStart, localDay } from '../../../storage/statistics/local-days';
import { FakeBackEnd } from '../../../test/fake-back-end';
import { FakeOnTheAir } from '../../../test/fake-on-the-air';
import { DEFAULT_CARD_STYLE, refreshCardStyle } from '../share/card-style';
import { keptOtaPoints, mergeOtaPoints, type OtaKeptPoints, planOtaPoints, refreshOtaPoints } from './points-keeper';
import { otaCall, otaDaySeries, otaPointsSince, otaTotals } from './points-log';
import { cachedOtaNow, refreshOtaNow, refreshOtaOp, refreshOtaStation } from './site-client';
import { currentOpFor, hostsFromNow, liveMinutesLeft, logbookEntryFor } from './site-now';
import type { OtaPointsLog } from './site-pages';

/**
 * vi.mock is moved above the imports, so the object that its factory uses has to be hoisted as
 * well.
 */
const settings = vi.hoisted(() => ({ API_BASE_URL: '', WEB_SITE: '', HAS_BACK_END: true }));
// The factory returns the same object, which lets beforeAll set the address later. HAS_BACK_END is
// forced to true, as the client otherwise answers "unavailable" without asking.
vi.mock('../../../foundation/build-settings', async (original) =>
  Object.assign(settings, { ...(await original<object>()), HAS_BACK_END: true }),
);

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const NOW = Date.now();
const backEnd = new FakeBackEnd();
beforeAll(async () => {
  await backEnd.start();
  settings.API_BASE_URL = settings.WEB_SITE = backEnd.url;
});
afterAll(() => backEnd.stop());
// Only the recorded requests are emptied here. State files are not, so the "waiting" expected
// further down needs K0ABC's points not to have been kept by an earlier test.
beforeEach(() => {
  new FakeOnTheAir(backEnd, NOW, 'K0ABC');
  backEnd.requests.length = 0;
});

test('who is on the air is told by the site, and stays known without it', async () => {
  const answer = await refreshOtaNow('list');
  if (answer.kind !== 'ok') throw new Error(answer.kind);
  const { now } = answer;
  expect(backEnd.requests[0]).toMatchObject({ path: '/api/ota/now', query: { for: 'list' } });
  expect(currentOpFor(now, 'n2call')?.opNumber).toBe(3);
  // Twelve minutes after the fetch this op's time is used up, and the result stops at 0 instead of
  // going negative.
  expect(liveMinutesLeft(now.onAir[1]!, NOW, NOW + 12 * MINUTE)).toBe(0);

  // Heard without a suffix, while the op runs as N2CALL-7: the row finds its position through the
  // base call.
  const heard = { callsign: 'N2CALL', latitude: 42, longitude: -71 } as Station;
  const facts = { stations: [heard], home: { latitude: 41, longitude: -71 }, units: unitsFor('metric') };
  const rows = (ownCall: string) =>
    hostsFromNow(now, { ...facts, ownCall }).map(({ callsign, range }) => [callsign, range]);
  // From latitude 41 to 42 on the same meridian is 111.2 km due north. N1CALL-7 was not heard, so
  // it has no range and comes after the row that has one.
  expect(rows('K0ABC')).toEqual([
    ['N2CALL-7', '111.2 km N'],
    ['N1CALL-7', null],
  ]);
  // The station's own op is left out whatever its suffix, which leaves one row of two.
  expect(rows('N1CALL')).toHaveLength(1);

  // The third reply has a good status but lacks `onAir`, which the reader requires. None of the
  // four may overwrite the saved answer, so `cached` stays the first one throughout.
  for (const [reply, reason] of [
    [{ status: 503 }, 'unavailable'],
    [{ status: 404 }, 'unreachable'],
    [{ body: { fetchedAt: new Date().toISOString() } }, 'unreachable'],
    ['break', 'unreachable'],
  ] as const) {
    backEnd.reply('/api/ota/now', reply);
    expect(await refreshOtaNow('list')).toEqual({ kind: 'failed', reason, cached: now });
  }
  expect(cachedOtaNow()).toEqual(now);
});

test('pages are asked for by the base call', async () => {
  const op = await refreshOtaOp('n1call-9 ', 12, 'chase');
  // The logbook is searched by station, so the suffix asked with need not be the one that was
  // logged.
  expect(op.kind === 'ok' && logbookEntryFor(op.page.page, 'N5CALL-1')).toMatchObject({ complete: true, points: 2 });
  expect(await refreshOtaStation('N9CALL', 'profile')).toEqual({ kind: 'not-found' });
  expect(await refreshOtaStation('k0abc', 'profile')).toMatchObject({
    page: { page: { scoreboard: [{ board: 'Points' }] } },
  });
});

test('the points log is fetched whole once, and kept', async () => {
  const since = dayStart(addDays(localDay(NOW), -29));
  expect([keptOtaPoints('K0ABC').state, keptOtaPoints('N0CALL').state]).toEqual(['waiting', 'no-call']);
  // Both spellings mean one station, and asking at the same moment must share one request, as the
  // count below checks.
  const [fresh, other] = await Promise.all([refreshOtaPoints('K0ABC-7', since), refreshOtaPoints('K0ABC', since)]);
  expect(fresh).toEqual(other);
  expect(keptOtaPoints('K0ABC')).toEqual(fresh);
  expect(backEnd.requests).toHaveLength(1);
  // The kept state is read before the refresh is awaited, so "waiting" shows the time before the
  // site answered.
  expect([keptOtaPoints('K1ABC').state, (await refreshOtaPoints('K1ABC', since)).state]).toEqual([
    'waiting',
    'not-found',
  ]);
  backEnd.reply('/api/ota/points/K0ABC', 'break');
  // One millisecond earlier than the kept log was asked from, so that log no longer reaches back
  // far enough and the site has to be asked. The request breaks, and the kept log comes back
  // marked as unreachable.
  expect(await refreshOtaPoints('K0ABC', since - 1)).toEqual({ ...fresh, state: 'unreachable' });
});

const LOG: OtaPointsLog = {
  call: 'K0ABC',
  points: null,
  qsos: null,
  opsHosted: null,
  since: 0,
  complete: true,
  countriesComplete: true,
  allTime: null,
  log: [],
  ops: [],
};

// Each row gives changes to the kept record, changes to its log and the plan expected. Unchanged,
// the record was read 15 minutes ago, fetched whole 2 hours ago and begins at 0, while the log is
// wanted from 1. That age asks for a part only, from two days before the day of the last read; a
// whole fetch starts at the time wanted.
test.each<[string, Partial<OtaKeptPoints>, Partial<OtaPointsLog>, object]>([
  ['is fresh', { readAt: NOW - 5 * MINUTE }, {}, { kind: 'keep' }],
  ['is some minutes old', {}, {}, { since: dayStart(addDays(localDay(NOW - 15 * MINUTE), -2)), full: false }],
  ['is a day old', { fullAt: NOW - 25 * HOUR }, {}, { since: 1, full: true }],
  ['has gaps', {}, { complete: false }, { since: 1, full: true }],
  ['begins too late', {}, { since: 2 }, { since: 1, full: true }],
])('a log that %s', (_, changes, log, plan) => {
  const kept = { readAt: NOW - 15 * MINUTE, fullAt: NOW - 2 * HOUR, log: { ...LOG, ...log }, ...changes };
  expect(planOtaPoints(kept, 1, NOW)).toMatchObject(plan);
});

test('the newest days take the place of those that were kept', () => {
  const contact = (at: number, more: object = {}) =>
    ({
      at,
      points: 2,
      role: 'host',
      other: 'N1CALL',
      country: null,
      newStation: false,
      newCountry: false,
      ...more,
    }) as const;
  const kept = { readAt: 1, fullAt: 1, log: { ...LOG, log: [contact(20), contact(10)] } };
  // The fetched part begins at 20, so of the kept contacts only the one at 10 survives and the one
  // at 20 is not doubled. `readAt` moves on to 30, but `fullAt` stays, since this was not a whole
  // fetch.
  const merged = mergeOtaPoints(kept, { ...LOG, since: 20, log: [contact(25), contact(20)] }, 30);
  expect(merged).toMatchObject({ readAt: 30, fullAt: 1, log: { since: 0 } });
  expect(merged.log.log.map(({ at }) => at)).toEqual([25, 20, 10]);

  const today = localDay(NOW);
  // Two contacts today with the same station in different roles, and one at time 0, which the
  // range of today leaves out. They make one station, and one country because the other contact's
  // is null.
  const log = { ...LOG, log: [contact(NOW), contact(NOW, { role: 'chaser', country: 'Canada' }), contact(0)] };
  expect(otaTotals(log, today, today)).toMatchObject({
    otaQsos: 2,
    otaStations: 1,
    otaCountries: 1,
    otaPointsChase: 2,
  });
  const allTime = {
    pointsHost: 50,
    pointsChase: 7,
    chases: 4,
    hostsChased: 3,
    hosted: 20,
    chasers: 9,
    stations: 11,
    countries: 5,
  };
  // Points and stations come from the site's totals. `qsos` is null in this log, so the three
  // contacts are counted, the one at time 0 included.
  expect(otaTotals({ ...log, points: 57, allTime }, undefined, today)).toMatchObject({
    otaPoints: 57,
    otaQsos: 3,
    otaStations: 11,
  });
  // Nothing yesterday, and 2 + 2 points today.
  expect(otaDaySeries(log, addDays(today, -1), today)('otaPoints').map(({ value }) => value)).toEqual([0, 4]);
});

test('which station and which days the site is asked for', () => {
  expect(['k0abc-7', 'N0CALL', 'K0', 'K0ABC/P'].map(otaCall)).toEqual(['K0ABC', null, null, null]);
  // Six days back lies within the least span and is widened; 200 days back goes beyond it and is
  // used as it is.
  const since = (daysBack: number) => otaPointsSince(addDays('2031-03-29', -daysBack), '2031-03-29');
  expect([since(6), since(200)]).toEqual([dayStart('2031-02-28'), dayStart(addDays('2031-03-29', -200))]);
});

test('the designs of cards come from our web site as far as they can be drawn', async () => {
  const [first] = DEFAULT_CARD_STYLE.designs;
  const design = { ...first, id: 'new' };
  // Only the first design can be drawn: the second fails by its ground, the third by its art. The
  // blank footer falls back to the default one, and the unknown field is ignored.
  const designs = [design, { ...design, ground: '#fff' }, { ...design, art: { kind: 'url', url: 'http://x' } }];
  backEnd.reply('/api/ota-card', { body: { schemaVersion: 1, designs, footer: ' ', tagline: 'Hi', more: 1 } });
  const style = await refreshCardStyle();
  expect(style).toEqual({ ...DEFAULT_CARD_STYLE, designs: [design], tagline: 'Hi' });
  // A schema version that is not understood leaves the style fetched before in place.
  backEnd.reply('/api/ota-card', { body: { schemaVersion: 2, designs } });
  expect(await refreshCardStyle()).toEqual(style);
  // With the kept copy gone there is no earlier style to fall back on, so the built-in one is
  // used.
  smallFiles.delete('documents', 'ota-card-style.json');
  expect(await refreshCardStyle()).toEqual(DEFAULT_CARD_STYLE);
});

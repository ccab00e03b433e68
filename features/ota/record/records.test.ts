/*
 * Checks the record calculations and the share card on small made-up data. Times are plain day
 * numbers and `dayOf` is passed in, so the results don't depend on a clock or a time zone. The
 * tests share one log and spread changes over it, which keeps each case down to the fields that it
 * turns on.
 */
import { expect, test } from 'vitest';
import { completeCard, otaCardFileName } from '../share/share-cards';
import type { OtaContactPoints, OtaPointsLog, OtaRecentQso } from '../site/site-pages';
import {
  bestDay,
  firstsThisMonth,
  lastDays,
  pointsByDay,
  rankText,
  recentQsos,
  recordTotals,
  safeLink,
  thousands,
} from './records';

// Days are numbers here: the 20th is 20.
const dayOf = (at: number) => `2031-03-${String(Math.floor(at)).padStart(2, '0')}`;

const contact = (at: number, more: Partial<OtaContactPoints> = {}): OtaContactPoints => ({
  at,
  points: 3,
  role: 'host',
  other: 'N1CALL',
  country: null,
  newStation: false,
  newCountry: false,
  ...more,
});

/**
 * The unknown `opsHosted` has to drop out of the totals. The contact at 10 lies before `since` and
 * has to stay out of the chart.
 */
const log: OtaPointsLog = {
  call: 'K0ABC',
  points: 80,
  qsos: 40,
  opsHosted: null,
  since: 20,
  complete: true,
  countriesComplete: true,
  allTime: {
    pointsHost: 0,
    pointsChase: 0,
    chases: 0,
    hostsChased: 3,
    hosted: 0,
    chasers: 0,
    stations: 11,
    countries: 5,
  },
  log: [contact(22), contact(21.5, { role: 'chaser' }), contact(10)],
  ops: [],
};

test('days before the log began are left out of the chart', () => {
  // Five days up to the 22nd begin on the 18th; `since` is 20, so the 18th and 19th get no row
  // instead of a zero.
  const rows = pointsByDay(log, lastDays('2031-03-22', 5), dayOf);
  expect(rows.map(({ day, host, chase }) => [day, host, chase])).toEqual([
    ['2031-03-20', 0, 0],
    ['2031-03-21', 0, 3],
    ['2031-03-22', 3, 0],
  ]);
  // The 21st and 22nd tie at 3 points and the earlier one wins. The 20th alone has 0 points, which
  // is no best day.
  expect([bestDay(rows)?.day, bestDay(rows.slice(0, 1))]).toEqual(['2031-03-21', null]);
  expect(pointsByDay({ ...log, complete: false, log: [] }, lastDays('2031-03-22'), dayOf)).toEqual([]);
});

test('the totals show what is known', () => {
  expect(recordTotals(null, log).map(({ key, value }) => `${key} ${value}`)).toEqual([
    'points 80',
    'qsos 40',
    'hostsChased 3',
    'stations 11',
    'countries 5',
  ]);
  expect([thousands(999), thousands(1_234_567), thousands(null), rankText(12_345)]).toEqual([
    '999',
    '1,234,567',
    '–',
    '#12,345',
  ]);
});

test('the firsts of a month need the whole month', () => {
  const countries = ['Canada', 'Japan', 'Canada', 'Chile', 'Kenya', 'Malta'];
  // One contact a day from the 1st to the 6th, with Canada flagged twice: the names are distinct,
  // the count is of contacts.
  const fresh = countries.map((country, index) => contact(1 + index, { country, newCountry: true }));
  // The first op has neither contacts nor points and is passed over; the other two tie at 9, so
  // the earlier one is expected.
  const ops = [
    { at: 2, qsos: 0, points: 0 },
    { at: 3, qsos: 4, points: 9 },
    { at: 4, qsos: 5, points: 9 },
  ];
  // The log runs newest first here, so the expected order of names shows that the function sorts
  // by time itself.
  const month = { ...log, since: 1, log: fresh.toReversed(), ops };
  expect(firstsThisMonth(month, '2031-03', 1, dayOf)).toEqual({
    newCountries: 6,
    countryNames: ['Canada', 'Japan', 'Chile', 'Kenya'],
    moreCountries: 2,
    newStations: 0,
    bestOp: ops[1],
  });
  // A log that starts one day into the month can't tell what was new in it.
  expect(firstsThisMonth({ ...month, since: 2 }, '2031-03', 1, dayOf)).toBeNull();
});

test('contacts without a time come last, and only safe links are followed', () => {
  const qsos = [null, 5, null, 7].map((at, index) => ({ at, callsign: String(index) }) as OtaRecentQso);
  // The times 7 and 5 lead, then the undated rows in their given order, until the limit of 3 cuts
  // off the last.
  expect(recentQsos(qsos, 3).map(({ callsign }) => callsign)).toEqual(['3', '1', '0']);
  expect(['http://a.example', 'https://a b', 'HTTPS://a.example'].map(safeLink)).toEqual([
    null,
    null,
    'HTTPS://a.example',
  ]);
});

test('a card tells how an op went', () => {
  const labels = { onAir: 'ON', complete: 'DONE', qsos: 'Q', points: 'P', unanswered: 'U', chasers: 'C' };
  const facts = {
    callsign: 'n1call/p',
    place: null,
    qsos: 0,
    points: null,
    unanswered: null,
    contacts: 0,
    distance: null,
  };
  // Trimmed, this comment has 121 characters, one too many; the space before the cut must not stay
  // in front of the ellipsis.
  const card = completeCard({ ...facts, comment: ` ${'x'.repeat(118)} yy` }, labels);
  expect(card).toMatchObject({
    callsign: 'N1CALL/P',
    comment: `${'x'.repeat(118)}…`,
    figures: [{ label: 'Q', value: '0' }],
  });
  expect(completeCard({ ...facts, comment: 'x'.repeat(120) }, labels).comment).toHaveLength(120);
  // `Date.UTC` counts months from 0, so 2 is March. At 23:00 UTC it is already the 10th further
  // east, yet the name has to carry the 9th.
  expect(otaCardFileName(card, Date.UTC(2031, 2, 9, 23))).toBe('N1CALLP-ota-2031-03-09.png');
  expect(otaCardFileName({ callsign: '/' }, 0)).toBe('STATION-ota-1970-01-01.png');
});

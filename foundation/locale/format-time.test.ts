/*
 * Pins the wording of the time labels at the points where rounding, calendar days, time zones or
 * languages change it. Dates are built in local time with the process set to Berlin, and the
 * current time is passed in, so results don't depend on the machine's zone or the day. The
 * language is shared and goes back to English after each test.
 */
import { afterAll, afterEach, expect, test } from 'vitest';
import {
  clockTime,
  countdown,
  dateShort,
  dateTimeFull,
  dayDividerLabel,
  isNextLocalDay,
  minutesLeft,
  monthHeading,
  relativeAge,
  relativeAgePhrase,
  roughDuration,
  silenceLabel,
  spanLabel,
  weekdayDayMonth,
} from './format-time';
import { setLanguage } from './language';

const zone = process.env.TZ;
// Set before NOW, the first local date, is made. Berlin also supplies the clock change that a test
// below needs.
process.env.TZ = 'Europe/Berlin';
afterAll(() => {
  process.env.TZ = zone;
});
afterEach(() => setLanguage('en'));

/**
 * Months count from 1 here, unlike in Date.
 */
const local = (year: number, month: number, day: number, hours = 12, minutes = 0) =>
  new Date(year, month - 1, day, hours, minutes).getTime();
const NOW = local(2025, 10, 5);

// Each unit is rounded from the one before: 44.5 s becomes 45 s and then 1 minute, 59 min 30 s
// becomes 60 minutes and so 1 hour, and 23 h 30 min becomes 24 hours, which shows as a weekday.
test.each([
  [-10, 'just now'],
  [44, 'just now'],
  [44.5, '1m ago'],
  [59 * 60 + 29, '59m ago'],
  [59 * 60 + 30, '1h ago'],
  [(23 * 60 + 29) * 60, '23h ago'],
  [(23 * 60 + 30) * 60, 'Sat'],
  [7 * 86400, 'Sep 28'],
])('%s seconds ago is "%s"', (seconds, phrase) => {
  expect(relativeAgePhrase(NOW - seconds * 1000, NOW)).toBe(phrase);
});

// The labels round differently: silence rounds up (59,001 ms is 60 s, so 1m), time left rounds
// down (59,999 ms is under a minute), and the others round to the nearest.
test.each<[(ms: number) => string, number, string]>([
  [silenceLabel, 1, '1s'],
  [silenceLabel, 59_001, '1m'],
  [silenceLabel, 61_000, '1m 1s'],
  [silenceLabel, 3_600_001, '1h 1m'],
  [silenceLabel, 86_341_000, '1d'],
  [silenceLabel, 86_400_001, '1d 1h'],
  [spanLabel, 59_500, '60s'],
  [spanLabel, 3_570_000, '1h 0m'],
  [spanLabel, 86_400_000, '1d 0h 0m'],
  [minutesLeft, 59_999, '<1m'],
  [minutesLeft, -5, '<1m'],
  [minutesLeft, 3_600_000, '1h'],
  [minutesLeft, 3_660_000, '1h 1m'],
  [countdown, 3_725_000, '62:05'],
  [roughDuration, 84_600_000, '1d'],
])('%o of %i ms is "%s"', (label, ms, text) => expect(label(ms)).toBe(text));

test('days are named by the calendar, also across a change of the clocks', () => {
  // March 30 had only 23 hours in Berlin, so 24 hours before this moment is already 23:30 on March
  // 29. Counting hours would miss yesterday.
  const afterChange = local(2025, 3, 31, 0, 30);
  expect(dayDividerLabel(local(2025, 3, 31, 0, 10), afterChange)).toBe('TODAY');
  expect(dayDividerLabel(local(2025, 3, 30, 0, 10), afterChange)).toBe('YESTERDAY');
  expect(dayDividerLabel(local(2025, 3, 29, 23, 50), afterChange)).toBe('SAT, MAR 29');
  expect(dayDividerLabel(local(2024, 3, 31), afterChange)).toBe('SUN, MAR 31, 2024');
  const beforeChange = local(2025, 3, 29, 23, 30);
  expect(isNextLocalDay(local(2025, 3, 30), beforeChange)).toBe(true);
  expect(isNextLocalDay(local(2025, 3, 31), beforeChange)).toBe(false);
});

test('dates follow a station into another time zone', () => {
  const midnight = Date.UTC(2025, 0, 1, 2);
  // This call puts the format in the cache, so the same call after the zone change shows that a
  // kept format isn't tied to Berlin.
  expect(dateShort(midnight, midnight)).toBe('Jan 1');
  process.env.TZ = 'America/New_York';
  expect([dateShort(midnight, midnight), weekdayDayMonth(midnight, true)]).toEqual(['Dec 31', 'Wed, Jan 1']);
  process.env.TZ = 'Europe/Berlin';
});

test('clock times, full dates and months', () => {
  const [midnight, noon] = [local(2025, 3, 9, 0, 5), local(2025, 3, 9, 12, 5)];
  // The arrow keeps map's index out of twelveHour, where a 1 would turn on AM and PM.
  expect([midnight, noon].map((time) => clockTime(time))).toEqual(['00:05', '12:05']);
  expect([midnight, noon].map((time) => clockTime(time, true))).toEqual(['12:05 AM', '12:05 PM']);
  expect(dateTimeFull(noon, true)).toBe('Sun, Mar 9, 2025 · 12:05:00 PM');
  expect(['2025-03', '2025', '2025-', 'x-1'].map(monthHeading)).toEqual(['March 2025', '2025', '2025-', 'x-1']);
});

test.each([
  ['en', 'Fri', 'Oct 3', '12m ago', '2h', 'FRI, OCT 3', 'October 2025', '1d 4h'],
  ['de', 'Fr', '3. Okt', 'vor 12 Min.', '2 Std.', 'FR., 3. OKT.', 'Oktober 2025', '1 T. 4 Std.'],
  ['es', 'vie', '3 oct', 'hace 12 min', '2 h', 'VIE, 3 OCT', 'octubre de 2025', '1 d 4 h'],
  ['fr', 'ven', '3 oct', 'il y a 12 min', '2 h', 'VEN. 3 OCT.', 'octobre 2025', '1 j 4 h'],
  ['it', 'ven', '3 ott', '12 min fa', '2 h', 'VEN 3 OTT', 'ottobre 2025', '1 g 4 h'],
  ['ja', '金曜日', '10月3日', '12分前', '2時間', '10月3日(金)', '2025年10月', '1日4時間'],
  ['pt-BR', 'sex', '3 de out', 'há 12 min', '2 h', 'SEX., 3 DE OUT.', 'outubro de 2025', '1 d 4 h'],
  ['tr', 'Cum', '3 Eki', '12 dk önce', '2 sa', '3 EKİ CUM', 'Ekim 2025', '1 gün 4 sa'],
  ['ms', 'Jum', '3 Okt', '12 min lalu', '2 jam', 'JUM, 3 OKT', 'Oktober 2025', '1 hari 4 jam'],
])('%s reads right', (language, weekday, date, ago, age, divider, month, silence) => {
  setLanguage(language);
  const third = local(2025, 10, 3);
  const now = local(2025, 10, 20);
  // Three days back gives a weekday, 17 days a date. These phrases lose a final dot, while the
  // divider keeps its own.
  expect(relativeAgePhrase(third, local(2025, 10, 6))).toBe(weekday);
  expect(relativeAgePhrase(third, now)).toBe(date);
  expect(relativeAgePhrase(now - 12 * 60_000, now)).toBe(ago);
  expect(relativeAge(now - 2 * 3_600_000, now)).toBe(age);
  expect(dayDividerLabel(third, now)).toBe(divider);
  expect(monthHeading('2025-10')).toBe(month);
  expect(silenceLabel(28 * 3_600_000)).toBe(silence);
});

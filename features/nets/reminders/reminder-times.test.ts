/*
 * Checks when the reminders of nets fall: those of the weekly net, that of a single session, and
 * the merged list for several nets. The code under test reads a minute in local time, so the tests
 * whose result hangs on the hour set the process's time zone first.
 */
import { afterEach, expect, test } from 'vitest';
import type { NetSession } from '../nets-directory';
import { listedNetReminders, nextNetReminders, sessionReminderAt } from './reminder-times';

const zone = process.env.TZ;
afterEach(() => {
  process.env.TZ = zone;
});

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
/** A Monday. */
const MONDAY = Date.UTC(2026, 2, 2, 12);

// The signs of the Etc zones run backwards: Etc/GMT+5 is five hours behind UTC, so 19:00 on
// Wednesday there is midnight on Thursday in UTC. Etc/GMT-14 is ahead, and 01:00 on Friday is
// still 11:00 on Thursday.
test.each([
  ['Etc/GMT', 19 * 60, 'Thu'],
  ['Etc/GMT+5', 19 * 60, 'Wed'],
  ['Etc/GMT-14', 60, 'Fri'],
])('in %s the weekly net reminds at the minute %i on a %s', (timeZone, minute, weekday) => {
  process.env.TZ = timeZone;
  const times = nextNetReminders(minute, MONDAY);
  expect(times).toHaveLength(8);
  for (const at of times) {
    expect(new Date(at).toLocaleDateString('en', { weekday: 'short' })).toBe(weekday);
    expect(new Date(at).getHours() * 60 + new Date(at).getMinutes()).toBe(minute);
  }
  // Eight weekly reminders have seven weeks between the first and the last.
  expect(times[7]! - times[0]!).toBe(49 * DAY);
});

test('a day reminds until its time is over', () => {
  process.env.TZ = 'UTC';
  const thursday = Date.UTC(2026, 2, 5);
  const at = thursday + 19 * HOUR;
  expect(nextNetReminders(1140, thursday + 18 * HOUR, 1)).toEqual([at]);
  // A reminder must lie strictly after now, so at 19:00 sharp the next one is a week away.
  expect(nextNetReminders(1140, at, 1)).toEqual([at + 7 * DAY]);
  expect(nextNetReminders(1140, at, 0)).toEqual([]);
});

// Hours count from midnight on Saturday, and the chosen time is 19:00. From 20 to 51, that day's
// 19:00 comes before the start, so it moves on to hour 43. From 20 to 27, hour 43 is past the end,
// which leaves the start.
test.each<[string, number, number | null, number]>([
  ['no end', 0, null, 0],
  ['a short one', 10, 15, 10],
  ['a weekend', 0, 36, 19],
  ['from one evening on', 20, 51, 43],
  ['one night', 20, 27, 20],
])('a session with %s reminds at hour %i', (_, start, end, at) => {
  process.env.TZ = 'UTC';
  const saturday = Date.UTC(2026, 2, 7);
  const session = { start: saturday + start * HOUR, end: end === null ? null : saturday + end * HOUR };
  expect(sessionReminderAt(session, 1140)).toBe(saturday + at * HOUR);
});

test('a net takes only its share of the reminders', () => {
  const upcoming = Array.from(
    { length: 10 },
    (_, day) => ({ key: String(day), start: MONDAY + (day + 1) * DAY, end: null }) as NetSession,
  );
  const next = upcoming[0]!;
  const nets = ['a', 'b', 'c', 'd', 'e', 'unseen', 'other'].map((slug) => ({
    slug,
    name: slug === 'unseen' ? '\u200B' : slug.repeat(80),
    next,
    upcoming,
  }));
  // Six for each of five nets would be 30, cut to 24: five on each of the first four days and four
  // on the fifth.
  const reminders = listedNetReminders(nets, ['a', 'b', 'c', 'd', 'e', 'unseen'], 1140, MONDAY);
  expect(reminders).toHaveLength(24);
  expect(reminders[0]).toEqual({ slug: 'a', name: 'a'.repeat(64), at: MONDAY + DAY });
  expect(new Set(reminders.map(({ slug }) => slug))).toEqual(new Set(['a', 'b', 'c', 'd', 'e']));
  expect(Math.max(...reminders.map(({ at }) => at))).toBe(MONDAY + 5 * DAY);
  const alone = { slug: 'a', name: 'a', next, upcoming: [] };
  expect(listedNetReminders([alone], ['a'], 1140, MONDAY)).toEqual([{ slug: 'a', name: 'a', at: next.start }]);
});

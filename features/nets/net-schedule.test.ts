/*
 * Checks what the app makes of a net's times at a given moment: whether it is on, where it stands
 * in the list, which session its page tells of and what a check-in is worth. The nets pass through
 * the real directory reader, so fixtures are written as the back-end's answer would be and come
 * out as the app's own types. Every time is counted in hours from one fixed noon that is also
 * handed in as now, so the results don't depend on the machine's clock.
 */
import { expect, test } from 'vitest';
import { checkInGroup, checkInPacket, checkStanding, countedUntil, isOfEarlierSession } from './check-ins/check-in';
import { countedLast, netWhen, shownSession, sortNets } from './net-schedule';
import { type DirectoryNet, type NetCheck, readNetsDirectory } from './nets-directory';

const HOUR = 3_600_000;
const NOON = Date.UTC(2026, 2, 6, 12);
/**
 * Gives the text form that an answer carries, while expectations are in milliseconds: at(3) is
 * read back as NOON + 3 * HOUR.
 */
const at = (hour: number) => new Date(NOON + hour * HOUR).toISOString();
const session = (start: number, end: number | null, key = 'now') => ({
  key,
  start: at(start),
  end: end === null ? null : at(end),
});
/**
 * The given fields are spread last, so they can replace the slug and the name too. What a test
 * gets is what the reader made of them, not the object as written.
 */
const net = (fields: object = {}): DirectoryNet =>
  readNetsDirectory({ fetchedAt: at(0), data: { nets: [{ slug: 'a', name: 'A', ...fields }] } })!.nets[0]!;

// A run, where there is one, overrules both the on flag and the session: closed an hour ago, it
// leaves the net unscheduled though its session lasts another hour, and any state but closed
// without a closing time means on. A session without an end can't make a net on. For the next
// opening the earliest start still ahead wins, so of 5, -3 and 3 it is 3.
test.each<[string, object, object]>([
  ['on until its session ends', { on: true, session: session(-1, 1) }, { kind: 'on', closesAt: NOON + HOUR }],
  ['not on without an end', { on: true, session: session(-1, null) }, { kind: 'unscheduled' }],
  ['on by its schedule', { upcoming: [session(-1, 2)] }, { kind: 'on', closesAt: NOON + 2 * HOUR }],
  [
    'next',
    { next: session(5, 6), upcoming: [session(-3, -1), session(3, 4)] },
    { kind: 'next', opensAt: NOON + 3 * HOUR },
  ],
  ['run and open', { run: { state: 'held' }, on: false }, { kind: 'on', closesAt: null }],
  [
    'run and over',
    { run: { state: 'open', closes: at(-1) }, on: true, session: session(-1, 1) },
    { kind: 'unscheduled' },
  ],
  ['run and closed', { run: { state: 'closed', nextSession: at(4) } }, { kind: 'next', opensAt: NOON + 4 * HOUR }],
])('a net is %s', (_, fields, when) => {
  expect(netWhen(net(fields), NOON)).toEqual(when);
});

// Covers each rule of the order in turn: kind first, then the count among those that are on, where
// a missing one is taken as 0, then the opening time among the next ones.
test('nets are listed by what one can do with them', () => {
  const on = { on: true, session: session(-1, 1) };
  const nets = [
    net({ slug: 'none', name: 'None' }),
    net({ slug: 'later', name: 'Later', next: session(5, 6) }),
    net({ slug: 'soon', name: 'Soon', next: session(1, 2) }),
    net({ slug: 'small', name: 'Small', ...on }),
    net({ slug: 'big', name: 'Big', ...on, count: 12 }),
  ];
  const slugs = (rows: ReturnType<typeof sortNets>) => rows.map((row) => row.net.slug);
  const sorted = sortNets(nets, NOON);
  expect(slugs(sorted)).toEqual(['big', 'small', 'soon', 'later', 'none']);
  // Only moves the counted net behind the others; it doesn't sort again, so the order within both
  // halves stays as sortNets left it.
  expect(slugs(countedLast(sorted.slice(0, 2), (slug) => slug === 'big'))).toEqual(['small', 'big']);
});

test('a page tells of the last session until the next one begins', () => {
  const last = { key: 'before', start: at(-24), count: 7 };
  expect(shownSession(net({ session: session(1, 2), last }), NOON)).toEqual({
    about: 'last',
    earlier: { key: 'before', count: 7 },
  });
  // With no earlier session known, earlier is still an object, with nulls in it. A plain null
  // would mean that the listed session is the one to show, and that one has yet to begin.
  expect(shownSession(net({ session: session(1, 2) }), NOON)).toMatchObject({ earlier: { key: null, count: null } });
  // A session that has begun and has no end is shown as on here, although netWhen doesn't count
  // such a session as making the net on.
  expect(shownSession(net({ session: session(-1, null), last }), NOON)).toEqual({ about: 'on', earlier: null });
  expect(shownSession(net({ session: session(-2, -1), last }), NOON)).toEqual({ about: 'last', earlier: null });
});

// The answer's kind alone doesn't settle it. The same yes for a session that ended an hour ago is
// counted-last when active is false and nothing when it is true.
test('what a check-in is worth depends on the session it belongs to', () => {
  const check = (kind: 'yes' | 'kept', end: number | null): NetCheck => ({
    kind,
    callsign: 'N1CALL',
    session: {
      key: 'x',
      start: NOON - 3 * HOUR,
      day: null,
      end: end === null ? null : NOON + end * HOUR,
      countFrom: null,
    },
    lines: [],
    addedMinutes: null,
    canAddMinutes: null,
  });
  const standing = (it: NetCheck, active: boolean) => checkStanding(it, { active, now: NOON });
  expect(standing(check('yes', 1), true)).toBe('counted');
  expect(standing(check('kept', null), false)).toBe('kept');
  expect(standing(check('yes', -1), false)).toBe('counted-last');
  expect(standing(check('yes', -1), true)).toBe('nothing');
  // Null and undefined differ here: null is a check-in that counts with no known end, undefined
  // one that doesn't count now. A loose comparison with null would merge the two.
  expect(countedUntil(check('yes', null), NOON)).toBeNull();
  expect(countedUntil(check('yes', 1), NOON)).toBe(NOON + HOUR);
  expect(countedUntil(check('yes', -1), NOON)).toBeUndefined();
  expect(countedUntil(check('kept', 1), NOON)).toBeUndefined();
});

// The session runs from -1 to 1 in most rows. A check-in at -1.05 is three minutes early and still
// belongs to it, while one at -24 doesn't. With countFrom at -5, one sent at -4 belongs to it as
// well, three hours before the start.
test.each<[string, object, number, boolean]>([
  ['the day before', session(-1, 1), -24, true],
  ['a moment before the session that it begins', session(-1, 1), -1.05, false],
  ['before a session that has yet to begin', session(1, 2), -1, false],
  ['before its session, which counts it', { ...session(-1, 1), countFrom: at(-5) }, -4, false],
])('a check-in sent %s', (_, current, hour, isOfEarlier) => {
  expect(isOfEarlierSession(NOON + hour * HOUR, net({ session: current }), NOON)).toBe(isOfEarlier);
});

// A keyword check-in goes to a station and not to a group, so it has no group even when its words
// look like a call to one, as in the last row.
test.each([
  ['HIKERS', { kind: 'group', to: 'ANSRVR', group: 'HIKERS' }],
  ['OLDNET', { kind: 'group', to: 'CQSRVR', group: 'OLDNET' }],
  [null, { kind: 'keyword', to: 'NETBOT', send: 'CQ OLDNET' }],
])('a check-in stands in the conversation of the group %s', (group, way) => {
  const [door] = net({ doors: [way] }).doors;
  expect(checkInGroup(checkInPacket(door!, 'Hello'))).toBe(group);
});

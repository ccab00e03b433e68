/*
 * Checks how answers about nets are read, and which address the links to the site may use. The
 * readers take unknown data: a part that makes no sense is dropped or becomes null while the rest
 * stands, and the whole answer is null only when its frame is wrong. Small helpers wrap a single
 * net or a single way to check in into a full answer, so each case goes through the same reader as
 * a real list.
 */
import { expect, test } from 'vitest';
import { readNetCheck, readNetsDirectory } from './nets-directory';
import { linkSite, siteOrigin } from './nets-site';

const answer = (data: unknown) => ({ fetchedAt: '2026-03-05T18:00:00Z', data });
/**
 * Gives undefined when the list is refused or the net is dropped from it. The slug has capitals on
 * purpose, since it is expected back in lower case.
 */
const netOf = (net: object) =>
  readNetsDirectory(answer({ nets: [{ slug: 'Friday-Net', name: 'Friday', ...net }] }))?.nets[0];
const doorOf = (door: object) => netOf({ doors: [{ kind: 'keyword', to: 'netbot-0', ...door }] })?.doors[0];

// Of the five entries four fall away: no object, a slug that starts with a hyphen, one of 64
// characters, and a net without a name.
test('what makes no sense is left out, and the rest stands', () => {
  const list = readNetsDirectory(
    answer({
      nets: [
        null,
        { slug: '-x', name: 'X' },
        { slug: 'x'.repeat(64), name: 'X' },
        { slug: 'friday' },
        { slug: 'A', name: 'A' },
      ],
    }),
  );
  expect(list?.nets.map(({ slug }) => slug)).toEqual(['a']);
  expect(list).toMatchObject({ cacheSeconds: 30, stale: false, source: null });
  // Here the frame itself is wrong, so there is no list at all. An empty list with a valid time
  // would be another matter than null.
  for (const nothing of [null, [], {}, answer(null), answer({}), { ...answer({ nets: [] }), fetchedAt: 5 }]) {
    expect(readNetsDirectory(nothing)).toBeNull();
  }
});

// Shows how each odd value ends up: a page on another host gives way to the net's own path, a
// homepage that is no web address becomes null, line breaks survive in about but not in summary,
// the text '12' becomes a number, 4.5 minutes become 5, and the sessions are put in order of their
// start.
test('a net as the site tells it', () => {
  const session = { key: '2026-03-06', start: '2026-03-06T18:00:00Z' };
  expect(
    netOf({
      page: 'https://elsewhere.example',
      homepage: 'javascript:alert(1)',
      about: 'One\r\nTwo',
      summary: 'One\r\nTwo',
      count: '12',
      last: { count: 0 },
      upcoming: [{ ...session, start: '2026-03-07T18:00:00Z' }, {}, session],
      run: { state: 'open', closes: 'soon', addsMinutes: 4.5 },
      counting: {
        arrival: 'radio',
        through: [{ iss: true }, 'n1call'],
        sentFrom: { quilvane: true },
        whatCounts: ['', 'Yes'],
      },
    }),
  ).toMatchObject({
    slug: 'friday-net',
    page: '/friday-net',
    homepage: null,
    about: 'One\nTwo',
    summary: 'One Two',
    count: 12,
    last: null,
    upcoming: [{ start: Date.parse(session.start) }, { start: Date.parse('2026-03-07T18:00:00Z') }],
    run: { state: 'open', closes: null, addsMinutes: 5 },
    arrival: 'radio',
    through: ['ISS', 'N1CALL'],
    quilvaneCounts: true,
    whatCounts: 'Yes',
  });
});

// The send text wins over starts, and one bad text refuses the whole way to check in, which shows
// as undefined. In APRS, texts that begin with ack or rej answer a message, a brace introduces a
// message number and a question mark a query, so none of these can be a check-in. The longest text
// accepted is 46 characters. A group's send text has to name that same group.
test.each([
  [{ starts: ['NET', ''] }, 'NET'],
  [{ starts: ['NET'], send: 'NET checkin' }, 'NET checkin'],
  [{ starts: ['NET', 'ack12'] }, undefined],
  [{ starts: ['NET'], send: 'N{1' }, undefined],
  [{ send: '?APRSD' }, undefined],
  [{ send: 'x'.repeat(46) }, 'x'.repeat(46)],
  [{ send: 'x'.repeat(47) }, undefined],
  [{ to: 'N1CALL-10000', send: 'NET' }, undefined],
  [{ kind: 'group', to: 'ansrvr', group: 'hotg', send: 'cq hotg' }, 'CQ HOTG'],
  [{ kind: 'group', group: 'HOTG', send: 'CQ OTHER' }, undefined],
  [{ kind: 'group', group: 'NO GROUP' }, undefined],
])('a check-in by %j begins with %j', (door, send) => {
  expect(doorOf(door)?.send).toBe(send);
});

// One of the eleven is refused for its text, and of the ten good ones eight are kept, so
// doorsLeftOut is 1 + 2 = 3. The refused one doesn't use up a place: NET8 still gets in.
test('of many ways to check in some are left out, and counted', () => {
  const doors = Array.from({ length: 11 }, (_, n) => ({
    kind: 'keyword',
    to: 'NETBOT',
    send: n === 3 ? 'rej1' : `NET${n}`,
  }));
  const net = netOf({ doors });
  expect(net?.doors.map(({ send }) => send)).toEqual(['NET0', 'NET1', 'NET2', 'NET4', 'NET5', 'NET6', 'NET7', 'NET8']);
  expect(net?.doorsLeftOut).toBe(3);
});

// The limit of 12 holds for the lines of all blocks together, not for each block. An unknown kind
// makes the whole answer null, as nothing could be said about the check-in.
test('the answer about a check-in', () => {
  const blocks = [{ summary: 'Heard', lines: Array.from({ length: 20 }, (_, n) => `line ${n}`) }, { summary: 'More' }];
  const check = readNetCheck(answer({ kind: 'kept', callsign: 'n1call', blocks }));
  expect(check).toMatchObject({ kind: 'kept', callsign: 'N1CALL', session: null, addedMinutes: null });
  expect(check?.lines).toHaveLength(12);
  expect(readNetCheck(answer({ kind: 'perhaps', callsign: 'N1CALL' }))).toBeNull();
});

// Only a bare origin is accepted: case and outer spaces are evened out and a port is kept, but a
// path, a user name, an empty part in the host, a port above 65535, a host written as numbers in
// hex or another scheme gives null.
test.each([
  [' HTTPS://Nets.Example:8443/ ', 'https://nets.example:8443'],
  ['https://nets.example/page', null],
  ['https://me@nets.example', null],
  ['https://nets..example', null],
  ['https://nets.example:65536', null],
  ['http://0x7f.1', null],
  ['ftp://nets.example', null],
])('the site of %j is %j', (text, origin) => {
  expect(siteOrigin(text)).toBe(origin);
});

// The named site is taken if it is our own or has the host that the list came from, even on
// another port, but not if that would go from https down to http. Otherwise the source is used,
// and with no source a foreign site gives null, not our own address.
test.each([
  [undefined, 'https://a.example', 'https://a.example'],
  ['https://b.example', 'https://a.example', 'https://a.example'],
  ['https://b.example', undefined, null],
  ['http://a.example', 'https://a.example', 'https://a.example'],
  ['https://a.example:81', 'http://a.example', 'https://a.example:81'],
  ['https://own.example', 'https://a.example', 'https://own.example'],
])('a list that names %j and came from %j links to %j', (site, source, origin) => {
  expect(linkSite(site, source, 'https://own.example')).toBe(origin);
});

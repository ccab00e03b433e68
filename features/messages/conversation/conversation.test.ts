/*
 * Checks where links to conversations lead: to the thread in which a conversation is filed, to a
 * room on another screen, or nowhere else when null is expected.
 */
import { expect, test } from 'vitest';
import { conversationOf, filedRedirect, roomRedirect } from './conversation';

const STATION = {
  callsign: 'Q0OWN',
  groupStationSsids: true,
  extraIdentities: [
    { callsign: 'Q0OWN-10', ack: true },
    { callsign: 'Q0OWN-5', ack: true, mergeThreads: true } as const,
  ],
};

const opened = (params: { id: string; to?: string }) => ({ pathname: '/thread/[id]', params });

// Null means that the id is already the filed one. A callsign asked for explicitly wins over the
// one in the id: Q1ABC-7 with Q1ABC-9 asked for is written to at Q1ABC-9.
test.each([
  ['direct:Q1ABC', null, null],
  ['direct:Q1ABC-7', null, opened({ id: 'direct:Q1ABC', to: 'Q1ABC-7' })],
  ['direct:Q1ABC-7', 'Q1ABC-9', opened({ id: 'direct:Q1ABC', to: 'Q1ABC-9' })],
  ['direct:Q1ABC-7@Q0OWN-10', null, opened({ id: 'direct:Q1ABC@Q0OWN-10', to: 'Q1ABC-7' })],
  ['direct:Q1ABC@Q0OWN-5', null, opened({ id: 'direct:Q1ABC' })],
  ['direct:WLNK', null, opened({ id: 'service:WLNK-1', to: 'WLNK' })],
  ['service:WLNK-1', null, null],
])('a link to %s for %s is filed where it belongs', (id, to, href) => {
  expect(filedRedirect({ id, to }, STATION)?.href ?? null).toEqual(href);
});

test('with a conversation for each SSID a link stays as it is', () => {
  expect(filedRedirect({ id: 'direct:Q1ABC-7', to: null }, { ...STATION, groupStationSsids: false })).toBeNull();
});

test.each([
  ['app:support', null],
  ['APP:Support ', '/thread/app%3Asupport'],
  ['app:other', '/'],
  ['net:FOO', '/net/FOO'],
  ['nonsense', '/'],
  ['direct:Q1ABC', null],
])('a link to "%s" leads to %s', (id, href) => {
  expect(roomRedirect(id)?.href ?? null).toBe(href);
});

test('a conversation without a record is known by its id', () => {
  expect(conversationOf('direct:Q1ABC-7@Q0OWN-10', null)).toMatchObject({ peer: 'Q1ABC-7', own: 'Q0OWN-10' });
});

/*
 * Checks how thread ids and callsigns turn into screens, and how the recipient, the sending
 * identity and the labels of a conversation are chosen. The functions work on plain values, so the
 * tests need no store or station, just a few made-up messages.
 */
import { expect, test } from 'vitest';
import { storedMessage } from '../test/stored-message';
import {
  baseCallsign,
  conversationRoute,
  developerThreadRoute,
  groupedRoute,
  notificationReply,
  replySendAs,
  replyTargets,
  routeForThread,
  runLabel,
  serviceRoute,
  threadRowRoute,
} from './thread-routes';

// A service keeps its SSID, and text that doesn't parse comes back in upper case.
test.each([
  ['n0call-7', 'N0CALL'],
  ['WLNK-1', 'WLNK-1'],
  ['???', '???'],
])('the base of %s is %s', (callsign, base) => {
  expect(baseCallsign(callsign)).toBe(base);
});

// The param "to" appears when the callsign written to differs from the one in the id: "wlnk" opens
// WLNK-1 but still writes to WLNK.
test.each([
  ['wlnk', true, { id: 'service:WLNK-1', to: 'WLNK' }],
  ['ANSRVR', true, { id: 'service:ANSRVR' }],
  ['N0CALL-7', true, { id: 'direct:N0CALL', to: 'N0CALL-7' }],
  ['n0call-7 ', false, { id: 'direct:N0CALL-7' }],
])('the conversation with "%s", SSIDs joined: %s', (callsign, grouped, params) => {
  expect(conversationRoute(callsign, grouped).params).toEqual(params);
});

test('a conversation that belongs elsewhere leads there', () => {
  expect(groupedRoute('direct:N0CALL-7@N0CALL-9', true)).toEqual({ id: 'direct:N0CALL@N0CALL-9', to: 'N0CALL-7' });
  // Null means that the conversation is already where it belongs, so there is nothing to redirect
  // to.
  expect(groupedRoute('direct:N0CALL', true)).toBeNull();
  expect(groupedRoute('direct:N0CALL-7', false)).toBeNull();
  expect(serviceRoute('direct:WLNK')).toEqual({ id: 'service:WLNK-1', to: 'WLNK' });
  // A name with an "@" in it, from a conversation kept for one identity, is not looked up as a
  // service.
  expect(serviceRoute('direct:WLNK@N0CALL-9')).toBeNull();
});

// The screen is looked up in upper case, so "qrx" finds /qrx, while the list opens the same
// service as a conversation.
test.each([
  ['service:qrx', '/qrx', '/thread/service%3Aqrx'],
  ['service:ANSRVR', '/thread/service%3AANSRVR', '/thread/service%3AANSRVR'],
  ['net:CQ1', '/net/CQ1', '/net/CQ1'],
  ['direct:N0CALL@N0CALL-9', '/thread/direct%3AN0CALL%40N0CALL-9', '/thread/direct%3AN0CALL%40N0CALL-9'],
])('%s is shown at %s, from the list at %s', (threadId, route, rowRoute) => {
  expect(routeForThread(threadId)).toBe(route);
  expect(threadRowRoute(threadId)).toBe(rowRoute);
});

// An exact id is shown in place; another spelling is redirected to the exact one, and an unknown
// name leads to the start screen.
test.each([
  ['app:news', { kind: 'thread', thread: 'news' }],
  ['APP: News ', { kind: 'redirect', href: '/thread/app%3Anews', thread: 'news' }],
  ['app:other', { kind: 'redirect', href: '/', thread: null }],
  ['direct:N0CALL', null],
])('"%s" as a conversation with the makers is %j', (threadId, route) => {
  expect(developerThreadRoute(threadId)).toEqual(route);
});

// Choices run from the newest message back, then the callsign asked for, those heard and the bare
// callsign last. N0CALL-9 is newer, but that message went out, so N0CALL-7 is preferred.
test('a reply goes to the SSID that wrote last', () => {
  const messages = [
    storedMessage({ peer: 'N0CALL-7' }),
    storedMessage({ peer: 'N0CALL-9', direction: 'out' }),
    storedMessage({ peer: 'N0CALLX' }),
  ];
  expect(replyTargets('N0CALL', messages.slice(0, 2), ['N0CALLX', 'N0CALL-5'], 'n0call-3')).toEqual({
    choices: ['N0CALL-9', 'N0CALL-7', 'N0CALL-3', 'N0CALL-5', 'N0CALL'],
    preferred: 'N0CALL-7',
  });
  // The last incoming message is from N0CALLX, another station. The choice then falls to the bare
  // callsign, not back to N0CALL-7.
  expect(replyTargets('N0CALL', messages, [], null).preferred).toBe('N0CALL');
  expect(replyTargets('N0CALL', [], [], null)).toEqual({ choices: ['N0CALL'], preferred: 'N0CALL' });
});

test('a reply asks for an identity only when it is not the station itself', () => {
  // The first choice stands for the station itself, so picking it leaves extra null.
  const replyAs = { choices: ['Q0OWN', 'Q0OWN-9'], preferred: 'Q0OWN-9' };
  const reply = { own: null, ownReply: null, replyAs, picked: null };
  expect(replySendAs(reply)).toEqual({ sendingAs: 'Q0OWN-9', extra: 'Q0OWN-9' });
  expect(replySendAs({ ...reply, picked: 'Q0OWN' })).toEqual({ sendingAs: 'Q0OWN', extra: null });
  // With a single choice there is nothing to tell apart, and no identity is named.
  expect(replySendAs({ ...reply, replyAs: { choices: ['Q0OWN'], preferred: 'Q0OWN' } }).sendingAs).toBeNull();
});

test('a reply from a notification goes the way it would from the conversation', () => {
  const apart = { callsign: 'Q0OWN-9', ack: true };
  const merged = { callsign: 'Q0NET', ack: true, mergeThreads: true } as const;
  const config = { callsign: 'Q0OWN', extraIdentities: [apart, merged] };
  const reply = (threadId: string, text = ' hi ', groupStationSsids = true) => {
    // The one message was exchanged as Q0NET, which is why a reply without an identity in its
    // thread id goes out as Q0NET.
    const messages = [storedMessage({ peer: 'N1PEER-7', own: 'Q0NET' })];
    return notificationReply({ threadId, thread: null, config, groupStationSsids, messages, heard: [], text });
  };
  const sent = { kind: 'send', text: 'hi' };
  expect(reply('direct:N1PEER')).toEqual({ ...sent, to: 'N1PEER-7', recipient: 'N1PEER-7', as: 'Q0NET' });
  // With SSIDs not joined, the reply goes to the peer in the thread id, and the N1PEER-7 of the
  // message is ignored.
  expect(reply('direct:N1PEER@Q0OWN-9', 'hi', false)).toMatchObject({ to: 'N1PEER', as: 'Q0OWN-9' });
  expect(reply('direct:N1PEER@Q0GONE')).toMatchObject({ as: null });
  // The number moves into the text, since the frame itself is addressed to the SMS service.
  expect(reply('sms:5551234')).toMatchObject({ to: 'SMS', text: '@5551234 hi', recipient: '5551234' });
  expect(reply('direct:N1PEER', '  ')).toEqual({ kind: 'none', why: 'empty' });
  expect(reply('group:HAMS')).toEqual({ kind: 'none', why: 'not-a-conversation' });
});

test('a label names what has changed since the message before', () => {
  const thread = { direct: true, peer: 'N1PEER', mixedPeer: true, mixedOwn: false };
  const ends = { peer: 'N1PEER-7', own: 'Q0OWN' };
  expect(runLabel(ends, null, thread)).toEqual({ peer: true, own: false });
  // The own callsign has changed, but mixedOwn is false, so that doesn't count.
  expect(runLabel(ends, { ...ends, own: 'Q0OWN-9' }, thread)).toBeNull();
  // One change is enough for a label, which then names both ends, the unchanged peer too.
  expect(runLabel(ends, { ...ends, own: 'Q0OWN-9' }, { ...thread, mixedOwn: true })).toEqual({ peer: true, own: true });
  expect(runLabel(ends, null, { ...thread, direct: false })).toBeNull();
});

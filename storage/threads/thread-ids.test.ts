/*
 * Checks the pure functions that build and read thread and message ids, recognise services and
 * split addressed texts, mostly as tables of input and expected result. No store is needed. The
 * only state is the module's list of service aliases.
 */
import { afterEach, expect, test } from 'vitest';
import {
  appMailServerId,
  emailThreadId,
  isServiceName,
  makeMessageId,
  parseNetRelay,
  parseNetSend,
  parseSmsBody,
  parseThreadId,
  registerServiceAliases,
  serviceThreadName,
  smsThreadIdFor,
  threadOwn,
  threadPeerCallsign,
  utf8ByteLength,
} from './thread-ids';

// Aliases live in a module variable, so one test's names would otherwise reach the next.
afterEach(() => registerServiceAliases([]));

// An "@" parts off the own identity in direct ids only; a net's name keeps it. With nothing after
// it, there is no identity.
test.each([
  ['direct:Q0ABC-7@Q0CLUB', { kind: 'direct', peer: 'Q0ABC-7' }, 'Q0CLUB'],
  ['direct:Q0ABC@', { kind: 'direct', peer: 'Q0ABC' }, null],
  ['net:A@B', { kind: 'net', peer: 'A@B' }, null],
  ['other:Q0ABC', null, null],
  ['Q0ABC', null, null],
])('reads the thread id %s', (id, parsed, own) => {
  expect(parseThreadId(id)).toEqual(parsed);
  expect(threadOwn(id)).toBe(own);
});

// EMAIL-7 counts through its base, EMAIL. WLNK is merely an alias, and aliases match whole names,
// so WLNK-2 fails.
test.each([
  ['ansrvr', true],
  ['EMAIL-7', true],
  ['WHO-IS', true],
  ['WLNK', true],
  ['WLNK-2', false],
  ['Q0ABC', false],
  [' ', false],
])('"%s" is a service: %s', (name, known) => expect(isServiceName(name)).toBe(known));

// Registered aliases win over the built-in one, which gives WLNK-1. A pair that points to itself
// is dropped.
test('the service directory can add other names, also for a service that has one', () => {
  registerServiceAliases([
    ['wlnk', 'WLNK-9'],
    ['same', 'SAME'],
  ]);
  expect(serviceThreadName('Wlnk ')).toBe('WLNK-9');
  expect(isServiceName('SAME')).toBe(false);
});

test.each([
  [parseSmsBody, '@+1555ABC  see you\nthere ', { who: '+1555abc', body: 'see you\nthere' }],
  [parseSmsBody, '@a hello', null],
  [parseSmsBody, `@${'1'.repeat(16)} hello`, null],
  [parseSmsBody, '@12 ', null],
  [parseNetRelay, 'N:HAM hello', { group: 'HAM', body: 'hello' }],
  [parseNetRelay, 'n:HAM hello', null],
  [parseNetRelay, 'N:ham hello', null],
  [parseNetRelay, 'N:H hello', null],
  [parseNetSend, 'cq ham hello  ', { group: 'HAM', body: 'hello' }],
])('%o reads "%s"', (read, text, expected) => expect(read(text)).toEqual(expected));

// A packet id alone settles a message id. Without one, time, sender and message number do, or a
// hash of the text: "abc" hashes to 440920331, which is 7aigaz in base 36.
test('ids of messages and threads', () => {
  const source = { call: 'Q0ABC', ssid: 7 };
  expect(makeMessageId('home', 5, source, { text: 'abc' }, 42)).toBe('in:home:p42');
  expect(makeMessageId('home', 5, source, { text: 'abc' }, null)).toBe('in:home:5:Q0ABC-7:t7aigaz');
  expect(makeMessageId('home', 5, source, { text: 'abc', messageId: '12' }, null)).toBe('in:home:5:Q0ABC-7:12');
  expect([appMailServerId('ain:home:17'), appMailServerId('aout:home:17')]).toEqual([17, null]);
  expect([emailThreadId(' A@B.c '), emailThreadId('q0abc')]).toEqual(['email:a@b.c', 'email:Q0ABC']);
  expect([smsThreadIdFor(' sms ', '@+1555 hi'), smsThreadIdFor('SMS-1', '@+1555 hi')]).toEqual(['sms:+1555', null]);
  expect(threadPeerCallsign({ kind: 'direct', peer: 'Q0ABC-7' })).toEqual(source);
  expect(threadPeerCallsign({ kind: 'group', peer: 'Q0ABC' })).toBeNull();
  expect(['é', '€', '📻', ''].map(utf8ByteLength)).toEqual([2, 3, 4, 0]);
});

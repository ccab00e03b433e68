/*
 * Pins the rules of the gate in both directions, along with the roster, the heard list and the
 * transmit limiter that they lean on. Packets are written as text lines and read by frameOf, and
 * times are plain milliseconds handed in, so no clock is involved. The limits are tested on both
 * sides of their edge, where a change from "at most" to "less than" would show.
 */
import { describe, expect, test } from 'vitest';
import { frameOf } from '../../test/frame-of';
import { formatForInternet, packetForInternet, policyAllowsToRf, qConstructFor } from './gating-policy';
import { HeardList } from './heard-list';
import { parseRoster } from './roster';
import { wrapThirdParty } from './third-party';
import { TxLimiter } from './tx-limiter';

const gate = { call: 'N0GATE', ssid: 10 };

describe('from the radio to the internet', () => {
  // The second column is either the line sent to APRS-IS or the reason for refusing. Three
  // wrappings would still be opened; the row that repeats four is one too many.
  test.each([
    ['N0CALL>APRS,WIDE1-1*:Hi\r\nthere', 'N0CALL>APRS,WIDE1-1*,qAO,N0GATE-10:Hi'],
    ['N0CALL>APRS:\r\n', 'empty-payload'],
    ['N0CALL>APRS,RFONLY:>x', 'path-forbids'],
    ['N0CALL>APRS:?APRS?', 'generic-query'],
    ['N0CALL>APRS:}N1CALL>APRS,TCPIP,N0CALL*:>x', 'third-party-from-internet'],
    ['N0CALL>APRS:}N1CALL>APRS,DIGI*:}N2CALL>APRS:>x', 'N2CALL>APRS,qAO,N0GATE-10:>x'],
    [`N0CALL>APRS:${'}N1CALL>APRS:'.repeat(4)}>x`, 'third-party-unreadable'],
    ['N0CALL>APRS:}what', 'third-party-unreadable'],
  ])('"%s" becomes "%s"', (line, expected) => {
    const checked = packetForInternet(frameOf(line), { sentByUs: false });
    // Not heard directly, hence qAO in the lines that pass, although the gate could transmit.
    const q = qConstructFor({ canTransmitToRf: true, heardDirectly: false });
    expect(checked.ok ? formatForInternet(checked.packet, gate, q) : checked.refusal).toBe(expected);
  });
});

test('an internet packet goes on the air inside one of the gate', () => {
  const carried = wrapThirdParty(frameOf('N0CALL-9>APRS,TCPIP*:>Hello'), {
    gateCallsign: gate,
    tocall: 'APZ001',
    path: [{ call: 'WIDE1', ssid: 1 }],
  });
  // The path that the packet had on the internet is dropped. In its place stand TCPIP and the
  // gate, marked as used, by which other gates know not to send it back.
  expect(carried.raw).toBe('N0GATE-10>APZ001,WIDE1-1:}N0CALL-9>APRS,TCPIP,N0GATE-10*:>Hello');
});

describe('from the internet to the radio', () => {
  const heard = new HeardList();
  // NEAR-7 counts as direct because its WIDE1-1 is still unused. FAR came through a digipeater, so
  // it is known on the radio but not as near. BOTH was heard directly while carrying internet
  // traffic, which puts it on the internet too.
  heard.hear(frameOf('NEAR-7>APRS,WIDE1-1:>x'), 0, 'radio');
  heard.hear(frameOf('FAR>APRS,DIGI*:>x'), 0, 'radio');
  heard.hear(frameOf('BOTH>APRS:}N0CALL>APRS,TCPIP,BOTH*:>x'), 0, 'radio');
  const settings = { messages: true, positions: true, roster: parseRoster(['N0CALL-*']).entries };
  // Without an addressee the packet is judged as a position, otherwise as a message.
  const refusal = (source: string, to: string | null, now = 0) => {
    const message = to === null ? null : { isDirected: true, isBulletin: false, addressee: to };
    const context = { gateCallsign: gate, routing: {}, heard, now, settings };
    return policyAllowsToRf(frameOf(`${source}>APRS,TCPIP*:>x`), message, true, context);
  };

  test.each<[string, string | null, string | null]>([
    ['N0CALL-5', null, null],
    ['N1CALL', null, 'not-on-roster'],
    ['N1CALL', 'NEAR-7', null],
    ['N1CALL', 'NEAR', 'addressee-not-heard'],
    ['N1CALL', 'FAR', 'addressee-not-heard'],
    ['N1CALL', 'BOTH', 'addressee-on-internet'],
    ['FAR', 'NEAR-7', 'sender-heard-on-rf'],
    ['N1CALL', 'N0GATE-10', 'loop'],
  ])('%s to %s: %s', (source, to, expected) => expect(refusal(source, to)).toBe(expected));

  test('a station counts as near for half an hour', () => {
    // The window includes its last millisecond.
    expect([refusal('N1CALL', 'NEAR-7', 1_800_000), refusal('N1CALL', 'NEAR-7', 1_800_001)]).toEqual([
      null,
      'addressee-not-heard',
    ]);
  });
});

test('a roster tells what it can not read, and drops what an entry covers', () => {
  // N0CALL-* covers n0call-5 though it comes later, and the blank entry is neither kept nor
  // rejected. A callsign without an SSID means SSID 0 alone, not all of them.
  const { entries, rejected } = parseRoster(['n0call-5', 'N0CALL-*', '', 'N1CALL', 'N*', 'N0CALL-16', 'TOOLONGCALL']);
  expect(entries).toEqual([{ call: 'N0CALL' }, { call: 'N1CALL', ssid: 0 }]);
  expect(rejected.map(({ reason }) => reason)).toEqual(['wildcard-not-ssid', 'bad-ssid', 'not-a-callsign']);
});

test('the list of heard stations forgets the longest unheard first', () => {
  const heard = new HeardList({ maxStations: 2, windowMs: 100 });
  const [a, b, c] = ['A', 'B', 'C'].map((call) => ({ call, ssid: 0 }));
  heard.record(a!, 1, 'one');
  heard.record(b!, 2, 'one');
  heard.record(a!, 3, 'two');
  heard.record(c!, 4, 'one');
  // The third station exceeds the two allowed, and B, last heard at 2, goes because A was heard
  // again at 3. At 102 link "one" heard A 101 ms ago, outside the window of 100, and "two" 99 ms
  // ago.
  expect([heard.heardDirectly(b!, 4), heard.transportsThatHeard(a!, 102)]).toEqual([false, ['two']]);
});

test('a transmitter sends each packet once a minute, and few in all', () => {
  const limiter = new TxLimiter({ perMinute: 2, perFiveMinutes: 3 });
  const [one, two, three, four] = ['1', '2', '3', '4'].map((text) => frameOf(`N0CALL>APRS:>${text}`));
  limiter.record(one!, 0);
  limiter.record(two!, 1_000);
  // At 59,999 both packets still fall within the minute; at 60,000 the one sent at 0 has left it.
  // The same packet is still a duplicate at exactly 60,000.
  expect([limiter.check(one!, 60_000), limiter.check(three!, 59_999), limiter.check(three!, 60_000)]).toEqual([
    'duplicate',
    'rate-minute',
    null,
  ]);
  limiter.record(three!, 61_000);
  // Packets from 0, 1,000 and 61,000 fill the five minutes until the first drops out at 300,000. A
  // check must not count as sending: had the one for the third packet done so, there would still
  // be three.
  expect([limiter.check(four!, 299_999), limiter.check(four!, 300_000)]).toEqual(['rate-five-minutes', null]);
});

/*
 * Checks which of a station's callsigns or groups a parsed packet is a message for, and whether
 * talks under a callsign stay apart. The cases share one constant set of names and feed real
 * packet lines through the parser, so addressee parsing is exercised too.
 */
import { expect, test } from 'vitest';
import { formatCallsign, parseCallsign, parseLine } from '../../core';
import { recipientOf, type StationNames, threadingOf } from './message-recipient';

/**
 * The pattern for every SSID stands before the exact one on purpose, so a plain first match would
 * pick the wrong entry for Q0OWN-5.
 */
const NAMES: StationNames = {
  identities: [{ call: 'Q0OWN', ssid: 0 }],
  extraIdentities: [
    { call: 'Q0OWN', ssid: null },
    { call: 'Q0OWN', ssid: 5, mergeThreads: true },
    { call: 'Q0CLUB', ssid: 7 },
  ],
  groups: [
    { name: 'HAMS', receiveVia: [] },
    { name: 'LOCAL', receiveVia: ['tnc'] },
  ],
};

test.each([
  ['Q0ABC', 'Q0OWN', 'hello', 'Q0OWN'],
  ['Q0ABC', 'Q0OWN-9', 'hello', 'Q0OWN-9 as extra'],
  ['Q0ABC', 'Q0CLUB-7', 'hello', 'Q0CLUB-7 as extra'],
  ['Q0ABC', 'Q0CLUB', 'hello', 'nobody'],
  ['Q0ABC', 'Q0XYZ', 'hello', 'nobody'],
  ['Q0ABC', 'Q0OWN', 'ack01', 'nobody'],
  ['Q0ABC', 'BLN1WX', 'storm', 'Q0OWN'],
  ['Q0OWN', 'BLN1WX', 'storm', 'nobody'],
  ['Q0ABC', 'HAMS', 'hello', 'Q0OWN in HAMS'],
  ['Q0ABC', 'HAMS-1', 'hello', 'nobody'],
  ['Q0OWN', 'HAMS', 'hello', 'nobody'],
  ['Q0ABC', 'LOCAL', 'hello', 'nobody'],
])('%s to %s: "%s" is for %s', (source, addressee, text, expected) => {
  // The addressee field of an APRS message is nine characters wide, hence the padding.
  const packet = parseLine(`${source}>APRS::${addressee.padEnd(9)}:${text}`, 0)!;
  const recipient = recipientOf(packet, NAMES, { transportId: 'aprs-is' });
  const group = recipient?.group === undefined ? '' : ` in ${recipient.group}`;
  const extra = recipient?.extra ? ' as extra' : '';
  expect(recipient ? formatCallsign(recipient.identity) + extra + group : 'nobody').toBe(expected);
});

// Q0CLUB-7 is only an extra identity, so comparing the source with the station's own callsigns
// doesn't catch it; `sentByUs` has to.
test('what the station says to everybody is no news, as whomever it says it', () => {
  for (const addressee of ['HAMS     ', 'BLN1WX   ']) {
    const packet = parseLine(`Q0CLUB-7>APRS::${addressee}:hello`, 0)!;
    expect(recipientOf(packet, NAMES, { transportId: 'tnc' })).not.toBeNull();
    expect(recipientOf(packet, NAMES, { transportId: 'tnc', sentByUs: true })).toBeNull();
  }
});

test('an identity for one SSID goes before one for all of them', () => {
  const threading = (text: string) => threadingOf(parseCallsign(text)!, NAMES);
  expect(['Q0OWN', 'Q0OWN-5', 'Q0OWN-9', 'Q0ABC'].map(threading)).toEqual([null, 'merged', 'separate', null]);
});

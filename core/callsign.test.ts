/*
 * Pins down how callsigns are read, written and judged. The first tests cover parsing and
 * formatting together with the narrower rules for the air; the group at the end covers what a user
 * may enter as the station's own callsign, first as a named problem and then as the action that
 * follows from an edit.
 */
import { describe, expect, test } from 'vitest';
import { formatAddressee, formatCallsign, isAx25Address, parseCallsign, parseRfCallsign } from './callsign';
import {
  aprsIsCallsignProblem,
  looksLikeCallsign,
  stationCallsignCommit,
  stationCallsignProblem,
  stationCallsignProblemKey,
} from './station-callsign';

// The last column can differ from the input, because the SSID is kept as a number: "N0CALL-05" is
// written "N0CALL-5". A suffix with a letter stays in `call` and leaves the SSID at 0.
test.each([
  [' n0call-9* ', { call: 'N0CALL', ssid: 9, used: true }, 'N0CALL-9*'],
  ['N0CALL-0', { call: 'N0CALL', ssid: 0 }, 'N0CALL'],
  ['N0CALL-05', { call: 'N0CALL', ssid: 5 }, 'N0CALL-5'],
  ['N0CALL-99', { call: 'N0CALL', ssid: 99 }, 'N0CALL-99'],
  ['N0CALL-AB', { call: 'N0CALL-AB', ssid: 0 }, 'N0CALL-AB'],
  ['n0call-1a', { call: 'N0CALL-1A', ssid: 0 }, 'N0CALL-1A'],
  ['ABCDEFGHI', { call: 'ABCDEFGHI', ssid: 0 }, 'ABCDEFGHI'],
])('reads the callsign "%s"', (text, callsign, written) => {
  expect(parseCallsign(text)).toEqual(callsign);
  expect(formatCallsign(callsign, true)).toBe(written);
});

// The last text ends in "ß", whose upper case is "SS". It is refused only because characters are
// checked before the conversion; the other order would let it through as "DL1SS".
test.each([
  ...['', '*', '-1', 'N0CALL-', 'N0CALL-100', 'N0CALL-ABC', 'N0CALL-1-2', 'ABCDEFG-1', 'ABCDEFGHIJ', 'N0CALL**'],
  ...['N0 CALL', 'N0CALL/P', 'DL1\xdf'],
])('finds no callsign in "%s"', (text) => expect(parseCallsign(text)).toBeNull());

test('only an SSID up to 15 goes on the air', () => {
  expect(parseRfCallsign('N0CALL-15')).toEqual({ call: 'N0CALL', ssid: 15 });
  expect(parseRfCallsign('N0CALL-16')).toBeNull();
  expect(isAx25Address({ call: 'N0CALL', ssid: 15 })).toBe(true);
  // isAx25Address converts nothing, so small letters fail here although parseRfCallsign would
  // accept them as text.
  for (const [call, ssid] of [
    ['N0CALL', 16],
    ['n0call', 1],
    ['N0CALL-AB', 0],
    ['ABCDEFG', 0],
    ['N0CALL', 1.5],
  ] as const) {
    expect(isAx25Address({ call, ssid })).toBe(false);
  }
});

test('an addressee fills nine characters', () => {
  expect(formatAddressee('bln1')).toBe('BLN1     ');
  expect(formatAddressee('ABCDEFGHIJKL')).toBe('ABCDEFGHI');
});

describe('the callsign of the station', () => {
  // The last row shows that small letters, a trailing space and the highest SSID on the air are no
  // problem.
  test.each([
    ['  ', 'empty'],
    ['N0CALL/P', 'characters'],
    ['AB1CDE-16', 'ssid'],
    ['AB1CDE-', 'ssid'],
    ['AB1CDE-1-2', 'ssid'],
    ['ABCDEFG', 'length'],
    ['-1', 'length'],
    ['NOCALL0', 'length'],
    ['mycall-7', 'placeholder'],
    ['ab1cde-15 ', null],
  ])('"%s" has the problem %s', (text, problem) => expect(stationCallsignProblem(text)).toBe(problem));

  // The second argument is the callsign in force. "ab1cde " differs from it only in case and
  // space, so there is nothing to save.
  test('an edit is saved, taken back or refused', () => {
    expect(stationCallsignCommit(' ', 'AB1CDE')).toEqual({ action: 'revert' });
    expect(stationCallsignCommit('ab1cde ', 'AB1CDE')).toEqual({ action: 'none' });
    expect(stationCallsignCommit('N0CALL', 'AB1CDE')).toEqual({ action: 'refuse', problem: 'placeholder' });
    expect(stationCallsignCommit('ab1cde-7', 'AB1CDE')).toEqual({ action: 'save', callsign: 'AB1CDE-7' });
  });

  test('an empty field needs no explanation', () => {
    expect(stationCallsignProblemKey('empty')).toBeNull();
    expect(stationCallsignProblemKey(null)).toBeNull();
    expect(stationCallsignProblemKey('ssid')).toBe('onboarding.identity.problem.ssid');
  });

  test('APRS-IS takes every name but an empty one and a placeholder', () => {
    expect(['', 'NOCALL0-5', 'MY-STATION/1'].map(aprsIsCallsignProblem)).toEqual(['empty', 'placeholder', null]);
  });

  // A digit followed by letters isn't enough, as "ABCD1EF" shows, and "AB1" has no letters behind
  // its digit.
  test('an amateur callsign has a digit before its last letters', () => {
    expect(['N0CALL-5', 'DL1ABC', 'NOCALL', 'ABCD1EF', 'AB1'].map(looksLikeCallsign)).toEqual([
      true,
      true,
      false,
      false,
      false,
    ]);
  });
});

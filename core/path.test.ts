/*
 * Pins down how the hops of a path are classed, which of them name stations, which words keep a
 * packet off the internet, and how packets repeated by the ISS are recognised and summed up. Some
 * checks take the path as text, others a frame that `frameOf` parses from a whole line.
 */
import { expect, test } from 'vitest';
import { frameViaIss, isIssHop, isIssPath, summarizeIssHeard, viaIss } from './iss';
import { frameBlocksInternet, hopIsStation, pathBlocksInternet, pathHops } from './path';
import { parseTnc2 } from './tnc2';

/**
 * Throws on a bad test line, so the parser's own message shows up instead of a misleading
 * mismatch.
 */
function frameOf(line: string) {
  const result = parseTnc2(line);
  if (!result.ok) throw new Error(result.error);
  return result.value.frame;
}

// The last "*" before the internet part marks the hops up to it as used, starred or not. An alias
// right behind a used station is consumed; in the fifth row WIDE2 follows a consumed hop and so
// stays used.
test.each([
  ['', []],
  ['WIDE1-1*,WIDE2-1', ['WIDE1-1 used*', 'WIDE2-1 unused']],
  ['WIDE1-1,WIDE2-1*', ['WIDE1-1 used', 'WIDE2-1 used*']],
  ['N0CALL-1,WIDE1*,WIDE2-1', ['N0CALL-1 used', 'WIDE1 consumed', 'WIDE2-1 unused']],
  ['N0CALL-1*,wide1*,WIDE2*', ['N0CALL-1 used*', 'wide1 consumed', 'WIDE2 used*']],
  ['WIDE2-2,qAR,IGATE', ['WIDE2-2 unused', 'qAR internet', 'IGATE internet']],
  ['TCPIP*,qAC,SERVER', ['TCPIP internet', 'qAC internet', 'SERVER internet']],
  ['WIDE1-1*,dmr', ['WIDE1-1 internet', 'dmr internet']],
])('the hops of "%s"', (path, hops) => {
  expect(pathHops(path).map(({ name, kind, explicit }) => `${name} ${kind}${explicit ? '*' : ''}`)).toEqual(hops);
});

test('a hop names a station unless it is an alias or a mark of the internet', () => {
  const stations = (path: string) =>
    pathHops(path)
      .filter(hopIsStation)
      .map((hop) => hop.name);
  expect(stations('DIGI-1,WIDE1*,wide2*,qAR,IGATE')).toEqual(['DIGI-1', 'IGATE']);
  // The "*" on TCPIP belongs to the internet part and doesn't make DIGI-1 used.
  expect(stations('DIGI-1,TCPIP*')).toEqual([]);
});

test('two words keep a packet off the internet', () => {
  expect(pathBlocksInternet(['WIDE1-1', ' nogate '])).toBe(true);
  expect(pathBlocksInternet(['RFONLY-3'])).toBe(true);
  expect(pathBlocksInternet(['WIDE1-1', 'NOGATEX'])).toBe(false);
  expect(frameBlocksInternet(frameOf('N0CALL>APRS,WIDE1-1,RFONLY:x'))).toBe(true);
});

// NA1SS still counts with a starred alias behind it, but ARISS needs its own "*" and no later one.
test.each([
  ['RS0ISS*', true],
  ['NA1SS,WIDE2-1*', true],
  ['ARISS*', true],
  ['ARISS,WIDE2-1*', false],
  ['ARISS*,N0CALL-2*', false],
  ['ARISS', false],
  ['WIDE1-1*', false],
])('the ISS repeated %s: %s', (path, expected) => {
  expect(viaIss(path)).toBe(expected);
  expect(frameViaIss(frameOf(`N0CALL>APRS,${path}:x`))).toBe(expected);
});

test('the ISS is known by its calls', () => {
  expect(frameViaIss(frameOf('RS0ISS>APRS:x'))).toBe(true);
  expect(isIssHop('rs0iss-4')).toBe(true);
  expect(isIssPath(['ARISS*', 'WIDE2-1'])).toBe(true);
  expect(isIssPath(['WIDE2-1', 'ARISS'])).toBe(false);
  expect(isIssPath([])).toBe(false);
});

test('the stations heard through the ISS, the newest first', () => {
  const heard = (source: string, receivedAt: number, path = 'RS0ISS*') => ({ source, path, receivedAt });
  const packets = [
    heard('one', 5),
    heard('n0call-9', 3),
    heard('N0CALL-9', 5),
    heard('', 9),
    heard('TWO', 9, 'WIDE1-1*'),
  ];
  // The packet without a source and the one by way of WIDE1-1 drop out. The two spellings of
  // N0CALL-9 merge, and they are "mine" although the given call has no suffix.
  expect(summarizeIssHeard(packets, ' n0call')).toEqual([
    { callsign: 'ONE', packets: 1, firstAt: 5, lastAt: 5, mine: false },
    { callsign: 'N0CALL-9', packets: 2, firstAt: 3, lastAt: 5, mine: true },
  ]);
});

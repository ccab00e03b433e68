/*
 * Checks how a text line splits into a frame and its internet routing, and which error each
 * malformed line gets. Parsed frames are compared field by field, and one is formatted again to
 * show what survives.
 */
import { expect, test } from 'vitest';
import { formatTnc2, parseTnc2 } from './tnc2';

test('what the internet added to a path is kept apart from it', () => {
  // "N0 CALL" is no valid address and is dropped without failing the line. The star on WIDE2-1
  // marks WIDE1-1 as used too, while the one on IGATE is only stripped.
  const line = 'N0CALL>APRS,WIDE1-1,WIDE2-1*,N0 CALL,qAR,IGATE*:a>b:c';
  const result = parseTnc2(`${line}\r\n`);
  expect(result).toEqual({
    ok: true,
    value: {
      frame: {
        source: { call: 'N0CALL', ssid: 0 },
        destination: { call: 'APRS', ssid: 0 },
        path: [
          { call: 'WIDE1', ssid: 1, used: true },
          { call: 'WIDE2', ssid: 1, used: true },
        ],
        payload: 'a>b:c',
        raw: line,
      },
      routing: { qConstruct: 'qAR', igate: 'IGATE' },
    },
  });
  expect(result.ok && formatTnc2(result.value.frame)).toBe('N0CALL>APRS,WIDE1-1*,WIDE2-1*:a>b:c');
});

// A later q construct replaces an earlier one, but without a gate behind it the earlier gate
// stays. The match is case-sensitive, so "QAR" is an ordinary hop.
test.each([
  ['N0CALL>APRS,qAR:x', [], { qConstruct: 'qAR' }],
  ['N0CALL>APRS,QAR:x', ['QAR'], {}],
  ['N0CALL>APRS,qAR,ONE,qAO,TWO,HOP:x', ['HOP'], { qConstruct: 'qAO', igate: 'TWO' }],
  ['N0CALL>APRS,qAR,ONE,qAO:x', [], { qConstruct: 'qAO', igate: 'ONE' }],
])('the path of %s', (line, path, routing) => {
  const result = parseTnc2(line);
  expect(result.ok && result.value.frame.path.map((hop) => hop.call)).toEqual(path);
  expect(result.ok && result.value.routing).toEqual(routing);
});

test('a carriage return alone belongs to the payload', () => {
  const result = parseTnc2('N0CALL>APRS:x\r');
  expect(result.ok && result.value.frame.payload).toBe('x\r');
});

// In "N0CALL:x>y" the colon is searched for only behind the ">", so the one before it doesn't
// count.
test.each([
  ['\r\n', 'empty line'],
  ['# server 4.3', 'APRS-IS server comment, not a frame'],
  ['N0CALL:x', 'missing source/destination separator ">"'],
  ['>APRS:x', 'missing source/destination separator ">"'],
  ['N0CALL:x>y', 'missing payload separator ":"'],
  ['N0 CALL>APRS:x', 'unparseable source address "N0 CALL"'],
  ['N0CALL>,WIDE1-1:x', 'missing destination address'],
  ['N0CALL>AP/RS:x', 'unparseable destination address "AP/RS"'],
])('"%s" is no frame', (line, error) => {
  expect(parseTnc2(line)).toEqual({ ok: false, error, raw: line.trim() });
});

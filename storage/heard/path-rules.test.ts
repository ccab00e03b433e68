/*
 * Runs each path string through the entry-based helpers and through the whole-path function, so
 * that both views of one path are held against each other.
 */
import { expect, test } from 'vitest';
import { entriesOfPath, namedRepeater, repeatedOnAir, repeatersOfPath } from './path-rules';

// Names differ in case on purpose: namedRepeater returns Q0dig-1 as written, repeatersOfPath
// returns it in capitals.
test.each<[path: string, repeated: boolean, named: string | null, repeaters: (string | null)[] | null]>([
  ['', false, null, []],
  ['WIDE1-1,WIDE2-1', false, null, []],
  ['Q0dig-1*,WIDE2-1', true, 'Q0dig-1', ['Q0DIG-1']],
  ['Q0A,Q0B,WIDE2*,WIDE3-3', true, 'Q0A', ['Q0A', 'Q0B', null]],
  ['WIDE1-1*,Q0B*', true, null, [null, 'Q0B']],
  ['WIDEX*', true, 'WIDEX', ['WIDEX']],
  ['Q0A*,TCPIP*', false, null, null],
  ['RFONLY,Q0A*', false, null, []],
  ['Q0A*,NOGATE,Q0B*', true, 'Q0A', ['Q0A']],
])('path "%s"', (path, repeated, named, repeaters) => {
  const entries = entriesOfPath(path);
  expect([repeatedOnAir(entries), namedRepeater(entries)]).toEqual([repeated, named]);
  expect(repeatersOfPath(path)).toEqual(repeaters);
});

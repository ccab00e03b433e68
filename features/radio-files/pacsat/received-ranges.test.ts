/*
 * Checks RangeSet and splitHoles against answers worked out in a plainer way. The first test makes
 * the same random changes to a RangeSet and to an array with one boolean per byte, then compares
 * what both say after each step; stretches turns the array into spans for that. The other two
 * tests use fixed numbers at the edges where a span is cut.
 */
import { expect, test } from 'vitest';
import { RangeSet, splitHoles } from './received-ranges';

const SIZE = 40;

test('holds the same bytes as a table with a mark for each', () => {
  // One more than SIZE, so a start can be 40, right behind the last byte, where the length becomes
  // 0.
  const random = randomBelow(SIZE + 1);
  const ranges = new RangeSet();
  const marks = new Array<boolean>(SIZE).fill(false);
  const other = RangeSet.of([
    { offset: 3, length: 9 },
    { offset: 20, length: 15 },
  ]);
  for (let step = 0; step < 1000; step++) {
    const start = random();
    const length = Math.min(random() % 9, SIZE - start);
    const adds = step % 2 === 0;
    if (adds) ranges.add(start, length);
    else ranges.remove(start, length);
    marks.fill(adds, start, start + length);

    const spans = stretches(marks, true);
    expect(ranges.toArray()).toEqual(spans);
    expect(ranges.gaps(SIZE)).toEqual(stretches(marks, false));
    // A limit of 17 may fall inside a range or a gap, so this also checks that the last gap is cut
    // there.
    expect(ranges.gaps(17)).toEqual(stretches(marks.slice(0, 17), false));
    expect([ranges.size, ranges.isEmpty]).toEqual([marks.filter(Boolean).length, spans.length === 0]);
    const stretch = marks.slice(start, start + length);
    // An empty stretch is left out because the two sides differ on it: every is true for an empty
    // array, while covers needs a range that reaches the offset.
    if (length > 0) {
      expect(ranges.covers(start, length)).toBe(stretch.every(Boolean));
      expect(ranges.touches(start, length)).toBe(stretch.some(Boolean));
    }
    const common = marks.map((mark, at) => mark && other.covers(at, 1));
    expect(ranges.intersect(other).toArray()).toEqual(stretches(common, true));
  }
});

test('gives its bytes away from the beginning, in pieces of the size asked for', () => {
  const ranges = RangeSet.of([
    { offset: 10, length: 250 },
    { offset: 300, length: 5 },
  ]);
  // The second piece has only 10 bytes, since a piece never runs across the gap from 260 to 300.
  const pieces = Array.from({ length: 4 }, () => ranges.takeFirst(240));
  expect(pieces).toEqual([{ offset: 10, length: 240 }, { offset: 250, length: 10 }, { offset: 300, length: 5 }, null]);
});

test('cuts a hole that a request cannot name in one', () => {
  // 131,071 is twice 65,535 and one more, which leaves a last piece of a single byte.
  const holes = splitHoles([{ offset: 7, length: 131_071 }]);
  expect(holes).toEqual([
    { offset: 7, length: 65_535 },
    { offset: 65_542, length: 65_535 },
    { offset: 131_077, length: 1 },
  ]);
});

function stretches(marks: readonly boolean[], wanted: boolean): { offset: number; length: number }[] {
  const found: { offset: number; length: number }[] = [];
  marks.forEach((mark, at) => {
    if (mark !== wanted) return;
    const last = found.at(-1);
    // Extending the last span while marks adjoin gives the longest possible runs, the form in
    // which RangeSet keeps its ranges.
    if (last && last.offset + last.length === at) last.length++;
    else found.push({ offset: at, length: 1 });
  });
  return found;
}

function randomBelow(limit: number): () => number {
  // The fixed start makes each run repeat the same steps, so a failure can be reproduced.
  let state = 1;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    // The low bits of such a generator repeat after few steps, so eight are dropped. With a limit
    // of 41 the first result is 28.
    return (state >>> 8) % limit;
  };
}

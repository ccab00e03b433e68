/*
 * Checks that a change computed between two states, once applied to the first, yields the second,
 * and that it stays small when few rows differ. The small changes depend on `keepUnchanged`, which
 * puts previous objects back where fresh ones are equal, so its own rules are tested here as well.
 */
import { expect, test } from 'vitest';
import { keepUnchanged } from '../foundation/state/keep-unchanged';
import { applyChange, changeBetween } from './changes';

const row = (id: number, at = 0) => ({ id, at, tags: ['x'] });

test('a change leads from any list to any other', () => {
  // A fixed seed repeats the same edits on every run, so a failing round can be reproduced.
  let seed = 7;
  const random = (below: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  let before = { rows: Array.from({ length: 30 }, (_, i) => row(i)), filter: 'all' as string | undefined };
  for (let round = 0; round < 500; round++) {
    const rows = [...before.rows];
    for (let edit = random(6); edit > 0; edit--) {
      // `moved` is the first of up to two removed rows, or undefined. On an empty list `random(0)`
      // is NaN, which `splice` takes as 0.
      const [moved] = rows.splice(random(rows.length), random(3));
      rows.splice(random(rows.length + 1), 0, random(2) && moved ? moved : row(random(40), round));
    }
    const after = random(5) ? { rows, filter: 'all' } : { rows };
    // The change passes through JSON, so it must hold nothing that text would lose.
    const change = JSON.parse(JSON.stringify(changeBetween(before, after)));
    expect(applyChange(before, change)).toEqual(after);
    before = after as typeof before;
  }
});

test('only the rows that changed are sent, also when they move to the top', () => {
  const before = Array.from({ length: 1000 }, (_, i) => row(i));
  // The other rows are fresh but equal copies, as if read anew.
  const read = [row(500, 1), ...before.filter(({ id }) => id !== 500).map((old) => ({ ...old, tags: ['x'] }))];
  const after = keepUnchanged(before, read);
  // Ranges count in the old list: 0 to 499, then 501 to 999, which leaves out row 500.
  expect(changeBetween(before, after)).toEqual({
    rows: [{ added: [row(500, 1)] }, { from: 0, count: 500 }, { from: 501, count: 499 }],
  });
});

test.each([
  ['the same member', { a: 1 }, { a: 1 }, true],
  ['one member less', { a: 1, b: undefined }, { a: 1 }, false],
  ['another member in its place', { a: undefined }, { b: undefined }, false],
  ['equal maps and sets', new Map([['a', new Set([1])]]), new Map([['a', new Set([1])]]), true],
  ['a set with another member', new Set([1]), new Set([2]), false],
  ['one row less', [row(1), row(2)], [row(1)], false],
  ['rows that have changed places', [row(1), row(2)], [row(2), row(1)], false],
  ['not a number', Number.NaN, Number.NaN, true],
])('a state is kept when nothing in it has changed: %s', (_, previous, next, kept) => {
  // NaN is not `===` itself, so `Object.is` covers that case.
  expect(keepUnchanged<unknown>(previous, next) === previous || Object.is(previous, next)).toBe(kept);
  expect(keepUnchanged<unknown>(previous, next)).toEqual(next);
});

/*
 * Checks which parts get drawn for each pair of own and target square, the shape of the path
 * between two places, and what a tap or an empty map gives.
 */
import { expect, test } from 'vitest';
import { hereAt, resolveGridTarget } from './grid-target';
import { drawnFor, pathBetween, pickAt, viewOf } from './square-drawing';

/**
 * Only whether `own` is null matters here: the position is fixed and lies in JO40hc, so the text
 * merely names the case.
 */
const partsOf = (own: string | null, target: string | null) => {
  const lookup = resolveGridTarget(target ?? '', []);
  const here = own === null ? null : hereAt({ latitude: 50.1, longitude: 8.6 });
  return drawnFor(here, lookup.kind === 'target' ? lookup.target : null).features.map(({ properties }) =>
    [properties.part, properties.whose].filter(Boolean).join(' '),
  );
};

// JO40 contains JO40hc but is another square, so both cells are drawn; for the same square the
// second cell is left out.
test.each<[own: string | null, target: string | null, parts: string[]]>([
  ['JO40hc', null, ['cell own', 'cellName own', 'dot own']],
  [null, 'JN58', ['cell target', 'cellName target', 'ring target']],
  ['JO40hc', 'JO40HC', ['cell own', 'cellName own', 'dot own', 'ring target', 'path']],
  ['JO40hc', 'JO40', ['cell own', 'cellName own', 'dot own', 'cell target', 'cellName target', 'ring target', 'path']],
])('from %s to %s', (own, target, parts) => expect(partsOf(own, target)).toEqual(parts));

test('the way between two places bends towards the pole, a point for each degree, and on past the date line', () => {
  const path = pathBetween({ latitude: 50, longitude: 170 }, { latitude: 50, longitude: -170 });
  // The arc is about 12.8° long, which makes 13 steps and 14 points; -170 is written as 190 to go
  // on from 170.
  expect([path.length, path.at(-1)]).toEqual([14, [190, 50]]);
  expect(path[6]![1]).toBeGreaterThan(50);
  const here = { latitude: 10, longitude: 20 };
  expect(pathBetween(here, here)).toHaveLength(2);
  // Opposite points have no single shortest way, so only the two ends remain.
  expect(pathBetween(here, { latitude: -10, longitude: -160 })).toHaveLength(2);
});

test('a tap picks a square of the size that the map shows; without any place it shows the world', () => {
  expect([2, 4, 6].map((precision) => pickAt([8.6, 50.1], precision as 2))).toEqual(['JO40', 'JO40', 'JO40hc']);
  expect(viewOf([], { width: 1024, height: 600 })).toEqual({ center: [0, 20], zoom: 1 });
});

/*
 * Checks `featureChanges` on small collections of points: what it removes, what it adds, and when
 * it answers null.
 */
import { expect, test } from 'vitest';
import type { Feature } from './api';
import { featureChanges } from './feature-changes';

function at(longitude: number, id?: string): Feature {
  return {
    type: 'Feature',
    ...(id && { id }),
    properties: {},
    geometry: { type: 'Point', coordinates: [longitude, 0] },
  };
}

function changes(before: readonly Feature[], after: readonly Feature[]) {
  return featureChanges(
    { type: 'FeatureCollection', features: before },
    { type: 'FeatureCollection', features: after },
  );
}

test('only what differs is handed to the map', () => {
  const before = [at(1, 'stays'), at(2, 'moves'), at(3, 'goes')];
  const after = [at(4, 'comes'), at(1, 'stays'), at(5, 'moves')];
  // 'stays' is a separate object in each list and at another index, so it has to be matched by id
  // and compared by value.
  expect(changes(before, after)).toEqual({ remove: ['goes'], add: [after[0], after[2]] });
  expect(changes([], after)).toEqual({ remove: [], add: after });
  // One feature without an id, on either side, is enough.
  expect(changes([at(1)], after)).toBeNull();
  expect(changes(before, [at(1)])).toBeNull();
});

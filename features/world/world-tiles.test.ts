/*
 * Checks how the map's world view is cut into tiles: which tile owns a place on an edge, which
 * wider tile can stand in for a closer one, and which tiles a view asks for. The expectations are
 * whole addresses or ids, so a change in rounding, wrapping or order shows at once.
 */
import { expect, test } from 'vitest';
import type { WorldPoint } from '../../storage';
import { ancestorsOf, standInFrom, tileBounds, tileId, tilesForView } from './world-tiles';

const SIZE = { width: 512, height: 512 };

test('every place lies in one tile of a level, the poles included', () => {
  expect(tileBounds({ z: 3, x: 0, y: 0 })).toMatchObject({ west: -180, north: 90 });
  expect(tileBounds({ z: 3, x: 7, y: 7 })).toMatchObject({ east: 180, south: -90 });
  expect(ancestorsOf({ z: 6, x: 37, y: 22 })).toEqual([{ z: 3, x: 4, y: 2 }]);
  expect(ancestorsOf({ z: 3, x: 4, y: 2 })).toEqual([]);

  const { east, south } = tileBounds({ z: 6, x: 37, y: 22 });
  const wide = { z: 3, x: 4, y: 2, fetchedAt: 5, etag: 'W', clusters: [] };
  // The corner lies on the east and south edges of 6/37/22. West and north edges are inclusive and
  // the other two exclusive, so only 6/38/23 keeps the point.
  const corner = { id: 'Q1', latitude: south, longitude: east } as WorldPoint;
  const cut = (x: number, y: number) => standInFrom({ z: 6, x, y }, { ...wide, points: [corner] }).points.length;
  expect([cut(37, 22), cut(38, 22), cut(37, 23), cut(38, 23)]).toEqual([0, 0, 0, 1]);
});

test('a view asks for the tiles around it, the nearest first, across the date line', () => {
  // Longitude 179.9 falls at column 63.98 of 64, so the next nearest column is 64, which wraps to
  // 0.
  const ids = tilesForView({ center: [179.9, 10], zoom: 6, ...SIZE }).map(tileId);
  expect(ids.slice(0, 2).sort()).toEqual(['6/0/30', '6/63/30']);
  expect(ids).toHaveLength(9);
  expect(tilesForView({ center: [0, 0], zoom: 5.99, ...SIZE })[0]?.z).toBe(3);
});

test('a view that shows the world several times asks for the middle of it', () => {
  const tiles = tilesForView({ center: [10, 50], zoom: 0, width: 1400, height: 800 });
  expect(tileId(tiles[0]!)).toBe('3/4/2');
  expect([tiles.length, new Set(tiles.map(tileId)).size]).toEqual([36, 36]);
});

/*
 * Checks which squares a map view names and which lines it gets. Cases that use gridAt turn a
 * camera over a fixed map size into bounds, the bounds into features, and those into plain names
 * and lines to compare.
 */
import { expect, test } from 'vitest';
import { graticuleFor, viewBoundsOf } from './graticule';

const SIZE = { width: 800, height: 600 };

/** A map of 800 by 600 points. */
function gridAt(center: readonly [number, number], zoom: number, named: readonly string[] = []) {
  const bounds = viewBoundsOf({ center, zoom, bearing: 0 }, SIZE);
  const { precision, features } = graticuleFor(bounds, zoom, { named, width: SIZE.width });
  const names = features.flatMap(({ properties }) => (properties.part === 'gridName' ? String(properties.label) : []));
  const [lines] = features;
  // The lines come first among the features. A view too small for a grid has no features, which
  // gives an empty list here.
  return { precision, names, lines: lines?.geometry.type === 'MultiLineString' ? lines.geometry.coordinates : [] };
}

test.each<[zoom: number, precision: number, name: string]>([
  [4.49, 2, 'JO'],
  [4.5, 4, 'JO40'],
  [9.49, 4, 'JO40'],
  [9.5, 6, 'JO40fe'],
])('at zoom %d, names have %d characters', (zoom, precision, name) => {
  const grid = gridAt([8.5, 50.2], zoom);
  expect(grid.precision).toBe(precision);
  expect(grid.names).toContain(name);
});

test('a view of very many squares shows coarser ones, and one of the whole world each once', () => {
  // At six characters these 8° by 5° would be 96 columns by 120 rows, so four characters are used,
  // with 4 by 5 squares.
  const wide = graticuleFor({ west: 0, east: 8, south: 45, north: 50 }, 10);
  expect(wide.precision).toBe(4);
  const world = gridAt([0, 0], 0.5);
  expect(new Set(world.names).size).toBe(world.names.length);
  // A meridian keeps its longitude from end to end. There are 360 / 20 = 18, as 180° W and 180° E
  // are one line.
  expect(world.lines.filter(([from, to]) => from![0] === to![0])).toHaveLength(18);
  expect(gridAt([0, 0], -1).names).toEqual([]);
});

test('the grid goes on across the date line', () => {
  const { names, lines } = gridAt([180, 5], 5);
  expect(names).toEqual(expect.arrayContaining(['RJ95', 'AJ05']));
  const longitudes = lines.flat().map(([longitude]) => longitude);
  expect([Math.min(...longitudes), Math.max(...longitudes)]).toEqual([-180, 180]);
});

test('a square that the map names by itself has no second name, until that name is out of view', () => {
  expect(gridAt([9, 50.5], 7, ['jo40']).names).not.toContain('JO40');
  // The square's upper edge, where its own name stands, lies above the view.
  expect(gridAt([9, 50.2], 9.2, ['JO40']).names).toContain('JO40');
});

test('a map that lies on its side shows as much as one that is that high', () => {
  // The sides come out only nearly exact, since the cosine of 90° isn't quite zero in floating
  // point.
  const turned = viewBoundsOf({ center: [0, 0], zoom: 0, bearing: 90 }, { width: 100, height: 200 });
  expect(turned.east - turned.west).toBeCloseTo((200 / 512) * 360);
});

/*
 * Checks how points, clusters and dots become map features, and how the layers fade. The builders
 * are plain functions, so each case passes its data in and compares the features that come out.
 */
import { expect, test } from 'vitest';
import { buildWorldDotFeatures, buildWorldFeatures } from './world-features';
import { worldDotLayers, worldLayers } from './world-layers';

const DATA = { points: [], dots: [], moreDots: [], clusters: [], dimmed: false };

test('a symbol is drawn by its pictures, and one without any as a plain mark', () => {
  const points = ['/-', '\\-', '3-', '- ', null].map((symbol, index) => {
    return { id: `;Q${index}`, latitude: 50 + index, longitude: 8, symbol, reportedAt: 0, object: true };
  });
  const { geojson, needed } = buildWorldFeatures({ ...DATA, points });
  expect(
    geojson.features.map(({ properties: { label, icon, overlay, plain } }) => [label, icon, overlay, plain]),
  ).toEqual([
    ['Q0', 'p12', undefined, undefined],
    ['Q1', 'a12', undefined, undefined],
    ['Q2', 'a12', 'o18', undefined],
    ['Q3', undefined, undefined, 'yes'],
    ['Q4', undefined, undefined, 'yes'],
  ]);
  // Each picture is listed once and in sorted order, although Q1 and Q2 both use a12.
  expect(needed).toEqual(['a12', 'o18', 'p12']);
  // The map is told of a change only when there is one.
  expect(buildWorldFeatures(DATA)).toBe(buildWorldFeatures(null));
});

// Above 999 the count is rounded to tenths of a thousand: 1050 / 100 is 10.5, which rounds to 11
// and gives 1.1k.
test.each([
  [999, '999'],
  [1000, '1k'],
  [1050, '1.1k'],
  [12_345, '12.3k'],
])('%d stations are labelled %s', (count, label) => {
  const { geojson } = buildWorldFeatures({ ...DATA, clusters: [{ latitude: 50, longitude: 8, count }] });
  expect(geojson.features[0]?.properties.label).toBe(label);
});

test('dots that look the same are one feature; without an answer from the server all is faded', () => {
  // Four decimals are kept, so 50.123456 becomes 50.1235. The two dots of kind 1 share a feature
  // and the one of kind 2 gets its own.
  const dot = { latitude: 50.123456, longitude: 8, kind: 1, age: 0 } as const;
  const { features } = buildWorldDotFeatures([dot, { ...dot, kind: 2 }, dot]);
  expect(features.map(({ geometry }) => geometry.coordinates)).toEqual([
    [
      [8, 50.1235],
      [8, 50.1235],
    ],
    [[8, 50.1235]],
  ]);
  const colors = { text: '#fff', mapHalo: '#000', neutral400: '#888' };
  const opacities = (dimmed: boolean) =>
    [...worldDotLayers('dark', colors, dimmed), ...worldLayers('dark', colors, dimmed)].map(
      ({ paint = {} }) => paint['circle-opacity'] ?? paint['icon-opacity'] ?? paint['text-opacity'],
    );
  // An opacity is a number or an expression. In an expression only the parts at 3, 5 and 6 are
  // expected to shrink; the others must stay as they are.
  const faded = (opacity: unknown): unknown =>
    Array.isArray(opacity)
      ? opacity.map((part, index) => ([3, 5, 6].includes(index) ? part * 0.45 : part))
      : Number(opacity) * 0.45;
  expect(opacities(true)).toEqual(opacities(false).map(faded));
});

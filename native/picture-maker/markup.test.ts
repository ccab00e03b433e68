/*
 * Checks the arithmetic behind a picture's markup and crop: finding the item under a touch,
 * scaling, fitting words, choosing outlines, undoing steps and keeping a photo in its frame.
 * Markup positions are shares of the picture's width and height, while the crop cases use a frame
 * of 320 by 256 pixels.
 */
import { expect, test } from 'vitest';
import { boxFrom, itemAt, scaled } from '../../features/sstv/editor/markup-edits';
import { commit, redo, startHistory, undo } from '../../features/sstv/editor/markup-history';
import { clampCrop, DEFAULT_CROP, placeIn, type SstvCrop } from './crop';
import { defaultMarkup, type MarkupText, resolveMarkup, type SstvMarkupItem } from './markup';
import { outlineFor } from './markup-shapes';

/** Of a mode with 320 by 256 pixels. */
const ASPECT = 1.25;

const CQ: MarkupText = {
  kind: 'text',
  id: 'cq',
  text: 'CQ',
  x: 0.1,
  y: 0.5,
  size: 0.11,
  colour: '#FFFFFF',
  align: 'left',
};
const DOT: SstvMarkupItem = { kind: 'pen', id: 'dot', points: [0.5, 0.5], width: 0.025, colour: '#FF2D2D' };
const LINE: SstvMarkupItem = { ...DOT, id: 'line', points: [0.5, 0.5, 0.5, 0.9] };
const BOX: SstvMarkupItem = { kind: 'box', id: 'box', x: 0.05, y: 0.3, w: 0.2, h: 0.3, colour: '#000000' };

// Sideways distances count 1.25 times in units of the height: the touch at 0.54 is 0.04 × 1.25 =
// 0.05 away from the dot and finds it, the one at 0.55 is 0.0625 away and doesn't.
test.each<[string, readonly SstvMarkupItem[], number, number, string | undefined]>([
  ['a text somewhat beside it', [CQ], 0.085, 0.39, 'cq'],
  ['a text not further away', [CQ], 0.083, 0.5, undefined],
  ['a dot by its distance, in which the picture is wider than high', [DOT], 0.54, 0.5, 'dot'],
  ['a dot not further away', [DOT], 0.55, 0.5, undefined],
  ['a line anywhere along it', [LINE], 0.53, 0.7, 'line'],
  ['a line not beyond its end', [LINE], 0.5, 0.96, undefined],
  ['a box only inside', [BOX], 0.04, 0.4, undefined],
  ['what lies on top', [BOX, CQ], 0.15, 0.45, 'cq'],
  ['what lies on top, whichever that is', [CQ, BOX], 0.15, 0.45, 'box'],
])('a touch finds %s', (_, items, x, y, found) => {
  expect(itemAt(items, { x, y }, ASPECT)?.id).toBe(found);
});

test('items are made larger and smaller within limits, boxes and strokes about their middle', () => {
  // 0.11 × 10 would be 1.1 and stops at 0.8; a tenth of it would be 0.011 and stops at 0.045.
  expect(scaled(CQ, 10)).toMatchObject({ size: 0.8, autoSize: false, x: 0.1, y: 0.5 });
  expect(scaled(CQ, 0.1)).toMatchObject({ size: 0.045 });
  // The sides would shrink to 0.01 but stop at 0.02; about the middle at 0.25 that puts the corner
  // at 0.24.
  const box = scaled({ ...BOX, x: 0.2, y: 0.2, w: 0.1, h: 0.1 }, 0.1);
  expect(box).toMatchObject({ x: expect.closeTo(0.24), y: expect.closeTo(0.24), w: 0.02, h: 0.02 });
  expect(scaled(LINE, 0.5)).toMatchObject({
    width: 0.0125,
    points: [0.5, expect.closeTo(0.6), 0.5, expect.closeTo(0.8)],
  });
  // Dragged straight up: the upper end becomes y, and a width of nothing becomes 0.01.
  expect(boxFrom('new', { x: 0.6, y: 0.7 }, { x: 0.6, y: 0.3 }, '#000000')).toMatchObject({
    x: 0.6,
    y: 0.3,
    w: 0.01,
    h: expect.closeTo(0.4),
  });
});

test('the words of a picture fit on it, however long they are', () => {
  const sizes = (line: string, aspect: number, isCard: boolean) =>
    resolveMarkup(defaultMarkup(isCard, aspect, ''), { callsign: ' ', line }, aspect).map(
      (item) => (item as MarkupText).size,
    );
  expect(sizes('x'.repeat(40), ASPECT, false)).toEqual([expect.closeTo(0.0479, 4)]);
  expect(sizes(` ${'x'.repeat(8)} `, ASPECT, false)).toEqual([0.075]);
  expect(sizes('x'.repeat(8), 4 / 3, true)).toEqual([0.09]);
});

test('letters are outlined so that they can be read on any picture', () => {
  // The red is the close case: 0.299 × 255 + 0.587 × 45 + 0.114 × 45 is about 108, above the limit
  // of 96, hence black.
  expect(['#FFFFFF', '#FF2D2D', '#00E5FF', '#000000'].map(outlineFor)).toEqual([
    '#000000',
    '#000000',
    '#000000',
    '#FFFFFF',
  ]);
});

test('fifty steps can be undone and done again, until another one is made', () => {
  // Each list is an array of its own, so that toBe can tell the equally empty steps apart.
  const lists = Array.from({ length: 61 }, () => [] as const);
  let history = lists.slice(1).reduce(commit, startHistory(lists[0]!));
  // Ten more undos than are kept: from step 60 they stop at step 10, and two redos lead to 12.
  for (let i = 0; i < 60; i++) history = undo(history);
  expect(history.present).toBe(lists[10]);
  history = redo(redo(history));
  expect(history.present).toBe(lists[12]);
  expect(commit(history, []).future).toEqual([]);
});

test.each<[string, [number, number], SstvCrop, SstvCrop]>([
  [
    'a photo wider than the picture shows no band at its side',
    [4000, 3000],
    { zoom: 1, centreX: 0, centreY: 0 },
    { zoom: 1, centreX: 0.46875, centreY: 0.5 },
  ],
  [
    'a photo is never smaller than the picture on both axes',
    [3000, 4000],
    { zoom: 0.1, centreX: 0, centreY: 0 },
    { zoom: 0.6, centreX: 0.5, centreY: 0.5 },
  ],
  [
    'a photo is enlarged four times at most',
    [3000, 4000],
    { zoom: 9, centreX: 0, centreY: 1 },
    { zoom: 4, centreX: 0.125, centreY: 0.925 },
  ],
])('%s', (_, [width, height], asked, { zoom, centreX, centreY }) => {
  // In the first case the photo is scaled by 256 / 3000 to a width of 341.33, so its centre can't
  // go below 320 / (2 × 341.33) = 0.46875.
  const crop = clampCrop(asked, { width: 320, height: 256 }, { width, height });
  expect(crop).toEqual({
    zoom: expect.closeTo(zoom),
    centreX: expect.closeTo(centreX),
    centreY: expect.closeTo(centreY),
  });
});

test('a photo fills the picture at first, with what is too much cut off on both sides', () => {
  // The width decides: 320 / 3000 makes the photo 426.67 high, and half of the surplus of 170.67
  // lies above the frame.
  const placed = placeIn(DEFAULT_CROP, { width: 320, height: 256 }, { width: 3000, height: 4000 });
  expect(placed).toEqual({ width: 320, height: expect.closeTo(426.67), left: 0, top: expect.closeTo(-85.33) });
});

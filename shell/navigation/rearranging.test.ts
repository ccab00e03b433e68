import { expect, test } from 'vitest';
import type { NavOrder } from '../../config/nav-order';
import { insertPreview, mergeVisibleOrder } from './arranging';
import { PlaceDrag } from './place-drag';

const SHOWN: NavOrder = ['messages', 'map', 'stations', 'services'];

/** Four tiles of 50 by 60 in a row. */
function drawer(): PlaceDrag {
  const drag = new PlaceDrag(SHOWN, 'exchange');
  for (const at of SHOWN.keys()) drag.slotLaidOut(at, { x: at * 50, y: 0, width: 50, height: 60 });
  return drag;
}

test('a dragged tile exchanges places with the one under the finger, and with no other', () => {
  const drag = drawer();
  const shows = () => drag.arrangement.get().order;
  drag.pickUp('messages', { x: 25, y: 30 });
  drag.move({ x: 100, y: 0 });
  expect(shows()).toEqual(['stations', 'map', 'messages', 'services']);
  expect(drag.offsetOf('stations')).toEqual({ x: -100, y: 0 });

  drag.move({ x: 150, y: 0 });
  expect(shows()).toEqual(['services', 'map', 'stations', 'messages']);
  drag.move({ x: 150, y: 90 });
  expect(shows()).toEqual(['services', 'map', 'stations', 'messages']);
  // Another window may rearrange them meanwhile; what the hand holds comes first.
  drag.show(SHOWN);
  expect(drag.drop()).toEqual(['services', 'map', 'stations', 'messages']);
});

test('a tile that is put back where it lay has changed nothing', () => {
  const drag = drawer();
  drag.pickUp('messages', { x: 25, y: 30 });
  drag.move({ x: 100, y: 0 });
  drag.move({ x: 0, y: 0 });
  expect(drag.drop()).toBeNull();
  expect(drag.arrangement.get()).toEqual({ order: SHOWN, lifted: null });
});

test('a column makes room for what is dragged; places that are hidden keep theirs', () => {
  const moved = insertPreview(SHOWN, SHOWN, 'services', 0);
  expect(moved).toEqual(['services', 'messages', 'map', 'stations']);
  expect(insertPreview(SHOWN, SHOWN, 'services', 9)).toBeNull();
  expect(mergeVisibleOrder(['cw', 'messages', 'map', 'files', 'stations', 'services'], moved!)).toEqual([
    'cw',
    'services',
    'messages',
    'files',
    'map',
    'stations',
  ]);
});

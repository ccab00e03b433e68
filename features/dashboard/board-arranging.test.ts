/*
 * Tests how a board is rearranged by dragging, by single steps and by another device's changes,
 * and which shape a dragged corner gives a tile. `arrange` builds a fresh `BoardArranging` with a
 * clock that moves only through `pass` and with mocks for saving, tracking and announcing. The
 * tests compare boards as text, by the order of their ids.
 */
import { expect, test, vi } from 'vitest';
import { BoardArranging, layoutOf } from './board-arranging';
import { draggedShape, gridFor } from './board-layout';
import type { DashboardTile, TileShape } from './placement';

const BOARD: readonly DashboardTile[] = [
  { id: 'beacons', size: 'small' },
  { id: 'reach', size: 'small' },
  { id: 'heard', size: 'small' },
  { id: 'sent', size: 'small' },
];
/**
 * Near the top left corner of the tile, so that a drag by one `COLUMN` or `ROW` ends at the same
 * spot in the neighbouring cell.
 */
const HOLD = { x: 10, y: 10 };
/**
 * On a width of 208, two columns are (208 - 8) / 2 = 100 wide each; the gap of 8 makes the
 * distance 108. Rows are 100 high and come out the same.
 */
const COLUMN = 108;
const ROW = 108;

function arrange() {
  const deps = {
    now: () => now,
    save: vi.fn(async (_: readonly DashboardTile[]) => {}),
    track: vi.fn(),
    announce: vi.fn(),
  };
  let now = 1_000_000;
  const arranging = new BoardArranging(BOARD, deps);
  // Without a measured grid there are no cells, and `pickUp` would find nothing to lift.
  arranging.layOn(gridFor(208, false));
  const order = () => layoutOf(arranging.state.get().board).replaceAll(':small', '');
  return { ...deps, arranging, order, pass: (ms: number) => (now += ms) };
}

test('a dragged tile changes places with the one below it, and with no other that it passed', () => {
  const { arranging, order, save, track, pass } = arrange();
  arranging.pickUp('beacons', HOLD);
  arranging.dragBy({ x: COLUMN, y: 0 });
  expect(order()).toBe('reach,beacons,heard,sent');
  // The finger is back over the first cell, where 'reach' lies now. Swapping with it on the
  // original board gives the same order again, so nothing changes.
  arranging.dragBy({ x: 0, y: 0 });
  expect(order()).toBe('reach,beacons,heard,sent');
  // The point (118, 118) lies on 'sent'. The swap starts from the original board, which puts
  // 'reach' back in second place.
  arranging.dragBy({ x: COLUMN, y: ROW });
  expect(order()).toBe('sent,reach,heard,beacons');
  expect(save).not.toHaveBeenCalled();
  arranging.drop();
  expect(save.mock.calls.map(([board]) => layoutOf(board))).toEqual([layoutOf(arranging.state.get().board)]);
  expect(track.mock.calls).toEqual([['moved', 'beacons']]);
  expect(arranging.state.get()).toMatchObject({ drag: null, active: 'beacons' });

  // The browser's click after the release.
  expect(arranging.hasJustReleased).toBe(true);
  // The limit itself no longer counts as just released.
  pass(300);
  expect(arranging.hasJustReleased).toBe(false);
  arranging.pickUp('beacons', HOLD);
  // Dropped where it was lifted, the tile leaves the board as it was, so there is no second save.
  arranging.drop();
  expect(save).toHaveBeenCalledTimes(1);
});

test('steps stop at the ends and tell where the tile has come to', () => {
  const { arranging, announce, save } = arrange();
  arranging.step('beacons', -1);
  expect([announce, save].map((one) => one.mock.calls.length)).toEqual([0, 0]);
  arranging.step('beacons', 1);
  arranging.reshape('beacons', 'large');
  arranging.remove('heard');
  expect(announce.mock.calls.flat()).toEqual(['Beacons, position 2 of 4', 'Beacons, Large', 'Packets heard removed']);
});

test('another device changes the board, but not under a finger; what could not be stored goes back', async () => {
  const { arranging, order, save } = arrange();
  arranging.pickUp('beacons', HOLD);
  arranging.follow(BOARD.toReversed());
  expect(order()).toBe('beacons,reach,heard,sent');
  // Nothing was moved, so the drop takes over the order that came in during the drag.
  arranging.drop();
  expect(order()).toBe('sent,heard,reach,beacons');

  save.mockRejectedValueOnce(new Error('disk full'));
  arranging.remove('heard');
  expect(order()).toBe('sent,reach,beacons');
  await vi.waitFor(() => expect(order()).toBe('sent,heard,reach,beacons'));
});

// The limit of 24 must be exceeded: 24 leaves a small tile small, 25 makes it wide. A large tile
// shrinks once it has been pushed in by 24. On the left side outwards is negative, so -25 widens.
test.each<[TileShape, 'left' | 'right', number, number, TileShape]>([
  ['small', 'right', 24, 24, 'small'],
  ['small', 'right', 25, 0, 'wide'],
  ['small', 'left', -25, 25, 'large'],
  ['wide', 'right', -23, 0, 'wide'],
  ['large', 'right', -24, -24, 'small'],
])('a %s tile, its %s corner dragged by %i and %i, becomes %s', (from, side, x, y, shape) => {
  expect(draggedShape(from, side, { x, y })).toBe(shape);
});

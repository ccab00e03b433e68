import { type DashboardTile, gridColumns, PHONE_COLUMNS, placeTiles, type TileShape } from './placement';
import type { TileId } from './tile-specs';

export const GAP = 8;

const PHONE_ROW = 100;
/** In a wide window five columns fill it, and leave the tiles that everybody starts with no hole. */
const WIDE = { tile: 190, columns: 5, row: { share: 0.62, least: 112, most: 210 } };

/** The cells that tiles lie on. */
export interface Grid {
  readonly columns: number;
  readonly columnWidth: number;
  readonly rowHeight: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Rectangle {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export type Side = 'left' | 'right';

interface TileCell extends Rectangle {
  readonly tile: DashboardTile;
  /** Where its corner can be dragged outwards. */
  readonly handleSide: Side;
}

export interface BoardLayout {
  /** In the order of the board; none before the board has been measured. */
  readonly cells: readonly TileCell[];
  readonly height: number;
}

/** Tiles grow with their letters, which may be set to `textScale` times their usual size. */
export function gridFor(width: number, isWide: boolean, textScale = 1): Grid {
  const columns = isWide ? gridColumns(width, GAP, WIDE.tile * textScale, WIDE.columns) : PHONE_COLUMNS;
  const columnWidth = Math.max(0, (width - GAP * (columns - 1)) / columns);
  const { share, least, most } = WIDE.row;
  const usualHeight = isWide ? Math.min(most, Math.max(least, (columnWidth / textScale) * share)) : PHONE_ROW;
  const rowHeight = Math.round(usualHeight * textScale);
  return { columns, columnWidth, rowHeight };
}

export function layBoard(board: readonly DashboardTile[], { columns, columnWidth, rowHeight }: Grid): BoardLayout {
  const { placements, rows } = placeTiles(board, columns);
  const span = (size: number, count: number) => count * (size + GAP) - GAP;
  const cells = placements.map(
    ({ col, row, cols, rows }, index): TileCell => ({
      tile: board[index]!,
      handleSide: cols === 1 && col === columns - 1 ? 'left' : 'right',
      left: col * (columnWidth + GAP),
      top: row * (rowHeight + GAP),
      width: span(columnWidth, cols),
      height: span(rowHeight, rows),
    }),
  );
  return { cells: columnWidth > 0 ? cells : [], height: rows === 0 ? 0 : span(rowHeight, rows) };
}

export function cellOf({ cells }: BoardLayout, id: TileId): TileCell | undefined {
  return cells.find(({ tile }) => tile.id === id);
}

export function cellAt({ cells }: BoardLayout, { x, y }: Point): TileCell | undefined {
  return cells.find(({ left, top, width, height }) => x >= left && x < left + width && y >= top && y < top + height);
}

const RESIZE_FROM = 24;

/** The shape that a tile takes when its corner has been dragged so far from where it was taken. */
export function draggedShape(from: TileShape, side: Side, { x, y }: Point): TileShape {
  const outwards = side === 'right' ? x : -x;
  const isWide = outwards > (from === 'wide' || from === 'large' ? -RESIZE_FROM : RESIZE_FROM);
  const isTall = y > (from === 'tall' || from === 'large' ? -RESIZE_FROM : RESIZE_FROM);
  if (isWide) return isTall ? 'large' : 'wide';
  return isTall ? 'tall' : 'small';
}

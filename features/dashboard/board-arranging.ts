import { t } from '../../foundation/locale/language';
import { Published } from '../../seam/service';
import { type BoardLayout, cellAt, cellOf, type Grid, layBoard, type Point, type Rectangle } from './board-layout';
import {
  addTile,
  type DashboardTile,
  moveTile,
  removeTile,
  reshapeTile,
  shapeOf,
  swapTiles,
  type TileShape,
} from './placement';
import type { TileId } from './tile-specs';

/** Browsers count the release of a drag as a click on whatever lies below. */
const RELEASE_MS = 300;

interface Drag {
  readonly id: TileId;
  /** The board as it was when the tile was lifted. */
  readonly base: readonly DashboardTile[];
  readonly origin: Rectangle;
  /** Where the finger holds the tile. */
  readonly touch: Point;
}

export interface Arrangement {
  /** Ahead of the stored one while something is being dragged. */
  readonly board: readonly DashboardTile[];
  readonly drag: Drag | null;
  readonly isResizing: boolean;
  /** The tile that shows its corner controls. */
  readonly active: TileId | null;
}

interface BoardArrangingDeps {
  readonly now: () => number;
  readonly save: (board: readonly DashboardTile[]) => Promise<void>;
  readonly track: (action: 'moved' | 'resized' | 'removed' | 'added', id: TileId) => void;
  /** Through the screen reader. */
  readonly announce: (text: string) => void;
}

/** The board while the operator arranges it: by dragging, by a tile's corner, or step by step. */
export class BoardArranging {
  readonly state: Published<Arrangement>;
  private readonly deps: BoardArrangingDeps;
  private stored: readonly DashboardTile[];
  /** On its way to be stored. */
  private asked: readonly DashboardTile[] | null = null;
  private grid: Grid = { columns: 2, columnWidth: 0, rowHeight: 0 };
  private resizedFrom: readonly DashboardTile[] = [];
  private releasedAt = Number.NEGATIVE_INFINITY;

  constructor(stored: readonly DashboardTile[], deps: BoardArrangingDeps) {
    this.stored = stored;
    this.deps = deps;
    this.state = new Published<Arrangement>({ board: stored, drag: null, isResizing: false, active: null });
  }

  layOn(grid: Grid): void {
    this.grid = grid;
  }

  /** Takes over what was stored, here or by another device. */
  follow(stored: readonly DashboardTile[]): void {
    this.stored = stored;
    const { drag, isResizing, board } = this.state.get();
    // Two changes in a row would show the first one again for a moment.
    if (drag || isResizing || this.asked || sameBoard(stored, board)) return;
    this.change({ board: stored });
  }

  pickUp(id: TileId, touch: Point): void {
    const { board } = this.state.get();
    const origin = cellOf(this.layout, id);
    if (origin) this.change({ drag: { id, base: board, origin, touch }, active: id });
  }

  /** With the way from where the finger came down. */
  dragBy({ x, y }: Point): void {
    const { drag, board } = this.state.get();
    if (!drag) return;
    const { id, base, origin, touch } = drag;
    const below = cellAt(this.layout, { x: origin.left + touch.x + x, y: origin.top + touch.y + y });
    if (!below || below.tile.id === id) return;
    // Swapped on the board as it was: whoever was passed on the way goes back to its place.
    const swapped = swapTiles(base, id, below.tile.id);
    if (!sameBoard(swapped, board)) this.change({ board: swapped });
  }

  drop(): void {
    const { drag } = this.state.get();
    if (!drag) return;
    this.change({ drag: null });
    this.release('moved', drag.id, drag.base);
  }

  startResizing(): void {
    this.resizedFrom = this.state.get().board;
    this.change({ isResizing: true });
  }

  resize(id: TileId, shape: TileShape): void {
    const { board } = this.state.get();
    const tile = board.find((one) => one.id === id);
    if (tile && shapeOf(tile) !== shape) this.change({ board: reshapeTile(board, id, shape) });
  }

  endResizing(id: TileId): void {
    this.change({ isResizing: false });
    this.release('resized', id, this.resizedFrom);
  }

  /** Without dragging. */
  reshape(id: TileId, shape: TileShape): void {
    const { board } = this.state.get();
    this.resize(id, shape);
    this.release('resized', id, board);
    this.deps.announce(`${t(`dashboard.tile.${id}`)}, ${t(`dashboard.shape.${shape}`)}`);
  }

  /** By one place, without dragging. */
  step(id: TileId, by: 1 | -1): void {
    const { board } = this.state.get();
    const index = board.findIndex((tile) => tile.id === id);
    const moved = moveTile(board, index, by);
    if (moved === board) return;
    this.change({ board: moved });
    this.store();
    this.deps.track('moved', id);
    const place = { position: index + by + 1, total: board.length };
    this.deps.announce(t('more.a11y.moved', { label: t(`dashboard.tile.${id}`), ...place }));
  }

  remove(id: TileId): void {
    this.change({ board: removeTile(this.state.get().board, id), active: null });
    this.store();
    this.deps.track('removed', id);
    this.deps.announce(t('dashboard.a11y.removed', { label: t(`dashboard.tile.${id}`) }));
  }

  /** Answers where the new tile lies. */
  add(id: TileId): Rectangle | undefined {
    this.change({ board: addTile(this.state.get().board, id), active: id });
    this.store();
    this.deps.track('added', id);
    return cellOf(this.layout, id);
  }

  letGo(): void {
    this.change({ active: null });
  }

  /** Whether something was let go so recently that a tap may still be its release. */
  get hasJustReleased(): boolean {
    return this.deps.now() - this.releasedAt < RELEASE_MS;
  }

  private get layout(): BoardLayout {
    return layBoard(this.state.get().board, this.grid);
  }

  private release(action: 'moved' | 'resized', id: TileId, before: readonly DashboardTile[]): void {
    this.releasedAt = this.deps.now();
    if (sameBoard(this.state.get().board, before)) {
      this.follow(this.stored);
    } else {
      this.store();
      this.deps.track(action, id);
    }
  }

  private change(change: Partial<Arrangement>): void {
    this.state.update((state) => ({ ...state, ...change }));
  }

  private store(): void {
    const { board } = this.state.get();
    this.asked = board;
    const settle = (stored: readonly DashboardTile[]) => {
      if (this.asked !== board) return;
      this.asked = null;
      this.follow(stored);
    };
    this.deps.save(board).then(
      () => settle(board),
      // The operator sees that the change didn't last.
      () => settle(this.stored),
    );
  }
}

function sameBoard(one: readonly DashboardTile[], other: readonly DashboardTile[]): boolean {
  return layoutOf(one) === layoutOf(other);
}

/** Equal for equal arrangements: "airMiles:tall,heard:tall". */
export function layoutOf(board: readonly DashboardTile[]): string {
  return board.map((tile) => `${tile.id}:${shapeOf(tile)}`).join(',');
}

import { type Places, PointGrid } from './point-grid';

/** Points on the screen, measured from the corner of the world, and who of them goes first. */
export interface Crowd extends Places {
  readonly order: Uint32Array;
}

export interface Density {
  /** The side of a cell. */
  readonly cellPt: number;
  /** With so many points, a cell and its neighbours are too full for all of them. */
  readonly crowded: number;
  /** The side of a block, of which one point is shown, in cells. */
  readonly blockCells: number;
  /** The least distance between two of those. */
  readonly clearPt: number;
}

interface Thinned {
  readonly shown: readonly number[];
  readonly hidden: readonly number[];
  readonly crowded: readonly GridCell[];
  /** The blocks that show a point. */
  readonly picks: readonly (GridCell & { readonly point: number })[];
}

interface GridCell {
  readonly column: number;
  readonly row: number;
}

/** Decides which of some points keep their symbols. */
export function thinOut(crowd: Crowd, some: readonly number[], density: Density): Thinned {
  const { cellPt, blockCells, clearPt } = density;
  const cells = new PointGrid(crowd, some, cellPt);
  const shown: number[] = [];
  const inCrowd: number[] = [];
  const crowded: GridCell[] = [];
  for (let cell = 0; cell < cells.size; cell++) {
    const isCrowded = isCrowdedAt(cells, cell, density.crowded);
    if (isCrowded) crowded.push({ column: cells.column[cell]!, row: cells.row[cell]! });
    const list = isCrowded ? inCrowd : shown;
    for (let index = cells.starts[cell]!; index < cells.starts[cell + 1]!; index++) list.push(cells.places[index]!);
  }

  const blocks = new PointGrid(crowd, inCrowd, cellPt * blockCells);
  const pickOf = pickPoints(crowd, blocks, clearPt);
  const isPicked = new Uint8Array(crowd.order.length);
  const picks: Thinned['picks'][number][] = [];
  pickOf.forEach((point, block) => {
    if (point < 0) return;
    isPicked[point] = 1;
    picks.push({ column: blocks.column[block]!, row: blocks.row[block]!, point });
  });
  const hidden: number[] = [];
  for (const point of inCrowd) (isPicked[point] ? shown : hidden).push(point);
  return { shown, hidden, crowded, picks };
}

function isCrowdedAt(cells: PointGrid, cell: number, crowded: number): boolean {
  let count = cells.countIn(cell);
  for (let across = -1; across <= 1; across++) {
    for (let down = -1; down <= 1; down++) {
      if (count >= crowded) return true;
      const neighbour = across === 0 && down === 0 ? -1 : cells.neighbour(cell, across, down);
      if (neighbour >= 0) count += cells.countIn(neighbour);
    }
  }
  return count >= crowded;
}

/**
 * The point that each block shows; -1 for none. Each has a try with the first of its points, and where that one stands too
 * close to the pick of a neighbour, with its others once all have had their turn.
 */
function pickPoints({ x, y, order }: Crowd, blocks: PointGrid, clearPt: number): Int32Array {
  const picks = new Int32Array(blocks.size).fill(-1);

  /** The first point of a block that is clear of the picks around it. */
  function firstClear(block: number, from: number, to: number): number {
    const around = picksAround(blocks, picks, block);
    let first = -1;
    for (let index = from; index < to; index++) {
      const point = blocks.places[index]!;
      if (first >= 0 && order[point]! >= order[first]!) continue;
      if (around.every((pick) => (x[pick]! - x[point]!) ** 2 + (y[pick]! - y[point]!) ** 2 >= clearPt ** 2))
        first = point;
    }
    return first;
  }

  // Sorted as numbers, of which each holds the order and the block that it belongs to.
  const turns = new Float64Array(blocks.size);
  const best = new Int32Array(blocks.size);
  for (let block = 0; block < blocks.size; block++) {
    let first = blocks.starts[block]!;
    for (let index = first + 1; index < blocks.starts[block + 1]!; index++) {
      if (order[blocks.places[index]!]! < order[blocks.places[first]!]!) first = index;
    }
    best[block] = first;
    turns[block] = order[blocks.places[first]!]! * blocks.size + block;
  }
  turns.sort();

  const refused: number[] = [];
  for (const turn of turns) {
    const block = turn % blocks.size;
    picks[block] = firstClear(block, best[block]!, best[block]! + 1);
    if (picks[block]! < 0) refused.push(block);
  }
  for (const block of refused) picks[block] = firstClear(block, blocks.starts[block]!, blocks.starts[block + 1]!);
  return picks;
}

function picksAround(blocks: PointGrid, picks: Int32Array, block: number): readonly number[] {
  const found: number[] = [];
  for (let across = -1; across <= 1; across++) {
    for (let down = -1; down <= 1; down++) {
      const neighbour = blocks.neighbour(block, across, down);
      if (neighbour >= 0 && picks[neighbour]! >= 0) found.push(picks[neighbour]!);
    }
  }
  return found;
}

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
    const isCrowded = countAround(cells, cell) >= density.crowded;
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

function countAround(cells: PointGrid, cell: number): number {
  let count = 0;
  for (let across = -1; across <= 1; across++) {
    for (let down = -1; down <= 1; down++) {
      const neighbour = cells.neighbour(cell, across, down);
      if (neighbour >= 0) count += cells.countIn(neighbour);
    }
  }
  return count;
}

/**
 * The point that each block shows; -1 for none. Each has a try with the first of its points, and where that one stands too
 * close to the pick of a neighbour, with its others once all have had their turn.
 */
function pickPoints({ x, y, order }: Crowd, blocks: PointGrid, clearPt: number): Int32Array {
  const picks = new Int32Array(blocks.size).fill(-1);

  function isClear(block: number, point: number): boolean {
    for (let across = -1; across <= 1; across++) {
      for (let down = -1; down <= 1; down++) {
        const neighbour = blocks.neighbour(block, across, down);
        const other = neighbour < 0 ? -1 : picks[neighbour]!;
        if (other >= 0 && (x[other]! - x[point]!) ** 2 + (y[other]! - y[point]!) ** 2 < clearPt ** 2) return false;
      }
    }
    return true;
  }

  const best = new Int32Array(blocks.size);
  // Sorted as numbers, of which each holds the order and the block that it belongs to.
  const turns = new Float64Array(blocks.size);
  for (let block = 0; block < blocks.size; block++) {
    let first = blocks.places[blocks.starts[block]!]!;
    for (let index = blocks.starts[block]! + 1; index < blocks.starts[block + 1]!; index++) {
      const point = blocks.places[index]!;
      if (order[point]! < order[first]!) first = point;
    }
    best[block] = first;
    turns[block] = order[first]! * blocks.size + block;
  }
  turns.sort();

  const refused: number[] = [];
  for (const turn of turns) {
    const block = turn % blocks.size;
    if (isClear(block, best[block]!)) picks[block] = best[block]!;
    else if (blocks.countIn(block) > 1) refused.push(block);
  }
  for (const block of refused) {
    const points = blocks.places.slice(blocks.starts[block], blocks.starts[block + 1]);
    const others = Array.from(points).sort((a, b) => order[a]! - order[b]!);
    picks[block] = others.find((point) => point !== best[block] && isClear(block, point)) ?? -1;
  }
  return picks;
}

/** Places on the screen, each known by its number in these lists. */
export interface Places {
  readonly x: Float64Array;
  readonly y: Float64Array;
}

/**
 * Sorts places into the cells of a grid. Cells are numbered in the order in which the places come to them, and keep these
 * in their order. It is made of bare numbers, because a layout asks for hundreds of thousands of cells, and `Map` needs a
 * key for each that doesn't come without an allocation.
 */
export class PointGrid {
  /** How many cells have a place in them. */
  readonly size: number;
  /** The column and row of each cell. */
  readonly column: Int32Array;
  readonly row: Int32Array;
  /** Cell after cell. Those of one cell are the ones from its start up to the next cell's. */
  readonly places: Int32Array;
  readonly starts: Int32Array;
  private readonly mask: number;
  /** One more than the number of the cell in each slot; 0 in a free one. */
  private readonly slots: Int32Array;

  constructor({ x, y }: Places, some: readonly number[], cellPt: number) {
    const count = some.length;
    this.column = new Int32Array(count);
    this.row = new Int32Array(count);
    this.slots = new Int32Array(2 ** Math.ceil(Math.log2(2 * count + 2)));
    this.mask = this.slots.length - 1;

    let size = 0;
    const cellOf = new Int32Array(count);
    for (let index = 0; index < count; index++) {
      const place = some[index]!;
      const [column, row] = [Math.floor(x[place]! / cellPt), Math.floor(y[place]! / cellPt)];
      const slot = this.slotOf(column, row);
      if (this.slots[slot] === 0) {
        this.column[size] = column;
        this.row[size] = row;
        this.slots[slot] = ++size;
      }
      cellOf[index] = this.slots[slot]! - 1;
    }
    this.size = size;

    this.starts = new Int32Array(size + 1);
    for (const cell of cellOf) this.starts[cell + 1]!++;
    for (let cell = 0; cell < size; cell++) this.starts[cell + 1]! += this.starts[cell]!;
    const next = this.starts.slice();
    this.places = new Int32Array(count);
    for (let index = 0; index < count; index++) this.places[next[cellOf[index]!]!++] = some[index]!;
  }

  countIn(cell: number): number {
    return this.starts[cell + 1]! - this.starts[cell]!;
  }

  /** The number of the cell that lies so far from another; -1 for an empty one. */
  neighbour(cell: number, across: number, down: number): number {
    return this.slots[this.slotOf(this.column[cell]! + across, this.row[cell]! + down)]! - 1;
  }

  private slotOf(column: number, row: number): number {
    const { mask, slots } = this;
    const hash = Math.imul(column, 0x9e37_79b1) ^ Math.imul(row, 0x85eb_ca6b);
    let slot = (hash ^ (hash >>> 15)) & mask;
    while (slots[slot] !== 0) {
      const cell = slots[slot]! - 1;
      if (this.column[cell] === column && this.row[cell] === row) break;
      slot = (slot + 1) & mask;
    }
    return slot;
  }
}

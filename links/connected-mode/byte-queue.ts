/** Bytes that wait to be sent. They leave in pieces of another size than they came in. */
export class ByteQueue {
  private blocks: Uint8Array[] = [];
  private total = 0;

  get length(): number {
    return this.total;
  }

  add(bytes: Uint8Array): void {
    this.blocks.push(bytes);
    this.total += bytes.length;
  }

  /** Puts bytes that were taken back in front of the others. */
  putBack(blocks: readonly Uint8Array[]): void {
    this.blocks.unshift(...blocks);
    for (const block of blocks) this.total += block.length;
  }

  /** The first bytes, at most `most` of them. */
  take(most: number): Uint8Array {
    const taken = new Uint8Array(Math.min(most, this.total));
    let filled = 0;
    while (filled < taken.length) {
      const [block = new Uint8Array(0)] = this.blocks;
      const piece = block.subarray(0, taken.length - filled);
      taken.set(piece, filled);
      filled += piece.length;
      if (piece.length === block.length) this.blocks.shift();
      else this.blocks[0] = block.subarray(piece.length);
    }
    this.total -= taken.length;
    return taken;
  }

  clear(): void {
    this.blocks = [];
    this.total = 0;
  }
}

import { type ByteSpan, MAX_HOLE } from './pacsat-frames';

interface Range {
  readonly start: number;
  readonly end: number;
}

/** A set of byte ranges of one file, in order and with at least one byte between any two. */
export class RangeSet {
  private ranges: Range[] = [];

  static of(spans: Iterable<ByteSpan>): RangeSet {
    const set = new RangeSet();
    for (const { offset, length } of spans) set.add(offset, length);
    return set;
  }

  get isEmpty(): boolean {
    return this.ranges.length === 0;
  }

  /** The number of bytes in the set. */
  get size(): number {
    return this.ranges.reduce((size, { start, end }) => size + end - start, 0);
  }

  get first(): number | null {
    return this.ranges[0]?.start ?? null;
  }

  get end(): number {
    return this.ranges.at(-1)?.end ?? 0;
  }

  add(start: number, length: number): void {
    if (!(length > 0)) return;
    let from = start;
    let to = start + length;
    const before: Range[] = [];
    const after: Range[] = [];
    for (const range of this.ranges) {
      if (range.end < start) before.push(range);
      else if (range.start > start + length) after.push(range);
      else {
        from = Math.min(from, range.start);
        to = Math.max(to, range.end);
      }
    }
    this.ranges = [...before, { start: from, end: to }, ...after];
  }

  remove(start: number, length: number): void {
    if (!(length > 0)) return;
    const end = start + length;
    this.ranges = this.ranges.flatMap((range) =>
      range.end <= start || range.start >= end
        ? [range]
        : [
            { start: range.start, end: start },
            { start: end, end: range.end },
          ].filter((rest) => rest.start < rest.end),
    );
  }

  clear(): void {
    this.ranges = [];
  }

  /** The number of bytes in both sets. */
  overlap(other: RangeSet): number {
    return this.intersect(other).size;
  }

  intersect(other: RangeSet): RangeSet {
    const both = new RangeSet();
    let mine = 0;
    let theirs = 0;
    while (mine < this.ranges.length && theirs < other.ranges.length) {
      const a = this.ranges[mine]!;
      const b = other.ranges[theirs]!;
      const start = Math.max(a.start, b.start);
      const end = Math.min(a.end, b.end);
      if (start < end) both.ranges.push({ start, end });
      if (a.end < b.end) mine++;
      else theirs++;
    }
    return both;
  }

  /** Whether at least one byte of the stretch is in the set. */
  touches(offset: number, length: number): boolean {
    return this.ranges.some(({ start, end }) => start < offset + length && end > offset);
  }

  /** Whether every byte of the stretch is in the set. */
  covers(offset: number, length: number): boolean {
    return this.ranges.some(({ start, end }) => start <= offset && end >= offset + length);
  }

  /** What is missing from 0 to the limit. */
  gaps(limit: number): ByteSpan[] {
    const gaps: ByteSpan[] = [];
    let position = 0;
    for (const { start, end } of this.ranges) {
      if (start >= limit) break;
      if (start > position) gaps.push({ offset: position, length: start - position });
      position = Math.max(position, end);
    }
    if (position < limit) gaps.push({ offset: position, length: limit - position });
    return gaps;
  }

  /** Takes the beginning of the first range out of the set. */
  takeFirst(most: number): ByteSpan | null {
    const range = this.ranges[0];
    if (!range) return null;
    const piece = { offset: range.start, length: Math.min(most, range.end - range.start) };
    this.remove(piece.offset, piece.length);
    return piece;
  }

  toArray(): ByteSpan[] {
    return this.ranges.map(({ start, end }) => ({ offset: start, length: end - start }));
  }
}

/** Cuts holes into pieces that a request can name. */
export function splitHoles(holes: readonly ByteSpan[], most = MAX_HOLE): ByteSpan[] {
  const pieces: ByteSpan[] = [];
  for (const { offset, length } of holes) {
    for (let cut = 0; cut < length; cut += most) {
      pieces.push({ offset: offset + cut, length: Math.min(most, length - cut) });
    }
  }
  return pieces;
}

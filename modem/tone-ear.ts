const FULL_TURN = 2 * Math.PI;

/** A tone as a point: its distance from the middle is the strength, and its direction the phase. */
export interface Wave {
  readonly x: number;
  readonly y: number;
}

/** Listens for one tone, and tells how much of it there was between any two moments of the last sound. */
export class ToneEar {
  /** How far the tone's wave turns in a sample. */
  private readonly radians: number;
  private readonly memory: number;
  /**
   * The sound held against the tone's wave, each sample added to the sum of those before: what came between two moments is the
   * difference of their sums, however long that was. The last block begins behind `memory` older samples.
   */
  private x: Float64Array;
  private y: Float64Array;
  private length = 0;
  /** The phase of the wave where the last block begins, and behind it. */
  private start = 0;
  private end = 0;

  /** `memory` is how many samples before the last block can still be asked for. */
  constructor(hz: number, rate: number, memory: number) {
    this.radians = (FULL_TURN * hz) / rate;
    this.memory = memory;
    this.x = new Float64Array(memory + 1);
    this.y = new Float64Array(memory + 1);
  }

  push(block: Float32Array): void {
    const { memory, radians } = this;
    const x = withRoom(this.x, this.length, memory, block.length);
    const y = withRoom(this.y, this.length, memory, block.length);
    const cosine = Math.cos(radians);
    const sine = Math.sin(radians);
    let waveX = Math.cos(this.end);
    let waveY = Math.sin(this.end);
    for (let i = 0; i < block.length; i++) {
      const sample = block[i]!;
      x[memory + i + 1] = x[memory + i]! + sample * waveX;
      y[memory + i + 1] = y[memory + i]! - sample * waveY;
      const turned = waveX * cosine - waveY * sine;
      waveY = waveX * sine + waveY * cosine;
      waveX = turned;
    }
    this.x = x;
    this.y = y;
    this.length = block.length;
    this.start = this.end;
    this.end = (this.start + radians * block.length) % FULL_TURN;
  }

  /** At each sample of the block, how strong the tone was in so many samples up to there. Those at both ends count less. */
  strengths(width: number): Float32Array {
    const { length, memory, x, y } = this;
    const end = Math.round(width / 5);
    const weight = width + (width - 2 * end) / 2;
    const strengths = new Float32Array(length);
    for (let i = 0; i < length; i++) {
      const to = memory + i + 1;
      const from = to - width;
      const a = x[to]! - x[from]! + (x[to - end]! - x[from + end]!) / 2;
      const b = y[to]! - y[from]! + (y[to - end]! - y[from + end]!) / 2;
      strengths[i] = (2 * Math.sqrt(a * a + b * b)) / weight;
    }
    return strengths;
  }

  /**
   * What was heard between two moments, in samples since the block began. The phase is that against a wave which has gone on
   * since the first sample, so a tone that goes on keeps it.
   */
  between(from: number, to: number): Wave {
    const scale = 2 / (to - from);
    return {
      x: scale * (this.sumAt(this.x, to) - this.sumAt(this.x, from)),
      y: scale * (this.sumAt(this.y, to) - this.sumAt(this.y, from)),
    };
  }

  /** Where that wave is at a moment. */
  phaseAt(moment: number): number {
    return this.start + this.radians * moment;
  }

  private sumAt(sums: Float64Array, moment: number): number {
    // A sample stands for the time from half a sample before it to half a sample behind it.
    const at = moment + 0.5 + this.memory;
    const before = Math.floor(at);
    return sums[before]! + (at - before) * (sums[before + 1]! - sums[before]!);
  }
}

/** Forgets all sums but the last ones, and counts on from the oldest of these, or they would grow for ever. */
function withRoom(sums: Float64Array, last: number, memory: number, more: number): Float64Array {
  const room = memory + more + 1;
  const next = sums.length < room ? new Float64Array(2 * room) : sums;
  const base = sums[last]!;
  for (let i = 0; i <= memory; i++) next[i] = sums[last + i]! - base;
  return next;
}

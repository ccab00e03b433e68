/** A satellite comes nearer and goes away, so the scans' distance changes in the course of a picture. */
const REACH = 24;
/** Where the clock staggers from scan to scan, only the nearest pulses tell of it. */
const SHORT_REACH = 4;

interface Pulse {
  readonly scan: number;
  /** The number of the sample at which it begins, with a fraction. */
  readonly at: number;
  readonly weight: number;
}

/** When each scan's sync pulse comes, by the clock of the sender. Each is measured badly, many of them well. */
export class ScanClock {
  private readonly nominalPeriod: number;
  private readonly pulses: Pulse[];
  /** How far off their places the pulses were, as each reach foretold them. */
  private errors = { far: 0, near: 0 };

  /** Where the first pulse is expected, and their distance by the mode's table, in samples. */
  constructor(firstAt: number, nominalPeriod: number) {
    this.nominalPeriod = nominalPeriod;
    this.pulses = [{ scan: 0, at: firstAt, weight: 0.1 }];
  }

  add(scan: number, at: number, weight: number): void {
    const errorWithin = (reach: number) => weight * (at - this.lineAround(scan, reach).at) ** 2;
    const { far, near } = this.errors;
    this.errors = { far: far + errorWithin(REACH), near: near + errorWithin(SHORT_REACH) };
    this.pulses.push({ scan, at, weight });
  }

  /** When a scan's pulse comes, and how long the scan lasts there. */
  timeOf(scan: number): { readonly at: number; readonly period: number } {
    return this.lineAround(scan, 2 * this.errors.near < this.errors.far ? SHORT_REACH : REACH);
  }

  /** How much slower than ours the sender's clock runs, in millionths. */
  get slantPpm(): number {
    const { period } = this.lineThrough(0, ({ weight }) => weight);
    return (period / this.nominalPeriod - 1) * 1e6;
  }

  private lineAround(scan: number, reach: number) {
    return this.lineThrough(scan, ({ scan: other, weight }) => weight / (1 + ((other - scan) / reach) ** 4));
  }

  /** The straight line that suits the pulses best. Until there are many, the distance by the table counts as well. */
  private lineThrough(scan: number, weightOf: (pulse: Pulse) => number) {
    const { nominalPeriod } = this;
    let [sum, sumX, sumXx, sumY, sumXy] = [0, 0, 0, 0, 0];
    for (const pulse of this.pulses) {
      const weight = weightOf(pulse);
      const x = pulse.scan - scan;
      const y = pulse.at - x * nominalPeriod;
      sum += weight;
      sumX += weight * x;
      sumXx += weight * x * x;
      sumY += weight * y;
      sumXy += weight * x * y;
    }
    const meanX = sumX / sum;
    const slope = (sumXy - meanX * sumY) / (sumXx - meanX * sumX + 1);
    return { at: sumY / sum - slope * meanX, period: nominalPeriod + slope };
  }
}

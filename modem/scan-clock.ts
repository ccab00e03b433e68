/** A satellite comes nearer and goes away, so the scans' distance changes in the course of a picture. */
const REACH = 24;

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

  /** Where the first pulse is expected, and their distance by the mode's table, in samples. */
  constructor(firstAt: number, nominalPeriod: number) {
    this.nominalPeriod = nominalPeriod;
    this.pulses = [{ scan: 0, at: firstAt, weight: 0.1 }];
  }

  add(scan: number, at: number, weight: number): void {
    this.pulses.push({ scan, at, weight });
  }

  /** When a scan's pulse comes, and how long the scan lasts there. */
  timeOf(scan: number): { readonly at: number; readonly period: number } {
    return this.lineThrough(scan, ({ scan: other, weight }) => weight / (1 + ((other - scan) / REACH) ** 4));
  }

  /** How much slower than ours the sender's clock runs, in millionths. */
  get slantPpm(): number {
    const { period } = this.lineThrough(0, ({ weight }) => weight);
    return (period / this.nominalPeriod - 1) * 1e6;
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

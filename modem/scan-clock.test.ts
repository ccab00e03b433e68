import { expect, test } from 'vitest';
import { seededRandom } from '../test/traffic';
import { ScanClock } from './scan-clock';

const PERIOD = 6100;

/** How far the clock is off the truth in the end, in samples, on the average of all scans. */
function errorAfter(trueOffset: (scan: number) => number, noise: number): number {
  const random = seededRandom(5);
  const clock = new ScanClock(0, PERIOD);
  const scans = Array.from({ length: 248 }, (_, scan) => scan);
  for (const scan of scans) clock.add(scan, scan * PERIOD + trueOffset(scan) + noise * (random() - 0.5), 1);
  const errors = scans.map((scan) => Math.abs(clock.timeOf(scan).at - scan * PERIOD - trueOffset(scan)));
  return errors.reduce((sum, error) => sum + error, 0) / scans.length;
}

test('noise in the pulses moves no line, and a clock that staggers bends no edge', () => {
  expect(errorAfter((scan) => 1.8 * scan, 10)).toBeLessThan(0.6);
  expect(errorAfter((scan) => 8 * Math.sin(scan / 4), 4)).toBeLessThan(2);
});

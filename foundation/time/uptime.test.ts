/*
 * Drives the uptime by three hand-set clocks through waking time, a clock set back, sleep and a
 * clock set ahead.
 */
import { expect, test } from 'vitest';
import { createUptime } from './uptime';

const HOUR = 3_600_000;

test.each([
  { name: 'a machine that tells its uptime', tells: true, afterSetAhead: 0 },
  { name: 'one that does not', tells: false, afterSetAhead: HOUR },
])('$name: sleep counts, and a clock that is set back never does', ({ tells, afterSetAhead }) => {
  const clocks = { now: 0, awake: 500, machine: 70_000 };
  const pass = (ms: number, ...which: readonly (keyof typeof clocks)[]) => {
    for (const clock of which) clocks[clock] += ms;
  };
  const uptime = createUptime({
    now: () => clocks.now,
    awake: () => clocks.awake,
    machine: tells ? () => clocks.machine : null,
  });

  pass(1000, 'now', 'awake', 'machine');
  expect(uptime()).toBe(1500);
  pass(-HOUR, 'now');
  expect(uptime()).toBe(1500);
  // Sleep: `awake` stands still while the others go on.
  pass(HOUR, 'now', 'machine');
  expect(uptime()).toBe(1500 + HOUR);
  // Only the time of day moves. Without a machine uptime that passes for sleep, which makes 1500 +
  // 2 * HOUR.
  pass(HOUR, 'now');
  expect(uptime()).toBe(1500 + HOUR + afterSetAhead);
});

import { expect, test } from 'vitest';
import { RecentCount } from './recent-count';

const MINUTE = 60_000;

test('counts what came within the span, whenever it is asked, and most of it once', async () => {
  const heard: number[] = [];
  let looked = 0;
  const recent = new RecentCount(async (since, until) => {
    const found = heard.filter((at) => at >= since && at <= until).length;
    looked += found;
    return found;
  });
  let asked = 0;
  let sum = 0;
  for (let now = 1_000_000; now < 1_000_000 + 30 * MINUTE; now += 777) {
    heard.push(now, now);
    // Filed late, or at the very edge of a minute.
    if (now % 5 === 0) heard.push(now - 30_000, Math.floor(now / MINUTE) * MINUTE);
    const since = now - 10 * MINUTE;
    const count = await recent.read(since, now);
    expect(count).toBe(heard.filter((at) => at >= since && at <= now).length);
    asked++;
    sum += count;
  }
  expect(asked).toBeGreaterThan(2000);
  expect(looked).toBeLessThan(sum / 3);

  heard.length = 0;
  recent.forget();
  expect(await recent.read(1_000_000, 1_000_000 + 30 * MINUTE)).toBe(0);
});

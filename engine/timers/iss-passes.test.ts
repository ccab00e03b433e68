import { expect, test } from 'vitest';
import type { IssTle } from '../../features/iss/orbit';
import { HOUR_MS } from '../../foundation/time/durations';
import { Published } from '../../seam/service';
import { until } from '../../test/driven-station';
import { DrivenTime } from '../../test/driven-time';
import { issTleAt } from '../../test/iss-tle';
import { fixedLocation } from '../../test/no-features';
import { startStation } from '../../test/start-station';
import type { CachedFix } from '../features/location';
import { NO_NOTIFICATIONS, type PassNotice } from '../notifications/api';

const MUNICH: CachedFix = { latitude: 48.137, longitude: 11.575, timestamp: 0, fresh: true };

test('a station that runs for days by itself goes on telling of passes', async () => {
  const time = new DrivenTime();
  const orbit = new Published<{ readonly tle: IssTle | null }>({ tle: null });
  let place: CachedFix | null = null;
  let plan: readonly PassNotice[] | null = null;
  const station = await startStation({
    time,
    config: { issPassAlerts: true, issPassAlertMinElevation: 30, issPassAlertLeads: [10] },
    features: {
      iss: { orbit, ensureIssTle() {} },
      location: { ...fixedLocation(), cachedFix: () => place },
    },
    surroundings: {
      notifications: {
        ...NO_NOTIFICATIONS,
        async scheduleIssPassAlerts(passes) {
          plan = passes;
        },
        async cancelIssPassAlerts() {
          plan = null;
        },
      },
    },
  });
  orbit.set({ tle: issTleAt(time.now()) });
  await time.advance(10_000);
  expect(plan).toBeNull();
  place = MUNICH;
  await time.advance(10_000);
  expect(plan).not.toEqual([]);
  const firstDay = plan!;

  time.sleep(24 * HOUR_MS);
  await time.advance(10_000);
  expect(firstDay.at(-1)!.riseAt).toBeLessThan(time.now());
  const lastDay = plan!;
  expect(lastDay.at(-1)!.riseAt).toBeGreaterThan(time.now());
  expect(plan!.every(({ maxElevation }) => maxElevation >= 30)).toBe(true);
  await station.app.updateConfig({ issPassAlerts: false });
  await time.advance(1000);
  expect(plan).toBeNull();

  // Five minutes before it rises, ten minutes' notice can't be given any more.
  const { riseAt } = lastDay.at(-1)!;
  time.sleep(riseAt - 5 * 60_000 - time.now());
  await station.app.updateConfig({ issPassPicks: [riseAt] });
  await until(() => plan !== null);
  expect(plan).toMatchObject([{ isLate: true }]);
  await time.advance(HOUR_MS / 20);
  await station.app.updateConfig({ issPassAlertLeads: [9] });
  await time.advance(1000);
  expect(plan).toMatchObject([{ isLate: false }]);
});

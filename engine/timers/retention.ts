import type { AppConfig } from '../../config/app-config';
import type { AprsStore } from '../../storage';

type Retention = Pick<AppConfig, 'packetLogDays' | 'trackDays' | 'coverageDays'>;

/** Deletes what is older than the operator wants to keep, and answers how many rows that were. */
export async function pruneToRetention(store: AprsStore, config: Retention, now: number): Promise<number> {
  const { packetLogDays, trackDays, coverageDays } = config;
  const pruned = await store.applyRetention({ now, packetLogDays, trackDays, coverageDays });
  return Object.values(pruned).reduce((sum, count) => sum + count, 0);
}

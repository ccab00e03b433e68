/*
 * Describes where net reminders and the nets directory come from: reminder times are worked out
 * synchronously from the arguments, while the directory arrives by promise, either cached or
 * refreshed with the account's auth.
 */
import type { NetsRefresh } from '../../features/nets/nets-client';
import type { DirectoryNet, NetsDirectory } from '../../features/nets/nets-directory';
import type { ListedNetReminder } from '../../features/nets/reminder-times';
import type { AuthSource } from './cloud';

export interface NetsFeature {
  /** The times of the weekly Thursday net. */
  nextNetReminders(minute: number, now: number): readonly number[];
  listedNetReminders(
    nets: readonly DirectoryNet[],
    slugs: readonly string[],
    minute: number,
    now: number,
  ): readonly ListedNetReminder[];
  cachedNets(): Promise<NetsDirectory | null>;
  refreshNets(auth: AuthSource): Promise<NetsRefresh>;
}

export const NO_NETS: NetsFeature = {
  nextNetReminders: () => [],
  listedNetReminders: () => [],
  cachedNets: async () => null,
  // Resolves instead of rejecting, so callers meet it as an ordinary failed refresh.
  refreshNets: async () => ({ kind: 'failed', reason: 'unreachable', cached: null }),
};

import type { IssTleState } from '../../features/iss/orbit-service';
import { t } from '../../foundation/language';
import { Published, type Snapshot } from '../../seam/service';
import type { AuthSource } from './cloud';

/** Keeps the orbit of the space station. */
export interface IssFeature {
  readonly orbit: Snapshot<Pick<IssTleState, 'tle'>>;
  /** Loads the kept elements once and fetches newer ones when it is time. */
  ensureIssTle(now: number): void;
}

export const NO_ISS: IssFeature = { orbit: new Published({ tle: null }), ensureIssTle() {} };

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
  refreshNets: async () => ({ kind: 'failed', reason: 'unreachable', cached: null }),
};

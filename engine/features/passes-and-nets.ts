import { t } from '../../foundation/language';
import type { AuthSource } from './cloud';
import type { GeoPoint } from './location';

/** An opaque set of orbit elements. */
export type OrbitElements = unknown;

export interface IssPass {
  readonly riseAt: number;
  readonly setAt: number;
  readonly maxElevation: number;
  readonly maxAzimuth: number;
}

export interface PassAlertRules {
  readonly enabled: boolean;
  readonly fromMinute: number;
  readonly untilMinute: number;
  readonly minElevation: number;
  readonly picks: readonly number[];
}

export interface IssFeature {
  currentTle(): OrbitElements | null;
  /** Loads the cached elements once and refreshes them when due. */
  ensureTle(now: number): void;
  subscribeTle(listener: () => void): () => void;
  lookAngles(tle: OrbitElements, at: number, place: GeoPoint): { azimuth: number; elevation: number } | null;
  nextPasses(
    tle: OrbitElements,
    place: GeoPoint,
    from: number,
    hours: number,
    minElevation: number,
  ): readonly IssPass[];
  prunePicks(picks: readonly number[], now: number): readonly number[];
  passesToAlert(passes: readonly IssPass[], rules: PassAlertRules, now: number): readonly IssPass[];
}

export const NO_ISS: IssFeature = {
  currentTle: () => null,
  ensureTle() {},
  subscribeTle: () => () => {},
  lookAngles: () => null,
  nextPasses: () => [],
  prunePicks: () => [],
  passesToAlert: () => [],
};

export interface NetReminder {
  readonly slug: string;
  readonly name: string;
  readonly at: number;
}

export interface NetsDirectory {
  readonly fetchedAt: number;
  readonly nets: readonly unknown[];
}

export type NetsRefresh =
  | { readonly kind: 'ok'; readonly list: NetsDirectory }
  | { readonly kind: 'failed'; readonly reason: string; readonly cached: NetsDirectory | null };

export interface NetsFeature {
  /** The times of the weekly Thursday net. */
  nextNetReminders(minute: number, now: number): readonly number[];
  listedNetReminders(
    directory: NetsDirectory,
    slugs: readonly string[],
    minute: number,
    now: number,
  ): readonly NetReminder[];
  cachedNets(): Promise<NetsDirectory | null>;
  refreshNets(auth: AuthSource): Promise<NetsRefresh>;
}

export const NO_NETS: NetsFeature = {
  nextNetReminders: () => [],
  listedNetReminders: () => [],
  cachedNets: async () => null,
  refreshNets: async () => ({ kind: 'failed', reason: t('engine.notReady'), cached: null }),
};

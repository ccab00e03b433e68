/*
 * Keeps looking for mobile stations near this one and hands the results to its callbacks. A
 * repeating timer and each new own position both lead to refresh, which lets one sweep run at a
 * time. A sweep reads recent stations from the store, has sweepMobiles sort out who is near and
 * who is to be announced, and carries the resulting encounters over to the next sweep. They are
 * also stored, so that a restart doesn't announce the same stations again.
 */
import type { OwnPosition } from '../../../engine/features/location';
import type { LatLon } from '../../../foundation/great-circle';
import type { UnitSet } from '../../../foundation/locale/format-measure';
import { noteApp } from '../../../foundation/logs/app-log';
import type { TimerHandle, Timing } from '../../../foundation/time/timing';
import type { SettingsStore, StationStore } from '../../../storage';
import {
  isFilterRange,
  MAX_POSITION_AGE_MS,
  type MobileAlertPrefs,
  type MobileApproach,
  type OwnReference,
} from './mobile-approach';
import { type MobileEncounter, sanitizeEncounters, sweepMobiles } from './mobile-sweep';

/**
 * Positions cause sweeps of their own; this is the longest wait between two attempts while none
 * come in.
 */
const SWEEP_MS = 30_000;
const OWN_FRESH_MS = 60_000;
/** On a busy feed the car next door isn't among the few hundred that were heard last. */
const MOST_STATIONS = 10_000;
const ENCOUNTERS_KEY = 'mobileAlerts.encounters.v1';

interface MobileAlertDeps {
  readonly stations: StationStore;
  readonly settings: SettingsStore;
  readonly prefs: () => MobileAlertPrefs;
  readonly units: () => UnitSet;
  /** Base calls that are never announced. */
  readonly exclude: () => ReadonlySet<string>;
  readonly notify: (approach: MobileApproach, units: UnitSet) => Promise<void>;
  readonly onSweep: (approaching: readonly MobileApproach[]) => void;
  readonly onFilterRange: (
    range: { readonly latitude: number; readonly longitude: number; readonly km: number } | null,
  ) => void;
}

interface WatchLocation {
  subscribePosition(listener: (position: OwnPosition) => void): () => void;
  /** Where a station is that doesn't move and may have no receiver. */
  standsAt(): LatLon | null;
}

/** Watches for mobile stations that come near, wherever this one is. */
export type MobileAlertFeature = (deps: MobileAlertDeps) => Pick<MobileWatch, 'refresh' | 'stop'>;

export function mobileAlertsAt(location: WatchLocation, timing: Timing): MobileAlertFeature {
  return (deps) => {
    const watch = new MobileWatch(deps, location, timing);
    watch.start();
    return watch;
  };
}

class MobileWatch {
  private readonly deps: MobileAlertDeps;
  private readonly location: WatchLocation;
  private readonly timing: Timing;
  private own: OwnPosition | null = null;
  /**
   * Null until a sweep has read the stored ones. From then on this copy counts and settings are
   * only written.
   */
  private encounters: readonly MobileEncounter[] | null = null;
  private endFollowing = () => {};
  private timer: TimerHandle | null = null;
  private isStopped = false;
  /**
   * True until the last notify of a sweep has settled. A refresh in that time is dropped, not
   * queued; the next position or timer makes up for it.
   */
  private isSweeping = false;

  constructor(deps: MobileAlertDeps, location: WatchLocation, timing: Timing) {
    this.deps = deps;
    this.location = location;
    this.timing = timing;
  }

  start(): void {
    this.endFollowing = this.location.subscribePosition((position) => {
      this.own = position;
      this.refresh();
    });
    this.sweepLater();
  }

  /**
   * A sweep under way isn't cut off: it checks isStopped after listing the stations and before
   * each notification.
   */
  stop(): void {
    this.isStopped = true;
    this.timing.clearTimeout(this.timer);
    this.endFollowing();
  }

  refresh(): void {
    if (this.isStopped || this.isSweeping) return;
    const own = this.reference();
    if (!own) {
      this.deps.onSweep([]);
      this.deps.onFilterRange(null);
      return;
    }
    this.isSweeping = true;
    this.sweep(own)
      .catch((error: unknown) => noteApp('mobiles', `sweep failed: ${error instanceof Error ? error.message : error}`))
      .finally(() => {
        this.isSweeping = false;
      });
  }

  /**
   * The next round is set before this one runs, so an error thrown in refresh can't end the chain.
   */
  private sweepLater(): void {
    this.timer = this.timing.setTimeout(() => {
      this.sweepLater();
      this.refresh();
    }, SWEEP_MS);
  }

  /** Null when nobody knows where this station is now. */
  private reference(): OwnReference | null {
    // A position exactly 60,000 ms old still counts; one millisecond more and the standing place
    // is used instead.
    if (this.own && this.timing.now() - this.own.timestamp <= OWN_FRESH_MS) return this.own;
    const stands = this.location.standsAt();
    return stands && { ...stands, course: null, speedKnots: null };
  }

  private async sweep(own: OwnReference): Promise<void> {
    const { stations, settings, prefs, exclude, onSweep, onFilterRange, notify, units } = this.deps;
    const now = this.timing.now();
    onFilterRange(isFilterRange(own, prefs()));
    const before = this.encounters ?? sanitizeEncounters(await settings.getJson<unknown>(ENCOUNTERS_KEY, []));
    const since = now - MAX_POSITION_AGE_MS;
    const candidates = await stations.list({ since, withPositionOnly: true, limit: MOST_STATIONS });
    if (this.isStopped) return;

    // The preferences are read again here, as they may have changed while the store was answering.
    const swept = sweepMobiles({ own, candidates, prefs: prefs(), encounters: before, now, excluded: exclude() });
    // Kept before anyone is notified, so a notify that fails doesn't lead to the same alert in the
    // next sweep.
    this.encounters = swept.encounters;
    onSweep(swept.approaching);
    // A sweep that only moves lastQualifiedAt forward isn't written: three encounters before,
    // three after and no alerts leave the settings alone.
    if (swept.alerts.length > 0 || swept.encounters.length !== before.length) {
      await settings.setJson(ENCOUNTERS_KEY, swept.encounters, now);
    }
    for (const approach of swept.alerts) {
      if (this.isStopped) return;
      await notify(approach, units());
    }
  }
}

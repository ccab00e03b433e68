import { findIssBeaconProfile, ISS_BEACON_INTERVAL_SECONDS } from '../features/beacon/beacon-profile';
import type { Holdings } from './holdings';
import type { IssPassesModule } from './modules';

const PICKED_HOURS = 120;
const ALERTED_HOURS = 24;
const MIN_ELEVATION = 10;

/** What the station does for the space station: beacons while it is overhead, and notices before its passes. */
export class IssPasses implements IssPassesModule {
  private readonly engine: Holdings;
  private beaconedAt = 0;

  constructor(engine: Holdings) {
    this.engine = engine;
  }

  start(): void {
    const { engine } = this;
    const sync = () => engine.detach('iss.passAlerts', () => this.syncIssPassAlerts());
    engine.follow(
      ({ config }) => [
        config.issPassAlerts,
        config.issPassAlertFrom,
        config.issPassAlertUntil,
        config.issPassAlertMinElevation,
        config.issPassPicks,
        config.issPassAlertLeads,
      ],
      () => {
        sync();
        return undefined;
      },
    );
    engine.whileRunning(engine.features.iss.subscribeTle(sync));
    engine.whileRunning(engine.front.watch((inFront) => inFront && sync()));
  }

  heard(): void {
    this.beacon('beacon_on_hearing');
  }

  checkOverhead(): void {
    const { config, features } = this.engine;
    if (!config.issBeaconWhenHeard) return;
    const tle = features.iss.currentTle();
    const fix = features.location.cachedFix();
    if (!tle || !fix) return;
    const angles = features.iss.lookAngles(tle, this.engine.now(), fix);
    if (angles && angles.elevation > 0) this.beacon('beacon_on_pass');
  }

  async syncIssPassAlerts(): Promise<void> {
    const { config, features, notifications } = this.engine;
    const { iss, location } = features;
    const now = this.engine.now();
    const picks = iss.prunePicks(config.issPassPicks, now);
    if (!config.issPassAlerts && picks.length === 0) return notifications.cancelIssPassAlerts();

    iss.ensureTle(now);
    const tle = iss.currentTle();
    const fix = location.cachedFix();
    if (!tle || !fix) return notifications.cancelIssPassAlerts();
    const hours = picks.length > 0 ? PICKED_HOURS : ALERTED_HOURS;
    const rules = {
      enabled: config.issPassAlerts,
      fromMinute: config.issPassAlertFrom,
      untilMinute: config.issPassAlertUntil,
      minElevation: config.issPassAlertMinElevation,
      picks,
    };
    const passes = iss.passesToAlert(iss.nextPasses(tle, fix, now, hours, MIN_ELEVATION), rules, now);
    await notifications.scheduleIssPassAlerts(passes, config.issPassAlertLeads, now);
  }

  private beacon(action: 'beacon_on_hearing' | 'beacon_on_pass'): void {
    const { config, beacons, features } = this.engine;
    const profile = config.issBeaconWhenHeard && findIssBeaconProfile(config.beacons);
    const now = this.engine.now();
    if (!profile || Math.abs(now - this.beaconedAt) < ISS_BEACON_INTERVAL_SECONDS * 1000) return;
    this.beaconedAt = now;
    features.reports.trackEvent('iss', action);
    this.engine.detach('iss.beaconWhenHeard', () => beacons?.beaconProfileNow(profile.id, { route: 'rf' }));
  }
}

import { noteApp } from '../../foundation/logs/app-log';
import type { BackgroundLinkModule } from '../../native/background-link/api';
import type { LocationFix } from '../features/location';
import { type BackgroundLink, NO_BACKGROUND_BEACONS } from './api';
import type { ServiceReasons } from './service-reasons';

type FixHandler = (fix: LocationFix) => Promise<void>;

/** Lets beacons have the service's GPS while the app is behind. */
export class BackgroundBeacons {
  /** The GPS is held for beacons. */
  armed = false;
  private readonly service: BackgroundLinkModule;
  private readonly reasons: ServiceReasons;
  private endFixes: () => void = () => {};

  constructor(service: BackgroundLinkModule, reasons: ServiceReasons) {
    this.service = service;
    this.reasons = reasons;
  }

  async start(): ReturnType<BackgroundLink['startBackgroundBeaconing']> {
    if (!this.reasons.canHoldGps) return NO_BACKGROUND_BEACONS;
    const reason = (await this.reasons.set('beacon', true)) ?? this.reasons.gpsRefusal;
    if (reason !== null) {
      this.armed = false;
      noteApp('beacon', `background location refused: ${reason}`);
      return { ok: false, reason };
    }
    if (!this.armed) noteApp('beacon', 'background location started');
    this.armed = true;
    return { ok: true };
  }

  async stop(): Promise<void> {
    if (this.armed) noteApp('beacon', 'background location stopped');
    this.armed = false;
    await this.reasons.set('beacon', false);
  }

  takeFixes(handler: FixHandler | null): void {
    this.endFixes();
    const subscription =
      handler &&
      this.service.addListener('onLocation', ({ coords, timestamp }) => {
        const { latitude, longitude, altitude, accuracy, heading, speed } = coords;
        const fix = {
          coords: { latitude, longitude, altitude, accuracy, altitudeAccuracy: null, heading, speed },
          timestamp,
        };
        handler(fix).catch(() => undefined);
      });
    this.endFixes = () => subscription?.remove();
  }
}

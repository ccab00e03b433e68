import { isRecord } from '../../../foundation/json';
import { isFiniteNumber } from '../../../foundation/state/stored-values';
import { errorFrom } from './nmea-fixes';
import { knownDilution } from './nmea-sentences';
import type { ReceiverFix } from './receiver-fix';

/** What one line of gpsd meant. */
export interface GpsReport {
  /** The GPS receiver behind gpsd speaks, not gpsd alone. */
  readonly fromReceiver: boolean;
  readonly fix: ReceiverFix | null;
  readonly note: GpsdNote | null;
}

/** Something for the log, in English. */
export interface GpsdNote {
  readonly kind: 'version' | 'devices' | 'error';
  readonly text: string;
}

/** Asks for everything that gpsd hears from now on. */
export const GPSD_WATCH = '?WATCH={"enable":true,"json":true}\n';
/** Asks for a sign of life. */
export const GPSD_POLL = '?VERSION;\n';

/** With several receivers behind one gpsd, the one that was followed keeps its place that long without a fix. */
const GPSD_RECEIVER_HOLD_MS = 5000;
/** Receivers tell where they are every second or two. */
const MOTION_HOLD_MS = 3000;

const MOST_TEXT = 80;
const MOST_DEVICES = 4;
const DEAD_RECKONING = 5;
const SIMULATED = 8;

const FROM_GPSD: GpsReport = { fromReceiver: false, fix: null, note: null };
const FROM_RECEIVER: GpsReport = { fromReceiver: true, fix: null, note: null };

type Members = Readonly<Record<string, unknown>>;

/** What the newest report of the satellites said. */
interface Sky {
  readonly device: string;
  readonly satellites: number | null;
  readonly hdop: number | null;
  readonly vdop: number | null;
}

/** What a report says besides the place. */
interface Motion extends Pick<ReceiverFix, 'altitude' | 'speedMps' | 'course'> {
  readonly second: number | null;
  readonly at: number;
}

/** Follows one receiver through the reports of gpsd. */
export class GpsdTracker {
  private isFixed = false;
  private sky: Sky | null = null;
  private followed: { readonly device: string; readonly fixAt: number } | null = null;
  /** By the newest report, and by the last one of the second before. */
  private motion: Motion | null = null;
  private motionBefore: Motion | null = null;

  get hasFix(): boolean {
    return this.isFixed;
  }

  get satellites(): number | null {
    return this.sky?.satellites ?? null;
  }

  /** Null for a line that gpsd wouldn't write. */
  accept(line: string, now: number): GpsReport | null {
    const report = readReport(line);
    if (!report) return null;
    if (report.class !== 'TPV' && report.class !== 'SKY') return { ...FROM_GPSD, note: noteOf(report) };
    const device = readText(report.device) ?? '';
    if (!this.follows(device, now)) return FROM_RECEIVER;
    if (report.class === 'TPV') return { ...FROM_RECEIVER, fix: this.takePosition(report, device, now) };
    this.takeSky(report, device);
    return FROM_RECEIVER;
  }

  private follows(device: string, now: number): boolean {
    const { followed } = this;
    return !followed || followed.device === device || now - followed.fixAt > GPSD_RECEIVER_HOLD_MS;
  }

  private takePosition(report: Members, device: string, now: number): ReceiverFix | null {
    const point = pointOf(report);
    if (!point) {
      if (this.followed?.device === device) this.followed = null;
      if (!this.followed) this.isFixed = false;
      return null;
    }
    if (this.sky?.device !== device) this.sky = null;
    this.followed = { device, fixAt: now };
    this.isFixed = true;
    const is3d = report.mode === 3;
    const measured = measuredError(report);
    const speed = numberOf(report, 'speed');
    const track = numberOf(report, 'track');
    const utcMs = timeOf(report);
    const { altitude, speedMps, course } = this.completed({
      altitude: altitudeOf(report),
      speedMps: speed !== null && speed >= 0 ? speed : null,
      course: track !== null && track >= 0 && track <= 360 ? track % 360 : null,
      second: utcMs,
      at: now,
    });
    return {
      ...point,
      altitude: is3d ? altitude : null,
      speedMps,
      course,
      utcMs,
      quality: null,
      satellites: this.satellites,
      hdop: this.sky?.hdop ?? null,
      fixMode: is3d ? '3d' : '2d',
      accuracyM: measured ?? errorFrom(this.sky?.hdop ?? null),
      accuracyMeasured: measured !== null,
      altitudeAccuracyM: is3d ? (above0(report, 'epv') ?? errorFrom(this.sky?.vdop ?? null)) : null,
    };
  }

  /**
   * gpsd reports each sentence of a receiver by itself. Until the one with the course comes, it works out the speed from
   * places that may jump, so that of the second before is better.
   */
  private completed(motion: Motion): Motion {
    if (this.motion?.second !== motion.second) this.motionBefore = this.motion;
    this.motion = motion;
    const before = this.motionBefore;
    if (!before || motion.at - before.at > MOTION_HOLD_MS) return motion;
    const { speedMps, course } = motion.course === null ? before : motion;
    return { ...motion, altitude: motion.altitude ?? before.altitude, speedMps, course };
  }

  /** gpsd leaves out what hasn't changed. */
  private takeSky(report: Members, device: string): void {
    const known = this.sky?.device === device ? this.sky : null;
    this.sky = {
      device,
      satellites: usedSatellites(report) ?? known?.satellites ?? null,
      hdop: knownDilution(numberOf(report, 'hdop')) ?? known?.hdop ?? null,
      vdop: knownDilution(numberOf(report, 'vdop')) ?? known?.vdop ?? null,
    };
  }
}

function readReport(line: string): Members | null {
  try {
    const report: unknown = JSON.parse(line);
    return isRecord(report) && typeof report.class === 'string' ? report : null;
  } catch {
    return null;
  }
}

function pointOf(report: Members): Pick<ReceiverFix, 'latitude' | 'longitude'> | null {
  const [latitude, longitude] = [numberOf(report, 'lat'), numberOf(report, 'lon')];
  const isFix = report.mode === 2 || report.mode === 3;
  if (!isFix || report.status === DEAD_RECKONING || report.status === SIMULATED) return null;
  if (latitude === null || longitude === null || Math.abs(latitude) > 90 || Math.abs(longitude) > 180) return null;
  return { latitude, longitude };
}

/** Above the sea. Older versions give it under another name, or only above the ellipsoid. */
function altitudeOf(report: Members): number | null {
  const known = numberOf(report, 'altMSL') ?? numberOf(report, 'alt');
  const [aboveEllipsoid, geoid] = [numberOf(report, 'altHAE'), numberOf(report, 'geoidSep')];
  return known ?? (aboveEllipsoid !== null && geoid !== null ? aboveEllipsoid - geoid : null);
}

function measuredError(report: Members): number | null {
  const [east, north] = [above0(report, 'epx'), above0(report, 'epy')];
  return above0(report, 'eph') ?? (east !== null && north !== null ? Math.hypot(east, north) : null);
}

function usedSatellites({ uSat, satellites }: Members): number | null {
  if (isFiniteNumber(uSat) && uSat >= 0) return Math.round(uSat);
  if (!Array.isArray(satellites)) return null;
  return satellites.filter((satellite) => isRecord(satellite) && satellite.used === true).length;
}

function timeOf({ time }: Members): number | null {
  const utcMs = typeof time === 'string' ? Date.parse(time) : Number.NaN;
  return Number.isNaN(utcMs) ? null : utcMs;
}

function noteOf(report: Members): GpsdNote | null {
  switch (report.class) {
    case 'VERSION': {
      const release = readText(report.release);
      return release === null ? null : { kind: 'version', text: `gpsd ${release}` };
    }
    case 'DEVICES':
      return { kind: 'devices', text: deviceWords(Array.isArray(report.devices) ? report.devices : []) };
    case 'ERROR':
      return {
        kind: 'error',
        text: `gpsd answered with an error: ${readText(report.message) ?? 'no reason given'}`,
      };
    default:
      return null;
  }
}

function deviceWords(devices: readonly unknown[]): string {
  if (devices.length === 0) return 'gpsd has no GPS receiver';
  const named = devices.slice(0, MOST_DEVICES).map((device) => {
    const { path, driver } = isRecord(device) ? device : {};
    const driverName = readText(driver);
    return `${readText(path) ?? 'unnamed'}${driverName === null ? '' : ` (${driverName})`}`;
  });
  const more = devices.length - named.length;
  return `gpsd receivers: ${named.join(', ')}${more > 0 ? `, and ${more} more` : ''}`;
}

/** As much of a text as belongs into one line of the log. */
function readText(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const text = value.replace(/[^\x20-\x7e]+/g, ' ').trim();
  return text.slice(0, MOST_TEXT) || null;
}

function numberOf(report: Members, name: string): number | null {
  const value = report[name];
  return isFiniteNumber(value) ? value : null;
}

function above0(report: Members, name: string): number | null {
  const value = numberOf(report, name);
  return value !== null && value > 0 ? value : null;
}

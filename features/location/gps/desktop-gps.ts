import { latin1ToBytes } from '../../../core';
import type { Timing } from '../../../foundation/time/timing';
import { ListenerSet } from '../../../links/listener-set';
import type { LocationFix } from '../../../native/location/api';
import { Published } from '../../../seam/service';
import type { GpsLink, GpsLinkHandlers, GpsLinks } from './gps-links';
import { describeGpsPort, GpsLog, hasLineSpeed, NO_DATA_MS } from './gps-log';
import { isPortOf } from './gps-ports';
import { GpsdReader, type GpsReader, NmeaReader } from './gps-readers';
import type { GpsReceiver } from './gps-receiver';
import {
  type DesktopGpsSetting,
  type GpsReceiverSnapshot,
  type GpsReceiverStatus,
  NO_DESKTOP_GPS,
} from './gps-setting';
import { type GpsdAddress, parseGpsdPortId } from './gpsd-address';
import { GPSD_POLL, GPSD_WATCH, type GpsdNote } from './gpsd-reports';
import { gpsLocationObject, type ReceiverFix } from './receiver-fix';

interface DesktopGpsDeps {
  readonly timing: Timing;
  readonly links: GpsLinks;
  /** Writes one line into the log. */
  readonly note: (line: string) => void;
}

/** Without a valid sentence for so long, the other speed is tried. */
const PROBE_MS = 3000;
/**
 * Systems name their ports anew when devices are plugged in again, and this one may now be that of a TNC. After so many
 * speeds in vain it is left alone for longer than the TNC's link waits between two attempts.
 */
const PROBES_IN_A_ROW = 4;
const LEFT_ALONE_MS = 12_000;
/** Older fixes no longer say where the receiver is. */
const FIX_FRESH_MS = 5000;
/** Silence of gpsd after which it is asked for a sign of life, and after which it counts as gone. */
const NET_ASK_MS = 10_000;
const NET_GONE_MS = 25_000;
const FIRST_RETRY_MS = 2000;
const LONGEST_RETRY_MS = 30_000;
const TICK_MS = 1000;
/** A port that isn't closed by then won't be. */
const CLOSE_WAIT_MS = 2000;

/** One opening of the port, from the attempt until it is lost. */
interface Line {
  readonly opening: Promise<GpsLink>;
  /** Null until it is open. */
  openedAt: number | null;
  /** When something came that makes sense; null before it did. */
  spokenAt: number | null;
  /** The same of the receiver itself, which may be silent behind a gpsd that isn't. */
  heardAt: number | null;
  /** When gpsd was last asked for a sign of life. */
  askedAt: number;
}

/** The GPS receiver of a computer: at a serial port, behind Garmin's driver, or shared in the network by gpsd. */
export class DesktopGpsReceiver implements GpsReceiver {
  readonly snapshot = new Published<GpsReceiverSnapshot>({ setting: NO_DESKTOP_GPS, status: { kind: 'off' } });
  private readonly deps: DesktopGpsDeps;
  private readonly log: GpsLog;
  private readonly fixListeners = new ListenerSet<[LocationFix]>();
  private setting = NO_DESKTOP_GPS;
  /** Where gpsd runs, for a receiver in the network. */
  private gpsd: GpsdAddress | null = null;
  private reader: GpsReader = new NmeaReader();
  private latest: { readonly fix: ReceiverFix; readonly place: LocationFix; readonly heardAt: number } | null = null;
  private notes = new Map<GpsdNote['kind'], string>();

  private line: Line | null = null;
  /** Why there is no line, while the next attempt is waited for. */
  private failure: { readonly error: string | null } | null = null;
  /** Of the next attempt, or of the next look at an open line. */
  private timer: unknown;
  private attempts = 0;
  /** Settled once the last port may be opened again. */
  private released: Promise<unknown> = Promise.resolve();

  /** The port of a Bluetooth receiver is found anew each time. */
  private foundPort: string | null = null;
  private baud = 9600;
  private goodBaud = 9600;
  private probes = 0;

  constructor(deps: DesktopGpsDeps) {
    this.deps = deps;
    this.log = new GpsLog(deps.note);
  }

  /** Starts anew also when nothing has changed. */
  configure(setting: DesktopGpsSetting): void {
    const description = describeGpsPort(setting);
    if (description !== describeGpsPort(this.setting)) this.deps.note(`receiver: ${description}`);
    this.log.forget();
    this.notes = new Map();
    this.setting = setting;
    this.gpsd = parseGpsdPortId(setting.port);
    this.reader = this.gpsd ? new GpsdReader() : new NmeaReader();
    this.latest = null;
    this.letGo();
    this.failure = null;
    this.attempts = 0;
    this.probes = 0;
    this.foundPort = null;
    this.baud = setting.baud === 'auto' ? this.goodBaud : setting.baud;
    if (setting.port === null) this.publish();
    else this.connect();
  }

  /** Doesn't wait for the next attempt: a port was just plugged in. */
  reconnectNow(): void {
    if (!this.failure) return;
    this.attempts = 0;
    this.letGo();
    this.connect();
  }

  stop(): void {
    this.letGo();
    this.failure = null;
    this.publish();
  }

  get isConfigured(): boolean {
    return this.setting.port !== null;
  }

  latestFix(): LocationFix | null {
    return this.latest?.place ?? null;
  }

  freshFix(): LocationFix | null {
    return this.isFresh() ? this.latestFix() : null;
  }

  onFix(listener: (fix: LocationFix) => void): () => void {
    return this.fixListeners.add(listener);
  }

  private connect(): void {
    const isWanted = () => this.line === line;
    const handlers: GpsLinkHandlers = {
      data: (bytes) => isWanted() && this.take(line, bytes),
      closed: (error) => isWanted() && this.fail(error),
    };
    const opening = this.open(this.setting, handlers, isWanted);
    const line: Line = { opening, openedAt: null, spokenAt: null, heardAt: null, askedAt: 0 };
    this.line = line;
    this.failure = null;
    opening.then(
      () => isWanted() && this.opened(line),
      (error: unknown) => isWanted() && this.fail((error instanceof Error && error.message) || null),
    );
    this.publish();
  }

  private async open(
    { port, btAddress }: DesktopGpsSetting,
    handlers: GpsLinkHandlers,
    isWanted: () => boolean,
  ): Promise<GpsLink> {
    const { links } = this.deps;
    await this.released;
    let found = port;
    if (btAddress !== null && isWanted()) {
      found = (await links.list()).find((choice) => isPortOf(this.setting, choice))?.port ?? null;
    }
    // A device that has no port at the moment, which says enough by itself.
    if (found === null || !isWanted()) throw new Error();
    this.foundPort = found;
    this.reader.reconnected();
    return this.gpsd ? this.openGpsd(this.gpsd, handlers) : links.open(found, this.baud, handlers);
  }

  private async openGpsd(address: GpsdAddress, handlers: GpsLinkHandlers): Promise<GpsLink> {
    const { connect } = this.deps.links;
    if (!connect) throw new Error('this app cannot open a network connection here');
    const link = await connect(address, handlers);
    try {
      await link.write?.(latin1ToBytes(GPSD_WATCH));
      return link;
    } catch (error) {
      link.close();
      throw error;
    }
  }

  private opened(line: Line): void {
    const now = this.deps.timing.uptime();
    line.openedAt = now;
    line.askedAt = now;
    this.lookLater(line, now);
    this.publish();
  }

  private take(line: Line, bytes: Uint8Array): void {
    const now = this.deps.timing.uptime();
    for (const { fromReceiver, fix, note } of this.reader.read(bytes, now)) {
      line.spokenAt = now;
      this.attempts = 0;
      if (fromReceiver) {
        line.heardAt = now;
        this.probes = 0;
        if (this.isProbed) this.goodBaud = this.baud;
      }
      if (note && this.notes.get(note.kind) !== note.text) {
        this.notes.set(note.kind, note.text);
        this.deps.note(note.text);
      }
      if (fix) {
        const place = gpsLocationObject(fix, this.deps.timing.now());
        this.latest = { fix, place, heardAt: now };
        this.fixListeners.tell(place);
      }
    }
    this.publish();
  }

  private fail(error: string | null): void {
    // Whoever can't open a port learns nothing about its speed.
    if (this.line?.openedAt === null) this.probes = 0;
    this.letGo();
    this.failure = { error };
    const wait = Math.min(LONGEST_RETRY_MS, FIRST_RETRY_MS * 2 ** this.attempts++);
    this.timer = this.deps.timing.setTimeout(() => this.connect(), wait);
    this.publish();
  }

  /** Ends the line, also one that is still being opened, and whatever is waited for. */
  private letGo(): void {
    const { timing } = this.deps;
    timing.clearTimeout(this.timer);
    if (!this.line) return;
    const closed = this.line.opening.then((link) => link.close());
    this.line = null;
    // The system gives a port to one user at a time, so the next opening waits for this.
    this.released = new Promise((resolve) => {
      const timer = timing.setTimeout(() => resolve(undefined), CLOSE_WAIT_MS);
      closed
        .catch(() => {
          // It was never open, or is gone.
        })
        .finally(() => {
          timing.clearTimeout(timer);
          resolve(undefined);
        });
    });
  }

  private lookLater(line: Line, openedAt: number): void {
    this.timer = this.deps.timing.setTimeout(() => this.look(line, openedAt), TICK_MS);
  }

  /** Silence makes no event of its own. */
  private look(line: Line, openedAt: number): void {
    const now = this.deps.timing.uptime();
    const silence = now - (line.spokenAt ?? openedAt);
    if (this.gpsd && silence >= NET_GONE_MS) {
      const wasThere = line.spokenAt !== null;
      const never = 'connected, but it did not answer as gpsd does';
      this.fail(wasThere ? `nothing from gpsd for ${NET_GONE_MS / 1000} s` : never);
    } else if (this.isProbed && line.heardAt === null && silence >= PROBE_MS) {
      this.probes++;
      this.baud = this.baud === 9600 ? 4800 : 9600;
      this.letGo();
      if (this.probes % PROBES_IN_A_ROW > 0) this.connect();
      else this.timer = this.deps.timing.setTimeout(() => this.connect(), LEFT_ALONE_MS);
    } else {
      if (this.gpsd && silence >= NET_ASK_MS && now - line.askedAt >= NET_ASK_MS) this.poll(line, now);
      this.publish();
      this.lookLater(line, openedAt);
    }
  }

  private poll(line: Line, now: number): void {
    line.askedAt = now;
    line.opening
      .then((link) => link.write?.(latin1ToBytes(GPSD_POLL)))
      .catch(() => {
        // A connection that is gone says so itself, or by its silence.
      });
  }

  private get isProbed(): boolean {
    return this.setting.baud === 'auto' && hasLineSpeed(this.setting.port);
  }

  private isFresh(): boolean {
    return (
      this.reader.hasFix && this.latest !== null && this.deps.timing.uptime() - this.latest.heardAt <= FIX_FRESH_MS
    );
  }

  private publish(): void {
    const { setting, baud, line } = this;
    const status = this.status();
    this.log.follow(status, { setting, baud, hasSpoken: line?.heardAt != null }, this.deps.timing.uptime());
    this.snapshot.set({ setting, status });
  }

  private status(): GpsReceiverStatus {
    const { line, latest, failure } = this;
    const port = this.foundPort ?? this.setting.port;
    if (port === null) return { kind: 'off' };
    if (failure) return { kind: 'unavailable', port, error: failure.error };
    if (!line || line.openedAt === null || line.heardAt === null) {
      return { kind: this.isSilent(line) ? 'no-data' : 'connecting', port };
    }
    if (this.deps.timing.uptime() - line.heardAt > NO_DATA_MS) return { kind: 'no-data', port };
    if (!latest || !this.isFresh()) return { kind: 'no-fix', port, satellites: this.reader.satellites };
    const { satellites, hdop, fixMode, accuracyM, accuracyMeasured } = latest.fix;
    const metres = accuracyM === null ? null : Math.max(1, Math.round(accuracyM));
    return { kind: 'fix', port, satellites, hdop, fixMode, accuracyM: metres, accuracyMeasured };
  }

  /** Whether a receiver that has said nothing yet has had the time to. */
  private isSilent(line: Line | null): boolean {
    // Both speeds were tried.
    if (this.isProbed) return this.probes >= 2;
    if (!line || line.openedAt === null) return false;
    // Whoever answers nothing at all may be no gpsd: that shows when the connection is given up.
    const isThere = !this.gpsd || line.spokenAt !== null;
    return isThere && this.deps.timing.uptime() - line.openedAt >= NO_DATA_MS;
  }
}

import { isGarminPort } from './garmin-usb';
import type { DesktopGpsSetting, GpsReceiverSnapshot, GpsReceiverStatus } from './gps-setting';
import { parseGpsdPortId } from './gpsd-address';

// What people who help get to read about the receiver, in English whatever the app speaks.

/** Silence after which a receiver counts as saying nothing. */
export const NO_DATA_MS = 5000;
/** At the edge of reception, fixes come and go all the time. */
const LOG_QUIET_MS = 60_000;

/** What the log needs to know of the line besides its status. */
interface LineFacts {
  readonly setting: DesktopGpsSetting;
  /** The speed in use. */
  readonly baud: number;
  /** The receiver has said something since the line was opened. */
  readonly hasSpoken: boolean;
}

/** Writes down how the receiver fares, without filling the log. */
export class GpsLog {
  private readonly note: (line: string) => void;
  private kind: GpsReceiverStatus['kind'] = 'off';
  private since = 0;
  private changes = 0;
  private written: { readonly kind: GpsReceiverStatus['kind']; readonly at: number } | null = null;

  constructor(note: (line: string) => void) {
    this.note = note;
  }

  /** Another receiver has a history of its own. */
  forget(): void {
    this.written = null;
    this.changes = 0;
  }

  follow(status: GpsReceiverStatus, line: LineFacts, now: number): void {
    const { kind } = status;
    if (kind !== this.kind) {
      this.kind = kind;
      this.since = now;
      this.changes++;
    }
    const { written } = this;
    if (kind === 'connecting' || kind === 'off' || kind === written?.kind) return;
    const comesAndGoes = isReceiving(kind) && written !== null && isReceiving(written.kind);
    if (comesAndGoes && now - written.at < LOG_QUIET_MS) return;

    const seconds = Math.round((now - this.since) / 1000);
    const lasting = seconds >= 2 ? `, for ${seconds} s` : '';
    const since = comesAndGoes && this.changes > 1 ? ` (${this.changes} changes since the last line)` : '';
    this.note(`${changeWords(status, line, written !== null)}${lasting}${since}`);
    this.written = { kind, at: now };
    this.changes = 0;
  }
}

function isReceiving(kind: GpsReceiverStatus['kind']): boolean {
  return kind === 'fix' || kind === 'no-fix';
}

function changeWords(status: GpsReceiverStatus, { setting, baud, hasSpoken }: LineFacts, wasThere: boolean): string {
  const speed = hasLineSpeed(setting.port) ? baud : null;
  if (status.kind === 'unavailable' && wasThere) return `lost ${status.port}${reason(status.error)}`;
  if (status.kind !== 'no-data') return statusWords(status, speed);
  const nothing = `no ${speed === null ? 'reports' : 'NMEA'} from ${status.port}`;
  if (hasSpoken) return `${nothing} for ${NO_DATA_MS / 1000} s`;
  if (speed === null) return nothing;
  return setting.baud === 'auto' ? `${nothing} at either speed` : `${nothing} at ${speed} baud`;
}

/** One line for the support file; null where there can't be a receiver. */
export function describeGpsReceiver(receiver: GpsReceiverSnapshot | null): string | null {
  if (!receiver) return null;
  const { setting, status } = receiver;
  return setting.port === null ? 'none' : `${describeGpsPort(setting)}; ${statusWords(status, null)}`;
}

export function describeGpsPort({ port, btAddress, baud }: DesktopGpsSetting): string {
  if (port === null) return 'none';
  if (!hasLineSpeed(port)) return port;
  const radio = btAddress === null ? '' : ` (Bluetooth ${btAddress})`;
  return `${port}${radio} at ${baud === 'auto' ? 'auto speed' : `${baud} baud`}`;
}

/** Programs in the network and Garmin's driver have none. */
export function hasLineSpeed(port: string | null): boolean {
  return port !== null && !isGarminPort(port) && parseGpsdPortId(port) === null;
}

function statusWords(status: GpsReceiverStatus, baud: number | null): string {
  switch (status.kind) {
    case 'off':
      return 'off';
    case 'connecting':
      return `opening ${status.port}`;
    case 'unavailable':
      return `cannot open ${status.port}${reason(status.error)}`;
    case 'no-data':
      return `no NMEA from ${status.port}`;
    case 'no-fix':
      return `no fix from ${heardFrom(status, baud)}`;
    case 'fix': {
      const { fixMode, accuracyM, accuracyMeasured } = status;
      const mode = fixMode === null ? '' : `, ${fixMode.toUpperCase()}`;
      const accuracy = accuracyM === null ? '' : `, ±${accuracyM} m${accuracyMeasured ? '' : ' (from HDOP)'}`;
      return `fix from ${heardFrom(status, baud)}${mode}${accuracy}`;
    }
  }
}

function heardFrom(status: { readonly port: string; readonly satellites: number | null }, baud: number | null): string {
  const { port, satellites } = status;
  return `${port}${baud === null ? '' : ` at ${baud} baud`}${satellites === null ? '' : `, ${satellites} satellites`}`;
}

function reason(error: string | null): string {
  return error === null ? '' : `: ${error}`;
}

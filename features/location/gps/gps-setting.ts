import { isRecord } from '../../../foundation/json';
import { filledText, oneOf } from '../../../foundation/state/stored-values';

/** Which GPS receiver the station listens to. */
export interface DesktopGpsSetting {
  /**
   * The system's name of a serial port, "gpsd:HOST:PORT", "garmin:1", or in a browser "usb:1546:01a7". Null for none.
   */
  readonly port: string | null;
  /** A Bluetooth receiver is known by its address: the system may give its port another name every time. */
  readonly btAddress: string | null;
  /** "auto" tries one after the other. */
  readonly baud: GpsBaud;
}

export const GPS_BAUDS = ['auto', 4800, 9600] as const;
export type GpsBaud = (typeof GPS_BAUDS)[number];

export const NO_DESKTOP_GPS: DesktopGpsSetting = { port: null, btAddress: null, baud: 'auto' };

export type GpsReceiverStatus =
  | { readonly kind: 'off' }
  /** Being opened, or open and yet to say something. */
  | { readonly kind: 'connecting'; readonly port: string }
  /** It can't be opened, or was lost. It is tried again and again. */
  | { readonly kind: 'unavailable'; readonly port: string; readonly error: string | null }
  | { readonly kind: 'no-data'; readonly port: string }
  | { readonly kind: 'no-fix'; readonly port: string; readonly satellites: number | null }
  | GpsFixStatus;

interface GpsFixStatus {
  readonly kind: 'fix';
  readonly port: string;
  readonly satellites: number | null;
  readonly hdop: number | null;
  readonly fixMode: '2d' | '3d' | null;
  /** Whole metres. */
  readonly accuracyM: number | null;
  readonly accuracyMeasured: boolean;
}

export interface GpsReceiverSnapshot {
  readonly setting: DesktopGpsSetting;
  readonly status: GpsReceiverStatus;
}

/** The setting as it was stored. */
export function parseDesktopGpsSetting(stored: unknown): DesktopGpsSetting {
  const { port, btAddress, baud } = isRecord(stored) ? stored : {};
  const named = filledText(port);
  return {
    port: named,
    btAddress: named === null ? null : filledText(btAddress),
    baud: oneOf(baud, GPS_BAUDS, 'auto'),
  };
}

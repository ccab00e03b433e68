import type { DesktopSerialEntry } from '../../../links/streams/desktop-serial';
import type { GpsdAddress } from './gpsd-address';

/** A port that a GPS receiver may be at. */
export type GpsPortChoice = DesktopSerialEntry;

export interface GpsLinkHandlers {
  data(bytes: Uint8Array): void;
  /** It ended by itself. */
  closed(error: string | null): void;
}

export interface GpsLink {
  close(): unknown;
  /** Only where somebody listens: receivers talk by themselves. */
  write?(bytes: Uint8Array): Promise<void>;
}

/** How the machine under the station reaches GPS receivers. */
export interface GpsLinks {
  list(): Promise<readonly GpsPortChoice[]>;
  open(port: string, baud: number, handlers: GpsLinkHandlers): Promise<GpsLink>;
  /** Null where there is no way into the network. */
  readonly connect: ((address: GpsdAddress, handlers: GpsLinkHandlers) => Promise<GpsLink>) | null;
}

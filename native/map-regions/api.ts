/** A map file of one area, stored for drawing without a network. */
export interface OfflineRegion {
  /** The file's name without its ending. */
  readonly id: string;
  readonly fileName: string;
  readonly bytes: number;
  readonly minZoom: number;
  readonly maxZoom: number;
  readonly bounds: RegionBounds;
  /** Where maps read it from. */
  readonly url: string;
}

/** In degrees. */
export type RegionBounds = readonly [west: number, south: number, east: number, north: number];

export interface WantedRegion {
  readonly fileName: string;
  readonly url: string;
  readonly bytes: number;
  /** Empty where nobody knows it. */
  readonly sha256: string;
}

export type RegionOutcome = { readonly ok: true; readonly region: OfflineRegion } | RegionFailure;

/** Nothing of the file was kept, except of one that "exists". */
export type RegionFailure =
  | {
      readonly ok: false;
      readonly reason: 'exists' | 'invalid' | 'failed' | 'canceled';
      /** The name of the file, or of a failure its own words. */
      readonly detail: string | null;
    }
  | {
      readonly ok: false;
      readonly reason: 'space';
      readonly detail: string;
      readonly needed: number;
      readonly free: number;
    };

/** From 0 to 1. */
export type RegionProgress = (fraction: number) => void;

/** The map files, where the station runs. */
export interface RegionFiles {
  /** Sorted by id. Whatever else lies among them is passed over. */
  list(): Promise<readonly OfflineRegion[]>;
  /** Never fails: the outcome tells. The signal cancels it. */
  download(wanted: WantedRegion, progress: RegionProgress, signal: AbortSignal): Promise<RegionOutcome>;
  /** Does nothing where there is no such region. */
  delete(id: string): Promise<void>;
}

/** The same on the side of the screens, where the user picks files. */
export interface RegionPicker {
  /** Whether this device can keep map files and draw them. */
  offlineRegionsAvailable(): boolean;
  readonly regionsLieOn: 'phone' | 'computer' | 'browser';
  /** Lets the user pick a map file and stores a copy. Never fails. */
  importRegion(): Promise<RegionOutcome>;
}

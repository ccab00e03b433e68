import type { DeviceIdDatabase, DeviceInfo } from '../../core';
import type { UnitSet } from '../../foundation/format-measure';
import { t } from '../../foundation/language';
import type { SettingsStore, StationStore } from '../../storage';

/** How the database that names the devices behind destination calls is doing. */
export interface DeviceIdStatus {
  readonly generatedAt: string | null;
  readonly fetchedAt: number | null;
  readonly entryCount: number;
  readonly updating: boolean;
  readonly error: string | null;
}

export const NO_DEVICE_IDS: DeviceIdStatus = {
  generatedAt: null,
  fetchedAt: null,
  entryCount: 0,
  updating: false,
  error: null,
};

export interface MicEDeviceMatch {
  readonly info: DeviceInfo;
  /** The comment without the characters that name the device. */
  readonly comment: string;
}

export interface DeviceIdService {
  load(): Promise<void>;
  status(): DeviceIdStatus;
  /** The database itself, from which windows answer at once. */
  database(): DeviceIdDatabase | null;
  isStale(now: number): boolean;
  /** A problem text, or null. */
  update(url: string, now: number): Promise<string | null>;
}

export interface DeviceIdFeature {
  create(settings: SettingsStore): DeviceIdService;
  lookup(database: DeviceIdDatabase | null, tocall: string | null): DeviceInfo | null;
  lookupMicE(database: DeviceIdDatabase | null, comment: string | null): MicEDeviceMatch | null;
}

export const NO_DEVICE_ID_FEATURE: DeviceIdFeature = {
  create: () => ({
    async load() {},
    status: () => NO_DEVICE_IDS,
    database: () => null,
    isStale: () => false,
    update: async () => t('engine.notReady'),
  }),
  lookup: () => null,
  lookupMicE: () => null,
};

/** A mobile station that is, or soon will be, within range. */
export interface MobileApproach {
  readonly callsign: string;
  readonly kind: 'inRange' | 'closing';
  readonly distanceKm: number;
  readonly bearing: number;
  readonly closestKm: number;
  readonly closestInMs: number | null;
  readonly enteringInMs: number | null;
  readonly frequency: ParsedFrequency | null;
  readonly speedKnots: number;
  readonly course: number;
}

export interface ParsedFrequency {
  readonly mhz: number;
  readonly label: string;
  readonly tone: string | null;
}

export interface MobileAlertPrefs {
  readonly rangeKm: number;
  /** How far ahead of its arrival a station is announced. */
  readonly horizonMs: number;
  readonly frequencyFilter: 'any' | 'withFrequency';
}

export interface MobileAlertDeps {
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

/** Watches for mobile stations that come near. Null while the build doesn't. */
export type MobileAlertFeature = ((deps: MobileAlertDeps) => { refresh(): void; stop(): void }) | null;

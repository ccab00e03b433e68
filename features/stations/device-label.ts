import { type DeviceInfo, describeDevice } from '../../core';
import type { AppEngine } from '../../engine/app-engine';
import type { Station } from '../../storage';

/** The vendor of this app, whose models already say all there is to say. */
export const OWN_VENDOR = 'Halvorix LLC';

export type DeviceLookups = Pick<AppEngine, 'lookupDevice' | 'lookupMicEDevice'>;

interface StationDevice {
  readonly info: DeviceInfo | null;
  /** What the station says, without the characters that name its device. */
  readonly comment: string | null;
}

/** What a station sends with. Mic-E packets tell it in their comment, since their destination is part of the position. */
export function stationDevice(
  { comment, lastTocall, micEStatus }: Pick<Station, 'comment' | 'lastTocall' | 'micEStatus'>,
  { lookupDevice, lookupMicEDevice }: DeviceLookups,
): StationDevice {
  const match = micEStatus === null ? null : lookupMicEDevice(comment);
  return match ?? { info: lookupDevice(lastTocall), comment };
}

export function deviceName(info: DeviceInfo): string | null {
  return info.vendor === OWN_VENDOR && info.model ? info.model : describeDevice(info);
}

/** The device and its class, "Acme X1 · Tracker"; null when it isn't known. */
export function deviceLabel(info: DeviceInfo | null): string | null {
  const name = info && deviceName(info);
  if (!name) return null;
  return !info.className || info.className === name ? name : `${name} · ${info.className}`;
}

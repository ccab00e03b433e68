/*
 * Turns the app's state into the texts and choices that the car displays. The functions keep
 * nothing and read no clock: the translation and, where an age is told, the time are handed in.
 * What linkTexts returns is meant for the links of carStatus, which appends them to its line. The
 * options and list texts are plain objects that the caller turns into JSON.
 */
import type { AppConfig } from '../../config/app-config';
import type { LinkStatusView } from '../../engine/app-engine';
import { relativeAgePhrase } from '../../foundation/locale/format-time';
import type { Translate } from '../../foundation/locale/i18n-provider';
import type { CarStatus } from '../../native/car/api';
import type { BeaconStatus } from '../beacon/beacon-status';

/**
 * beaconText looks up every kind except "running" here, so a new kind needs an entry.
 */
const BEACON_PROBLEMS = {
  'no-permission': 'car.beacon.noPermission',
  'location-off': 'car.beacon.locationOff',
  'no-fix': 'car.beacon.noFix',
  off: 'car.beacon.off',
} as const;

/**
 * The order here is the order in the car. Each key also names a setting in mapLayers and ends a
 * text key.
 */
const CAR_LAYERS = ['stations', 'objects', 'trails'] as const;
const CAR_THEMES = ['auto', 'light', 'dark'] as const;

interface CarStatusInput {
  readonly callsign: string;
  readonly beacon: BeaconStatus;
  /** The number of stations on the map. */
  readonly stations: number;
  /**
   * Already translated. An empty list adds nothing to the line, not even a separator.
   */
  readonly links: readonly string[];
}

/**
 * A blank callsign gives way to a text that says so. A full line reads, for example, "Q0OWN ·
 * Beaconing is off · 3 stations".
 */
export function carStatus({ callsign, beacon, stations, links }: CarStatusInput, t: Translate, now: number): CarStatus {
  const title = callsign.trim() || t('car.noCallsign');
  const line = [title, beaconText(beacon, t, now), t('car.stations', { count: stations }), ...links].join(' · ');
  return { title, line };
}

/**
 * An RF path counts as radio even when no local transport is connected, whereas the internet needs
 * a connected transport that isn't local RF. With both, radio comes first.
 */
export function linkTexts({ transports, hasRfPath }: LinkStatusView, t: Translate): readonly string[] {
  const connected = transports.filter(({ state }) => state === 'connected');
  const hasRadio = hasRfPath || connected.some(({ isLocalRF }) => isLocalRF);
  const isOnline = connected.some(({ isLocalRF }) => !isLocalRF);
  return [...(hasRadio ? [t('car.link.rf')] : []), ...(isOnline ? [t('car.link.is')] : [])];
}

function beaconText(beacon: BeaconStatus, t: Translate, now: number): string {
  if (beacon.kind !== 'running') return t(BEACON_PROBLEMS[beacon.kind]);
  const { lastBeaconAt } = beacon;
  // Null means that the beacon runs but has no last time to tell an age from.
  return lastBeaconAt === null
    ? t('car.beacon.none')
    : t('car.beacon.last', { age: relativeAgePhrase(lastBeaconAt, now) });
}

/** What can be set in the car. */
export function carOptions({ mapLayers, carAppearance }: Pick<AppConfig, 'mapLayers' | 'carAppearance'>, t: Translate) {
  // Each layer has its own switch, while the theme has one value out of its items.
  return {
    title: t('car.options'),
    layers: {
      title: t('car.options.layers'),
      items: CAR_LAYERS.map((key) => ({ key, label: t(`map.layer.${key}`), on: mapLayers[key] })),
    },
    theme: {
      title: t('car.options.theme'),
      value: carAppearance,
      items: CAR_THEMES.map((value) => ({ value, label: t(`car.theme.${value}`) })),
    },
  };
}

/** The texts around the lists of places. Each place says itself when it was heard, so the age stays open here. */
export function placesTexts(t: Translate) {
  // CarWatch puts these in one object with units, pinned and nearby, which would overwrite a text
  // of the same name.
  return {
    title: t('car.nearby.title'),
    empty: t('car.nearby.empty'),
    heard: t('car.nearby.heard'),
    navigate: t('car.navigate'),
    navigateFailed: t('car.navigate.failed'),
    searchHint: t('car.search.hint'),
    searchEmpty: t('car.search.empty'),
  };
}

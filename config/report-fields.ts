import { engagedAfterSetup } from '../foundation/reports/engagement';
import { currentExperimentId, experimentConsentAllows, reportableArms } from '../foundation/reports/experiments';
import type { Channel } from '../links/channels/channel';
import { usbHex } from '../links/streams/usb-devices';
import type { AppConfig } from './app-config';
import { DEFAULT_NAV_ORDER } from './nav-order';

/** What the makers learn of experiments with each exchange of mail; nothing from an install that takes part in none. */
export function experimentFields({ onboardingCompleted }: Pick<AppConfig, 'onboardingCompleted'>) {
  const experiments = reportableArms();
  if (Object.keys(experiments).length === 0) return {};
  return {
    experimentId: currentExperimentId(),
    experiments,
    ...(onboardingCompleted && { onboardingCompleted }),
    ...(engagedAfterSetup() && { engagedAfterSetup: true }),
  };
}

/** The settings that the makers learn about: choices and counts, and nothing that names a station. */
export type ConfigSnapshot = ReturnType<typeof configSnapshot>;

let delivered: ConfigSnapshot | null = null;
/** Handed out, but perhaps not arrived. */
let pending: ConfigSnapshot | null = null;

/** The settings, when they have changed since they were last delivered and the user allows it. */
export function configFields(config: AppConfig): { readonly config?: ConfigSnapshot } {
  if (!experimentConsentAllows()) return {};
  const snapshot = configSnapshot(config);
  if (sameSnapshot(delivered, snapshot)) return {};
  pending = snapshot;
  return { config: snapshot };
}

export function confirmConfigSent(): void {
  delivered = pending ?? delivered;
  pending = null;
}

export function forgetConfigSnapshot(): void {
  delivered = null;
  pending = null;
}

export function sameSnapshot(previous: ConfigSnapshot | null, next: ConfigSnapshot): boolean {
  return previous !== null && JSON.stringify(previous) === JSON.stringify(next);
}

export function configSnapshot(config: AppConfig) {
  const { channels, extraIdentities, igate, navOrder } = config;
  return {
    theme: config.appearance,
    units: config.units,
    clock: config.clockFormat,
    language: config.language,
    keepScreenOn: config.keepScreenOn,
    screenRotation: config.screenRotation,
    animations: config.animations,
    haptics: config.haptics,
    messageIds: config.messageIdMode,
    messageRoute: config.messageRoute,
    retryWhenHeard: config.retryWhenHeard,
    beaconing: config.beaconing,
    backgroundRunning: config.backgroundRunning,
    mobileAlerts: config.mobileAlerts,
    issPassAlerts: config.issPassAlerts,
    answerPositionQueries: config.answerPositionQueries,
    showServiceCommands: config.showServiceCommands,
    igate: igate.toInternet || igate.toRf,
    digipeater: config.digipeater.enabled,
    beaconProfiles: config.beacons.length,
    extraIdentityCount: extraIdentities.length,
    extraIdentityAcks: extraIdentities.filter(({ ack }) => ack).length,
    packetLogDays: config.packetLogDays,
    trackDays: config.trackDays,
    navOrderCustomised:
      navOrder.length !== DEFAULT_NAV_ORDER.length || navOrder.some((key, i) => key !== DEFAULT_NAV_ORDER[i]),
    mapLayersOn: Object.values(config.mapLayers).filter((isOn) => isOn === true).length,
    channels: channels.map(describeChannel),
    hasRadio: channels.some(({ enabled, type }) => enabled && RADIO_TYPES.has(type)),
  };
}

const RADIO_TYPES: ReadonlySet<Channel['type']> = new Set(['bluetooth', 'ble', 'usb', 'audio']);

function describeChannel({ type, enabled, isTransmit, usbVendorId, usbProductId }: Channel) {
  const isUsb = type === 'usb' && usbVendorId > 0;
  return {
    kind: type,
    enabled,
    transmit: isTransmit,
    ...(isUsb && { usbId: `${usbIdHex(usbVendorId)}:${usbIdHex(usbProductId)}` }),
  };
}

function usbIdHex(id: number): string {
  return usbHex(Number.isInteger(id) && id > 0 && id <= 0xffff ? id : 0);
}

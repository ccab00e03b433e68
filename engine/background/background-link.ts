import { backgroundPlatform } from '../../native/background-link';
import type { BackgroundPlatform } from '../../native/background-link/api';
import { type BackgroundLink, NO_BACKGROUND_LINK } from './api';
import { BackgroundBeacons } from './background-beacons';
import { ServiceBridge } from './service-bridge';
import { ServiceReasons } from './service-reasons';

const NO_SERVICE = 'This build does not include the background service yet — it needs a rebuilt APK.';
/** The task that held the GPS before there was a service. The system remembers it over updates of the app. */
const LEGACY_TASK = 'quilvane-background-beacon';

/** The one of this runtime. */
export const backgroundLink: BackgroundLink = backgroundLinkOf(backgroundPlatform);

export function backgroundLinkOf(platform: BackgroundPlatform | null): BackgroundLink {
  if (!platform) return NO_BACKGROUND_LINK;
  const { service } = platform;
  let retired: Promise<void> | null = null;
  const retireLegacyTask = () => {
    // Most phones never had it.
    retired ??= platform.stopLocationTask(LEGACY_TASK).catch(() => undefined);
    return retired;
  };
  if (!service) {
    return {
      ...NO_BACKGROUND_LINK,
      retireLegacyBackgroundTask: retireLegacyTask,
      setServiceReason: async (_, on) => (on ? NO_SERVICE : null),
    };
  }

  const bridge = new ServiceBridge(service);
  const reasons = new ServiceReasons(bridge);
  const beacons = new BackgroundBeacons(service, reasons);
  return {
    isBackgroundLinkAvailable: true,
    canHoldGps: reasons.canHoldGps,
    setServiceReason: (reason, on) => reasons.set(reason, on),
    setServiceUsesMicrophone: (on) => reasons.setUsesMicrophone(on),
    clearServiceReasons: () => reasons.clear(),
    healServiceReasons: (now) => reasons.heal(now),
    activeServiceReasons: () => reasons.active,
    serviceGpsRefusal: () => reasons.gpsRefusal,
    currentServiceState: () => reasons.state(),
    backgroundLinkStartError: () => bridge.lastError(),
    holdEngineTimers: (hold, holder) => bridge.holdEngineTimers(hold, holder),
    onBackgroundLinkTick(handler) {
      const subscription = service.addListener('onTick', handler);
      return () => subscription.remove();
    },

    startBackgroundBeaconing: () => beacons.start(),
    stopBackgroundBeaconing: () => beacons.stop(),
    get isBackgroundBeaconArmed() {
      return beacons.armed;
    },
    setFixHandler: (handler) => beacons.takeFixes(handler),
    retireLegacyBackgroundTask: retireLegacyTask,

    setEngineHostAvailable: (available) => service.setEngineHostAvailable?.(available),
    isEngineHostRunning: () => service.isEngineHostRunning?.() ?? false,
    stopEngineHost: async () => service.stopEngineHost?.().catch(() => undefined),

    isIgnoringBatteryOptimizations: () => service.isIgnoringBatteryOptimizations(),
    requestIgnoreBatteryOptimizations: () => service.requestIgnoreBatteryOptimizations().catch(() => undefined),
  };
}

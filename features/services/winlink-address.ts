import { type AppConfig, type ConfigPatch, DEFAULT_CONFIG } from '../../config/app-config';
import { noteApp } from '../../foundation/logs/app-log';
import type { ServiceRegistry } from './service-directory';

export const WINLINK_SERVICE = 'wlnk';

/** At which of its addresses Winlink is written to; null in a directory without it. */
export function winlinkAddress(registry: ServiceRegistry, chosen: string): string | null {
  const service = registry.get(WINLINK_SERVICE);
  if (!service) return null;
  const addresses = registry.addressesOf(service);
  return [chosen, DEFAULT_CONFIG.winlinkAddress].find((address) => addresses.includes(address)) ?? service.callsign;
}

interface Directory {
  readonly registry: ServiceRegistry;
  readonly config: Pick<AppConfig, 'winlinkAddress'>;
  updateConfig(change: () => ConfigPatch): Promise<void>;
}

/** Writes to Winlink at another of its addresses from now on. The reason is for the log. */
export async function chooseWinlinkAddress(station: Directory, address: string, reason: string): Promise<void> {
  const { registry, config, updateConfig } = station;
  const service = registry.get(WINLINK_SERVICE);
  const current = winlinkAddress(registry, config.winlinkAddress);
  if (!service || address === current || !registry.addressesOf(service).includes(address)) return;
  noteApp('winlink', `sending to ${address} from now on, not ${current}: ${reason}`);
  await updateConfig(() => ({ winlinkAddress: address }));
}

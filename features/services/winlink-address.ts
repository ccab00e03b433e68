import { DEFAULT_CONFIG } from '../../config/app-config';
import type { ServiceRegistry } from '../../engine/features/services';

export const WINLINK_SERVICE = 'wlnk';

/** At which of its addresses Winlink is written to; null in a directory without it. */
export function winlinkAddress(registry: ServiceRegistry, chosen: string): string | null {
  const service = registry.get(WINLINK_SERVICE);
  if (!service) return null;
  const addresses = registry.addressesOf(service);
  return [chosen, DEFAULT_CONFIG.winlinkAddress].find((address) => addresses.includes(address)) ?? service.callsign;
}

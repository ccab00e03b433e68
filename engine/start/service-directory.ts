import type { ServiceManifest } from '../../features/services/manifest';
import { type ServiceRegistry, serviceRegistry } from '../../features/services/service-directory';
import { registerServiceAliases, registerServiceCallsigns } from '../../storage';

/** The services with the operator's own among them. What their callsigns write belongs into their conversations. */
export function takeUpDirectory(userServices: readonly ServiceManifest[]): ServiceRegistry {
  const registry = serviceRegistry(userServices);
  registerServiceCallsigns(registry.serviceCallsigns());
  registerServiceAliases(registry.serviceAliases());
  return registry;
}

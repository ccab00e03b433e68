import { registerServiceAliases, registerServiceCallsigns } from '../storage';
import type { ServiceManifest, ServiceRegistry, ServicesFeature } from './features/services';

/** The services with the operator's own among them. What their callsigns write belongs into their conversations. */
export function takeUpDirectory(
  { registryOf }: Pick<ServicesFeature, 'registryOf'>,
  userServices: readonly ServiceManifest[],
): ServiceRegistry {
  const registry = registryOf(userServices);
  registerServiceCallsigns(registry.serviceCallsigns());
  registerServiceAliases(registry.serviceAliases());
  return registry;
}

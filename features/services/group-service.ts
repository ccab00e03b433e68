import type { ServiceManifest } from './manifest';

const GROUP_COMMAND = /^(?:CQ|K|U)\s+(\w+)/i;

/** The service that is one group's own, because its commands name the group: #APRSThursday has HOTG. */
export function serviceIdForGroup(services: readonly ServiceManifest[], group: string): string | null {
  const name = group.toUpperCase();
  const ofGroup = ({ commands }: ServiceManifest) =>
    commands.some(({ template }) => GROUP_COMMAND.exec(template)?.[1]?.toUpperCase() === name);
  return services.find(ofGroup)?.id ?? null;
}

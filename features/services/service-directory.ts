import { UTILITY_BOT } from '../../foundation/build-settings';
import { ALL_IN_ONE, BUILT_IN_SERVICES } from './built-in';
import type { ServiceManifest } from './manifest';
import { addressOf, builtInCallsignProblem, validateManifest } from './manifest-issues';

type Category = ServiceManifest['category'];

/** The sections of the directory, in the order in which they are shown. */
export const CATEGORY_ORDER: readonly Category[] = ['messaging', 'game', 'gateway', 'activation', 'weather', 'utility'];

export interface ServiceMergeResult {
  readonly added: readonly string[];
  readonly replaced: readonly string[];
  readonly rejected: readonly { readonly id: string; readonly reason: string }[];
}

/** Nobody would answer at the callsign that stands in for an operator who isn't named. */
const RUNNING_SERVICES = BUILT_IN_SERVICES.filter((service) => service !== ALL_IN_ONE || UTILITY_BOT !== '');

/** The directory as whoever looks something up in it knows it. */
export type ServiceRegistry = Pick<
  ServiceDirectory,
  'all' | 'get' | 'byCallsign' | 'search' | 'addressesOf' | 'serviceCallsigns' | 'serviceAliases'
>;

export function serviceRegistry(userServices: readonly ServiceManifest[]): ServiceRegistry {
  const directory = new ServiceDirectory(RUNNING_SERVICES);
  // A file may name a callsign in small letters, and conversations never do.
  directory.merge(userServices.map((service) => ({ ...service, callsign: addressOf(service.callsign) })));
  return directory;
}

/** The built-in services with the operator's own laid over them. */
export class ServiceDirectory {
  /** In directory order: a service that is replaced keeps its place. The list is a new one with every change. */
  all: readonly ServiceManifest[] = [];
  private readonly builtIns: ReadonlyMap<string, ServiceManifest>;
  private readonly services: Map<string, ServiceManifest>;

  constructor(builtIns: readonly ServiceManifest[] = BUILT_IN_SERVICES) {
    this.builtIns = new Map(builtIns.map((manifest) => [manifest.id, manifest]));
    this.services = new Map(this.builtIns);
    this.list();
  }

  get(id: string): ServiceManifest | null {
    return this.services.get(id) ?? null;
  }

  byCategory(category: Category): readonly ServiceManifest[] {
    return this.all.filter((manifest) => manifest.category === category);
  }

  byCallsign(callsign: string): readonly ServiceManifest[] {
    const address = addressOf(callsign);
    return this.all.filter((manifest) => this.addressesOf(manifest).includes(address));
  }

  /** Where a service answers, its callsign first. Only built-in ones have aliases, or a file could take the messages to another station for its service's. */
  addressesOf({ id, callsign }: ServiceManifest): readonly string[] {
    const address = addressOf(callsign);
    const builtIn = this.builtIns.get(id);
    const isBuiltIn = builtIn !== undefined && addressOf(builtIn.callsign) === address;
    const aliases = isBuiltIn ? (builtIn.aliases ?? []).map(addressOf).filter(Boolean) : [];
    return [...new Set([address, ...aliases])];
  }

  serviceCallsigns(): ReadonlySet<string> {
    return new Set(this.all.flatMap((manifest) => this.addressesOf(manifest)));
  }

  /** From alias to the service's callsign. */
  serviceAliases(): ReadonlyMap<string, string> {
    return new Map(
      this.all.flatMap((manifest) => {
        const [address = '', ...aliases] = this.addressesOf(manifest);
        return aliases.map((alias) => [alias, address] as const);
      }),
    );
  }

  /** Those in which a text occurs; all for an empty one. */
  search(query: string): readonly ServiceManifest[] {
    const wanted = query.trim().toLowerCase();
    return wanted === '' ? this.all : this.all.filter((manifest) => searchText(manifest).includes(wanted));
  }

  merge(manifests: readonly ServiceManifest[]): ServiceMergeResult {
    const added: string[] = [];
    const replaced: string[] = [];
    const rejected: { id: string; reason: string }[] = [];
    for (const manifest of manifests) {
      const { id } = manifest;
      const reason = this.refusal(manifest);
      if (reason !== '') {
        rejected.push({ id, reason });
        continue;
      }
      (this.services.has(id) ? replaced : added).push(id);
      this.services.set(id, manifest);
    }
    this.list();
    return { added, replaced, rejected };
  }

  /** A built-in service that is gone is still one: whoever brings it back is held to its callsign. */
  remove(id: string): boolean {
    const removed = this.services.delete(id);
    this.list();
    return removed;
  }

  unverified(): readonly ServiceManifest[] {
    return this.all.filter(({ status }) => status === 'unverified');
  }

  private list(): void {
    this.all = [...this.services.values()];
  }

  private refusal(manifest: ServiceManifest): string {
    const builtIn = this.builtIns.get(manifest.id);
    const repointed = builtIn ? builtInCallsignProblem(builtIn, manifest) : null;
    const issues = [
      ...validateManifest(manifest),
      ...(repointed === null ? [] : [{ path: 'callsign', message: repointed }]),
    ];
    return issues.map(({ path, message }) => `${path}: ${message}`).join('; ');
  }
}

function searchText({ name, callsign, description, notes = '', category, commands }: ServiceManifest): string {
  const ofCommands = commands.map((command) => `${command.label} ${command.description}`);
  return [name, callsign, description, notes, category, ...ofCommands].join(' ').toLowerCase();
}

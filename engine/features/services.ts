import type { Message, SettingsStore } from '../../storage';

/** One APRS bot: where it is addressed and what it understands. */
export interface ServiceManifest {
  readonly id: string;
  readonly name: string;
  readonly callsign: string;
  readonly category: 'messaging' | 'gateway' | 'weather' | 'activation' | 'utility' | 'game';
  readonly description: string;
  readonly status: 'verified' | 'unverified';
  readonly commands: readonly ServiceCommand[];
  readonly website?: string;
  readonly author?: string;
  readonly notes?: string;
  readonly silenceHint?: string;
  readonly aliases?: readonly string[];
}

export interface ServiceCommand {
  readonly id: string;
  readonly formerIds?: readonly string[];
  readonly label: string;
  readonly description: string;
  readonly status?: 'verified' | 'unverified';
  readonly template: string;
  readonly machineTemplate?: string;
  readonly requiresRf?: boolean;
  readonly prefersInternet?: boolean;
  readonly fields: readonly ServiceField[];
  readonly requestAck?: boolean;
  readonly expectsReply?: boolean;
  readonly typicalReplySeconds?: number;
}

export interface ServiceField {
  readonly name: string;
  readonly label: string;
  readonly type:
    | 'text'
    | 'number'
    | 'callsign'
    | 'phone'
    | 'phoneOrName'
    | 'email'
    | 'select'
    | 'group'
    | 'frequency'
    | 'location';
  readonly required?: boolean;
  readonly placeholder?: string;
  readonly help?: string;
  readonly maxLength?: number;
  readonly options?: readonly ServiceFieldOption[];
  readonly default?: string;
  readonly transform?: 'upper' | 'lower';
  readonly pattern?: string;
  readonly patternHelp?: string;
}

export interface ServiceFieldOption {
  /** What is sent. */
  readonly value: string;
  readonly label: string;
}

/** What is wrong with a service, and where: "commands[0].fields[1]" is the second field of its first command. */
export interface ManifestIssue {
  readonly path: string;
  readonly message: string;
}

/** The built-in services with the user's own laid over them. */
export interface ServiceRegistry {
  readonly all: readonly ServiceManifest[];
  get(id: string): ServiceManifest | null;
  byCallsign(callsign: string): readonly ServiceManifest[];
  /** Those in which a text occurs; all for an empty one. */
  search(query: string): readonly ServiceManifest[];
  /** Where a service answers, its callsign first. */
  addressesOf(manifest: ServiceManifest): readonly string[];
  serviceCallsigns(): ReadonlySet<string>;
  /** From alias to the service's callsign. */
  serviceAliases(): ReadonlyMap<string, string>;
}

export interface UserServicesLoad {
  readonly services: readonly ServiceManifest[];
  readonly issues: readonly ManifestIssue[];
  /** An older form was brought up to date and stored again. */
  readonly rewritten: boolean;
}

export interface QrxPull {
  readonly enabled: boolean;
  readonly text: string;
  readonly lastPullAt: number | null;
  readonly now: number;
}

type Settings = Pick<SettingsStore, 'get' | 'set' | 'remove'>;

export interface ServicesFeature {
  registryOf(userServices: readonly ServiceManifest[]): ServiceRegistry;
  loadUserServices(settings: Settings, app: { readonly appVersion: string | null }): Promise<UserServicesLoad>;
  saveUserServices(
    settings: Settings,
    services: readonly ServiceManifest[],
    written: { readonly now: number; readonly appVersion: string | null },
  ): Promise<void>;
  clearUserServices(settings: Settings): Promise<void>;

  commandForText(manifest: ServiceManifest, text: string): ServiceCommand | null;
  findCommand(manifest: ServiceManifest, id: string): ServiceCommand | null;
  renderCommand(
    command: ServiceCommand,
    values: Readonly<Record<string, string>>,
  ): { readonly ok: true; readonly text: string } | { readonly ok: false };
  commandRequestsAck(command: ServiceCommand): boolean;

  /** Whether the QRX service's answer asks for its held messages to be fetched now. */
  shouldAutoPull(pull: QrxPull): boolean;
  /** The stations for which the QRX service holds messages of ours, by what its thread says. */
  qrxCaught(messages: readonly Message[]): readonly { readonly callsign: string; readonly at: number }[];
}

const NO_SERVICES: ServiceRegistry = {
  all: [],
  get: () => null,
  byCallsign: () => [],
  search: () => [],
  addressesOf: ({ callsign }) => [callsign],
  serviceCallsigns: () => new Set(),
  serviceAliases: () => new Map(),
};

export const NO_SERVICES_FEATURE: ServicesFeature = {
  registryOf: () => NO_SERVICES,
  loadUserServices: async () => ({ services: [], issues: [], rewritten: false }),
  async saveUserServices() {},
  async clearUserServices() {},
  commandForText: () => null,
  findCommand: () => null,
  renderCommand: () => ({ ok: false }),
  commandRequestsAck: ({ requestAck }) => requestAck !== false,
  shouldAutoPull: () => false,
  qrxCaught: () => [],
};

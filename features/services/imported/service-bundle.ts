/*
 * Turns a list of services into a JSON file and back, and compares services with each other.
 * Writing goes through buildServiceBundle, which puts each service in canonical form, and then
 * through serializeServiceBundle. Reading checks the outer object first and the services after it,
 * and gives a bundle only when no issue was collected on the way. A bundle with an older writer
 * revision can then go through restoreStrippedKeys, which fills gaps from the built-in services.
 * No state is kept between calls.
 */
import { isRecord } from '../../../foundation/json';
import { isFiniteNumber } from '../../../foundation/state/stored-values';
import { BUILT_IN_SERVICES } from '../built-in';
import type { ManifestIssue, ServiceManifest } from '../manifest';
import { builtInCallsignProblem, slotsOf, validateManifest } from '../manifest-issues';
import { coerceManifest } from './read-manifest';

// A service directory as a file. The operator's own services are stored in the same form.

const SERVICE_BUNDLE_APP_ID = 'quilvane';
/** What earlier versions have written. */
const LEGACY_SERVICE_BUNDLE_APP_ID = 'tollenby';
const SERVICE_BUNDLE_KIND = 'service-directory';
const SERVICE_BUNDLE_FORMAT_VERSION = 1;
/** Older writers left out members of services and commands, which are put back where a built-in service has them. */
const SERVICE_BUNDLE_WRITER_REVISION = 2;

export interface ServiceBundle {
  readonly app: string;
  readonly kind: string;
  readonly formatVersion: number;
  /**
   * When a file gives no finite number, reading sets this to 1, which restoreStrippedKeys treats
   * as older than the current writer.
   */
  readonly writerRevision: number;
  readonly appVersion: string | null;
  readonly exportedAt: number;
  readonly services: readonly ServiceManifest[];
}

/** What a file holds, also when it can't be imported. */
export interface ServiceBundleSummary {
  readonly appVersion: string | null;
  readonly exportedAt: number | null;
  /**
   * Counts the accepted services only: of three elements where one can't be coerced and one
   * repeats an id, this is 1.
   */
  readonly services: number;
  readonly commands: number;
  readonly ids: readonly string[];
  readonly names: readonly string[];
}

export interface ReadBundle {
  /** Null when anything at all is wrong with the file. */
  readonly bundle: ServiceBundle | null;
  readonly summary: ServiceBundleSummary | null;
  readonly issues: readonly ManifestIssue[];
}

export interface WrittenBy {
  readonly now: number;
  readonly appVersion?: string | null;
}

export function buildServiceBundle(
  services: readonly ServiceManifest[],
  { now, appVersion = null }: WrittenBy,
): ServiceBundle {
  return {
    app: SERVICE_BUNDLE_APP_ID,
    kind: SERVICE_BUNDLE_KIND,
    formatVersion: SERVICE_BUNDLE_FORMAT_VERSION,
    writerRevision: SERVICE_BUNDLE_WRITER_REVISION,
    appVersion,
    exportedAt: now,
    services: services.map(canonicalManifest),
  };
}

export function serializeServiceBundle(bundle: ServiceBundle): string {
  return JSON.stringify(bundle, null, 2);
}

/** Reads a file from anybody. Nothing of it is taken when anything is wrong. */
export function readServiceBundle(text: string, builtIns = BUILT_IN_SERVICES): ReadBundle {
  // For faults found before any service is read, so there is no summary yet and exactly one issue.
  const refused = (path: string, message: string) => ({ bundle: null, summary: null, issues: [{ path, message }] });
  let document: unknown;
  try {
    document = JSON.parse(text);
  } catch (error) {
    return refused('', `Not valid JSON: ${error instanceof Error ? error.message : error}`);
  }
  if (!isRecord(document)) return refused('', 'Expected a JSON object at the top level.');
  const { app, services, messages, threads, writerRevision } = document;
  // A file without an app member passes; only one that names something other than the two known
  // ids is refused.
  if (app !== undefined && app !== SERVICE_BUNDLE_APP_ID && app !== LEGACY_SERVICE_BUNDLE_APP_ID) {
    return refused('app', `This is not a Quilvane file (app is ${JSON.stringify(app)}).`);
  }
  // Has to come before the check for a list, which would also refuse a backup but only say that a
  // list was expected.
  if (services === undefined && (messages !== undefined || threads !== undefined)) {
    return refused('services', 'This is a backup file, not a service directory. Import it from Settings > Backup.');
  }
  // A file without a numeric version counts as format 1. A 2 is refused below before its services
  // are looked at.
  const formatVersion =
    typeof document.formatVersion === 'number' ? document.formatVersion : SERVICE_BUNDLE_FORMAT_VERSION;
  if (formatVersion > SERVICE_BUNDLE_FORMAT_VERSION) {
    return refused(
      'formatVersion',
      `Written by a newer version of the app (format ${formatVersion}, this build reads ${SERVICE_BUNDLE_FORMAT_VERSION}). Update, then import.`,
    );
  }
  if (!Array.isArray(services)) return refused('services', 'Expected a list of services.');
  if (services.length === 0) return refused('services', 'This file contains no services.');

  const { accepted, issues } = readServices(services, builtIns);
  const summary: ServiceBundleSummary = {
    appVersion: typeof document.appVersion === 'string' ? document.appVersion : null,
    exportedAt: typeof document.exportedAt === 'number' ? document.exportedAt : null,
    services: accepted.length,
    commands: accepted.reduce((count, { commands }) => count + commands.length, 0),
    ids: accepted.map(({ id }) => id),
    names: accepted.map(({ name }) => name),
  };
  if (issues.length > 0) return { bundle: null, summary, issues };
  // The app id is written as the current one, even if the file carried the legacy one. The writer
  // revision stays that of the file, because restoreStrippedKeys decides by it.
  const bundle: ServiceBundle = {
    app: SERVICE_BUNDLE_APP_ID,
    kind: SERVICE_BUNDLE_KIND,
    formatVersion,
    writerRevision: isFiniteNumber(writerRevision) ? writerRevision : 1,
    appVersion: summary.appVersion,
    exportedAt: summary.exportedAt ?? 0,
    services: accepted,
  };
  return { bundle, summary, issues: [] };
}

/**
 * Goes on after a faulty service, so that one pass gathers the issues of the whole file. A service
 * that fails validation still counts as accepted and shows up in the summary; the issue list is
 * what makes readServiceBundle withhold the bundle.
 */
function readServices(elements: readonly unknown[], builtIns: readonly ServiceManifest[]) {
  const issues: ManifestIssue[] = [];
  /** By their ids, with their places in the file. */
  const accepted = new Map<string, { readonly manifest: ServiceManifest; readonly index: number }>();
  for (const [index, element] of elements.entries()) {
    const path = `services[${index}]`;
    const manifest = coerceManifest(element, path, issues);
    if (!manifest) continue;
    const { id } = manifest;
    const first = accepted.get(id);
    // The first service keeps the id, and a later one is skipped before validation. With the same
    // id at places 0 and 2, the issue sits at services[2].id and names services[0].
    if (first) {
      issues.push({
        path: `${path}.id`,
        message: `Duplicate service id "${id}" — already defined by services[${first.index}]. Ids must be unique; the last one would silently win.`,
      });
      continue;
    }
    // validateManifest knows only the one service, so its paths get the place in the file put in
    // front: name in the second service becomes services[1].name.
    for (const issue of validateManifest(manifest)) issues.push({ ...issue, path: `${path}.${issue.path}` });
    const builtIn = builtIns.find((service) => service.id === id);
    const repointed = builtIn ? builtInCallsignProblem(builtIn, manifest) : null;
    if (repointed !== null) issues.push({ path: `${path}.callsign`, message: repointed });
    accepted.set(id, { manifest, index });
  }
  return { accepted: Array.from(accepted.values(), ({ manifest }) => manifest), issues };
}

interface RestoredServices {
  readonly services: readonly ServiceManifest[];
  /** The ids of those that have got something back. */
  readonly repaired: readonly string[];
  /** An older writer has written the file. */
  readonly stale: boolean;
}

/** Puts back what older writers left out of the operator's copies of built-in services. */
export function restoreStrippedKeys(
  { services, writerRevision }: ServiceBundle,
  builtIns = BUILT_IN_SERVICES,
): RestoredServices {
  // From revision 2 on, a missing member is taken as meant to be missing and stays so.
  if (writerRevision >= SERVICE_BUNDLE_WRITER_REVISION) return { services, repaired: [], stale: false };
  const restored = services.map((service) => {
    const builtIn = builtIns.find(({ id }) => id === service.id);
    return builtIn ? restoredFrom(builtIn, service) : service;
  });
  // Compares by identity. This works because restoredFrom hands back the same object when nothing
  // was missing, so a copy here would report every service as repaired.
  const repaired = restored.filter((service, index) => service !== services[index]).map(({ id }) => id);
  // Stale even if nothing was repaired, so that loadUserServices stores the text again under the
  // current revision and needn't do this next time.
  return { services: restored, repaired, stale: true };
}

/** The very same service when it lacks nothing. */
function restoredFrom(builtIn: ServiceManifest, service: ServiceManifest): ServiceManifest {
  const commands = service.commands.map((command) => {
    // A command that the built-in service doesn't have finds no stock, is offered nothing but
    // undefined values and comes back untouched.
    const stock = builtIn.commands.find(({ id }) => id === command.id);
    const fields = new Set(command.fields.map(({ name }) => name));
    // The built-in template goes back only if the command still has a field for each of its slots.
    // With the slots a and b but only a field a, it would ask for a value that the command can't
    // supply, and stays out.
    const fits = slotsOf(stock?.machineTemplate ?? '').every((name) => fields.has(name));
    return withMissing(command, {
      status: stock?.status,
      machineTemplate: fits ? stock?.machineTemplate : undefined,
      prefersInternet: stock?.prefersInternet,
    });
  });
  // The mapped array is always a new one, so its elements are compared to keep an untouched
  // service identical.
  const changed = commands.some((command, index) => command !== service.commands[index]);
  return withMissing(changed ? { ...service, commands } : service, { silenceHint: builtIn.silenceHint });
}

/**
 * Adds only keys that are absent. A key that is present with null or undefined counts as there and
 * isn't overwritten.
 */
function withMissing<Whole extends object>(whole: Whole, offered: { readonly [Key in keyof Whole]?: unknown }): Whole {
  const missing = Object.entries(offered).filter(([key, value]) => value !== undefined && !(key in whole));
  return missing.length === 0 ? whole : { ...whole, ...Object.fromEntries(missing) };
}

/** The members in their order, and nothing that a service doesn't have. */
export function canonicalManifest(manifest: ServiceManifest): ServiceManifest {
  // Issues are thrown away here, and a manifest that can't be coerced comes back as it is.
  return coerceManifest(manifest, 'service', []) ?? manifest;
}

/**
 * Both sides take the canonical form first, because the JSON text would otherwise differ by the
 * mere order of members.
 */
export function isSameManifest(a: ServiceManifest, b: ServiceManifest): boolean {
  return JSON.stringify(canonicalManifest(a)) === JSON.stringify(canonicalManifest(b));
}

/**
 * Going from the commands a, b, c to a, c, d gives b; the new d isn't reported.
 */
export function droppedCommandIds(old: ServiceManifest, next: ServiceManifest): readonly string[] {
  const kept = new Set(next.commands.map(({ id }) => id));
  return old.commands.map(({ id }) => id).filter((id) => !kept.has(id));
}

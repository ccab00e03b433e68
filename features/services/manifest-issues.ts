/*
 * Checks a service's description and gathers each fault as a path and a message, rather than
 * stopping at the first. The service's own facts come first, then its commands in order; the
 * checks of fields and templates return paths relative to their command, and validateManifest puts
 * "commands[n]." in front. An empty list means that the service is valid. The remaining functions
 * settle how callsigns compare, whether a built-in service has been re-pointed, which status a
 * command has and which slots a template holds.
 */
import { patternProblem } from './field-pattern';
import type { ManifestIssue, ServiceCommand, ServiceField, ServiceManifest } from './manifest';

/** The width of the field for the addressee in an APRS message. */
const LONGEST_ADDRESSEE = 9;

/**
 * matchAll works on a copy of this global pattern, so no position carries over between calls; test
 * or exec on it directly would leave one behind.
 */
const SLOT = /\{(\w+)\}/g;

const WEB_ADDRESS = /^https?:\/\/[a-z0-9.-]+(?::\d{1,5})?(?:[/?#][^\s\u0000-\u001f\u007f]*)?$/i;

/** A plain address, without a user name, that is safe to show as a link. */
export function isWebsiteUrl(text: string): boolean {
  return WEB_ADDRESS.test(text);
}

/** Everything that is wrong with a service, for whoever has written it. */
export function validateManifest(manifest: ServiceManifest): readonly ManifestIssue[] {
  const { id, callsign, aliases = [], website, commands } = manifest;
  const issues: ManifestIssue[] = [];
  const report = (path: string, message: string) => issues.push({ path, message });

  if (id === '') report('id', 'id must not be empty');
  if (!fitsAddressee(callsign)) report('callsign', 'callsign must be 1-9 characters to fit the addressee field');
  for (const alias of aliases) {
    if (!fitsAddressee(alias)) {
      report('aliases', `alias "${alias}" must be 1-9 characters to fit the addressee field`);
    }
  }
  if (commands.length === 0) report('commands', 'a service needs at least one command');
  if (website !== undefined && !isWebsiteUrl(website)) {
    report('website', `website must be a plain http:// or https:// web address: ${website}`);
  }

  // Collected before the loop, so that a former id is also caught when it belongs to a command
  // further down.
  const ids = new Set(commands.map((command) => command.id));
  const seen = new Set<string>();
  const formerIds = new Set<string>();
  for (const [index, command] of commands.entries()) {
    const place = `commands[${index}]`;
    if (seen.has(command.id)) report(place, `duplicate command id "${command.id}"`);
    seen.add(command.id);
    for (const former of command.formerIds ?? []) {
      // With commands "a" (formerly "b") and "b", the fault is reported at commands[0].formerIds.
      // A command that lists its own id is caught too.
      if (ids.has(former) || formerIds.has(former)) {
        report(`${place}.formerIds`, `former id "${former}" is already a command's id or former id`);
      }
      formerIds.add(former);
    }
    for (const { path, message } of [...fieldIssues(command.fields), ...templateIssues(command)]) {
      report(`${place}.${path}`, message);
    }
  }
  return issues;
}

export function isManifestValid(manifest: ServiceManifest): boolean {
  return validateManifest(manifest).length === 0;
}

/** A service from a file may change everything of a built-in one, but not where its messages go. */
export function builtInCallsignProblem(builtIn: ServiceManifest, incoming: ServiceManifest): string | null {
  if (addressOf(builtIn.callsign) === addressOf(incoming.callsign)) return null;
  return `changes the callsign of the built-in service "${builtIn.name}" from ${builtIn.callsign} to ${incoming.callsign}. A file cannot re-point a built-in service; add it under a new id instead.`;
}

/** Callsigns are compared in this form. */
export function addressOf(callsign: string): string {
  return callsign.trim().toUpperCase();
}

export function commandStatus(manifest: ServiceManifest, command: ServiceCommand): ServiceManifest['status'] {
  return command.status ?? manifest.status;
}

/** The names of the fields that a template takes, as often as it does. */
export function slotsOf(template: string): readonly string[] {
  // "{a} {b} {a}" gives a, b, a. Braces around anything but word characters, as in "{a-b}", are no
  // slot and stay plain text.
  return Array.from(template.matchAll(SLOT), ([, name = '']) => name);
}

function fitsAddressee(callsign: string): boolean {
  // Counts the text as written, with suffix and spaces: "WLNK-1" has 6.
  return callsign.length >= 1 && callsign.length <= LONGEST_ADDRESSEE;
}

function fieldIssues(fields: readonly ServiceField[]): readonly ManifestIssue[] {
  return fields.flatMap(({ name, type, options = [], pattern }, index) => {
    // Only the repetitions are reported: for the names x, y, x the first x is found at 0, which is
    // below 2, so fields[2] gets the message.
    const isDouble = fields.findIndex((field) => field.name === name) < index;
    const problems = [
      isDouble && `duplicate field name "${name}"`,
      type === 'select' && options.length === 0 && 'a select field needs options',
      pattern !== undefined && patternProblem(pattern),
    ];
    // Checks that found nothing leave a falsy value, which is dropped here.
    return problems.flatMap((message) => (message ? { path: `fields[${index}]`, message } : []));
  });
}

function templateIssues({ template, machineTemplate = '', fields }: ServiceCommand): readonly ManifestIssue[] {
  const names = new Set(fields.map(({ name }) => name));
  const undeclared = (path: string, text: string) =>
    slotsOf(text)
      .filter((name) => !names.has(name))
      .map((name) => ({ path, message: `references undeclared field "{${name}}"` }));
  // Only the main template counts as use: a field that stands in machineTemplate alone is still
  // reported.
  const used = new Set(slotsOf(template));
  return [
    ...undeclared('template', template),
    ...undeclared('machineTemplate', machineTemplate),
    ...fields
      .filter(({ name }) => !used.has(name))
      .map(({ name }) => ({ path: 'fields', message: `field "${name}" is never used by the template` })),
  ];
}

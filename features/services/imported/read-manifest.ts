/*
 * Turns parsed JSON of unknown shape into typed services, commands, fields and options. Each
 * coerce function wraps its value in Members, which checks one member at a time, and hands nested
 * lists to the next coerce function. All of them push into the one issues array that the caller
 * passes in, with a path that grows on the way down, such as
 * services[0].commands[0].fields[0].name. Null means that the thing can't be made out. A result
 * that isn't null may still come with issues, so a caller has to look at both.
 */
import { isRecord } from '../../../foundation/json';
import { isFiniteNumber } from '../../../foundation/state/stored-values';
import type { ManifestIssue, ServiceCommand, ServiceField, ServiceFieldOption, ServiceManifest } from '../manifest';

// Makes services of what people have written into a file, and tells them of everything that is wrong with it. The members
// of what comes out stand in the order in which files are written.

const CATEGORIES = ['messaging', 'gateway', 'weather', 'activation', 'utility', 'game'] as const;
const STATUSES = ['verified', 'unverified'] as const;
const FIELD_TYPES = [
  'text',
  'number',
  'callsign',
  'phone',
  'phoneOrName',
  'email',
  'select',
  'group',
  'frequency',
  'location',
] as const;
const TRANSFORMS = ['upper', 'lower'] as const;

/**
 * Built from the list, so that the advice can't fall behind when a category is added.
 */
const CATEGORY_ADVICE = `Use one of: ${CATEGORIES.join(', ')}.`;
const STATUS_ADVICE = 'Use "verified" or "unverified".';
const FIELD_TYPE_ADVICE = `Use one of: ${FIELD_TYPES.join(', ')}.`;
const TRANSFORM_ADVICE = 'Use "upper" or "lower".';

/** Null for a service that can't be made out; the issues say why. */
export function coerceManifest(value: unknown, path: string, issues: ManifestIssue[]): ServiceManifest | null {
  const members = Members.of(value, path, issues, 'Expected an object describing a service.');
  if (!members) return null;
  // The required members are all read before any of them is tested, so that one pass reports each
  // that is missing.
  const id = members.requiredText('id');
  const name = members.requiredText('name');
  const callsign = members.requiredText('callsign');
  const category = members.oneOf('category', CATEGORIES, CATEGORY_ADVICE);
  // A missing status is fine, but null goes on to oneOf and is reported, unlike null in the
  // optional texts below.
  const status = members.optional('status', () => members.oneOf('status', STATUSES, STATUS_ADVICE));
  // Commands that can't be made out are left out of this list, so it may be shorter than in the
  // file, or empty. Only a member that is no list makes it null.
  const commands = members.list('commands', coerceCommand, 'Expected a list of commands.');
  if (commands === null || id === null || name === null || callsign === null || category === null) return null;
  // The members are written in this order, and the optional ones are also read in it, which sets
  // the order of their issues.
  return present({
    id,
    name,
    callsign,
    category,
    description: members.text('description') ?? '',
    status: status ?? 'unverified',
    commands,
    website: members.text('website'),
    author: members.text('author'),
    notes: members.text('notes'),
    silenceHint: members.text('silenceHint'),
    aliases: members.texts('aliases'),
  });
}

function coerceCommand(value: unknown, path: string, issues: ManifestIssue[]): ServiceCommand | null {
  const members = Members.of(value, path, issues, 'Expected an object describing a command.');
  if (!members) return null;
  const id = members.requiredText('id');
  const label = members.requiredText('label');
  const template = members.requiredText('template');
  const fields = members.list(
    'fields',
    coerceField,
    'Expected a list of fields. Use [] for a command that takes none.',
  );
  // Without a list of fields the command ends here, and nothing is reported about the members read
  // below.
  if (fields === null) return null;
  const description = members.text('description') ?? '';
  const status = members.optional('status', () => members.oneOf('status', STATUSES, STATUS_ADVICE));
  const machineTemplate = members.text('machineTemplate');
  // text() lets an empty string through, so blank is caught here. A missing member gives
  // undefined, which isn't blank and isn't reported.
  const isBlank = machineTemplate?.trim() === '';
  if (isBlank) {
    members.report(
      'machineTemplate',
      '"machineTemplate" must not be empty. Leave it out for a command the service has no machine form for.',
    );
  }
  const requiresRf = members.flag('requiresRf');
  const prefersInternet = members.flag('prefersInternet');
  const requestAck = members.flag('requestAck');
  const expectsReply = members.flag('expectsReply');
  const typicalReplySeconds = members.number('typicalReplySeconds');
  const formerIds = members.texts('formerIds');
  if (id === null || label === null || template === null) return null;
  return present({
    id,
    formerIds,
    label,
    description,
    status: status ?? undefined,
    template,
    machineTemplate: isBlank ? undefined : machineTemplate,
    requiresRf,
    prefersInternet,
    fields,
    requestAck,
    expectsReply,
    typicalReplySeconds,
  });
}

export function coerceField(value: unknown, path: string, issues: ManifestIssue[]): ServiceField | null {
  const members = Members.of(value, path, issues, 'Expected an object describing a field.');
  if (!members) return null;
  const name = members.requiredText('name');
  const label = members.requiredText('label');
  // renderCommand finds slots with \{(\w+)\}, so a name like "my-field" could never be filled in.
  // A missing name has been reported already and goes on, so that faults in the other members are
  // found too.
  if (name !== null && !/^\w+$/.test(name)) {
    members.report(
      'name',
      `Field name ${JSON.stringify(name)} must be letters, digits or underscores — it is what goes inside {braces} in the template.`,
    );
    return null;
  }
  const type = members.oneOf('type', FIELD_TYPES, FIELD_TYPE_ADVICE);
  // Null is reported as no list, while a missing member is accepted.
  const options = members.optional('options', () =>
    members.list('options', coerceOption, 'Expected a list of options.'),
  );
  const transform = members.optional('transform', () => members.oneOf('transform', TRANSFORMS, TRANSFORM_ADVICE));
  const pattern = members.text('pattern');
  // The fault is reported, but the field keeps its pattern as it was written.
  if (pattern !== undefined && !compiles(pattern)) {
    members.report('pattern', `Not a valid regular expression: ${pattern}`);
  }
  if (name === null || label === null || type === null) return null;
  const required = members.flag('required');
  const placeholder = members.text('placeholder');
  const help = members.text('help');
  const maxLength = members.number('maxLength');
  return present({
    name,
    label,
    type,
    required,
    placeholder,
    help,
    maxLength,
    options: options ?? undefined,
    default: members.text('default'),
    transform: transform ?? undefined,
    pattern,
    patternHelp: members.text('patternHelp'),
  });
}

function coerceOption(element: unknown, path: string, issues: ManifestIssue[]): ServiceFieldOption | null {
  const members = Members.of(element, path, issues, 'Expected {value, label}.');
  // When the element is no object, `of` has reported it, and both values fall to null without a
  // second issue.
  const value = members?.requiredText('value') ?? null;
  const label = members?.requiredText('label') ?? null;
  return value === null || label === null ? null : { value, label };
}

/**
 * Whoever returns null has pushed an issue that says why, since list() drops the element without a
 * word.
 */
type Coerce<Item> = (value: unknown, path: string, issues: ManifestIssue[]) => Item | null;

/** Reads the members of one object of the file. */
class Members {
  private readonly record: Readonly<Record<string, unknown>>;
  private readonly path: string;
  /**
   * The caller's own array and not a copy; issues from every depth arrive in it in the order in
   * which they are found.
   */
  private readonly issues: ManifestIssue[];

  /**
   * Private, so that `of` is the one way in and `record` is known to be an object.
   */
  private constructor(record: Readonly<Record<string, unknown>>, path: string, issues: ManifestIssue[]) {
    this.record = record;
    this.path = path;
    this.issues = issues;
  }

  static of(value: unknown, path: string, issues: ManifestIssue[], otherwise: string): Members | null {
    if (isRecord(value)) return new Members(value, path, issues);
    issues.push({ path, message: otherwise });
    return null;
  }

  report(name: string, message: string): void {
    this.issues.push({ path: `${this.path}.${name}`, message });
  }

  requiredText(name: string): string | null {
    // A string of nothing but spaces is refused, but a good one is returned untrimmed. Null is
    // there and so isn't called missing.
    const value = this.record[name];
    if (typeof value === 'string' && value.trim() !== '') return value;
    this.report(name, value === undefined ? `Missing "${name}".` : `"${name}" must be a non-empty string.`);
    return null;
  }

  text(name: string): string | undefined {
    return this.when(name, (value) => typeof value === 'string', 'text');
  }

  flag(name: string): boolean | undefined {
    return this.when(name, (value) => typeof value === 'boolean', 'true or false');
  }

  number(name: string): number | undefined {
    return this.when(name, isFiniteNumber, 'a number');
  }

  texts(name: string): readonly string[] | undefined {
    // One entry of another type refuses the whole list, while an empty list passes.
    const areTexts = (value: unknown): value is readonly string[] =>
      Array.isArray(value) && value.every((entry) => typeof entry === 'string');
    return this.when(name, areTexts, 'a list of text');
  }

  oneOf<const Choice extends string>(name: string, choices: readonly Choice[], advice: string): Choice | null {
    const value = this.record[name];
    // Compared exactly, so "Verified" is unknown. A missing member is reported as well, which is
    // why optional ones go through optional().
    const choice = choices.find((known) => known === value);
    if (choice !== undefined) return choice;
    const what = name === 'type' ? 'field type' : name;
    this.report(name, `Unknown ${what} ${JSON.stringify(value)}. ${advice}`);
    return null;
  }

  /** What `read` makes of a member that is there. */
  optional<Value>(name: string, read: () => Value): Value | undefined {
    // `read` would report a missing member, so it isn't called for one.
    return this.record[name] === undefined ? undefined : read();
  }

  /** The elements that could be made out; null when it is no list. */
  list<Item>(name: string, coerce: Coerce<Item>, otherwise: string): readonly Item[] | null {
    const value = this.record[name];
    if (!Array.isArray(value)) {
      this.report(name, otherwise);
      return null;
    }
    // The index is that of the file, even when elements before it were dropped: if [0] is refused,
    // a fault in the next one is still reported at [1].
    return value.flatMap((element, index) => coerce(element, `${this.path}.${name}[${index}]`, this.issues) ?? []);
  }

  private when<Value>(name: string, fits: (value: unknown) => value is Value, what: string): Value | undefined {
    const value = this.record[name];
    // Null counts as left out and isn't reported. A value of the wrong type is reported and then
    // treated as left out.
    if (value === undefined || value === null) return undefined;
    if (fits(value)) return value;
    this.report(name, `"${name}" must be ${what}.`);
    return undefined;
  }
}

/**
 * Tests the syntax alone. A pattern like (a+)+ compiles and passes here; patternProblem is what
 * counts its paths.
 */
function compiles(pattern: string): boolean {
  try {
    new RegExp(pattern);
    return true;
  } catch {
    return false;
  }
}

/** A copy without the members that are undefined, which a file doesn't have. */
function present<Whole extends object>(whole: Whole): Whole {
  // Only undefined goes; false, 0 and empty strings stay, and the order of the members is kept.
  return Object.fromEntries(Object.entries(whole).filter(([, value]) => value !== undefined)) as Whole;
}

import { MAX_MESSAGE_TEXT, sanitizeMessageText, utf8Length } from '../../core';
import { t } from '../../foundation/locale/language';
import { matchesPattern } from './field-pattern';
import type { ServiceCommand, ServiceField, ServiceManifest } from './manifest';

/** What a command looks like as a message to its service. */
export interface RenderedCommand {
  readonly ok: boolean;
  /** Also while there are problems, for a form to show. */
  readonly text: string;
  /** Of the fields in their order; the last may be of the whole text and names none. */
  readonly errors: readonly { readonly field: string; readonly message: string }[];
  readonly tooLong: boolean;
  readonly remaining: number;
}

export function renderCommand(
  command: ServiceCommand,
  values: Readonly<Record<string, string>>,
  { machine = false }: { readonly machine?: boolean } = {},
): RenderedCommand {
  const typed = new Map(Object.entries(values));
  const filled = new Map(
    command.fields.map((field) => [field, normalizeFieldValue(field, typed.get(field.name) ?? field.default ?? '')]),
  );
  const slots = new Map([...filled].map(([field, value]) => [field.name, value]));
  const template = (machine && command.machineTemplate) || command.template;
  const message = template.replace(/\{(\w+)\}/g, (_, name: string) => slots.get(name) ?? '');
  const text = sanitizeMessageText(message).replace(/\s+/g, ' ').trim();

  const errors = [...filled].flatMap(([field, value]) => {
    const problem = fieldProblem(field, value);
    return problem === null ? [] : [{ field: field.name, message: problem }];
  });
  // A letter with an accent takes two. What is over the limit would leave in parts, which no service puts together.
  const length = utf8Length(text);
  const remaining = MAX_MESSAGE_TEXT - length;
  const tooLong = remaining < 0;
  if (tooLong) {
    errors.push({ field: '', message: t('service.problem.message', { count: length, max: MAX_MESSAGE_TEXT }) });
  }
  return { ok: errors.length === 0, text, errors, tooLong, remaining };
}

/** By its id, or by one that it had before. */
export function findCommand({ commands }: ServiceManifest, id: string): ServiceCommand | null {
  return (
    commands.find((command) => command.id === id) ?? commands.find((command) => command.formerIds?.includes(id)) ?? null
  );
}

/** The command that a text is one of, however it was written. Those that begin with a field can't be told by their words. */
export function commandForText({ commands }: ServiceManifest, text: string): ServiceCommand | null {
  const keyword = firstWord(text);
  if (keyword === '') return null;
  return (
    commands.find(({ template, machineTemplate = '' }) =>
      [template, machineTemplate].map(firstWord).includes(keyword),
    ) ?? null
  );
}

function firstWord(text: string): string {
  const [word = ''] = text.trim().split(/\s+/);
  return word.startsWith('{') ? '' : word.toUpperCase();
}

/** Whether the service is asked to acknowledge the command, so that it is sent again until it does. */
export function commandRequestsAck({ requestAck = true }: ServiceCommand): boolean {
  return requestAck;
}

/** What the fields of a command hold when its form opens. */
export function initialValues({ fields }: ServiceCommand): Readonly<Record<string, string>> {
  return Object.fromEntries(fields.map((field) => [field.name, field.default ?? '']));
}

/** What was typed, as the service takes it. */
export function normalizeFieldValue({ type, transform }: ServiceField, raw: string): string {
  const trimmed = raw.trim();
  const cased = transform === 'upper' ? trimmed.toUpperCase() : transform === 'lower' ? trimmed.toLowerCase() : trimmed;
  const isNumber = type === 'phone' || (type === 'phoneOrName' && phoneOrNameKind(cased) === 'number');
  return isNumber ? cased.replace(/[^0-9+]/g, '') : cased;
}

/** Whether somebody typed a phone number or the name that the service knows for one. */
export function phoneOrNameKind(text: string): 'name' | 'number' {
  const hasLetter = text.toUpperCase() !== text.toLowerCase();
  return !hasLetter && /[0-9]/.test(text) ? 'number' : 'name';
}

/** What is wrong with a normalised value, or null. */
export function fieldProblem(field: ServiceField, value: string): string | null {
  const { label, type, maxLength, pattern, options } = field;
  if (value === '') return field.required ? t('service.problem.required', { label }) : null;
  if (type === 'phoneOrName') {
    if (phoneOrNameKind(value) === 'name') return nameProblem(value, maxLength);
  } else if (maxLength !== undefined && value.length > maxLength) {
    return t('service.problem.tooLong', { label, max: maxLength });
  }
  if (pattern !== undefined && matchesPattern(pattern, value) === false) {
    return field.patternHelp ?? t('service.problem.format', { label });
  }
  if (type === 'select' && options?.length && !options.some((option) => option.value === value)) {
    return t('service.problem.options', { label, list: options.map((option) => option.value).join(', ') });
  }
  return type === 'number' && !/^-?\d+(?:\.\d+)?$/.test(value) ? t('service.problem.number', { label }) : null;
}

function nameProblem(name: string, maxLength: number | undefined): string | null {
  if (/^[A-Za-z0-9]+$/.test(name) && name.length <= (maxLength ?? name.length)) return null;
  return maxLength === undefined
    ? t('service.problem.savedName')
    : t('service.problem.savedNameMax', { max: maxLength });
}

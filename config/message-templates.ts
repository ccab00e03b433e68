import { isRecord } from '../foundation/json';
import { timeOfDay } from '../foundation/time/timing';

/** A prepared text. A built-in one is stored by its id alone, so that its wording follows the language until edited. */
export interface MessageTemplate {
  readonly id: string;
  readonly group: string;
  readonly label?: string;
  /** May hold "{}" where the cursor goes when the template is used. */
  readonly text?: string;
}

export interface TemplateGroup {
  readonly id: string;
  readonly label?: string;
}

export type Templates = readonly MessageTemplate[];
export type TemplateGroups = readonly TemplateGroup[];

export const MAX_TEMPLATES = 60;
export const MAX_TEMPLATE_GROUPS = 20;
export const TEMPLATE_LABEL_LENGTH = 40;
export const TEMPLATE_TEXT_LENGTH = 200;
export const TEMPLATE_GROUP_LABEL_LENGTH = 30;

/** Their names and wordings stand in the catalog, under "templates.group.", "templates." and "templates.text.". */
export const BUILT_IN_GROUPS = ['common', 'activation', 'net', 'emergency'] as const;
export const EMERGENCY_GROUP = 'emergency';
export const BUILT_IN_TEMPLATES = [
  { id: 'qsl', group: 'common' },
  { id: 'report', group: 'common' },
  { id: 'monitoring', group: 'common' },
  { id: 'qrx', group: 'common' },
  { id: 'eta', group: 'common' },
  { id: 'mobile', group: 'common' },
  { id: 'pota-qrv', group: 'activation' },
  { id: 'sota-summit', group: 'activation' },
  { id: 'qsy', group: 'activation' },
  { id: 'packing-up', group: 'activation' },
  { id: 'net-checkin', group: 'net' },
  { id: 'net-out', group: 'net' },
  { id: 'ok', group: 'emergency' },
  { id: 'delayed', group: 'emergency' },
  { id: 'assistance', group: 'emergency' },
] as const;

export type BuiltInGroupId = (typeof BUILT_IN_GROUPS)[number];
export type BuiltInTemplateId = (typeof BUILT_IN_TEMPLATES)[number]['id'];

export const DEFAULT_MESSAGE_TEMPLATES: Templates = BUILT_IN_TEMPLATES;
export const DEFAULT_TEMPLATE_GROUPS: TemplateGroups = BUILT_IN_GROUPS.map((id) => ({ id }));

export function isBuiltInTemplate(id: string): id is BuiltInTemplateId {
  return BUILT_IN_TEMPLATES.some((template) => template.id === id);
}

export function isBuiltInGroup(id: string): id is BuiltInGroupId {
  return BUILT_IN_GROUPS.some((group) => group === id);
}

/**
 * Whether there is anything to show. A built-in template of a newer version has no wording here; it stays in the list
 * for the devices that know it.
 */
export function visible({ id, label, text }: MessageTemplate): boolean {
  return isBuiltInTemplate(id) || (label !== undefined && text !== undefined);
}

export function groupVisible({ id, label }: TemplateGroup): boolean {
  return isBuiltInGroup(id) || label !== undefined;
}

export function isEdited({ id, label, text }: MessageTemplate): boolean {
  return isBuiltInTemplate(id) && (label !== undefined || text !== undefined);
}

export function isGroupRenamed({ id, label }: TemplateGroup): boolean {
  return isBuiltInGroup(id) && label !== undefined;
}

/** The group under which a template shows: its own, or the first one when its own is gone. */
export function shownGroup({ group }: MessageTemplate, groups: TemplateGroups): string {
  const shown = groups.filter(groupVisible);
  return (shown.find(({ id }) => id === group) ?? shown[0])?.id ?? group;
}

export function asMessageTemplates(stored: unknown): Templates {
  if (!Array.isArray(stored)) return DEFAULT_MESSAGE_TEMPLATES;
  const templates = new Map<string, MessageTemplate>();
  for (const entry of stored) {
    if (templates.size === MAX_TEMPLATES) break;
    if (!isRecord(entry)) continue;
    const { id, group, label, text } = entry;
    if (!isName(id) || templates.has(id) || !isName(group)) continue;
    templates.set(id, { id, group, ...wording({ label, text }) });
  }
  return [...templates.values()];
}

/** Without a group to show them in, templates would be out of reach: then the built-in groups are back. */
export function asTemplateGroups(stored: unknown): TemplateGroups {
  if (!Array.isArray(stored)) return DEFAULT_TEMPLATE_GROUPS;
  const groups = new Map<string, TemplateGroup>();
  for (const entry of stored) {
    if (groups.size === MAX_TEMPLATE_GROUPS) break;
    if (!isRecord(entry)) continue;
    const { id, label } = entry;
    if (!isName(id) || groups.has(id)) continue;
    groups.set(id, typeof label === 'string' ? { id, label: groupLabel(label) } : { id });
  }
  const kept = [...groups.values()];
  return kept.some(groupVisible) ? kept : DEFAULT_TEMPLATE_GROUPS;
}

export function newTemplateId(templates: Templates, now = timeOfDay()): string {
  return freeId('t', now, (id) => isBuiltInTemplate(id) || templates.some((template) => template.id === id));
}

export function addTemplate(
  templates: Templates,
  group: string,
  now = timeOfDay(),
): { readonly templates: Templates; readonly id: string } {
  const id = newTemplateId(templates, now);
  return { templates: [...templates, { id, group, label: '', text: '' }], id };
}

export function editTemplate(
  templates: Templates,
  id: string,
  change: Pick<MessageTemplate, 'label' | 'text'>,
): Templates {
  return templates.map((template) => (template.id === id ? { ...template, ...wording(change) } : template));
}

export function restoreOriginal(templates: Templates, id: string): Templates {
  return templates.map((template) => (template.id === id ? { id, group: template.group } : template));
}

export function deleteTemplate(templates: Templates, id: string): Templates {
  return templates.filter((template) => template.id !== id);
}

/** Swaps a template with the next one above (-1) or below (+1) that shows in the same group. */
export function moveTemplate(templates: Templates, groups: TemplateGroups, id: string, step: 1 | -1): Templates {
  const moved = templates.find((template) => template.id === id);
  if (!moved) return templates;
  const group = shownGroup(moved, groups);
  return swapped(templates, id, step, (other) => visible(other) && shownGroup(other, groups) === group);
}

/** Makes a template the last one of another group. */
export function regroupTemplate(templates: Templates, id: string, group: string): Templates {
  const moved = templates.find((template) => template.id === id);
  if (!moved || moved.group === group) return templates;
  return [...deleteTemplate(templates, id), { ...moved, group }];
}

export function addGroup(
  groups: TemplateGroups,
  now = timeOfDay(),
): { readonly groups: TemplateGroups; readonly id: string } {
  const id = freeId('g', now, (taken) => isBuiltInGroup(taken) || groups.some((group) => group.id === taken));
  return { groups: [...groups, { id, label: '' }], id };
}

export function renameGroup(groups: TemplateGroups, id: string, label: string): TemplateGroups {
  return groups.map((group) => (group.id === id ? { id, label: groupLabel(label) } : group));
}

export function restoreGroupName(groups: TemplateGroups, id: string): TemplateGroups {
  return groups.map((group) => (group.id === id ? { id } : group));
}

export function moveGroup(groups: TemplateGroups, id: string, step: 1 | -1): TemplateGroups {
  return swapped(groups, id, step, groupVisible);
}

/** Takes a group away; its templates move to the end, into the first group that is left. The last group stays. */
export function deleteGroup(
  groups: TemplateGroups,
  templates: Templates,
  id: string,
): { readonly groups: TemplateGroups; readonly templates: Templates } {
  const left = groups.filter((group) => group.id !== id);
  const heir = left.find(groupVisible);
  if (left.length === groups.length || !heir) return { groups, templates };
  const isOrphan = (template: MessageTemplate) => shownGroup(template, groups) === id;
  const orphans = templates.filter(isOrphan).map((template) => ({ ...template, group: heir.id }));
  return { groups: left, templates: [...templates.filter((template) => !isOrphan(template)), ...orphans] };
}

export interface TextSelection {
  readonly start: number;
  readonly end: number;
}

const CURSOR_MARKER = '{}';

/** Puts the one cursor marker of a template's text in the place of what is selected. */
export function placeCursorMarker(text: string, { start, end }: TextSelection): string {
  let low = Math.max(0, Math.min(start, end, text.length));
  let high = Math.max(low, Math.min(Math.max(start, end), text.length));
  let rest = text;
  for (let at = rest.indexOf(CURSOR_MARKER); at >= 0; at = rest.indexOf(CURSOR_MARKER)) {
    rest = rest.slice(0, at) + rest.slice(at + CURSOR_MARKER.length);
    if (low > at) low = Math.max(at, low - CURSOR_MARKER.length);
    if (high > at) high = Math.max(at, high - CURSOR_MARKER.length);
  }
  return (rest.slice(0, low) + CURSOR_MARKER + rest.slice(high)).slice(0, TEMPLATE_TEXT_LENGTH);
}

function isName(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}

function wording({ label, text }: { readonly label?: unknown; readonly text?: unknown }) {
  return {
    ...(typeof label === 'string' && { label: label.slice(0, TEMPLATE_LABEL_LENGTH) }),
    ...(typeof text === 'string' && { text: text.slice(0, TEMPLATE_TEXT_LENGTH) }),
  };
}

function groupLabel(label: string): string {
  return label.slice(0, TEMPLATE_GROUP_LABEL_LENGTH);
}

function freeId(prefix: string, now: number, isTaken: (id: string) => boolean): string {
  let id = `${prefix}${now.toString(36)}`;
  while (isTaken(id)) id += 'x';
  return id;
}

/** The list with an entry and its nearest neighbour of the right kind in each other's place. */
function swapped<Entry extends { readonly id: string }>(
  list: readonly Entry[],
  id: string,
  step: 1 | -1,
  isNeighbour: (entry: Entry) => boolean,
): readonly Entry[] {
  const from = list.findIndex((entry) => entry.id === id);
  const entry = list[from];
  if (!entry) return list;
  let to = from + step;
  while (list[to] && !isNeighbour(list[to]!)) to += step;
  const neighbour = list[to];
  if (!neighbour) return list;
  return list.map((other, place) => (place === from ? neighbour : place === to ? entry : other));
}

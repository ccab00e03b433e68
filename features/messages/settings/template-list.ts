import {
  BUILT_IN_GROUPS,
  BUILT_IN_TEMPLATES,
  type BuiltInGroupId,
  type BuiltInTemplateId,
  EMERGENCY_GROUP,
  groupVisible,
  isBuiltInGroup,
  isBuiltInTemplate,
  isEdited,
  isGroupRenamed,
  shownGroup,
  type TemplateGroups,
  type Templates,
  visible,
} from '../../../config/message-templates';
import { t } from '../../../foundation/locale/language';
import type { MessageKey } from '../../../i18n/catalog';

// The stored templates with the wordings of this moment: those of the app follow the language until they are edited.

export interface ResolvedTemplate {
  readonly id: string;
  /** The group under which it shows. */
  readonly group: string;
  readonly label: string;
  readonly text: string;
  readonly builtIn: boolean;
  readonly edited: boolean;
}

export interface ResolvedTemplateGroup {
  readonly id: string;
  readonly label: string;
  readonly builtIn: boolean;
  readonly renamed: boolean;
  readonly emergency: boolean;
}

export interface TemplateSection {
  readonly group: ResolvedTemplateGroup;
  readonly templates: readonly ResolvedTemplate[];
}

/** A template's text as it goes into the message box, and where typing goes on. */
export interface AppliedTemplate {
  readonly text: string;
  readonly cursor: number;
}

interface TemplateDefinition {
  readonly id: BuiltInTemplateId;
  readonly group: BuiltInGroupId;
  readonly labelKey: MessageKey;
  readonly textKey: MessageKey;
}

export const DEFAULT_TEMPLATES: readonly TemplateDefinition[] = BUILT_IN_TEMPLATES.map(({ id, group }) => ({
  id,
  group,
  labelKey: `templates.${id}`,
  textKey: `templates.text.${id}`,
}));

const TEMPLATE_GROUP_LABEL_KEYS = Object.fromEntries(
  BUILT_IN_GROUPS.map((id) => [id, `templates.group.${id}`]),
) as Readonly<Record<BuiltInGroupId, MessageKey>>;

const CURSOR_MARK = '{}';

export function resolveTemplates(templates: Templates, groups: TemplateGroups): readonly ResolvedTemplate[] {
  return templates.filter(visible).map((template) => {
    const { id, label, text } = template;
    const builtIn = isBuiltInTemplate(id);
    return {
      id,
      group: shownGroup(template, groups),
      label: label ?? (builtIn ? t(`templates.${id}`) : ''),
      text: text ?? (builtIn ? t(`templates.text.${id}`) : ''),
      builtIn,
      edited: isEdited(template),
    };
  });
}

export function resolveGroups(groups: TemplateGroups): readonly ResolvedTemplateGroup[] {
  return groups.filter(groupVisible).map((group) => {
    const { id, label } = group;
    const builtIn = isBuiltInGroup(id);
    return {
      id,
      label: label ?? (builtIn ? t(TEMPLATE_GROUP_LABEL_KEYS[id]) : ''),
      builtIn,
      renamed: isGroupRenamed(group),
      emergency: id === EMERGENCY_GROUP,
    };
  });
}

/** What a template is called wherever it shows: one may still be without a name. */
export function templateTitle({ label }: Pick<ResolvedTemplate, 'label'>): string {
  return label.trim() === '' ? t('templatesEdit.untitled') : label;
}

export function groupTitle({ label }: Pick<ResolvedTemplateGroup, 'label'>): string {
  return label.trim() === '' ? t('templatesEdit.groupUntitled') : label;
}

/** The templates by group. `withEmpty` keeps what has no words yet, and groups without templates. */
export function groupedTemplates(
  templates: Templates,
  groups: TemplateGroups,
  { withEmpty = false }: { readonly withEmpty?: boolean } = {},
): readonly TemplateSection[] {
  const shown = resolveTemplates(templates, groups).filter(({ text }) => withEmpty || text.trim() !== '');
  return resolveGroups(groups)
    .map((group) => ({ group, templates: shown.filter((template) => template.group === group.id) }))
    .filter((section) => withEmpty || section.templates.length > 0);
}

/** Takes the first cursor mark out of a template. A later one is text like any other. */
export function applyTemplate({ text }: Pick<ResolvedTemplate, 'text'>): AppliedTemplate {
  const cursor = text.indexOf(CURSOR_MARK);
  if (cursor < 0) return { text, cursor: text.length };
  return { text: text.slice(0, cursor) + text.slice(cursor + CURSOR_MARK.length), cursor };
}

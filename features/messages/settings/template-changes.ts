/*
 * Turns edits of the templates and their groups into config updates. An edit is a function applied
 * to the lists that updateConfig hands over, not a finished list from some earlier render. The
 * save functions return the promise for callers that must wait; the change functions pass it to
 * detached under a fixed name, for buttons that don't.
 */
import type { TemplateGroups, Templates } from '../../../config/message-templates';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';

type EditTemplates = (templates: Templates, groups: TemplateGroups) => Templates;
type EditTemplateGroups = (groups: TemplateGroups) => TemplateGroups;

export const SAVE_TEMPLATES = 'templates.save';
export const SAVE_TEMPLATE_GROUPS = 'templates.groups';

/** Changes the templates as they are at that moment, which another window or device may have changed meanwhile. */
export function useTemplateChanges() {
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  function saveTemplates(edit: EditTemplates): Promise<void> {
    // Only the templates are written back; the groups are there for edits that must read them,
    // such as moving.
    return updateConfig(({ messageTemplates, messageTemplateGroups }) => ({
      messageTemplates: edit(messageTemplates, messageTemplateGroups),
    }));
  }

  function saveGroups(edit: EditTemplateGroups): Promise<void> {
    return updateConfig(({ messageTemplateGroups }) => ({ messageTemplateGroups: edit(messageTemplateGroups) }));
  }

  return {
    updateConfig,
    saveTemplates,
    saveGroups,
    changeTemplates: (edit: EditTemplates) => detached(SAVE_TEMPLATES, saveTemplates(edit)),
    changeGroups: (edit: EditTemplateGroups) => detached(SAVE_TEMPLATE_GROUPS, saveGroups(edit)),
  };
}

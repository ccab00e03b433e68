/*
 * Lists the templates by group and lets them be changed where they stand. The screen reads the
 * stored lists from the engine, resolves them into sections and holds two pieces of state: what is
 * being edited and which template is to change its group. Sections, rows and editors get callbacks
 * that set this state, while changes go to the config and come back through the engine values.
 * Adding, resetting and changing a group are handled here, the rest in the two editors.
 */
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import {
  addGroup,
  addTemplate,
  DEFAULT_MESSAGE_TEMPLATES,
  DEFAULT_TEMPLATE_GROUPS,
  MAX_TEMPLATE_GROUPS,
  MAX_TEMPLATES,
  regroupTemplate,
} from '../../../config/message-templates';
import { useEngineValue } from '../../../engine/use-engine';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import {
  ActionSheet,
  confirmDialog,
  GroupBody,
  LearnMore,
  makeStyles,
  mouseFirst,
  SettingsGroup,
  SettingsPage,
  Touchable,
  useShared,
  useTheme,
} from '../../../ui';
import { SmallButtons } from './small-buttons';
import { useTemplateChanges } from './template-changes';
import { TemplateEditor } from './template-editor';
import { GroupEditor } from './template-group-editor';
import {
  groupedTemplates,
  groupTitle,
  type ResolvedTemplate,
  type TemplateSection,
  templateTitle,
} from './template-list';

/** What has its editor open: one template or one group. */
type Editing = { readonly kind: 'template' | 'group'; readonly id: string } | null;

/** The prepared texts and their groups, to be changed in place. */
export function MessageTemplatesScreen() {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The lists as stored. The limits further down count these, not the sections, which leave out
  // entries that aren't visible.
  const templates = useEngineValue(({ config }) => config.messageTemplates);
  const groups = useEngineValue(({ config }) => config.messageTemplateGroups);
  const { changeTemplates, changeGroups, updateConfig } = useTemplateChanges();
  // One value for the whole screen, so opening an editor closes the one that was open.
  const [editing, setEditing] = useState<Editing>(null);
  // The id of the template whose group is being picked, or null. It is separate from editing, so
  // the template's editor is still open after the choice, in its new section.
  const [regrouping, setRegrouping] = useState<string | null>(null);
  // withEmpty is needed here: a template without words or a group without templates would
  // otherwise not show, and so couldn't be filled in.
  const sections = groupedTemplates(templates, groups, { withEmpty: true });

  // addTemplate runs twice: on the newest list for what is saved, and on the list of this render
  // for the id to open, as changeTemplates doesn't hand one back. The time is read once, so both
  // calls get the same value. An id that isn't in a section yet opens nothing; the editor shows
  // when the template arrives.
  function addTemplateTo(group: string) {
    const now = timeOfDay();
    changeTemplates((newest) => addTemplate(newest, group, now).templates);
    setEditing({ kind: 'template', id: addTemplate(templates, group, now).id });
  }

  // Works as addTemplateTo does, with one time for both calls: one result is saved, the other
  // tells which group to open.
  function addNewGroup() {
    const now = timeOfDay();
    changeGroups((newest) => addGroup(newest, now).groups);
    setEditing({ kind: 'group', id: addGroup(groups, now).id });
  }

  // The editor closes before the update, since what it shows may not be among the defaults. The
  // update ignores the config it is given and replaces both lists at once, so the default
  // templates are never saved beside the old groups.
  async function reset() {
    const confirmed = await confirmDialog({
      title: t('templatesEdit.reset.title'),
      body: t('templatesEdit.reset.body'),
      cancelText: t('common.cancel'),
      confirmText: t('templatesEdit.reset'),
      destructive: true,
    });
    if (!confirmed) return;
    setEditing(null);
    await updateConfig(() => ({
      messageTemplates: DEFAULT_MESSAGE_TEMPLATES,
      messageTemplateGroups: DEFAULT_TEMPLATE_GROUPS,
    }));
  }

  // New templates go into the first group shown. If there is none, the button to add one is left
  // out.
  const first = sections[0];
  return (
    <SettingsPage title={t('templatesEdit.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <Text style={[type.secondary, styles.intro]}>
          {t(`templatesEdit.intro${mouseFirst() ? '.mouse' : ''}${HAS_BACK_END ? '' : '.alone'}`)}
        </Text>
        {sections.map((section) => (
          <Section
            key={section.group.id}
            section={section}
            sections={sections}
            editing={editing}
            edit={setEditing}
            regroup={setRegrouping}
          />
        ))}
        <View style={styles.buttons}>
          <SmallButtons
            buttons={[
              first !== undefined &&
                templates.length < MAX_TEMPLATES && {
                  label: t('templatesEdit.add'),
                  onPress: () => addTemplateTo(first.group.id),
                },
              groups.length < MAX_TEMPLATE_GROUPS && { label: t('templatesEdit.addGroup'), onPress: addNewGroup },
              { label: t('templatesEdit.reset'), onPress: () => detached('templates.reset', reset()) },
            ]}
          />
        </View>
        <LearnMore slug="messaging#message-templates" placement="settings-templates" />
      </ScrollView>
      <GroupPicker templateId={regrouping} sections={sections} close={() => setRegrouping(null)} />
    </SettingsPage>
  );
}

interface SectionProps {
  readonly section: TemplateSection;
  /**
   * Passed on to GroupEditor, which looks there for its neighbours and for another group to name
   * when deleting.
   */
  readonly sections: readonly TemplateSection[];
  readonly editing: Editing;
  readonly edit: (editing: Editing) => void;
  readonly regroup: (templateId: string) => void;
}

function Section({ section, sections, editing, edit, regroup }: SectionProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { group, templates } = section;
  const name = groupTitle(group);
  // While the group's editor is open, it takes the place of the Edit button and of the note about
  // an empty group. The templates stay listed below it.
  const renaming = editing?.kind === 'group' && editing.id === group.id;
  // Serves both editors, as null clears whichever is open.
  const close = () => edit(null);
  return (
    <View>
      <View style={styles.headingRow}>
        <Text role="heading" aria-level={2} style={[shared.heading, styles.heading]}>
          {name}
        </Text>
        {!renaming && (
          <Touchable
            role="button"
            aria-label={t('templatesEdit.groupEdit', { name })}
            hitSlop={10}
            onPress={() => edit({ kind: 'group', id: group.id })}
          >
            <Text style={styles.editGroup}>{t('common.edit')}</Text>
          </Touchable>
        )}
      </View>
      <SettingsGroup>
        {renaming && <GroupEditor section={section} sections={sections} close={close} />}
        {!renaming && templates.length === 0 && (
          <GroupBody>
            <Text style={type.secondary}>{t('templatesEdit.groupEmpty')}</Text>
          </GroupBody>
        )}
        {templates.map((template) =>
          editing?.kind === 'template' && editing.id === template.id ? (
            <TemplateEditor
              key={template.id}
              template={template}
              section={section}
              regroup={() => regroup(template.id)}
              close={close}
            />
          ) : (
            <TemplateRow
              key={template.id}
              template={template}
              onPress={() => edit({ kind: 'template', id: template.id })}
            />
          ),
        )}
      </SettingsGroup>
    </View>
  );
}

interface TemplateRowProps {
  readonly template: ResolvedTemplate;
  readonly onPress: () => void;
}

/**
 * The preview shows the first cursor mark as an ellipsis: "ETA {} minutes" reads "ETA … minutes".
 * Given a string, replace changes only the first match, which agrees with applyTemplate: in "{} to
 * {}" the second mark stays as it is.
 */
function TemplateRow({ template, onPress }: TemplateRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <Touchable
      role="button"
      accessibilityHint={t('templatesEdit.edit')}
      scaleTo={1}
      onPress={onPress}
      wash
      style={shared.groupRow}
    >
      <View style={shared.rowText}>
        <View style={styles.nameRow}>
          <Text style={[type.bodyStrong, styles.name]}>{templateTitle(template)}</Text>
          {template.edited && <Text style={type.caption}>{t('templatesEdit.edited')}</Text>}
        </View>
        <Text numberOfLines={2} style={styles.preview}>
          {template.text.replace('{}', '…')}
        </Text>
      </View>
    </Touchable>
  );
}

interface GroupPickerProps {
  /**
   * Null while no group is being picked.
   */
  readonly templateId: string | null;
  readonly sections: readonly TemplateSection[];
  readonly close: () => void;
}

/** Moves a template into another group. */
function GroupPicker({ templateId, sections, close }: GroupPickerProps) {
  const t = useT();
  const { changeTemplates } = useTemplateChanges();
  // Finds the section that holds the template. With null it matches none, since no template has
  // null as its id.
  const isIts = ({ templates }: TemplateSection) => templates.some(({ id }) => id === templateId);
  const actions = sections.map((section) => ({
    id: section.group.id,
    label: `${groupTitle(section.group)}${isIts(section) ? ' ✓' : ''}`,
    // The template's present group can be chosen as well; it is marked, not left out. The check
    // for null also narrows the type for regroupTemplate.
    onPress: () => {
      if (templateId !== null) changeTemplates((newest) => regroupTemplate(newest, templateId, section.group.id));
    },
  }));
  // Whether the sheet shows depends on the template being found, not just on an id being set. If
  // another window deletes the template meanwhile, the sheet goes away with it.
  return (
    <ActionSheet
      visible={sections.some(isIts)}
      title={t('templatesEdit.groupPick')}
      actions={actions}
      onClose={close}
    />
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  intro: { marginHorizontal: 20 },
  headingRow: { flexDirection: 'row', alignItems: 'baseline', gap: 12, paddingRight: 20 },
  heading: { flex: 1 },
  editGroup: { ...type.buttonSmall, color: colors.brand700 },
  nameRow: { flexDirection: 'row', alignItems: 'baseline', gap: 8 },
  name: { flexShrink: 1 },
  preview: { ...type.packet, color: colors.neutral700 },
  buttons: { marginHorizontal: 14, marginTop: 18 },
}));

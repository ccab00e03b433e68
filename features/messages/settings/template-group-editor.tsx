/*
 * Shows the name field and buttons for one group. The name saves as it is typed, through
 * saveGroups; moving and restoring the name go through changeGroups. Deleting is different: it
 * asks first, and then changes groups and templates together through updateConfig. The sections
 * passed in decide which buttons are offered, while the changes themselves work by id on the
 * newest stored lists.
 */
import { TextInput, View } from 'react-native';
import {
  deleteGroup,
  moveGroup,
  renameGroup,
  restoreGroupName,
  TEMPLATE_GROUP_LABEL_LENGTH,
} from '../../../config/message-templates';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { confirmDialog, FieldHeading, GroupBody, onComputer, useShared, useTheme } from '../../../ui';
import { SmallButtons } from './small-buttons';
import { SAVE_TEMPLATE_GROUPS, useTemplateChanges } from './template-changes';
import { groupTitle, type TemplateSection } from './template-list';
import { useTypedText } from './typed-text';

interface GroupEditorProps {
  readonly section: TemplateSection;
  /**
   * Must be the very array that section was taken from: the Up and Down buttons compare the
   * objects themselves, so a rebuilt copy of section would match neither end.
   */
  readonly sections: readonly TemplateSection[];
  readonly close: () => void;
}

/** One group of prepared texts, opened above them. */
export function GroupEditor({ section, sections, close }: GroupEditorProps) {
  const shared = useShared();
  const { colors } = useTheme();
  const t = useT();
  const { saveGroups, changeGroups, updateConfig } = useTemplateChanges();
  const { group, templates } = section;
  const { id, renamed } = group;
  // The first group other than this one: of A, B and C, deleting A names B, and deleting C names
  // A. Without another group it is undefined and Delete isn't offered, so the last group shown
  // can't be deleted here. It only supplies the name for the dialog; deleteGroup doesn't receive
  // it.
  const heir = sections.find((other) => other.group.id !== id)?.group;
  const [name, type] = useTypedText(SAVE_TEMPLATE_GROUPS, group.label, (typed) =>
    saveGroups((newest) => renameGroup(newest, id, typed)),
  );

  // Nothing changes until the dialog is confirmed, and on cancel the editor stays open. The count
  // in the dialog comes from the section as shown, the deletion from the newest config.
  async function removeGroup(other: string) {
    const confirmed = await confirmDialog({
      title: t('templatesEdit.groupDelete.title', { name: groupTitle(group) }),
      body:
        templates.length === 0
          ? t('templatesEdit.groupDelete.empty')
          : t('templatesEdit.groupDelete.body', { count: templates.length, other }),
      cancelText: t('common.cancel'),
      confirmText: t('templatesEdit.groupDelete'),
      destructive: true,
    });
    if (!confirmed) return;
    close();
    // Both lists go into one update, so no config is saved in which the group is gone but its
    // templates are as before.
    await updateConfig(({ messageTemplateGroups, messageTemplates }) => {
      const left = deleteGroup(messageTemplateGroups, messageTemplates, id);
      return { messageTemplateGroups: left.groups, messageTemplates: left.templates };
    });
  }

  return (
    <GroupBody>
      <View>
        <FieldHeading label={t('templatesEdit.groupName')} />
        <TextInput
          value={name}
          onChangeText={type}
          maxLength={TEMPLATE_GROUP_LABEL_LENGTH}
          autoFocus={onComputer() || group.label === ''}
          placeholder={t('templatesEdit.groupUntitled')}
          placeholderTextColor={colors.neutral600}
          aria-label={t('templatesEdit.groupName')}
          style={shared.input}
        />
      </View>
      <SmallButtons
        buttons={[
          { label: t('common.done'), onPress: close },
          sections[0] !== section && {
            label: t('templatesEdit.up'),
            onPress: () => changeGroups((newest) => moveGroup(newest, id, -1)),
          },
          sections.at(-1) !== section && {
            label: t('templatesEdit.down'),
            onPress: () => changeGroups((newest) => moveGroup(newest, id, 1)),
          },
          renamed && {
            label: t('templatesEdit.groupOriginal'),
            onPress: () => changeGroups((newest) => restoreGroupName(newest, id)),
          },
          heir !== undefined && {
            label: t('templatesEdit.groupDelete'),
            onPress: () => detached('templates.groupDelete', removeGroup(groupTitle(heir))),
            destructive: true,
          },
        ]}
      />
    </GroupBody>
  );
}

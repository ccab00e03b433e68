/*
 * Lists the message templates by group in a sheet and hands on the one that is picked. A row
 * passes its template up through the list to the sheet, which applies it, gives the result to its
 * caller and closes. Templates and groups are read from the engine's config, so the list follows
 * changes made on the settings page that the header button opens.
 */
import { useRouter } from 'expo-router';
import { ScrollView, Text, View } from 'react-native';
import { MAX_MESSAGE_TEXT, utf8Length } from '../../../core';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { look } from '../../../native/look';
import { CloseButton, IconSettings, makeStyles, Sheet, Touchable } from '../../../ui';
import {
  type AppliedTemplate,
  applyTemplate,
  groupedTemplates,
  type ResolvedTemplate,
} from '../settings/template-list';

interface TemplateSheetProps {
  readonly visible: boolean;
  readonly onClose: () => void;
  readonly onPick: (template: AppliedTemplate) => void;
}

/** The prepared texts, to take one into the message box. */
export function TemplateSheet({ visible, onClose, onPick }: TemplateSheetProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();

  // Closes the sheet before the page changes, so that it doesn't stay open over the settings.
  function edit() {
    onClose();
    router.push('/settings/templates');
  }

  return (
    <Sheet visible={visible} onClose={onClose} label={t('templates.title')} style={styles.sheet}>
      <View style={styles.header}>
        <Text role="heading" aria-level={2} style={styles.title}>
          {t('templates.title')}
        </Text>
        <Touchable role="button" aria-label={t('templates.settings')} scaleTo={0.9} hitSlop={10} onPress={edit}>
          <IconSettings size={20} />
        </Touchable>
        <CloseButton onPress={onClose} />
      </View>
      <TemplateList
        onPick={(template) => {
          // Rows hand up the template unapplied, and here it becomes what the caller takes. The
          // caller has it before the sheet is told to close.
          onPick(applyTemplate(template));
          onClose();
        }}
      />
    </Sheet>
  );
}

function TemplateList({ onPick }: { readonly onPick: (template: ResolvedTemplate) => void }) {
  const styles = useStyles();
  const t = useT();
  const templates = useEngineValue(({ config }) => config.messageTemplates);
  const groups = useEngineValue(({ config }) => config.messageTemplateGroups);
  const sections = groupedTemplates(templates, groups);
  return (
    <ScrollView style={styles.list} contentContainerStyle={styles.content}>
      {sections.length === 0 && <Text style={styles.none}>{t('templates.none')}</Text>}
      {sections.map(({ group, templates }) => (
        <View key={group.id}>
          <Text role="heading" aria-level={3} style={styles.heading}>
            {group.label.trim() === '' ? t('templatesEdit.groupUntitled') : group.label}
          </Text>
          {templates.map((template) => (
            <TemplateRow key={template.id} template={template} urgent={group.emergency} onPick={onPick} />
          ))}
        </View>
      ))}
    </ScrollView>
  );
}

interface TemplateRowProps {
  readonly template: ResolvedTemplate;
  /**
   * Taken from the group's `emergency` flag, so all rows of such a group carry the coloured bar,
   * whatever their own words are.
   */
  readonly urgent: boolean;
  readonly onPick: (template: ResolvedTemplate) => void;
}

/**
 * The preview puts '…' in place of the first `{}` only, since `replace` with a string changes one
 * occurrence. A label of nothing but spaces is left out, and the preview stands alone.
 */
function TemplateRow({ template, urgent, onPick }: TemplateRowProps) {
  const styles = useStyles();
  // Counts the applied text, not the preview, in UTF-8 bytes: an 'é' adds 2. Above
  // `MAX_MESSAGE_TEXT` the number only changes its colour, and the row can still be picked.
  const bytes = utf8Length(applyTemplate(template).text);
  return (
    <Touchable
      role="button"
      scaleTo={1}
      wash
      onPress={() => onPick(template)}
      style={[styles.row, urgent && styles.urgent]}
    >
      <View style={styles.words}>
        {template.label.trim() !== '' && <Text style={styles.label}>{template.label}</Text>}
        <Text style={styles.preview}>{template.text.replace('{}', '…')}</Text>
      </View>
      <Text style={[styles.bytes, bytes > MAX_MESSAGE_TEXT && styles.tooLong]}>{bytes}</Text>
    </Touchable>
  );
}

/**
 * The sheet's `maxHeight` and the list's `flexShrink` belong together: a long list gives way and
 * scrolls inside, while the header keeps its height.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  sheet: { maxHeight: '78%' },
  header: { flexDirection: 'row', alignItems: 'center', gap: 18, paddingHorizontal: 18, paddingVertical: 12 },
  title: { ...type.navTitle, flex: 1 },
  list: { flexShrink: 1 },
  content: { paddingBottom: 12 },
  none: { ...type.secondary, paddingHorizontal: 18, paddingVertical: 12 },
  heading: { ...type.sectionLabel, paddingHorizontal: 18, paddingTop: 12, paddingBottom: 6 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 18, paddingVertical: 9 },
  urgent: look.bar(stateColors.failed, 3),
  words: { flex: 1, minWidth: 0, gap: 1 },
  label: type.bodyStrong,
  preview: { ...type.packet, color: colors.neutral700 },
  bytes: type.data,
  tooLong: { color: stateColors.failed },
}));

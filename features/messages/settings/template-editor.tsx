/*
 * Shows the fields and buttons for one template. The name and the words save as they are typed,
 * through useTypedText, while the buttons act through changeTemplates and the group field only
 * asks the screen for its picker. Changes name the template by id and apply to the newest stored
 * list; the props serve for display and for choosing which buttons to offer. Done saves nothing,
 * it just closes.
 */
import { useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import {
  deleteTemplate,
  editTemplate,
  moveTemplate,
  placeCursorMarker,
  restoreOriginal,
  TEMPLATE_LABEL_LENGTH,
  TEMPLATE_TEXT_LENGTH,
  type TextSelection,
} from '../../../config/message-templates';
import { MAX_MESSAGE_TEXT, utf8Length } from '../../../core';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  FieldHeading,
  GroupBody,
  IconChevron,
  keepEditing,
  makeStyles,
  onComputer,
  Touchable,
  useShared,
  useTheme,
} from '../../../ui';
import { SmallButtons } from './small-buttons';
import { SAVE_TEMPLATES, useTemplateChanges } from './template-changes';
import { applyTemplate, groupTitle, type ResolvedTemplate, type TemplateSection } from './template-list';
import { useTypedText } from './typed-text';

interface TemplateEditorProps {
  readonly template: ResolvedTemplate;
  /** Where it shows. */
  readonly section: TemplateSection;
  /**
   * Opens the screen's group picker for this template; the editor stays open meanwhile.
   */
  readonly regroup: () => void;
  readonly close: () => void;
}

/** One prepared text, opened in its place in the list. */
export function TemplateEditor({ template, section, regroup, close }: TemplateEditorProps) {
  const t = useT();
  const { changeTemplates } = useTemplateChanges();
  const { id, edited } = template;

  // -1 moves up and 1 moves down. The id is sent rather than a position, which may no longer hold
  // in the newest list.
  function move(step: 1 | -1) {
    changeTemplates((newest, groups) => moveTemplate(newest, groups, id, step));
  }

  // Closing comes first, so the editor goes away without waiting for the deletion to be saved.
  function remove() {
    close();
    changeTemplates((newest) => deleteTemplate(newest, id));
  }

  // Up is left out for the first template of the section and Down for the last: with a, b and c,
  // editing a offers only Down, and a template on its own gets neither.
  return (
    <GroupBody>
      <Name template={template} />
      <Words template={template} />
      <Group section={section} regroup={regroup} />
      <SmallButtons
        buttons={[
          { label: t('common.done'), onPress: close },
          section.templates[0]?.id !== id && { label: t('templatesEdit.up'), onPress: () => move(-1) },
          section.templates.at(-1)?.id !== id && { label: t('templatesEdit.down'), onPress: () => move(1) },
          edited && {
            label: t('templatesEdit.original'),
            onPress: () => changeTemplates((newest) => restoreOriginal(newest, id)),
          },
          { label: t('common.delete'), onPress: remove, destructive: true },
        ]}
      />
    </GroupBody>
  );
}

function Name({ template: { id, label, text } }: { readonly template: ResolvedTemplate }) {
  const shared = useShared();
  const { colors } = useTheme();
  const t = useT();
  const { saveTemplates } = useTemplateChanges();
  // A new template gets the focus even when not on a computer. autoFocus counts only at mounting,
  // so it doesn't matter that the first typed letter turns this false.
  const isNew = label === '' && text === '';
  // Sends the label alone, as Words sends the text alone, so neither field carries an old copy of
  // the other's value. It has to be saveTemplates: useTypedText awaits the promise before it sends
  // the next text.
  const [name, type] = useTypedText(SAVE_TEMPLATES, label, (typed) =>
    saveTemplates((newest) => editTemplate(newest, id, { label: typed })),
  );
  return (
    <View>
      <FieldHeading label={t('templatesEdit.label')} />
      <TextInput
        value={name}
        onChangeText={type}
        maxLength={TEMPLATE_LABEL_LENGTH}
        autoFocus={onComputer() || isNew}
        placeholder={t('templatesEdit.untitled')}
        placeholderTextColor={colors.neutral600}
        aria-label={t('templatesEdit.label')}
        style={shared.input}
      />
    </View>
  );
}

function Words({ template: { id, text } }: { readonly template: ResolvedTemplate }) {
  const shared = useShared();
  const styles = useStyles();
  const theme = useTheme();
  const t = useT();
  const { saveTemplates } = useTemplateChanges();
  const [words, type] = useTypedText(SAVE_TEMPLATES, text, (typed) =>
    saveTemplates((newest) => editTemplate(newest, id, { text: typed })),
  );
  // Null until the field first reports a selection. The cursor mark then goes to the end, which
  // for "73!" is 3 to 3.
  const [selection, setSelection] = useState<TextSelection | null>(null);
  // Counts the words as typed, saved or not, without the first cursor mark, since that is what
  // goes into the message box. "ETA {} minutes" has 14 characters but counts as 12 bytes, while an
  // "ü" alone takes 2. maxLength limits characters, not bytes, so the field can still hold too
  // much; that is saved all the same, with a warning below.
  const bytes = utf8Length(applyTemplate({ text: words }).text);
  const tooLong = bytes > MAX_MESSAGE_TEXT;
  const atEnd = { start: words.length, end: words.length };
  return (
    <View style={styles.words}>
      <View>
        <FieldHeading label={t('templatesEdit.text')} />
        <TextInput
          value={words}
          onChangeText={type}
          onSelectionChange={({ nativeEvent }) => setSelection(nativeEvent.selection)}
          multiline
          maxLength={TEMPLATE_TEXT_LENGTH}
          autoCorrect={false}
          aria-label={t('templatesEdit.text')}
          style={[shared.input, styles.wordsField]}
        />
      </View>
      <View style={styles.notes}>
        <Text style={[theme.type.caption, styles.note]}>{t('templatesEdit.cursor.detail')}</Text>
        <Text style={[theme.type.data, tooLong && styles.tooLong]}>
          {t('templatesEdit.count', { count: bytes, max: MAX_MESSAGE_TEXT })}
        </Text>
      </View>
      {tooLong && <Text style={theme.type.caption}>{t('templatesEdit.over', { max: MAX_MESSAGE_TEXT })}</Text>}
      <Touchable
        {...keepEditing}
        role="button"
        onPress={() => type(placeCursorMarker(words, selection ?? atEnd))}
        style={[shared.chip, styles.cursor]}
      >
        <Text style={shared.chipText}>{t('templatesEdit.cursor')}</Text>
      </Touchable>
    </View>
  );
}

/**
 * Looks like an input but is a button. Its aria-label includes the group's name because it
 * replaces the text inside for screen readers.
 */
function Group({ section, regroup }: Pick<TemplateEditorProps, 'section' | 'regroup'>) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const name = groupTitle(section.group);
  return (
    <View>
      <FieldHeading label={t('templatesEdit.group')} />
      <Touchable
        role="button"
        aria-label={`${t('templatesEdit.group')}: ${name}`}
        accessibilityHint={t('templatesEdit.groupPick')}
        scaleTo={1}
        onPress={regroup}
        style={[shared.input, styles.group]}
      >
        <Text numberOfLines={1} style={[type.body, styles.note]}>
          {name}
        </Text>
        <IconChevron />
      </Touchable>
    </View>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  words: { gap: 6 },
  wordsField: { height: 88, paddingVertical: 10 },
  notes: { flexDirection: 'row', alignItems: 'baseline', gap: 12 },
  note: { flex: 1 },
  tooLong: { color: stateColors.failed },
  cursor: { alignSelf: 'flex-start' },
  group: { flexDirection: 'row', alignItems: 'center', gap: 8 },
}));

import { useState } from 'react';
import { ScrollView, Text, TextInput, View } from 'react-native';
import { useEngineValue, useOnceAttached } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import {
  CloseButton,
  confirmDialog,
  GroupBody,
  IconChevron,
  makeStyles,
  SettingsGroup,
  Sheet,
  Touchable,
  useShared,
  useTheme,
} from '../../../ui';
import { OtaChip, OtaOutlineButton, OtaPrimaryButton, OtaSectionLabel } from '../kit';
import { useOtaStyles } from '../use-ota-styles';
import { OtaFillInChips } from './fill-in-chips';
import type { OtaFillValues } from './fill-ins';
import { OtaFilledPreview } from './filled-preview';
import {
  addOtaSaved,
  editOtaSaved,
  MAX_OTA_SAVED_MESSAGES,
  OTA_MESSAGE_KINDS,
  OTA_SAVED_LABEL_LENGTH,
  OTA_SAVED_TEXT_LENGTH,
  type OtaMessageKind,
  type OtaSavedMessage,
  otaSavedFor,
  removeOtaSaved,
  savedMessageTitle,
} from './saved-messages';
import { useFillInCursor } from './use-fill-in-cursor';

/** What the sheet edits; without a message a new one. */
interface Editing {
  readonly kind: OtaMessageKind;
  readonly message: OtaSavedMessage | null;
}

type ChangeList = (list: readonly OtaSavedMessage[]) => readonly OtaSavedMessage[];

/** The texts that are ready to be picked from a list. */
export function OtaSavedMessagesEditor({ samples }: { readonly samples: OtaFillValues }) {
  const ota = useOtaStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const saved = useEngineValue(({ config }) => config.otaSavedMessages);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const onceAttached = useOnceAttached();
  const [kind, setKind] = useState<OtaMessageKind>('chase');
  const [editing, setEditing] = useState<Editing | null>(null);
  const messages = otaSavedFor(saved, kind);
  const isFull = saved.length >= MAX_OTA_SAVED_MESSAGES;

  async function save(change: ChangeList) {
    trackSettingChanged('ota_saved_messages');
    await updateConfig((newest) => ({ otaSavedMessages: change(newest.otaSavedMessages) }));
  }

  function keep({ kind, message }: Editing, label: string, text: string) {
    const change: ChangeList = (list) =>
      message
        ? editOtaSaved(list, message.id, { label: label.trim(), text: text.trim() })
        : addOtaSaved(list, kind, text, label);
    setEditing(null);
    onceAttached(() => detached('settings.otaSavedMessages', save(change)));
  }

  async function remove({ id }: OtaSavedMessage) {
    const sure = await confirmDialog({
      title: t('otaSaved.delete.title'),
      body: t('otaSaved.delete.body'),
      confirmText: t('common.delete'),
      cancelText: t('common.cancel'),
      destructive: true,
    });
    if (!sure) return;
    setEditing(null);
    await save((list) => removeOtaSaved(list, id));
  }

  return (
    <SettingsGroup title={t('otaSaved.title')} detail={t('otaSaved.detail')}>
      <GroupBody>
        <View role="radiogroup" aria-label={t('otaSaved.title')} style={ota.chipRow}>
          {OTA_MESSAGE_KINDS.map((one) => (
            <OtaChip key={one} label={t(`otaSaved.kind.${one}`)} selected={one === kind} onPress={() => setKind(one)} />
          ))}
        </View>
        {messages.length === 0 && <Text style={type.secondary}>{t(`otaSaved.empty.${kind}`)}</Text>}
      </GroupBody>
      {messages.map((message) => (
        <Touchable
          key={message.id}
          role="button"
          accessibilityHint={t('otaSaved.editHint')}
          scaleTo={1}
          wash
          onPress={() => setEditing({ kind, message })}
          style={shared.groupRow}
        >
          <View style={shared.rowText}>
            <Text numberOfLines={1} style={type.bodyStrong}>
              {savedMessageTitle(message)}
            </Text>
            <Text numberOfLines={2} style={ota.mono}>
              {message.text}
            </Text>
          </View>
          <IconChevron />
        </Touchable>
      ))}
      {isFull ? (
        <GroupBody>
          <Text style={type.caption}>{t('otaSaved.full', { max: MAX_OTA_SAVED_MESSAGES })}</Text>
        </GroupBody>
      ) : (
        <Touchable
          role="button"
          scaleTo={1}
          wash
          onPress={() => setEditing({ kind, message: null })}
          style={shared.groupRow}
        >
          <Text style={ota.link}>{t('otaSaved.add')}</Text>
        </Touchable>
      )}
      <SavedMessageSheet
        editing={editing}
        samples={samples}
        onClose={() => setEditing(null)}
        onSave={keep}
        onDelete={(message) => detached('settings.otaSavedMessages.delete', remove(message))}
      />
    </SettingsGroup>
  );
}

interface SavedMessageSheetProps {
  readonly editing: Editing | null;
  readonly samples: OtaFillValues;
  readonly onClose: () => void;
  readonly onSave: (editing: Editing, label: string, text: string) => void;
  readonly onDelete: (message: OtaSavedMessage) => void;
}

function SavedMessageSheet({ editing, onClose, ...form }: SavedMessageSheetProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const title = t(editing?.message ? 'otaSaved.edit' : 'otaSaved.add');
  return (
    <Sheet visible={editing !== null} onClose={onClose} label={title} keyboard>
      <View style={styles.head}>
        <Text role="heading" aria-level={2} numberOfLines={1} style={[type.bodyStrong, styles.equal]}>
          {title}
        </Text>
        <CloseButton onPress={onClose} />
      </View>
      {editing && <SavedMessageForm editing={editing} {...form} />}
    </Sheet>
  );
}

type SavedMessageFormProps = Omit<SavedMessageSheetProps, 'editing' | 'onClose'> & { readonly editing: Editing };

function SavedMessageForm({ editing, samples, onSave, onDelete }: SavedMessageFormProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { kind, message } = editing;
  const [label, setLabel] = useState(message?.label ?? '');
  const [text, setText] = useState(message?.text ?? '');
  const cursor = useFillInCursor(text, setText);
  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.form}>
      <Text style={type.caption}>{t(`otaSaved.kind.${kind}`)}</Text>
      <OtaSectionLabel text={t('otaSaved.label')} />
      <TextInput
        value={label}
        onChangeText={setLabel}
        maxLength={OTA_SAVED_LABEL_LENGTH}
        placeholder={t('otaSaved.labelPlaceholder')}
        aria-label={t('otaSaved.label')}
        style={ota.input}
      />
      <OtaSectionLabel text={t('otaSaved.text')} />
      <TextInput
        multiline
        value={text}
        selection={cursor.selection}
        onSelectionChange={cursor.onSelectionChange}
        onChangeText={cursor.onChangeText}
        maxLength={OTA_SAVED_TEXT_LENGTH}
        autoCorrect={false}
        aria-label={t('otaSaved.text')}
        style={[ota.input, styles.text]}
      />
      <OtaFillInChips kind={kind} onInsert={cursor.insert} />
      <OtaFilledPreview kind={kind} text={text} values={samples} />
      <View style={styles.buttons}>
        <OtaPrimaryButton
          size="small"
          label={t('common.save')}
          disabled={text.trim() === ''}
          onPress={() => onSave(editing, label, text)}
          style={styles.equal}
        />
        {message && (
          <OtaOutlineButton
            tone="danger"
            label={t('common.delete')}
            onPress={() => onDelete(message)}
            style={styles.equal}
          />
        )}
      </View>
    </ScrollView>
  );
}

const useStyles = makeStyles(() => ({
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingTop: 12,
    paddingBottom: 8,
  },
  form: { gap: 10, paddingHorizontal: 16, paddingBottom: 12 },
  text: { minHeight: 64, paddingVertical: 10, textAlignVertical: 'top' },
  buttons: { flexDirection: 'row', gap: 10 },
  equal: { flex: 1, minWidth: 0 },
}));

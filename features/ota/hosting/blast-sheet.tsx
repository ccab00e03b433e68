/*
 * Shows a sheet for writing one message, with a preview of the command that comes of it. The text
 * belongs to the caller: it comes in as `value` and goes back through `onChangeText`, and nothing
 * is stored here. The keyboard's send key and the button both end in `onSend`, and both are held
 * back while the text is blank.
 */
import { Text, TextInput, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, Sheet, useTheme } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { OtaOutlineButton, OtaPrimaryButton } from '../kit';
import { OTA_MESSAGE_LIMIT } from '../texts/saved-messages';
import { useOtaStyles } from '../use-ota-styles';

interface BlastSheetProps {
  readonly visible: boolean;
  readonly onClose: () => void;
  /**
   * Also the label of the sheet and the accessible name of the input.
   */
  readonly title: string;
  readonly detail: string;
  readonly value: string;
  /**
   * The caller must feed the new text back as `value`, or what was typed doesn't stay in the
   * input.
   */
  readonly onChangeText: (text: string) => void;
  readonly addressee: string;
  /** The command that the text makes. */
  readonly preview: string;
  /** The caller has the text, and closes the sheet. */
  readonly onSend: () => void;
}

/** Writes one message to everybody on an op. */
export function BlastSheet(props: BlastSheetProps) {
  const { visible, onClose, title, detail, value, onChangeText, addressee, preview, onSend } = props;
  const ota = useOtaStyles();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Spaces alone count as empty: the preview is hidden, the button is disabled and the send key
  // does nothing.
  const isEmpty = value.trim() === '';
  return (
    <Sheet visible={visible} onClose={onClose} label={title} keyboard>
      <View style={styles.content}>
        <View style={styles.texts}>
          <Text role="heading" aria-level={2} style={type.bodyStrong}>
            {title}
          </Text>
          <Text style={type.caption}>{detail}</Text>
        </View>
        <TextInput
          autoFocus
          value={value}
          onChangeText={onChangeText}
          maxLength={OTA_MESSAGE_LIMIT.blast}
          placeholder={t('ota.blast.placeholder')}
          aria-label={title}
          returnKeyType="send"
          onSubmitEditing={() => !isEmpty && onSend()}
          style={ota.input}
        />
        {!isEmpty && <CommandPreview addressee={addressee} text={preview} />}
        <View style={styles.buttons}>
          <OtaOutlineButton label={t('ota.blast.cancel')} onPress={onClose} style={styles.cancel} />
          <OtaPrimaryButton
            size="small"
            label={t('ota.blast.confirm')}
            disabled={isEmpty}
            onPress={onSend}
            style={styles.send}
          />
        </View>
      </View>
    </Sheet>
  );
}

const useStyles = makeStyles(() => ({
  content: { gap: 12, paddingHorizontal: 16, paddingTop: 12, paddingBottom: 4 },
  texts: { gap: 2 },
  buttons: { flexDirection: 'row', gap: 10 },
  cancel: { flex: 1 },
  send: { flex: 2 },
}));

import { Fragment } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, radius, Touchable } from '../../../ui';
import { OtaDivider, OtaPrimaryButton, OtaSectionLabel } from '../kit';
import { useOtaStyles } from '../use-ota-styles';
import { OtaFillInChips } from './fill-in-chips';
import { fillIn, fillInsMissing, type OtaFillValues } from './fill-ins';
import { OTA_SAVED_TEXT_LENGTH, type OtaMessageKind, type OtaSavedMessage, savedMessageTitle } from './saved-messages';
import { useFillInCursor } from './use-fill-in-cursor';

interface OtaComposeProps {
  readonly kind: OtaMessageKind;
  /** The message with its fill-ins as they were typed. */
  readonly value: string;
  readonly onChange: (text: string) => void;
  readonly values: OtaFillValues;
  /** How long the message may be once it is filled in. */
  readonly limit: number;
  readonly saved: readonly OtaSavedMessage[];
  readonly onSaveCurrent?: () => void;
  /** The command that a filled message makes. */
  readonly commandPreview: (text: string) => string;
  readonly onSend: (text: string) => void;
  readonly sendLabel: string;
  readonly sending?: boolean;
  readonly disabled?: boolean;
  /** Goes out in place of an empty message. */
  readonly placeholder?: string;
}

/** Writes a message that the bot passes on. */
export function OtaCompose(props: OtaComposeProps) {
  const { kind, value, onChange, values, limit, onSend, sendLabel, placeholder } = props;
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const cursor = useFillInCursor(value, onChange);
  const text = fillIn(value, values);
  const isTooLong = text.length > limit;
  return (
    <View style={styles.form}>
      <OtaSectionLabel text={t('otaHost.compose.label')} />
      <TextInput
        value={value}
        selection={cursor.selection}
        onSelectionChange={cursor.onSelectionChange}
        onChangeText={cursor.onChangeText}
        placeholder={placeholder}
        autoCorrect={false}
        maxLength={OTA_SAVED_TEXT_LENGTH}
        aria-label={t('otaHost.compose.label')}
        style={ota.input}
      />
      <OtaFillInChips kind={kind} onInsert={cursor.insert} />
      <GoesOut {...props} text={text} />
      <SavedMessages {...props} onPick={cursor.replace} />
      <OtaPrimaryButton
        label={sendLabel}
        disabled={props.disabled || props.sending || isTooLong}
        onPress={() => onSend(text)}
      />
    </View>
  );
}

function GoesOut({ value, values, limit, text, placeholder = '', commandPreview }: OtaComposeProps & { text: string }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const over = text.length - limit;
  const missing = fillInsMissing(value, values).map((word) => t(`ota.fillIn.${word}`));
  const count = t('ota.fillIn.count', { used: text.length, max: limit });
  const command = commandPreview(text || placeholder);
  return (
    <>
      <View accessible role="img" aria-label={[t('ota.fillIn.goesOut'), count, command].join(', ')} style={ota.hero}>
        <View style={styles.heroHead}>
          <Text style={[ota.sectionLabel, ota.inverseInkSoft]}>{t('ota.fillIn.goesOut')}</Text>
          <Text style={[ota.mono, ota.inverseInkSoft, over > 0 && ota.figureEnding]}>{count}</Text>
        </View>
        <Text style={[ota.mono, ota.inverseInk]}>{command}</Text>
      </View>
      {over > 0 && <Text style={ota.problem}>{t('ota.fillIn.tooLong', { over })}</Text>}
      {missing.length > 0 && <Text style={ota.meta}>{t('ota.fillIn.missing', { names: missing.join(', ') })}</Text>}
    </>
  );
}

function SavedMessages({
  value,
  values,
  saved,
  onSaveCurrent,
  onPick,
}: OtaComposeProps & { readonly onPick: (text: string) => void }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const typed = value.trim();
  const canSave = onSaveCurrent !== undefined && typed !== '' && !saved.some(({ text }) => text === typed);
  if (saved.length === 0 && !canSave) return null;
  return (
    <>
      <OtaSectionLabel text={t('otaHost.compose.saved')} />
      <View role="radiogroup" aria-label={t('otaHost.compose.saved')} style={ota.cardFlush}>
        {saved.map((message, index) => {
          const isPicked = message.text === typed;
          return (
            <Fragment key={message.id}>
              {index > 0 && <OtaDivider />}
              <Touchable
                role="radio"
                aria-checked={isPicked}
                scaleTo={1}
                wash
                onPress={() => onPick(message.text)}
                style={ota.row}
              >
                <View style={styles.ring}>{isPicked && <View style={styles.dot} />}</View>
                <View style={styles.texts}>
                  <Text numberOfLines={1} style={ota.title}>
                    {savedMessageTitle(message)}
                  </Text>
                  <Text numberOfLines={2} style={ota.meta}>
                    {fillIn(message.text, values)}
                  </Text>
                </View>
              </Touchable>
            </Fragment>
          );
        })}
        {canSave && (
          <>
            {saved.length > 0 && <OtaDivider />}
            <Touchable role="button" scaleTo={1} wash onPress={onSaveCurrent} style={ota.row}>
              <Text style={ota.link}>{t('otaHost.compose.saveThis')}</Text>
            </Touchable>
          </>
        )}
      </View>
    </>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  form: { gap: 10 },
  heroHead: { flexDirection: 'row', justifyContent: 'space-between', gap: 10 },
  ring: {
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    borderWidth: 1.5,
    borderColor: colors.neutral500,
  },
  dot: { width: 10, height: 10, borderRadius: radius.pill, backgroundColor: colors.brand500 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
}));

/*
 * Draws a small number field that edits the KISS port of one channel. What is typed lives in a
 * draft that begins with the stored port, and is parsed on each render; the parsed value decides
 * both the error line and what a commit hands to update. With a link for the channel, a hint about
 * the port may stand below the field.
 */
import { Text, TextInput, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { typedDigits } from '../../../foundation/in-ascii';
import { useT } from '../../../foundation/locale/i18n-provider';
import { kissPortFor, kissPortHint, parseKissPortInput } from '../../../links/channels/kiss-port';
import {
  endEditing,
  FieldHeading,
  GroupBody,
  makeStyles,
  useDraft,
  usePendingEdit,
  useShared,
  useTheme,
} from '../../../ui';
import { useLink } from '../use-link';
import type { ChannelEditorProps } from './channel-editor';

/** Which of a TNC's radios the channel uses. Stands in a settings group. */
export function KissPortRow({ channel, update }: ChannelEditorProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type: texts } = useTheme();
  const t = useT();
  const channels = useEngineValue(({ config }) => config.channels);
  const link = useLink(channel.id);
  const hint = link ? kissPortHint(channel, link, channels) : null;

  const stored = kissPortFor(channel);
  const [text, type] = useDraft(String(stored));
  const port = parseKissPortInput(text);
  // A text that doesn't parse is not written: the stored port stays as it is, and the error line
  // goes on showing for the draft.
  const edit = usePendingEdit(() => {
    if (port === null) return;
    // Puts the parsed number back as text, so that the field shows the port in the form in which
    // it is stored.
    type(String(port));
    // Leaving the field without a real change writes nothing.
    if (port !== stored) update({ kissPort: port });
  });
  return (
    <GroupBody>
      <View>
        <FieldHeading
          strong
          label={t('channel.kissPort')}
          info={{
            placement: 'channel.kissPort',
            docs: 'kiss-over-tcp#two-radios-on-one-tnc',
            text: t('channel.kissPort.help'),
          }}
        />
        <TextInput
          aria-label={t('channel.kissPort')}
          aria-invalid={port === null}
          value={text}
          placeholder="0"
          inputMode="numeric"
          style={[shared.input, styles.field]}
          onChangeText={(typed) => {
            type(typedDigits(typed, 2));
            edit.edited();
          }}
          {...endEditing(edit.commit)}
        />
      </View>
      {port === null && (
        <Text role="alert" style={shared.errorText}>
          {t('channel.kissPort.invalid')}
        </Text>
      )}
      {hint !== null && <Text style={texts.caption}>{t('channel.kissPort.hint', { port: hint })}</Text>}
    </GroupBody>
  );
}

const useStyles = makeStyles(() => ({ field: { width: 72 } }));

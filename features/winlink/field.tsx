/*
 * Stacks a visible label over a text input and gives the input that label as its accessible name
 * too.
 */
import type { Ref } from 'react';
import { Text, TextInput, type TextInputProps, View } from 'react-native';
import { fonts, makeStyles, useShared, useTheme } from '../../ui';

/**
 * `style` is left out because the caller's props are spread last and would replace the input's
 * own.
 */
interface FieldProps extends Omit<TextInputProps, 'style'> {
  readonly label: string;
  readonly ref?: Ref<TextInput>;
  /** How much of a row of fields it takes. */
  readonly share?: number;
}

/**
 * That same order lets a caller override the defaults for capitals and correction, which are on
 * only for multiline text.
 */
export function Field({ label, multiline = false, share, ...input }: FieldProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View style={[styles.field, share !== undefined && { flex: share }]}>
      <Text style={type.bodyStrong}>{label}</Text>
      <TextInput
        aria-label={label}
        autoCapitalize={multiline ? 'sentences' : 'none'}
        autoCorrect={multiline}
        multiline={multiline}
        style={[shared.input, multiline && styles.long]}
        {...input}
      />
    </View>
  );
}

const useStyles = makeStyles(() => ({
  field: { gap: 6, minWidth: 0 },
  long: { height: 96, paddingVertical: 10, fontFamily: fonts.body, textAlignVertical: 'top' },
}));

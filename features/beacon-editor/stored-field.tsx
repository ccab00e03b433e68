import type { ReactNode } from 'react';
import { Text, TextInput, type TextInputProps, View } from 'react-native';
import {
  capitals,
  endEditing,
  makeStyles,
  useDraft,
  usePendingEdit,
  useShared,
  useTextScale,
  useTheme,
  useWordsRoom,
} from '../../ui';
import { parseDecimal } from '../beacon/typed-numbers';

interface StoredFieldProps extends Omit<TextInputProps, 'value' | 'defaultValue' | 'onChangeText'> {
  readonly stored: string;
  /** Turns what is typed into capitals. */
  readonly upperCase?: boolean;
  /** Saves what was typed, and answers what the field shows from then on. */
  readonly onCommit: (typed: string) => string;
}

/** A text field over a stored value, saved when the field or the page is left. */
export function StoredField({ stored, upperCase = false, onCommit, style, ...rest }: StoredFieldProps) {
  const shared = useShared();
  const { colors } = useTheme();
  const [text, type] = useDraft(stored);
  const edit = usePendingEdit(() => type(onCommit(text)));

  function change(typed: string) {
    type(typed);
    edit.edited();
  }

  return (
    <TextInput
      value={text}
      placeholderTextColor={colors.neutral600}
      autoCorrect={false}
      style={[shared.input, style]}
      {...(upperCase ? capitals(change) : { onChangeText: change })}
      {...endEditing(edit.commit)}
      {...rest}
    />
  );
}

/** Fields with headings, one under the other. */
export function FieldStack({ children }: { readonly children: ReactNode }) {
  return <View style={useStyles().stack}>{children}</View>;
}

interface NumberFieldProps {
  readonly label: string;
  readonly value: number;
  /** Saves the number, and answers the one that is kept. */
  readonly onCommit: (typed: number) => number;
}

/** A number after its label. A text that is none leaves the stored one. */
export function NumberField({ label, value, onCommit }: NumberFieldProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.row}>
      <Text style={[type.caption, useWordsRoom(110)]}>{label}</Text>
      <StoredField
        aria-label={label}
        stored={String(value)}
        inputMode="decimal"
        style={[styles.number, { width: 96 * useTextScale() }]}
        onCommit={(typed) => {
          const number = parseDecimal(typed);
          return String(number === null ? value : onCommit(number));
        }}
      />
    </View>
  );
}

const useStyles = makeStyles(() => ({
  stack: { gap: 16 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 12, rowGap: 6 },
  number: { textAlign: 'right' },
}));

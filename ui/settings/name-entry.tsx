/*
 * Draws a text field with a button after it, for typing a name and handing it on. It keeps no text
 * of its own: `value` comes from the caller, and what is typed goes back through `capitals` to
 * `onChange`. The button and the submit key of the keyboard both lead to `onEnter`.
 */
import { TextInput, View } from 'react-native';
import { capitals } from '../inputs/pending-edit';
import { useWordsRoom } from '../text/room-for-text';
import { makeStyles, useTheme } from '../theme';
import { useShared } from './shared';
import { SmallButton } from './small-button';

interface NameEntryProps {
  /** For screen readers. */
  readonly label: string;
  readonly placeholder: string;
  readonly value: string;
  readonly onChange: (typed: string) => void;
  readonly maxLength?: number;
  /** What the button does with the name. */
  readonly action: string;
  /**
   * Judged by the caller. False disables the button and makes the submit key do nothing.
   */
  readonly isValid: boolean;
  /**
   * Gets no text: the caller takes the name from the `value` it holds, and empties that itself.
   */
  readonly onEnter: () => void;
}

/** Takes a callsign or another name in capitals, and adds it to a list. */
export function NameEntry(props: NameEntryProps) {
  const { label, placeholder, value, onChange, maxLength, action, isValid, onEnter } = props;
  const shared = useShared();
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[shared.inlineRow, styles.row]}>
      <TextInput
        value={value}
        {...capitals(onChange)}
        onSubmitEditing={() => isValid && onEnter()}
        placeholder={placeholder}
        placeholderTextColor={colors.neutral600}
        aria-label={label}
        autoCorrect={false}
        maxLength={maxLength}
        style={[shared.input, useWordsRoom(100)]}
      />
      <SmallButton label={action} disabled={!isValid} onPress={onEnter} style={styles.button} />
    </View>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexWrap: 'wrap' },
  button: { minHeight: 42 },
}));

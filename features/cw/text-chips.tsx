import { Text, View } from 'react-native';
import { keepEditing, Touchable, useShared } from '../../ui';

interface TextChip {
  readonly id: string;
  readonly label: string;
  /** What it adds, for screen readers, where the label is something else. */
  readonly hint?: string;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

/** Buttons that add something to the text beside them, without taking the cursor out of it. */
export function TextChips({ chips }: { readonly chips: readonly TextChip[] }) {
  const shared = useShared();
  return (
    <View {...keepEditing} style={shared.chipRow}>
      {chips.map(({ id, label, hint, disabled = false, onPress }) => (
        <Touchable
          key={id}
          role="button"
          accessibilityHint={hint}
          disabled={disabled}
          onPress={onPress}
          style={[shared.chip, styles.chip, disabled && styles.disabled]}
        >
          <Text numberOfLines={1} style={shared.chipText}>
            {label}
          </Text>
        </Touchable>
      ))}
    </View>
  );
}

/** The two with a blank between them. */
export function joined(text: string, addition: string): string {
  return text === '' || /\s$/.test(text) ? text + addition : `${text} ${addition}`;
}

const styles = { chip: { maxWidth: '100%' }, disabled: { opacity: 0.45 } } as const;

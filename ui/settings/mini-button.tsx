import { Text, type ViewStyle } from 'react-native';
import { makeStyles } from '../theme';
import { Touchable } from '../touchable';
import { useShared } from './shared';

interface MiniButtonProps {
  readonly label: string;
  /** For screen readers, where the label alone doesn't tell what it is for. */
  readonly spoken?: string;
  /** It is the thing to do next. */
  readonly primary?: boolean;
  readonly disabled?: boolean;
  readonly onPress: () => void;
  readonly style?: ViewStyle;
}

/** Stands at the end of a line, for what can be done about it. */
export function MiniButton({ label, spoken, primary = false, disabled = false, onPress, style }: MiniButtonProps) {
  const shared = useShared();
  const styles = useStyles();
  return (
    <Touchable
      role="button"
      aria-label={spoken}
      disabled={disabled}
      hitSlop={6}
      onPress={onPress}
      style={[shared.miniButton, primary && styles.primary, disabled && styles.disabled, style]}
    >
      <Text style={[shared.miniButtonText, primary && styles.primaryText]}>{label}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  primary: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  primaryText: { color: colors.onBrand },
  disabled: { opacity: 0.45 },
}));

import { ActivityIndicator, Text } from 'react-native';
import { makeStyles, useTheme } from '../theme';
import { Touchable } from '../touchable';
import { useShared } from './shared';

export interface WideButtonProps {
  readonly label: string;
  /** Its action is under way: a spinner stands in for the words. */
  readonly busy?: boolean;
  readonly disabled?: boolean;
  /** "danger" for what can't be taken back. */
  readonly tone?: 'normal' | 'danger';
  readonly onPress: () => void;
}

/** A button as wide as its card, for an action that may take a while. */
export function WideButton({ label, busy = false, disabled = false, tone = 'normal', onPress }: WideButtonProps) {
  const shared = useShared();
  const styles = useStyles();
  const { colors, stateColors } = useTheme();
  const isDanger = tone === 'danger';
  return (
    <Touchable
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={disabled || busy}
      onPress={onPress}
      style={[shared.wideButton, isDanger && styles.danger, disabled && !busy && styles.disabled]}
    >
      {busy ? (
        <ActivityIndicator size="small" color={isDanger ? stateColors.failed : colors.text} />
      ) : (
        <Text style={[shared.wideButtonText, isDanger && styles.dangerText]}>{label}</Text>
      )}
    </Touchable>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  disabled: { opacity: 0.45 },
  danger: { borderColor: stateColors.failed },
  dangerText: { color: stateColors.failed },
}));

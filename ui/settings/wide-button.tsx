import { ActivityIndicator, Text } from 'react-native';
import { makeStyles, useTheme } from '../theme';
import { Touchable } from '../touchable';
import { useShared } from './shared';

interface WideButtonProps {
  readonly label: string;
  /** Its action is under way: a spinner stands in for the words. */
  readonly busy?: boolean;
  readonly disabled?: boolean;
  /** "main" for what its card is there for, "danger" for what can't be taken back. */
  readonly tone?: 'normal' | 'main' | 'danger';
  readonly onPress: () => void;
}

/** A button as wide as its card, for an action that may take a while. */
export function WideButton({ label, busy = false, disabled = false, tone = 'normal', onPress }: WideButtonProps) {
  const shared = useShared();
  const styles = useStyles();
  const { colors, stateColors } = useTheme();
  const isMain = tone === 'main';
  const isDanger = tone === 'danger';
  return (
    <Touchable
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={disabled || busy}
      onPress={onPress}
      style={[
        shared.wideButton,
        isMain && styles.main,
        isDanger && styles.danger,
        disabled && !busy && styles.disabled,
      ]}
    >
      {busy ? (
        <ActivityIndicator size="small" color={isDanger ? stateColors.failed : isMain ? colors.onBrand : colors.text} />
      ) : (
        <Text style={[shared.wideButtonText, isMain && styles.mainText, isDanger && styles.dangerText]}>{label}</Text>
      )}
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, stateColors }) => ({
  disabled: { opacity: 0.45 },
  main: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  mainText: { color: colors.onBrand },
  danger: { borderColor: stateColors.failed },
  dangerText: { color: stateColors.failed },
}));

import { type StyleProp, Text, type ViewStyle } from 'react-native';
import { makeStyles } from '../theme';
import { Touchable } from '../touchable';
import { useShared } from './shared';

export interface SmallButtonProps {
  readonly label: string;
  /** For screen readers, where the label alone doesn't tell what it is for. */
  readonly spoken?: string;
  /** "link" when it opens a page. */
  readonly role?: 'button' | 'link';
  readonly disabled?: boolean;
  /** "danger" for what can't be taken back. */
  readonly tone?: 'normal' | 'danger';
  /** It has a line to itself, and leaves the rest of it empty. */
  readonly ownLine?: boolean;
  readonly onPress: () => void;
  /** Where it stands. */
  readonly style?: StyleProp<ViewStyle>;
}

/** A button no wider than its words, beside others or at the end of a row. */
export function SmallButton({
  label,
  spoken,
  role = 'button',
  disabled = false,
  tone = 'normal',
  ownLine = false,
  onPress,
  style,
}: SmallButtonProps) {
  const shared = useShared();
  const styles = useStyles();
  const isDanger = tone === 'danger';
  return (
    <Touchable
      role={role}
      aria-label={spoken}
      disabled={disabled}
      onPress={onPress}
      style={[
        shared.smallButton,
        ownLine && styles.ownLine,
        isDanger && styles.danger,
        disabled && styles.disabled,
        style,
      ]}
    >
      <Text style={[shared.smallButtonText, isDanger && styles.dangerText]}>{label}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  ownLine: { alignSelf: 'flex-start' },
  disabled: { opacity: 0.45 },
  danger: { backgroundColor: stateColors.failedSubtle, borderColor: stateColors.failed },
  dangerText: { color: stateColors.failed },
}));

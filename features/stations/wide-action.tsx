/*
 * Draws a raised row with a label and, where wanted, a chevron, and hands presses on to its
 * caller.
 */
import { Text } from 'react-native';
import { IconChevron, makeStyles, radius, Touchable } from '../../ui';

interface WideActionProps {
  readonly label: string;
  readonly disabled?: boolean;
  readonly role?: 'link' | 'button';
  /**
   * Left out, it follows the role: a link has one and a button has none. A value given here wins
   * over that.
   */
  readonly chevron?: boolean;
  readonly onPress: () => void;
}

/** An action that takes the width of the page. */
export function WideAction({
  label,
  disabled = false,
  role = 'link',
  chevron = role === 'link',
  onPress,
}: WideActionProps) {
  const styles = useStyles();
  return (
    <Touchable role={role} disabled={disabled} onPress={onPress} style={[styles.action, disabled && styles.disabled]}>
      <Text style={styles.label}>{label}</Text>
      {chevron && <IconChevron />}
    </Touchable>
  );
}

/**
 * The label's flex of 1 takes the free width and so pushes the chevron to the far edge. The height
 * is a minimum, which lets a label of several lines grow the row.
 */
const useStyles = makeStyles(({ colors, shadowSm, type }) => ({
  action: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 46,
    marginHorizontal: 14,
    marginBottom: 10,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderRadius: radius.card,
    backgroundColor: colors.surfaceRaised,
    ...shadowSm,
  },
  disabled: { opacity: 0.5 },
  label: { ...type.bodyStrong, flex: 1, color: colors.brand700 },
}));

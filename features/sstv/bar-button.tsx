/*
 * Draws one button of a bar, in the brand's colours while it is selected and faded while it is
 * disabled.
 */
import { Text } from 'react-native';
import { type Icon, makeStyles, radius, Touchable, useTheme } from '../../ui';

interface BarButtonProps {
  readonly icon: Icon;
  readonly label: string;
  /**
   * Left out, it leaves aria-selected unset, so the button makes no claim about selection.
   */
  readonly selected?: boolean;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

/** An icon over its caption. Several of them share the width of their row. */
export function BarButton({ icon: Picture, label, selected, disabled = false, onPress }: BarButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  // The label is also the accessible name, which stays whole where the caption is cut to one line.
  return (
    <Touchable
      role="button"
      aria-label={label}
      aria-selected={selected}
      disabled={disabled}
      onPress={onPress}
      style={[styles.button, selected && styles.selected, disabled && styles.disabled]}
    >
      <Picture size={20} color={selected ? colors.brand700 : colors.neutral700} />
      <Text numberOfLines={1} style={[styles.label, selected && styles.selectedLabel]}>
        {label}
      </Text>
    </Touchable>
  );
}

/**
 * With flex 1 and a minWidth of 0, buttons in a row get equal widths, and a long caption is
 * shortened instead of pushing its neighbours aside.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  button: {
    flex: 1,
    minWidth: 0,
    minHeight: 52,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    borderRadius: radius.control,
  },
  selected: { backgroundColor: colors.brand100 },
  disabled: { opacity: 0.45 },
  label: { ...type.caption, color: colors.neutral700 },
  selectedLabel: { color: colors.brand700 },
}));

/*
 * Draws a pressable heading with a chevron, a title and a note. It keeps no open state of its own:
 * the parent passes isOpen and has to change it in onPress, so a press alone turns nothing.
 */
import { Text, View } from 'react-native';
import { IconChevron, makeStyles, Touchable, useShared, useTheme } from '../../ui';

interface FoldingRowProps {
  readonly title: string;
  /** At the end of the row. */
  readonly note: string;
  readonly isActive?: boolean;
  readonly isOpen: boolean;
  readonly onPress: () => void;
}

/** The head of a list that opens below it. */
export function FoldingRow({ title, note, isActive = false, isOpen, onPress }: FoldingRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <Touchable role="button" aria-expanded={isOpen} scaleTo={1} onPress={onPress} wash style={shared.groupRow}>
      <View style={isOpen && styles.open}>
        <IconChevron />
      </View>
      <Text numberOfLines={1} style={[type.bodyStrong, styles.title]}>
        {title}
      </Text>
      <Text style={[type.caption, isActive && styles.active]}>{note}</Text>
    </Touchable>
  );
}

/**
 * The title takes the spare width, which keeps the note at the end however short the title is.
 */
const useStyles = makeStyles(({ colors }) => ({
  open: { transform: [{ rotate: '90deg' }] },
  title: { flex: 1 },
  active: { color: colors.brand700 },
}));

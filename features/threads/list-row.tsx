import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { makeStyles, Touchable } from '../../ui';

interface ListRowProps {
  /** Reads the row to whoever doesn't see it. */
  readonly label: string;
  readonly selected: boolean;
  readonly disabled?: boolean;
  readonly onPress: () => void;
  readonly onLongPress?: () => void;
  readonly children: ReactNode;
  /** What stands at the end and is pressed by itself. */
  readonly end: ReactNode;
}

/**
 * A row that opens a page and has a button of its own. Screen readers find nothing inside a button, so the one that
 * opens the page lies under the row's content, not around it.
 */
export function ListRow({ label, selected, disabled, onPress, onLongPress, children, end }: ListRowProps) {
  const styles = useStyles();
  return (
    <View style={[styles.row, selected && styles.selected]}>
      <Touchable
        role="button"
        aria-label={label}
        aria-current={selected ? 'page' : undefined}
        disabled={disabled}
        wash
        scaleTo={1}
        onPress={onPress}
        onLongPress={onLongPress}
        style={StyleSheet.absoluteFill}
      />
      <View style={styles.content}>{children}</View>
      <View style={styles.end}>{end}</View>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 14, paddingVertical: 10 },
  selected: { backgroundColor: colors.brand100 },
  content: { flex: 1, minWidth: 0, pointerEvents: 'none' },
  end: { alignItems: 'flex-end', gap: 4, pointerEvents: 'box-none' },
}));

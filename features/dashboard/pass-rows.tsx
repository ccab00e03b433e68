import { Text, View } from 'react-native';
import { fonts, makeStyles, useTheme } from '../../ui';
import type { IssTileRow } from './iss-tile';

const WIDEST = 380;

interface PassRowsProps {
  readonly rows: readonly IssTileRow[];
  /** There is room to say how long they take. */
  readonly roomy: boolean;
  /** They stand beside the tile's figure, not under it. */
  readonly beside: boolean;
}

/** The passes after the next one. Those that don't fit are cut off. */
export function PassRows({ rows, roomy, beside }: PassRowsProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View pointerEvents="none" aria-hidden style={[styles.rows, beside ? styles.beside : styles.below]}>
      {rows.map(({ key, time, peak, minutes }) => (
        <View key={key} style={styles.row}>
          <Text numberOfLines={1} style={styles.time}>
            {time}
          </Text>
          <Text numberOfLines={1} style={[type.caption, styles.peak]}>
            {roomy ? `${peak} · ${minutes}` : peak}
          </Text>
        </View>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  rows: { flex: 1, width: '100%', maxWidth: WIDEST, overflow: 'hidden', gap: 5 },
  beside: { justifyContent: 'flex-end' },
  below: { borderTopWidth: 1, borderTopColor: colors.divider, paddingTop: 8 },
  row: { flexDirection: 'row', justifyContent: 'space-between', gap: 8 },
  time: { ...type.caption, fontFamily: fonts.bodySemi, color: colors.text },
  peak: { flexShrink: 1 },
}));

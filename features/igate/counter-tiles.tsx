/*
 * Draws a row of equally wide tiles, one for each entry the caller gives and in that order, with
 * the number above its label.
 */
import { Text, View } from 'react-native';
import { fonts, makeStyles, radius } from '../../ui';

export interface CounterTilesProps {
  /**
   * The label is also the React key, so no two tiles may share one. The count is grouped the
   * English way in whatever language the app runs: 12345 shows as 12,345.
   */
  readonly tiles: readonly { readonly label: string; readonly count: number }[];
}

/** A few large numbers side by side. */
export function CounterTiles({ tiles }: CounterTilesProps) {
  const styles = useStyles();
  return (
    <View style={styles.tiles}>
      {tiles.map(({ label, count }) => (
        <View key={label} style={styles.tile}>
          <Text style={styles.count}>{count.toLocaleString('en')}</Text>
          <Text style={styles.label}>{label}</Text>
        </View>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  tiles: { flexDirection: 'row', gap: 8 },
  tile: {
    flex: 1,
    minWidth: 0,
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderRadius: radius.control,
    backgroundColor: colors.surface,
  },
  count: { fontFamily: fonts.heading, fontSize: 24, lineHeight: 30, color: colors.text },
  label: type.caption,
}));
